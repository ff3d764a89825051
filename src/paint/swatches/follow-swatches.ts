/*
 * Keeps paints that live outside the document linked to its global swatches. Each editor's
 * document changes are watched, and a relink runs when the list of swatches has been replaced. It
 * also runs when another editor becomes active, because the remembered gradient stop state is
 * shared by all editors.
 */
import type { Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { repointPaint } from '../../engines/paint/swatch-link';
import { swatchById, swatchesOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';
import { gradientStopState } from '../focus/gradient-stop-state';

/**
 * Updates the paints of new artwork and the remembered gradients when their global swatches change. They
 * aren't part of a document, so changes of swatches don't reach them.
 */
export function followSwatches(app: App): void {
  app.on('active-editor', editor => editor && relink(editor));
  eachEditor(app, editor => {
    let known = swatchesOf(editor.doc);
    editor.on('doc-change', () => {
      const swatches = swatchesOf(editor.doc);
      // Compares by identity, so the many document changes that don't touch swatches cost almost
      // nothing.
      if (swatches === known) return;
      known = swatches;
      relink(editor);
    });
  });
}

function relink(editor: Editor): void {
  // Swatches that are gone or no longer global both give null.
  const globalSwatch = (id: string): Swatch | null => {
    const swatch = swatchById(editor.doc, id);
    return swatch?.global ? swatch : null;
  };
  const followed = <P extends Paint | null | undefined>(paint: P): P =>
    paint ? (repointPaint(paint, globalSwatch) as P) : paint;
  const { fill, stroke } = editor.style;
  const style = { fill: followed(fill), stroke: followed(stroke) };
  // Skips `setStyle` if both paints came back as the same objects, so listeners aren't told about
  // a change that didn't happen.
  if (style.fill !== fill || style.stroke !== stroke) editor.setStyle(style);
  editor.lastGradient = followed(editor.lastGradient);
  gradientStopState.lastGradient = followed(gradientStopState.lastGradient);
}
