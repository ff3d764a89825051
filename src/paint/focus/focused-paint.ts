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
 * What all colour controls edit: the fill or stroke of the selection, or of new artwork, and inside a gradient the one
 * stop or colour point that is selected there.
 */
export interface FocusedPaint {
  key: 'fill' | 'stroke';
  paint: Paint | Mixed | null;
}

let lastKey = 0;

/** A key for one continuous edit: all its changes together become one undo step and one recent colour. */
export function newCoalesceKey(prefix: string): string {
  return `${prefix}-${++lastKey}`;
}

export function focusedPaint(editor: Editor): FocusedPaint {
  const key = editor.focusPaint ?? 'fill';
  return { key, paint: commonStyleValue(editor, key) };
}

/**
 * The colour that controls show for a paint, with the inks that it is printed with as they are; for a paint without any
 * colour, the last one that stood in its place.
 */
export function shownPaintColor(
  editor: Editor,
  key: 'fill' | 'stroke',
  paint: Paint | Mixed | null,
): ChosenColor {
  const shown = selectedColor(paint) ?? editor.lastSolid?.[key] ?? { color: FIRST_COLORS[key] };
  return chosenColor({ color: shown.color, cmyk: namedInks(shown, printsPlainBlack(editor.doc)) });
}

/** The one colour that controls edit of a paint; nothing for one without any, and for several paints. */
export function selectedColor(paint: Paint | Mixed | null): ColorFields | undefined {
  if (!paint || paint === MIXED) return undefined;
  if (paint.type === 'solid') return paint;
  if (isGradientPaint(paint)) return paint.stops[selectedStop(paint.stops)] ?? { color: '#000000' };
  return isFreeformPaint(paint) ? paint.points[selectedStop(paint.points)] : undefined;
}

/**
 * Gives the focused paint a colour: the selected stop or point of a gradient, else all of the paint, which becomes a
 * plain colour. With `forceSolid` gradients do, too.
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

/** The undo text of a change of colour. */
export function paintLabel(key: 'fill' | 'stroke'): string {
  return key === 'fill' ? 'Fill Color' : 'Stroke Color';
}

/** A gradient whose selected stop or point has another colour of its own; null for any other paint. */
export function withSelectedColor(
  paint: Paint | Mixed | null,
  color: PickedColor,
): GradientPaint | FreeformPaint | null {
  if (isGradientPaint(paint)) return withStopColor(paint, selectedStop(paint.stops), color, color.swatchId);
  if (!isFreeformPaint(paint) || !paint.points.length) return null;
  return withoutSwatch(updateFreeformPoint(paint, selectedStop(paint.points), chosenColor(color)));
}
