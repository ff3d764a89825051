import { arrangePieces } from './arrange-pieces';
import { type ClosedGaps, closeGaps } from './find-gaps';
import { PLANAR_EPS, type PlanarMap, type PlanarSegment } from './planar-types';
import { controlBox } from './segment-parts';
import { type Settlement, settleEnds } from './settle-ends';
import { tieKnots } from './tie-knots';
import { traceFaces } from './trace-faces';

/** What was found out on the way to a map. */
interface Steps {
  drawn: Settlement;
  gaps: ClosedGaps | null;
  settled: Settlement;
}

const stepsTo = new WeakMap<PlanarMap, Steps>();

export interface PlanarMapOptions {
  /** Loose ends that stop no further than that from another outline are joined to it, so that paint stops there too. */
  gap?: number;
  /** A map of nearly the same segments, by which the new one is found in less time. */
  before?: PlanarMap;
}

/** Divides the plane along the segments. Only after the geometry engine has loaded. */
export function buildPlanarMap(
  input: readonly PlanarSegment[],
  { gap = 0, before }: PlanarMapOptions = {},
): PlanarMap {
  const last = before && stepsTo.get(before);
  const segments = input.filter(hasExtent);
  const drawn = settleEnds(segments, last?.drawn);
  const closed = gap > 0 ? closeGaps(drawn.pieces, gap, last?.gaps ?? undefined) : null;
  const gaps = closed?.gaps ?? [];
  const settled = gaps.length ? settleEnds([...segments, ...gaps], last?.settled) : drawn;
  const arrangement = tieKnots(arrangePieces(settled.pieces));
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
