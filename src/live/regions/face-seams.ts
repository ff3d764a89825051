import { unionRect } from '../../core/bounds/rects';
import type { Paint } from '../../core/document/paint-types';
import type { Rect } from '../../core/geometry/types';
import { isGradientPaint } from '../../engines/paint/gradient';
import type { RegionPaint } from './region-paint';
import type { EdgeStyle } from './region-records';
import { type StrokeChain, strokeChains } from './stroke-chains';

/** In points, for drawings of up to `SMALL` points. */
const SEAM_WIDTH = 1.5;
/** Larger drawings are seen from farther away, where a pixel covers more of them. */
const SMALL = 500;

const NOTHING: EdgeStyle = { stroke: null, strokeWidth: 0 };

/** Lines below the borders between faces. */
export interface Seams {
  lines: readonly StrokeChain[];
  /** The outline of all opaque faces together, outside of which the lines would be visible. */
  around: readonly StrokeChain[];
}

/**
 * Returns lines to draw below the borders between opaque faces, in the color of one of them. Without them,
 * antialiasing would let the page show through, also beside a thin stroke.
 */
export function faceSeams({ map, fills, strokes }: RegionPaint): Seams {
  const { edges, faces, faceOfHalf } = map;
  const isCovered = fills.map(isOpaque);
  const covers = (half: number) => faceOfHalf[half] >= 0 && isCovered[faceOfHalf[half]];
  const strokeWidth = seamWidth(faces.map(({ outline }) => outline.bounds));
  const styles = new Map<string, EdgeStyle>();
  const seams = edges.map(({ id }) => {
    const [left, right] = [faceOfHalf[2 * id], faceOfHalf[2 * id + 1]];
    if (left === right || !covers(2 * id) || !covers(2 * id + 1)) return null;
    if (hidesBorder(strokes[id], strokeWidth)) return null;
    const solid = [fills[left], fills[right]].find(fill => fill?.type === 'solid');
    if (solid?.type !== 'solid') return null;
    const { color } = solid;
    if (!styles.has(color)) styles.set(color, { stroke: { type: 'solid', color }, strokeWidth });
    return styles.get(color)!;
  });
  if (!styles.size) return { lines: [], around: [] };
  const rim = edges.map(({ id }) => (covers(2 * id) === covers(2 * id + 1) ? null : NOTHING));
  return { lines: strokeChains(map, seams), around: strokeChains(map, rim) };
}

/** Returns a width that changes only in large steps, so that most lines stay the same during a drag. */
function seamWidth(boxes: readonly Rect[]): number {
  const all = boxes.reduce<Rect | null>(unionRect, null);
  const size = all ? Math.max(all.w, all.h) : 0;
  return SEAM_WIDTH * 2 ** Math.max(0, Math.ceil(Math.log2(size / SMALL)));
}

/** Whether a stroke is wide enough to hide what shows through the border below it. */
function hidesBorder(style: EdgeStyle | null, width: number): boolean {
  return !!style && style.strokeWidth >= width / 3 && !style.dash?.length && isOpaque(style.stroke);
}

function isOpaque(fill: Paint | null): boolean {
  if (fill?.type === 'solid') return (fill.opacity ?? 1) === 1;
  return isGradientPaint(fill) && fill.stops.every(({ opacity = 1 }) => opacity === 1);
}
