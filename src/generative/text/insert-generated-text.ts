/*
 * Puts generated text into the document in one of two ways: over the first target's range through
 * `replaceTextRanges`, or, without a target, in a new area text centered on the artboard. The new
 * frame's size is only an estimate from character counts, made before any layout.
 */
import { UserError } from '../../base/user-error';
import { createText } from '../../core/document/create-node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { ensureTypeDefaults } from '../../type/attributes/type-targets';
import { PLAIN_PAGE } from '../vectors/generation-target';
import { replaceTextRanges } from './replace-text-ranges';
import { type TextTarget, textTargets } from './text-targets';

const LABEL = 'Generate Text';

/**
 * Kinds without an entry, such as paragraph and list, use the current type size, or 12 if there is
 * none.
 */
const FONT_SIZES: Readonly<Record<string, number>> = { headline: 36, tagline: 20, cta: 18 };

/** The average character width and line height, as multiples of the font size. */
const CHARACTER_WIDTH = 0.55;
const LINE_HEIGHT = 1.3;

/** Replaces the first target with a text, or adds a frame at the artboard's center. Returns its id. */
export async function insertGeneratedText(
  app: App,
  text: string,
  kind = 'paragraph',
  targets: readonly TextTarget[] = textTargets(app),
): Promise<string | null> {
  const { editor } = app;
  if (!editor) return null;
  const [target] = targets;
  if (!target) return insertTextFrame(app, editor, text, kind);
  // Null also comes back when the target changed meanwhile or already reads the same, as the count
  // is then 0.
  return (await replaceTextRanges(app, [target], [text], LABEL)) ? target.id : null;
}

function insertTextFrame(app: App, editor: Editor, text: string, kind: string): string {
  if (!editor.canDrawInTarget()) throw new UserError('The target layer is locked or hidden.');
  const { char, para, fill, stroke, strokeWidth } = ensureTypeDefaults(app);
  const page = editor.artboard() ?? PLAIN_PAGE;
  const fontSize = FONT_SIZES[kind] ?? char.fontSize ?? 12;
  const width = Math.min(0.7 * page.w, kind === 'paragraph' || kind === 'list' ? 360 : 520);
  const breaks = text.split('\n').length - 1;
  // With 300 characters at size 12 and a width of 360, 1980 / 360 rounds up to 6 lines, so the
  // height is 6 × 12 × 1.3 + 12 = 105.6.
  const lines = Math.max(1, Math.ceil((text.length * fontSize * CHARACTER_WIDTH) / width) + breaks);
  const height = Math.min(0.8 * page.h, lines * fontSize * LINE_HEIGHT + fontSize);
  const node = createText(text, page.x + (page.w - width) / 2, page.y + (page.h - height) / 2, {
    kind: 'area',
    width,
    height,
    fill,
    stroke,
    strokeWidth,
    char: { ...char, fontSize },
    para: { ...para },
  });
  return editor.doc.transact(LABEL, () => {
    const id = editor.insertDrawn(node);
    editor.select([id]);
    return id;
  });
}
