import type { Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { App } from '../../shell/app/app';
import { applyStyleToSelection } from '../../tools/operations/apply-paint';
import { focusedPaint, shownPaintColor } from '../focus/focused-paint';
import { MIXED } from '../model/paint';
import { addSwatch, colorSwatchName, paintFromSwatch, swatchById } from '../model/swatches';

/**
 * Makes a swatch of the focused paint and answers its id. It is named and set up in a dialog, unless it is wanted
 * `direct`. A global colour is given to the selection at once, so that it follows the new swatch.
 */
export async function newSwatchDialog(app: App, { direct = false } = {}): Promise<string | null> {
  const { editor } = app;
  if (!editor) return null;
  const { key, paint } = focusedPaint(editor);
  const shown: Paint =
    paint && paint !== MIXED ? paint : { type: 'solid', ...shownPaintColor(editor, key, paint) };
  // As a swatch that is linked to nothing gives it.
  const own = paintFromSwatch({ id: '', name: '', paint: shown })!;
  const proposal = { name: nameFor(own), paint: own };
  const swatch = direct ? proposal : await askForOptions(app, proposal);
  if (!swatch || app.editor !== editor) return null;
  return editor.doc.transact('New Swatch', () => {
    const id = addSwatch(editor.doc, swatch);
    const added = swatchById(editor.doc, id)!;
    if (added.global && added.paint.type === 'solid')
      applyStyleToSelection(editor, { [key]: paintFromSwatch(added) }, 'New Swatch');
    return id;
  });
}

async function askForOptions(app: App, proposal: Pick<Swatch, 'name' | 'paint'>) {
  const { openSwatchOptions } = await import('./swatch-options-dialog');
  return openSwatchOptions(app, { title: 'New Swatch', swatch: { id: '', ...proposal } });
}

function nameFor(paint: Paint): string {
  if (paint.type === 'solid') return colorSwatchName(paint);
  return paint.type === 'pattern' ? 'New Pattern Swatch' : 'New Gradient Swatch';
}
