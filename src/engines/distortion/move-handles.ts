import {
  hasInHandle,
  hasOutHandle,
  segmentAt,
  segmentCount,
  withEvenHandles,
} from '../../core/geometry/curves';
import type { Anchor, Rect, Subpath } from '../../core/geometry/types';
import { hashNoise } from './noise';

/** Bends segments away from the center of the bounding box, or towards it for negative amounts. */
export function puckerBloatSubpaths<S extends Subpath>(
  subpaths: S[],
  { amount }: { amount: number },
  { x, y, w, h }: Rect,
): S[] {
  if (!amount) return subpaths;
  const cx = x + w / 2;
  const cy = y + h / 2;
  return subpaths.map(subpath => {
    const anchors = withHandles(subpath, true, true);
    for (let i = 0; i < segmentCount(anchors, subpath.closed); i++) {
      const from = anchors[i];
      const to = anchors[(i + 1) % anchors.length];
      from.ox += (from.ox - cx) * amount;
      from.oy += (from.oy - cy) * amount;
      to.ix += (to.ix - cx) * amount;
      to.iy += (to.iy - cy) * amount;
    }
    return { ...subpath, anchors };
  });
}

export interface TweakOptions {
  /**
   * Maximum horizontal and vertical movement: in points, or as fractions of the box size if `relative` is
   * set.
   */
  h: number;
  v: number;
  relative: boolean;
  /** Which parts move: anchors with their handles, and each type of handle separately. */
  anchors: boolean;
  inHandles: boolean;
  outHandles: boolean;
  seed: number;
  /** Index of the first outline, if others of the same text were distorted before. */
  first?: number;
}

/** Moves anchors and handles randomly. */
export function tweakSubpaths<S extends Subpath>(subpaths: S[], options: TweakOptions, bounds: Rect): S[] {
  const { seed, relative, inHandles, outHandles } = options;
  const h = relative ? options.h * bounds.w : options.h;
  const v = relative ? options.v * bounds.h : options.v;
  if ((!h && !v) || !(options.anchors || inHandles || outHandles)) return subpaths;
  return subpaths.map((subpath, index) => {
    const n = index + (options.first ?? 0);
    const anchors = withHandles(subpath, inHandles, outHandles);
    for (const [k, anchor] of anchors.entries()) {
      const hasIn = inHandles && hasInHandle(anchor);
      const hasOut = outHandles && hasOutHandle(anchor);
      if (options.anchors) {
        const dx = hashNoise(seed, n, k, 1) * h;
        const dy = hashNoise(seed, n, k, 2) * v;
        anchor.x += dx;
        anchor.y += dy;
        anchor.ix += dx;
        anchor.iy += dy;
        anchor.ox += dx;
        anchor.oy += dy;
      }
      if (hasIn) {
        anchor.ix += hashNoise(seed, n, k, 3) * h;
        anchor.iy += hashNoise(seed, n, k, 4) * v;
      }
      if (hasOut) {
        anchor.ox += hashNoise(seed, n, k, 5) * h;
        anchor.oy += hashNoise(seed, n, k, 6) * v;
      }
    }
    return { ...subpath, anchors };
  });
}

/** Copies the anchors of a path and adds handles to straight segments. */
function withHandles({ anchors, closed }: Subpath, incoming: boolean, outgoing: boolean): Anchor[] {
  const copies = anchors.map(anchor => ({ ...anchor }));
  for (let i = 0; i < segmentCount(anchors, closed); i++) {
    const [, , ox, oy, ix, iy] = withEvenHandles(segmentAt(anchors, i));
    const to = copies[(i + 1) % copies.length];
    if (outgoing) [copies[i].ox, copies[i].oy] = [ox, oy];
    if (incoming) [to.ix, to.iy] = [ix, iy];
  }
  return copies;
}
