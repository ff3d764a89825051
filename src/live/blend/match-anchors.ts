import { clamp, lerp } from '../../base/numbers';
import { arcLengthSampler } from '../../core/geometry/arc-length';
import {
  cubicPoint,
  insertAnchorAt,
  isStraightSegment,
  makeAnchor,
  nearestOnSegment,
  reverseAnchors,
  segmentAt,
  segmentCount,
  segmentLength,
  signedArea,
  subpathBounds,
  transformAnchors,
} from '../../core/geometry/curves';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';
import { PLACES, type SharedAnchors, shareAnchors, turned } from './share-anchors';

/** Outlines with more anchors are matched by their lengths alone, which is quicker. */
const MOST_ANCHORS = 200;

/**
 * Two outlines with equally many anchors, paired so that each anchor has its like, or a place between the others'. It
 * makes no difference where the outlines stand, how large they are and which way round they run.
 */
export function matchAnchors(a: Subpath, b: Subpath): [Anchor[], Anchor[]] {
  const closed = a.closed && b.closed;
  const to = closed && isOpposite(a.anchors, b.anchors) ? reverseAnchors(b.anchors) : b.anchors;
  if (a.anchors.length <= to.length) return padded(a.anchors, to, closed);
  const [other, own] = padded(to, a.anchors, closed);
  // The steps begin where the first object does.
  const first = own.indexOf(a.anchors[0]);
  return [turned(own, first), turned(other, first)];
}

/** Anchors between two matched lists. */
export function lerpAnchors(a: readonly Anchor[], b: readonly Anchor[], t: number): Anchor[] {
  const between = new Array<Anchor>(a.length);
  for (let i = 0; i < a.length; i++) {
    const [from, to] = [a[i], b[i]];
    between[i] = {
      x: lerp(from.x, to.x, t),
      y: lerp(from.y, to.y, t),
      ix: lerp(from.ix, to.ix, t),
      iy: lerp(from.iy, to.iy, t),
      ox: lerp(from.ox, to.ox, t),
      oy: lerp(from.oy, to.oy, t),
    };
  }
  return between;
}

function isOpposite(a: readonly Anchor[], b: readonly Anchor[]): boolean {
  return signedArea(a) * signedArea(b) < 0;
}

/** The shorter outline with as many anchors as the longer one has, and that one begun at the anchor that fits. */
function padded(short: readonly Anchor[], long: readonly Anchor[], closed: boolean): [Anchor[], Anchor[]] {
  if (short.length < 2) return [long.map(() => short[0]), [...long]];
  const [from, to] = [inUnitBox(short, closed), inUnitBox(long, closed)];
  const { start, places } =
    long.length > MOST_ANCHORS
      ? shareByLength(from, to, closed)
      : shareAnchors(to, placesOn(from, closed), closed);
  const begun = turned(long, start);
  const fitted = turned(to, start);
  const extra: number[][] = short.map(() => []);
  let next = 0;
  for (const [i, place] of places.entries()) {
    if (place === next && next < short.length) {
      next++;
      continue;
    }
    const segment = Math.min(Math.floor(place), segmentCount(short, closed) - 1);
    const { x, y } = fitted[i];
    const { t } = nearestOnSegment(segmentAt(from, segment), x, y);
    const [least, at] = [extra[segment].at(-1) ?? 0, place - segment];
    extra[segment].push(
      Math.max(least, clamp(t, Math.max(0, at - 1 / PLACES), Math.min(1, at + 1 / PLACES))),
    );
  }
  return [withAnchorsAt(short, extra), begun];
}

/** The outline as it would be in a box from 0 to 1: where and how large it is, decides nothing. */
function inUnitBox(anchors: readonly Anchor[], closed: boolean): Anchor[] {
  const { x, y, w, h } = subpathBounds(anchors, closed)!;
  const flat = 1e-6 * Math.max(w, h);
  const [sx, sy] = [w > flat ? 1 / w : 0, h > flat ? 1 / h : 0];
  return transformAnchors(anchors, [sx, 0, 0, sy, -sx * (x + w / 2), -sy * (y + h / 2)]);
}

function placesOn(anchors: readonly Anchor[], closed: boolean): Point[] {
  const places: Point[] = [];
  const count = segmentCount(anchors, closed);
  for (let i = 0; i < count; i++)
    for (let k = 0; k < PLACES; k++) places.push(cubicPoint(segmentAt(anchors, i), k / PLACES));
  return [...places, anchors[closed ? 0 : anchors.length - 1]];
}

/** The path with anchors at ascending places of its segments; it keeps its shape. */
function withAnchorsAt(anchors: readonly Anchor[], places: readonly (readonly number[])[]): Anchor[] {
  const own = [...anchors];
  const added = places.map((each, i) => {
    if (!each.length) return [];
    const end = (i + 1) % own.length;
    const [first, ...rest] = withPlaces([own[i], own[end]], each);
    own[i] = first;
    own[end] = rest.pop()!;
    return rest;
  });
  return own.flatMap((anchor, i) => [anchor, ...added[i]]);
}

function withPlaces(ends: Anchor[], places: readonly number[]): Anchor[] {
  const segment = segmentAt(ends, 0);
  if (isStraightSegment(segment)) {
    const added = places.map(t => cubicPoint(segment, t)).map(({ x, y }) => makeAnchor(x, y));
    return [ends[0], ...added, ends[1]];
  }
  let anchors = ends;
  let end = 1;
  for (const t of places.toReversed()) {
    anchors = insertAnchorAt(anchors, false, 0, end ? t / end : 0);
    end = t;
  }
  return anchors;
}

/** In how many directions the beginnings of long outlines are compared. */
const SAMPLES = 64;

/** Shares out anchors by how far along the outline they are. */
function shareByLength(short: readonly Anchor[], long: readonly Anchor[], closed: boolean): SharedAnchors {
  const ends = partsOf(short, closed);
  const count = long.length;
  const start = closed ? beginningLike(short, long) : 0;
  const parts = partsOf(turned(long, start), closed);
  const places: number[] = [];
  for (let next = 0; places.length < count; ) {
    const i = places.length;
    const isDue = next < short.length && parts[i] >= ends[next] - 1e-9;
    const isNeeded = short.length - next >= count - i;
    if (i === 0 || isDue || isNeeded) places.push(next++);
    else {
      const [from, to] = [ends[next - 1], ends[next] ?? 1];
      places.push(next - 1 + clamp((parts[i] - from) / (to - from || 1), 0.001, 0.999));
    }
  }
  return { start, places };
}

/** How far along the outline its anchors are, from 0 to 1. */
function partsOf(anchors: readonly Anchor[], closed: boolean): number[] {
  const lengths = Array.from({ length: segmentCount(anchors, closed) }, (_, i) =>
    segmentLength(segmentAt(anchors, i), 1e-3),
  );
  const total = lengths.reduce((a, b) => a + b, 0) || 1;
  let sum = 0;
  return anchors.map((_, i) => (i ? (sum += lengths[i - 1]) : 0) / total);
}

/** The anchor with which a closed outline begins most like another one. */
function beginningLike(model: readonly Anchor[], anchors: readonly Anchor[]): number {
  const [from, to] = [model, anchors].map(each => {
    const sampler = arcLengthSampler(each, true);
    return Array.from({ length: SAMPLES }, (_, i) => sampler.at((i * sampler.length) / SAMPLES));
  });
  const sums = from.map((_, shift) =>
    from.reduce((sum, { x, y }, i) => {
      const other = to[(i + shift) % SAMPLES];
      return sum + (other.x - x) ** 2 + (other.y - y) ** 2;
    }, 0),
  );
  const least = Math.min(...sums);
  const part = sums.findIndex(sum => sum <= least + 1e-7) / SAMPLES;
  return Math.max(
    0,
    partsOf(anchors, true).findIndex(each => each >= part - 1e-9),
  );
}
