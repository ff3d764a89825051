/*
 * Connects the general paint and stroke width controls to dimensions, with the stroke standing for
 * the lines and the fill for the label. `applyDimensionStyle` turns a style patch into dimension
 * fields and merges them into the selected dimensions. `commonDimensionStyle` reads the same
 * fields back as paints, with their inks and swatch link.
 */
import type { StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { commonValue } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { besideColor, keptPaint, withPlainInks } from '../../engines/paint/kept-color';
import { selectedDimensions } from './dimension-choices';
import { changeDimensions } from './dimension-commands';
import { dimensionStyle, isDimension, type StoredStyle } from './dimension-record';

/**
 * Applies a stroke to the lines of selected dimensions and a fill to their labels. Returns whether only
 * dimensions are selected.
 */
export function applyDimensionStyle(
  editor: Editor,
  patch: StylePatch,
  coalesce: string | null = null,
): boolean {
  const { strokeWidth } = patch;
  const dimensions = selectedDimensions(editor);
  // A width that is missing, zero, negative or infinite spreads to nothing and leaves the line
  // width as it is.
  const change: StoredStyle = {
    ...colored('lineColor', editor, patch.stroke),
    ...colored('textColor', editor, patch.fill),
    ...(strokeWidth && strokeWidth > 0 && Number.isFinite(strokeWidth) && { lineWidth: strokeWidth }),
  };
  // A patch without a usable color or width also returns false, even if only dimensions are
  // selected.
  if (!dimensions.length || !Object.keys(change).length) return false;
  const isAlone = dimensions.length === editor.topSelection().length;
  changeInStep(editor.doc, 'Dimension Appearance', coalesce, () => {
    if (isAlone) editor.setStyle(patch as Partial<StyleFields>);
    changeDimensions(editor, 'Dimension Appearance', (_, style) => ({ dim: { ...style, ...change } }));
  });
  return isAlone;
}

/** Returns the value for the paint controls while only dimensions are selected. */
export function commonDimensionStyle(editor: Editor, key: string): unknown {
  const selected = editor.selectedNodes();
  if (!selected.length || !selected.every(isDimension)) return undefined;
  const styles = selected.map(({ dim }) => dimensionStyle(dim));
  if (key === 'stroke')
    return commonValue(styles.map(style => keptPaint(style.lineColor, style.lineColorFields)));
  if (key === 'fill')
    return commonValue(styles.map(style => keptPaint(style.textColor, style.textColorFields)));
  return key === 'strokeWidth' ? commonValue(styles.map(({ lineWidth }) => lineWidth)) : undefined;
}

function colored(
  key: 'lineColor' | 'textColor',
  { doc }: Editor,
  paint: Paint | null | undefined,
): StoredStyle {
  // Dimension colors can only be solid. Null, a missing paint or another type gives no fields, so
  // the current color stays.
  if (paint?.type !== 'solid') return {};
  const color = withPlainInks(doc, paint);
  // Both keys are set together, so that the inks and swatch link of the previous color are
  // overwritten along with it.
  return { [key]: color.color, [`${key}Fields`]: besideColor(color) };
}
