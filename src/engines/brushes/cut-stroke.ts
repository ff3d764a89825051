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

/** If the end of a piece is farther from the ends of its path than this, it is a cut. In points. */
const SAME_PLACE = 0.01;

/** The fields of a stroke that vary along its length. */
type ChangingStroke = Pick<AppearanceItem, 'brush' | 'brushPressure' | 'widthProfile'>;

/** A part of a path as fractions of its length. On closed paths, it can extend beyond the end. */
interface Stretch {
  from: number;
  share: number;
}

/**
 * Returns the fields that preserve the look of a piece cut out of a path: its own pressure, speed and widths,
 * without arrowheads at the cuts.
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

/** Returns the pressure, speed and widths of a piece cut out of a path. */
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

/** Returns the part of a path that an open piece covers, or null if the piece doesn't follow the path. */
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

/** Returns the items inside a part of a path, with positions relative to that part. */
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
