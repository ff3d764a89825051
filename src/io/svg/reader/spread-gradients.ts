import type { GradientPaint, GradientStop } from '../../../core/document/paint-types';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import type { SvgSource } from './svg-source';

const MAX_PERIODS = 200;

/**
 * Gradients of the program end with their last colour. One that goes on by repeating itself becomes a longer one, whose
 * stops say it as often as the painted shape shows it.
 */
export function spreadGradient(
  source: SvgSource,
  paint: GradientPaint,
  method: string | null,
  bbox: Rect | null,
  ctm: Matrix,
): GradientPaint {
  const isReflected = method === 'reflect';
  if (!bbox || !(isReflected || method === 'repeat')) return paint;
  const [from, to] = shownRange(paint, bbox, ctm);
  if (from >= 0 && to <= 1) return paint;
  const count = to - from;
  if (!(count <= MAX_PERIODS)) {
    source.art.warn('Repeating gradients were imported as padded gradients.');
    return paint;
  }
  const stops: GradientStop[] = [];
  for (let period = from; period < to; period++) {
    const isTurned = isReflected && period % 2 !== 0;
    for (const stop of isTurned ? paint.stops.toReversed() : paint.stops) {
      const at = period - from + (isTurned ? 1 - stop.offset : stop.offset);
      stops.push({ ...stop, offset: Math.round((at / count) * 1e5) / 1e5 });
    }
  }
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0 } = paint;
  const along = (periods: number) => ({ x: x1 + periods * (x2 - x1), y: y1 + periods * (y2 - y1) });
  const [start, end] = [along(from), along(to)];
  const longer = { ...paint, stops, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  if (longer.type === 'radial') {
    if (longer.focal) longer.focal = [longer.focal[0] / count, longer.focal[1] / count];
    if (longer.focalRadius) longer.focalRadius /= count;
  }
  return longer;
}

/** The first period that the shape shows and the one after its last; an ellipse begins at its centre. */
function shownRange(paint: GradientPaint, { x, y, w, h }: Rect, ctm: Matrix): [number, number] {
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0 } = paint;
  const [vx, vy] = [x2 - x1, y2 - y1];
  const length = vx * vx + vy * vy;
  if (!length) return [0, 1];
  const places = [x, x + w].flatMap(px =>
    [y, y + h].map(py => {
      const corner = applyMatrix(ctm, px, py);
      const [dx, dy] = [corner.x - x1, corner.y - y1];
      const along = (dx * vx + dy * vy) / length;
      if (paint.type === 'linear') return along;
      return Math.hypot(along, (dy * vx - dx * vy) / length / (paint.aspect ?? 1));
    }),
  );
  const first = paint.type === 'linear' ? Math.floor(Math.min(...places) + 1e-9) : 0;
  return [first, Math.ceil(Math.max(...places) - 1e-9)];
}
