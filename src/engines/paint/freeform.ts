import { clamp } from '../../base/numbers';
import type { FreeformPaint, FreeformPoint, Paint } from '../../core/document/paint-types';
import { mixColors } from './color';
import { recolored } from './gradient-edits';

/** A changed freeform gradient, and the index of its new point. */
export interface PointEdit {
  paint: FreeformPaint;
  index: number;
}

export function isFreeformPaint(paint: Paint | string | null | undefined): paint is FreeformPaint {
  return typeof paint === 'object' && paint?.type === 'freeform';
}

/**
 * Adds a color point. In lines mode, it extends the line that ends at the point `after`, or starts a new one
 * there.
 */
export function addFreeformPoint(
  paint: FreeformPaint,
  u: number,
  v: number,
  color: string,
  after: number | undefined,
): PointEdit {
  const index = paint.points.length;
  const points = [...paint.points, { x: clamp(u, 0, 1), y: clamp(v, 0, 1), color, spread: 0 }];
  const joins = paint.mode === 'lines' && after !== undefined && !!paint.points[after];
  const lines = joins ? joinedLines(paint.lines ?? [], after, index) : paint.lines;
  return { paint: { ...paint, points, ...(lines && { lines }) }, index };
}

/** Inserts a point on a line between its positions `k` and `k + 1`. Colors along the line stay the same. */
export function insertFreeformPoint(
  paint: FreeformPaint,
  line: number,
  k: number,
  t: number,
): PointEdit | null {
  const indexes = paint.lines?.[line];
  const a = paint.points[indexes?.[k] ?? -1];
  const b = paint.points[indexes?.[k + 1] ?? -1];
  if (!indexes || !a || !b) return null;
  const index = paint.points.length;
  const point: FreeformPoint = {
    x: a.x + (b.x - a.x) * t,
    y: a.y + (b.y - a.y) * t,
    color: mixColors(a.color, b.color, t),
    spread: 0,
  };
  if (a.opacity !== undefined || b.opacity !== undefined) {
    const [from, to] = [a.opacity ?? 1, b.opacity ?? 1];
    point.opacity = from + (to - from) * t;
  }
  const lines = paint.lines!.with(line, indexes.toSpliced(k + 1, 0, index));
  return { paint: { ...paint, points: [...paint.points, point], lines }, index };
}

export function updateFreeformPoint(
  paint: FreeformPaint,
  index: number,
  patch: Partial<FreeformPoint>,
): FreeformPaint {
  const points = paint.points.map((point, i) => (i === index ? recolored(point, patch) : point));
  return { ...paint, points };
}

/** Removes a point unless it is the last one. */
export function removeFreeformPoint(paint: FreeformPaint, index: number): FreeformPaint {
  if (paint.points.length <= 1 || !paint.points[index]) return paint;
  const points = paint.points.toSpliced(index, 1);
  if (!paint.lines) return { ...paint, points };
  const lines = paint.lines
    .map(line => line.flatMap(i => (i === index ? [] : i > index ? i - 1 : i)))
    .filter(line => line.length > 1);
  return { ...paint, points, lines };
}

function joinedLines(lines: number[][], after: number, added: number): number[][] {
  const ending = lines.findIndex(line => line.at(-1) === after);
  if (ending >= 0) return lines.with(ending, [...lines[ending], added]);
  const starting = lines.findIndex(line => line[0] === after);
  if (starting >= 0) return lines.with(starting, [added, ...lines[starting]]);
  return [...lines, [after, added]];
}
