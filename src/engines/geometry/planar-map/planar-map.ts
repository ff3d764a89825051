import { arrangeSegments } from './arrange-segments';
import { type ClosedGaps, findGapSegments } from './find-gaps';
import { PLANAR_EPS, type PlanarMap, type PlanarSegment } from './planar-types';
import { controlBox } from './segment-parts';
import { type Settlement, settleEnds } from './settle-ends';
import { tieKnots } from './tie-knots';
import { traceFaces } from './trace-faces';

/** Intermediate results that the next map reuses. */
interface Steps {
  drawn: Settlement;
  gaps: ClosedGaps | null;
  settled: Settlement;
}

const stepsTo = new WeakMap<PlanarMap, Steps>();

export interface PlanarMapOptions {
  /** Loose ends within this distance of another outline are joined to it, so that paint stops there. */
  gap?: number;
  /** A map of nearly the same segments, which makes building the new one faster. */
  before?: PlanarMap;
}

/** Divides the plane along the segments. Throws if the geometry engine isn't loaded. */
export function buildPlanarMap(
  input: readonly PlanarSegment[],
  { gap = 0, before }: PlanarMapOptions = {},
): PlanarMap {
  const last = before && stepsTo.get(before);
  const segments = input.filter(hasExtent);
  const drawn = settleEnds(segments, last?.drawn);
  const closed = gap > 0 ? findGapSegments(drawn.pieces, gap, last?.gaps ?? undefined) : null;
  const gaps = closed?.gaps ?? [];
  const settled = gaps.length ? settleEnds([...segments, ...gaps], last?.settled) : drawn;
  const arrangement = tieKnots(arrangeSegments(settled.pieces));
  const { vertices, edges } = arrangement;
  const map: PlanarMap = { vertices, edges, ...traceFaces(arrangement), gaps };
  stepsTo.set(map, { drawn, gaps: closed, settled });
  return map;
}

function hasExtent({ c }: PlanarSegment): boolean {
  if (!c.every(Number.isFinite)) return false;
  const [left, top, right, bottom] = controlBox(c);
  return right - left + bottom - top > PLANAR_EPS / 2;
}
