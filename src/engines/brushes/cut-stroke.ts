import { roundTo } from '../../base/numbers';
import type { AppearanceItem, Node, NodePatch } from '../../core/document/node';
import { arcLengthSampler } from '../../core/geometry/arc-length';
import { applyLiveCorners } from '../../core/geometry/corners';
import { subpathLength } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';
import { keptArrowheads, type PieceEnds } from '../paint/arrowheads';
import type { StrokeSamples } from './brush';
import { sampleProfile } from './brush-values';
import { isUniformProfile, normalizeWidthProfile, type WidthProfile, widthProfileAt } from './width-profile';

/** Farther from an end of its path, in points, the end of a piece is a cut. */
const SAME_PLACE = 0.01;

/** What is said of places along a stroke. */
type ChangingStroke = Pick<AppearanceItem, 'brush' | 'brushPressure' | 'widthProfile'>;

/** A part of a path, in shares of its length; on a closed one it may go on beyond the end. */
interface Stretch {
  from: number;
  share: number;
}

/**
 * What has a piece that was cut out of a path look as it did there: pressure, speed and widths of its own stretch, and no
 * arrowheads where it was cut.
 */
export function cutStroke(path: Node, piece: Subpath): NodePatch {
  const heads = keptArrowheads(path, endsOf(path, piece));
  return { ...heads, ...cutWidths({ ...path, ...heads } as Node, piece) };
}

function endsOf(node: Node, { anchors, closed }: Subpath): PieceEnds {
  if (node.type !== 'path' || node.closed || closed || !anchors.length) return { start: null, end: null };
  const ends = { start: node.anchors[0], end: node.anchors[node.anchors.length - 1] };
  const same = ({ x, y }: Anchor) =>
    (['start', 'end'] as const).find(end => Math.hypot(ends[end].x - x, ends[end].y - y) < SAME_PLACE) ??
    null;
  return { start: same(anchors[0]), end: same(anchors[anchors.length - 1]) };
}

/** The pressure, speed and widths that a piece had as a part of its path. */
export function cutWidths(node: Node, piece: Subpath): NodePatch {
  const strokes: ChangingStroke[] = [node, ...(node.appearance ?? [])];
  const changes = strokes.some(
    ({ brush, brushPressure, widthProfile }) => brush?.velocity || brushPressure || widthProfile,
  );
  const stretch = changes && stretchOf(node, piece);
  if (!stretch) return {};
  const { appearance } = node;
  return {
    ...cut(node, stretch),
    ...(appearance && { appearance: appearance.map(item => ({ ...item, ...cut(item, stretch) })) }),
  };
}

function cut({ brush, brushPressure, widthProfile }: ChangingStroke, stretch: Stretch): ChangingStroke {
  return {
    ...(brush?.velocity && { brush: { ...brush, velocity: cutSamples(brush.velocity, stretch) } }),
    ...(brushPressure && { brushPressure: cutSamples(brushPressure, stretch) }),
    ...(widthProfile && { widthProfile: cutProfile(widthProfile, stretch) }),
  };
}

/** Which part of a path an open piece is; null when it doesn't run along the path. */
function stretchOf(node: Node, { anchors, closed }: Subpath): Stretch | null {
  if (node.type !== 'path' || closed || anchors.length < 2) return null;
  const path = arcLengthSampler(applyLiveCorners(node.anchors, node.closed), node.closed);
  if (!(path.length > 0)) return null;
  const [from, to] = [anchors[0], anchors[anchors.length - 1]].map(
    ({ x, y }) => path.nearest(x, y).s / path.length,
  );
  const length = Math.min(1, subpathLength(anchors, false) / path.length);
  const share = [to - from, ...(node.closed ? [to - from + 1] : [])].find(
    each => each > 0 && Math.abs(each - length) < 0.02,
  );
  return share ? { from, share } : null;
}

const endOf = ({ from, share }: Stretch) => (from + share > 1 ? from + share - 1 : from + share);

/** What lies inside of the stretch, at its places there. */
function inside<T>(items: readonly T[], placeOf: (item: T) => number, { from, share }: Stretch) {
  return [0, 1].flatMap(round =>
    items.flatMap(item => {
      const place = (placeOf(item) + round - from) / share;
      return place > 1e-4 && place < 1 - 1e-4 ? [{ item, place }] : [];
    }),
  );
}

function cutSamples(samples: StrokeSamples, stretch: Stretch): StrokeSamples {
  const valueAt = sampleProfile(samples);
  const kept = inside(samples, ([place]) => place, stretch);
  return [
    [0, roundTo(valueAt(stretch.from), 3)],
    ...kept.map(({ item, place }) => [roundTo(place, 4), item[1]] as const),
    [1, roundTo(valueAt(endOf(stretch)), 3)],
  ];
}

function cutProfile(profile: WidthProfile, stretch: Stretch): WidthProfile | undefined {
  const widthsAt = widthProfileAt(profile);
  const kept = inside(normalizeWidthProfile(profile), ({ t }) => t, stretch);
  const points = [
    { t: 0, ...widthsAt(stretch.from) },
    ...kept.map(({ item, place }) => ({ ...item, t: place })),
    { t: 1, ...widthsAt(endOf(stretch)) },
  ];
  return isUniformProfile(points) ? undefined : points;
}
