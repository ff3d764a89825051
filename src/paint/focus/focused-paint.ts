import type {
  ColorFields,
  FreeformPaint,
  GradientPaint,
  Mixed,
  Paint,
  SolidPaint,
} from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import {
  applyStyleToSelection,
  commonStyleValue,
  FIRST_COLORS,
  rememberSolid,
} from '../../editing/operations/apply-paint';
import { type ChosenColor, chosenColor } from '../../engines/paint/chosen-color';
import { isFreeformPaint, updateFreeformPoint } from '../../engines/paint/freeform';
import { isGradientPaint } from '../../engines/paint/gradient';
import { namedInks, printsPlainBlack } from '../../engines/paint/named-inks';
import { MIXED } from '../../engines/paint/paint';
import type { PickedColor } from '../../engines/paint/picker-color';
import { withoutSwatch, withStopColor } from '../../engines/paint/swatch-link';
import { selectedStop } from './gradient-stop-state';

/**
 * The paint that all color controls edit: the fill or stroke of the selection, or of new artwork. In a
 * gradient they edit only the selected stop or color point.
 */
export interface FocusedPaint {
  key: 'fill' | 'stroke';
  paint: Paint | Mixed | null;
}

let lastKey = 0;

/**
 * Returns a new key for one continuous edit. Changes with the same key become one undo step and one recent
 * color.
 */
export function newCoalesceKey(prefix: string): string {
  return `${prefix}-${++lastKey}`;
}

export function focusedPaint(editor: Editor): FocusedPaint {
  const key = editor.focusPaint ?? 'fill';
  return { key, paint: commonStyleValue(editor, key) };
}

/**
 * Returns the color that controls show for a paint, with its unconverted CMYK values. For a paint without a
 * color, returns the last solid color used there.
 */
export function shownPaintColor(
  editor: Editor,
  key: 'fill' | 'stroke',
  paint: Paint | Mixed | null,
): ChosenColor {
  const shown = selectedColor(paint) ?? editor.lastSolid?.[key] ?? { color: FIRST_COLORS[key] };
  return chosenColor({ color: shown.color, cmyk: namedInks(shown, printsPlainBlack(editor.doc)) });
}

/**
 * Returns the color of a paint that the controls edit. Undefined for mixed paints and for those without a
 * color.
 */
export function selectedColor(paint: Paint | Mixed | null): ColorFields | undefined {
  if (!paint || paint === MIXED) return undefined;
  if (paint.type === 'solid') return paint;
  if (isGradientPaint(paint)) return paint.stops[selectedStop(paint.stops)] ?? { color: '#000000' };
  return isFreeformPaint(paint) ? paint.points[selectedStop(paint.points)] : undefined;
}

/**
 * Applies a color to the selected stop or point of a gradient, or replaces the focused paint with a solid
 * color. With `forceSolid`, gradients are replaced too.
 */
export function applyColorToFocusedPaint(
  editor: Editor,
  color: PickedColor,
  coalesce: string | null = null,
  { forceSolid = false } = {},
): void {
  const { key, paint } = focusedPaint(editor);
  const recolored = forceSolid ? null : withSelectedColor(paint, color);
  const { swatchId } = color;
  const plain: SolidPaint = { type: 'solid', ...chosenColor(color), ...(swatchId && { swatchId }) };
  if (!recolored) rememberSolid(editor, key, plain);
  applyStyleToSelection(editor, { [key]: recolored ?? plain }, paintLabel(key), coalesce);
}

/** The undo text for a change of color. */
export function paintLabel(key: 'fill' | 'stroke'): string {
  return key === 'fill' ? 'Fill Color' : 'Stroke Color';
}

/**
 * Returns the gradient with a new color for its selected stop or point, not linked to a swatch. Returns null
 * for any other paint.
 */
export function withSelectedColor(
  paint: Paint | Mixed | null,
  color: PickedColor,
): GradientPaint | FreeformPaint | null {
  if (isGradientPaint(paint)) return withStopColor(paint, selectedStop(paint.stops), color, color.swatchId);
  if (!isFreeformPaint(paint) || !paint.points.length) return null;
  return withoutSwatch(updateFreeformPoint(paint, selectedStop(paint.points), chosenColor(color)));
}
