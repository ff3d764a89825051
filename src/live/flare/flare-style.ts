import type { Document } from '../../core/document/document';
import type { NodePatch, StyleFields } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { commonValue } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { withPlainInks } from '../../engines/paint/kept-color';
import { FLARE_DEFAULTS, type FlareNode, flarePaint, inColor, isFlare } from './flare-record';

/** Returns the selected flares that aren't locked, from bottom to top. */
export function selectedFlares(editor: Editor): FlareNode[] {
  return editor
    .selectedNodes()
    .filter(isFlare)
    .filter(({ id }) => !editor.doc.isLocked(id));
}

/** Returns the color fields of a flare for a fill, or white if the fill isn't a solid color. */
export function flareColor(doc: Document, fill: Paint | null | undefined): ReturnType<typeof inColor> {
  const color: ColorFields = fill?.type === 'solid' ? fill : { color: FLARE_DEFAULTS.color };
  return inColor(withPlainInks(doc, color));
}

/** Colors the selected flares. Returns whether only flares are selected. */
export function applyFlareColor(editor: Editor, patch: StylePatch, coalesce: string | null = null): boolean {
  const { fill } = patch;
  const flares = selectedFlares(editor);
  if (!flares.length || fill?.type !== 'solid') return false;
  const color = flareColor(editor.doc, fill) as NodePatch;
  const isAlone = flares.length === editor.topSelection().length;
  changeInStep(editor.doc, 'Flare Color', coalesce, () => {
    if (isAlone) editor.setStyle(patch as Partial<StyleFields>);
    editor.doc.updateAll(new Map(flares.map(({ id }) => [id, color])));
  });
  return isAlone;
}

/** Returns the fill for the color controls while only flares are selected. */
export function commonFlareFill(editor: Editor): unknown {
  const selected = editor.selectedNodes();
  if (!selected.length || !selected.every(isFlare)) return undefined;
  return commonValue(selected.map(flarePaint));
}
