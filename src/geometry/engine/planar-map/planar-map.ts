import { turningPoint } from '../../../core/geometry/cubic';
import { isStraightSegment } from '../../../core/geometry/curves';
import { arrangeSegments } from './arrange-segments';
import { findGapSegments } from './find-gaps';
import { controlBox } from './intersect-cubics';
import { PLANAR_EPS, type PlanarMap, type PlanarSegment, SEGMENT_EPS } from './planar-types';
import { traceFaces } from './trace-faces';

/**
 * Divides the plane along the segments. With a `gap` above 0, loose ends that stop no further than that from
 * another outline are joined to it, so that paint stops there too.
 */
export function buildPlanarMap(input: readonly PlanarSegment[], { gap = 0 } = {}): PlanarMap {
  const segments = input.filter(hasExtent).map(unfold);
  let arrangement = arrangeSegments(segments);
  const gaps = gap > 0 ? findGapSegments(arrangement, gap) : [];
  if (gaps.length) arrangement = arrangeSegments([...segments, ...gaps]);
  return { ...arrangement, ...traceFaces(arrangement), gaps };
}

function hasExtent({ c }: PlanarSegment): boolean {
  if (!c.every(Number.isFinite)) return false;
  const [left, top, right, bottom] = controlBox(c);
  return right - left + bottom - top > PLANAR_EPS / 2;
}

/**
 * A straight line with long handles may run back over itself. The line from its farthest point on one side to that on
 * the other covers the same places once.
 */
function unfold(segment: PlanarSegment): PlanarSegment {
  const [x0, y0, x1, y1, x2, y2, x3, y3] = segment.c;
  const chord = Math.hypot(x3 - x0, y3 - y0);
  if (chord <= PLANAR_EPS || isStraightSegment(segment.c)) return segment;
  const dx = (x3 - x0) / chord;
  const dy = (y3 - y0) / chord;
  const isLine = [x1 - x0, x2 - x0].every((x, i) => {
    return Math.abs(x * dy - ((i ? y2 : y1) - y0) * dx) <= SEGMENT_EPS;
  });
  if (!isLine) return segment;
  const along = [0, (x1 - x0) * dx + (y1 - y0) * dy, (x2 - x0) * dx + (y2 - y0) * dy, chord] as const;
  const turns = [turningPoint(...along, 1), turningPoint(...along, -1)];
  const from = Math.min(0, ...turns);
  const to = Math.max(chord, ...turns);
  const start = [x0 + from * dx, y0 + from * dy] as const;
  const end = [x0 + to * dx, y0 + to * dy] as const;
  return { ...segment, c: [...start, ...start, ...end, ...end] };
}
