/*
 * Makes a swatch from the paint in focus. The paint is detached from other swatches, converted to
 * CMYK if the document calls for it, given a name, and offered in the options dialog or used
 * directly. Adding the swatch and linking the focused paint to it share one transaction.
 */
import { loadOnce } from '../../base/load-once';
import type { Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { applyStyleToSelection } from '../../editing/operations/apply-paint';
import { MIXED } from '../../engines/paint/paint';
import { addSwatch, colorSwatchName, paintFromSwatch, swatchById } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { focusedPaint, shownPaintColor } from '../focus/focused-paint';
import { convertPaintColorMode } from '../recolor/convert-color-mode';

const dialog = loadOnce(() => import('./swatch-options-dialog'));

/**
 * Creates a swatch from the focused paint and returns its id. Opens the options dialog first, unless `direct`
 * is set. A global color is applied to the focused paint, which links it to the swatch.
 */
export async function newSwatchDialog(app: App, { direct = false } = {}): Promise<string | null> {
  const { editor } = app;
  if (!editor) return null;
  const { key, paint } = focusedPaint(editor);
  // Mixed or missing paints can't be stored, so the color shown for them is used as a solid paint.
  const shown: Paint =
    paint && paint !== MIXED ? paint : { type: 'solid', ...shownPaintColor(editor, key, paint) };
  // Removes links to other swatches.
  const own = paintFromSwatch({ id: '', name: '', paint: shown })!;
  // Only solid colors are converted in CMYK documents. Gradients and patterns keep their colors.
  const isInk = editor.doc.root.colorMode === 'CMYK' && own.type === 'solid';
  const proposed = isInk ? convertPaintColorMode(own, 'cmyk') : own;
  const proposal = { name: nameFor(proposed), paint: proposed, ...(isInk && { mode: 'cmyk' as const }) };
  const swatch = direct ? proposal : await askForOptions(app, proposal);
  // Covers both canceling and a switch to another document during the dialog.
  if (!swatch || app.editor !== editor) return null;
  return editor.doc.transact('New Swatch', () => {
    const id = addSwatch(editor.doc, swatch);
    // Reads the stored swatch back, because the link needs its new id, which the proposal lacks.
    const added = swatchById(editor.doc, id)!;
    if (added.global && added.paint.type === 'solid')
      applyStyleToSelection(editor, { [key]: paintFromSwatch(added) }, 'New Swatch');
    return id;
  });
}

async function askForOptions(app: App, proposal: Pick<Swatch, 'name' | 'paint'>) {
  const { openSwatchOptions } = await dialog();
  // The dialog expects a whole swatch, so an empty id fills in until `addSwatch` returns the real
  // one.
  return openSwatchOptions(app, { title: 'New Swatch', swatch: { id: '', ...proposal } });
}

function nameFor(paint: Paint): string {
  if (paint.type === 'solid') return colorSwatchName(paint);
  return paint.type === 'pattern' ? 'New Pattern Swatch' : 'New Gradient Swatch';
}
