/*
 * Reads and changes the anti-aliasing of the targeted stories, or of the type defaults when no
 * text is targeted. The mode is kept on the head frame of a story, so several selected frames of
 * one thread count once.
 */
import type { TextNode } from '../../core/document/node';
import type { Mixed } from '../../core/document/paint-types';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { ensureTypeDefaults, typeTargets } from '../../type/attributes/type-targets';
import { storyHead } from '../../type/stories/story-frames';
import type { Antialias } from '../attribute-choices';

declare module '../../type/attributes/type-targets' {
  interface TypeDefaults {
    antialias?: TextNode['antialias'];
  }
}

/** Returns the first frames of the targeted stories, without duplicates. */
function antialiasTargets(app: App): TextNode[] {
  const doc = app.editor?.doc;
  return doc ? [...new Set(typeTargets(app).map(node => storyHead(doc, node)))] : [];
}

export function currentAntialias(app: App): Antialias | Mixed {
  const [first, ...others] = antialiasTargets(app);
  if (!first) return ensureTypeDefaults(app).antialias ?? 'sharp';
  // Compares the stored values, which works because the setter stores 'sharp' as undefined and
  // never as a string.
  return others.every(({ antialias }) => antialias === first.antialias)
    ? (first.antialias ?? 'sharp')
    : MIXED;
}

export function setAntialias(app: App, mode: Antialias): void {
  const antialias = mode === 'sharp' ? undefined : mode;
  const targets = antialiasTargets(app);
  if (!targets.length) ensureTypeDefaults(app).antialias = antialias;
  else {
    // Targets are found only through an editor's document, so the editor exists here.
    const { doc } = app.editor!;
    doc.transact('Anti-aliasing', () => {
      for (const { id } of targets) doc.update(id, { antialias });
    });
  }
  app.dock?.update();
}
