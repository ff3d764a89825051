import { arrangeSegments } from './arrange-segments';
import { findGapSegments } from './find-gaps';
import { controlBox } from './intersect-cubics';
import { PLANAR_EPS, type PlanarMap, type PlanarSegment } from './planar-types';
import { traceFaces } from './trace-faces';

/**
 * Divides the plane along the segments. With a `gap` above 0, loose ends that stop no further than that from
 * another outline are joined to it, so that paint stops there too.
 */
export function buildPlanarMap(input: readonly PlanarSegment[], { gap = 0 } = {}): PlanarMap {
  const segments = input.filter(hasExtent);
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
