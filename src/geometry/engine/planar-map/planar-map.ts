import { arrangePieces } from './arrange-pieces';
import { findGapSegments } from './find-gaps';
import { PLANAR_EPS, type PlanarMap, type PlanarSegment } from './planar-types';
import { controlBox } from './segment-parts';
import { settleEnds } from './settle-ends';
import { traceFaces } from './trace-faces';

/**
 * Divides the plane along the segments. With a `gap` above 0, loose ends that stop no further than that from
 * another outline are joined to it, so that paint stops there too. Only after the geometry engine has loaded.
 */
export function buildPlanarMap(input: readonly PlanarSegment[], { gap = 0 } = {}): PlanarMap {
  const segments = input.filter(hasExtent);
  let pieces = settleEnds(segments);
  const gaps = gap > 0 ? findGapSegments(pieces, gap) : [];
  if (gaps.length) pieces = settleEnds([...segments, ...gaps]);
  const arrangement = arrangePieces(pieces);
  const { vertices, edges } = arrangement;
  return { vertices, edges, ...traceFaces(arrangement), gaps };
}

function hasExtent({ c }: PlanarSegment): boolean {
  if (!c.every(Number.isFinite)) return false;
  const [left, top, right, bottom] = controlBox(c);
  return right - left + bottom - top > PLANAR_EPS / 2;
}
