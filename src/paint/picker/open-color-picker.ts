import { deepEqual } from '../../base/equal';
import { loadOnce } from '../../base/load-once';
import { isGradientPaint } from '../../engines/paint/gradient';
import { MIXED } from '../../engines/paint/paint';
import { swatchesOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { applyColorToFocusedPaint, focusedPaint, shownPaintColor } from '../focus/focused-paint';

const dialog = loadOnce(() => import('./color-picker-dialog'));

/**
 * Opens the color picker for the fill or stroke of the selection. In a gradient it edits the selected stop.
 */
export async function openColorPicker(app: App, which: 'fill' | 'stroke' = 'fill'): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  editor.focusPaint = which;
  editor.emit('style');
  const { paint } = focusedPaint(editor);
  const isOneColor = paint !== MIXED && (paint?.type === 'solid' || isGradientPaint(paint));
  const value = shownPaintColor(editor, which, paint);
  const { openColorPickerDialog } = await dialog();
  const color = await openColorPickerDialog(app, value, swatchesOf(editor.doc));
  // Ignore the result if the user has switched to another document.
  if (!color || app.editor !== editor) return;
  // An unchanged color keeps its swatch, tint and opacity.
  if (isOneColor && deepEqual(color, value)) return;
  applyColorToFocusedPaint(editor, color, null, { forceSolid: !isGradientPaint(paint) });
}
