import { isEqual } from '../../base/equal';
import { loadOnce } from '../../base/load-once';
import { isGradientPaint } from '../../engines/paint/gradient';
import { MIXED } from '../../engines/paint/paint';
import { swatchesOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { applyColorToFocusedPaint, focusedPaint, shownPaintColor } from '../focus/focused-paint';

const dialog = loadOnce(() => import('./color-picker-dialog'));

/** Picks the fill or stroke colour of the selection in a dialog; in a gradient that of the selected stop. */
export async function openColorPicker(app: App, which: 'fill' | 'stroke' = 'fill'): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  editor.focusPaint = which;
  editor.emit('style');
  const { paint } = focusedPaint(editor);
  const isOneColor = paint !== MIXED && (paint?.type === 'solid' || isGradientPaint(paint));
  const value = shownPaintColor(editor, which, paint);
  const { openColorPickerDialog } = await dialog();
  const color = await openColorPickerDialog(app, { value, swatches: swatchesOf(editor.doc) });
  // Whoever has changed to another document meanwhile doesn't mean that one.
  if (!color || app.editor !== editor) return;
  // What has the colour already keeps its swatch, tint and opacity.
  if (isOneColor && isEqual(color, value)) return;
  applyColorToFocusedPaint(editor, color, null, { forceSolid: !isGradientPaint(paint) });
}
