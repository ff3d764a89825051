import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { flattenSubpath, smoothAnchor, subpathBounds } from '../../core/geometry/curves';
import { fitCurves } from '../../core/geometry/fit-curves';
import type { Anchor } from '../../core/geometry/types';
import { reshapePath } from '../gestures/reshape-path';

/** Up to this amount, smoothing only adjusts handles. Above, it also removes anchors. */
const HANDLES_ONLY = 40;

/** Returns smoother anchors. `amount` ranges from 0 to 100. */
export function smoothAnchors(anchors: readonly Anchor[], closed: boolean, amount: number): Anchor[] {
  if (!(amount > 0) || anchors.length < 2) return [...anchors];
  const turned = turnHandles(anchors, closed, Math.min(1, amount / HANDLES_ONLY));
  if (amount <= HANDLES_ONLY || anchors.length < 3) return turned;
  const least = closed ? 3 : 2;
  let strength = (amount - HANDLES_ONLY) / (100 - HANDLES_ONLY);
  let refitted = refit(turned, closed, strength);
  // Full strength would leave nothing of a small or round path, so it is reduced as needed.
  for (; refitted.length < least && strength > 0.01; refitted = refit(turned, closed, strength))
    strength *= 0.7;
  return refitted.length >= least && refitted.length < anchors.length ? refitted : turned;
}

/** Smooths paths. Must run inside a transaction. */
export function smoothPaths(doc: Document, paths: readonly PathNode[], amount: number): void {
  for (const path of paths) reshapePath(doc, path, smoothAnchors(path.anchors, path.closed, amount));
}

/**
 * Moves all handles toward their positions on a smooth curve through the anchors. `part` ranges from 0 to 1.
 */
function turnHandles(anchors: readonly Anchor[], closed: boolean, part: number): Anchor[] {
  const between = (from: number, to: number) => from + (to - from) * part;
  return anchors.map((anchor, i) => {
    const smooth = smoothAnchor(anchors, i, closed);
    return {
      ...anchor,
      ix: between(anchor.ix, smooth.ix),
      iy: between(anchor.iy, smooth.iy),
      ox: between(anchor.ox, smooth.ox),
      oy: between(anchor.oy, smooth.oy),
    };
  });
}

/** Fits a new curve to the path. At full strength, it may deviate by 3% of the path's size. */
function refit(anchors: readonly Anchor[], closed: boolean, strength: number): Anchor[] {
  const bounds = subpathBounds(anchors, closed);
  const size = (bounds && Math.hypot(bounds.w, bounds.h)) || 1;
  const deviation = strength * size * 0.03;
  const points = flattenSubpath(anchors, closed, Math.max(0.05, deviation / 8));
  const fitted = fitCurves(points, Math.max(0.01, deviation ** 2));
  if (!closed || fitted.length < 3) return fitted;
  const { ix, iy } = fitted.at(-1)!;
  return [{ ...fitted[0], ix, iy }, ...fitted.slice(1, -1)];
}
