import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { flattenSubpath, smoothAnchor, subpathBounds } from '../../core/geometry/curves';
import { fitCurves } from '../../core/geometry/fit-curves';
import type { Anchor } from '../../core/geometry/types';
import { reshapePath } from '../gestures/reshape-path';

/** Up to here smoothing only turns handles; beyond it also gets by with fewer anchors. */
const HANDLES_ONLY = 40;

/** The anchors of a path made smoother, by an amount from 0 to 100. */
export function smoothAnchors(anchors: readonly Anchor[], closed: boolean, amount: number): Anchor[] {
  if (!(amount > 0) || anchors.length < 2) return [...anchors];
  const turned = turnHandles(anchors, closed, Math.min(1, amount / HANDLES_ONLY));
  if (amount <= HANDLES_ONLY || anchors.length < 3) return turned;
  const least = closed ? 3 : 2;
  let strength = (amount - HANDLES_ONLY) / (100 - HANDLES_ONLY);
  let refitted = refit(turned, closed, strength);
  // Where so much would leave nothing of a small or round path, it is smoothed as far as it bears.
  for (; refitted.length < least && strength > 0.01; refitted = refit(turned, closed, strength))
    strength *= 0.7;
  return refitted.length >= least && refitted.length < anchors.length ? refitted : turned;
}

/** Smooths paths inside an open transaction. */
export function smoothPaths(doc: Document, paths: readonly PathNode[], amount: number): void {
  for (const path of paths) reshapePath(doc, path, smoothAnchors(path.anchors, path.closed, amount));
}

/** Turns all handles part of the way to where they would lie in a smooth curve through the anchors. */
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

/** Draws the path anew, at full strength up to 3 % of its size beside where it was. */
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
