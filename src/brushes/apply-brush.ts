import { randomSeed } from '../base/random';
import { type Needs, takeOver } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import type { Paint } from '../core/document/paint-types';
import type { Editor } from '../core/editor/editor';
import { changeAppearanceItem } from '../effects/appearance/edit-appearance';
import type { Brush, BrushRef } from '../engines/brushes/brush';
import type { App } from '../shell/app/app';
import { setCurrentBrush } from './brush-state';
import { brushTargets, currentBrushIdOf, targetedStrokeItem } from './brush-targets';
import { documentBrushes, findBrush, setDocumentBrushes } from './document-brushes';

const BLACK: Paint = { type: 'solid', color: '#000000' };
const PLAIN = { brush: undefined, brushPressure: undefined };

/**
 * Applies a brush to the selected strokes. Returns false if there are none or the brush doesn't exist.
 */
export function applyBrush(editor: Editor, brushId: string, label = 'Apply Brush'): boolean {
  const brush = findBrush(editor.doc, brushId);
  if (!brush || !hasBrushTargets(editor)) return false;
  const { doc } = editor;
  const targeted = targetedStrokeItem(editor);
  const targets = brushTargets(editor);
  // Strokes that already have this brush keep their seed.
  const refTo = (ref: BrushRef | null | undefined): BrushRef =>
    ref?.id === brushId ? ref : { id: brushId, seed: randomSeed() };
  doc.transact(label, () => {
    addToDocument(doc, brush);
    if (targeted) {
      changeAppearanceItem(editor, targeted.index, { brush: refTo }, label);
      return;
    }
    for (const { id, brush: ref, stroke, strokeWidth } of targets)
      doc.update(id, {
        brush: refTo(ref),
        ...(!stroke && { stroke: editor.style.stroke ?? BLACK }),
        ...(!(strokeWidth > 0) && { strokeWidth: 1 }),
      });
  });
  return true;
}

/** Removes the brushes of the selected strokes. Returns false if none has a brush. */
export function removeBrush(editor: Editor): boolean {
  const label = 'Remove Brush Stroke';
  const targeted = targetedStrokeItem(editor);
  if (!currentBrushIdOf(editor)) return false;
  if (targeted) {
    changeAppearanceItem(editor, targeted.index, PLAIN, label);
    return true;
  }
  editor.doc.transact(label, () => {
    for (const { id, brush } of brushTargets(editor)) if (brush) editor.doc.update(id, PLAIN);
  });
  return true;
}

/**
 * Applies a library brush to the selected strokes, or adds it to the document if there are none. Also makes
 * it the brush for new strokes.
 */
export function applyOrAddBrush(
  app: App,
  given: Brush,
  { apply = true, needs = {} }: { apply?: boolean; needs?: Needs } = {},
): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const label = apply && hasBrushTargets(editor) ? `Apply ${given.name}` : 'Add Brush';
  const id = doc.transact(label, () => {
    const own = takeOver(doc, { ...needs, brushes: needs.brushes ?? [given] }, given.id);
    if (apply) applyBrush(editor, own);
    return own;
  });
  setCurrentBrush(app, id);
}

const hasBrushTargets = (editor: Editor) => !!targetedStrokeItem(editor) || brushTargets(editor).length > 0;

/** Adds a brush to the end of the list unless the document already has it. Must run inside a transaction. */
export function addToDocument(doc: Document, brush: Brush): void {
  const brushes = documentBrushes(doc);
  if (!brushes.some(({ id }) => id === brush.id)) setDocumentBrushes(doc, [...brushes, brush]);
}
