import type { NodePatch, PathNode } from '../../core/document/node';
import { segmentCount } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';

/** Return data that features store along the length of a path, for a piece of it. */
export const pieceHooks = new Set<(path: PathNode, piece: Subpath) => NodePatch>();

/** Returns the patch that keeps the appearance of a piece as it was in the whole path. */
export function keptAlong(path: PathNode, piece: Subpath): NodePatch {
  return Object.assign({}, ...[...pieceHooks].map(hook => hook(path, piece)));
}

/** Returns the connected pieces that the given segments form. */
export function segmentPieces({ anchors, closed }: Subpath, indices: Iterable<number>): Subpath[] {
  const count = segmentCount(anchors, closed);
  const kept = validSegments(count, indices);
  if (closed && kept.size && kept.size === count) return [{ anchors: [...anchors], closed }];
  const pieces: Subpath[] = [];
  for (const start of [...kept].sort((a, b) => a - b)) {
    if (kept.has(closed ? (start + count - 1) % count : start - 1)) continue;
    const piece = [anchors[start]];
    for (let i = start; kept.has(i); i = closed ? (i + 1) % count : i + 1)
      piece.push(anchors[(i + 1) % anchors.length]);
    pieces.push({ anchors: withoutOuterHandles(piece), closed: false });
  }
  return pieces;
}

/** Returns what remains of a path without some anchors: all runs of at least two adjacent anchors. */
export function withoutAnchors({ anchors, closed }: Subpath, gone: ReadonlySet<number>): Anchor[][] {
  const start = closed
    ? Math.max(
        0,
        anchors.findIndex((_, i) => gone.has(i)),
      )
    : 0;
  const runs: Anchor[][] = [[]];
  for (let i = 0; i < anchors.length; i++) {
    const index = (start + i) % anchors.length;
    if (gone.has(index)) runs.push([]);
    else runs.at(-1)!.push(anchors[index]);
  }
  return runs.filter(run => run.length > 1);
}

/** Returns what remains of a path without some segments: all runs of at least two anchors. */
export function withoutSegments({ anchors, closed }: Subpath, indices: Iterable<number>): Anchor[][] {
  const gone = validSegments(segmentCount(anchors, closed), indices);
  const start = closed ? anchors.findIndex((_, i) => gone.has(i)) + 1 : 0;
  const runs: Anchor[][] = [[]];
  for (let i = 0; i < anchors.length; i++) {
    const index = (start + i) % anchors.length;
    runs.at(-1)!.push(anchors[index]);
    if (gone.has(index)) runs.push([]);
  }
  return runs.filter(run => run.length > 1).map(withoutOuterHandles);
}

function validSegments(count: number, indices: Iterable<number>): Set<number> {
  return new Set([...indices].filter(index => index >= 0 && index < count));
}

/** Removes the outer handles of both ends, which no longer belong to a segment. */
function withoutOuterHandles(anchors: readonly Anchor[]): Anchor[] {
  const piece = [...anchors];
  const [first, last] = [piece[0], piece[piece.length - 1]];
  piece[0] = { ...first, ix: first.x, iy: first.y };
  piece[piece.length - 1] = { ...last, ox: last.x, oy: last.y };
  return piece;
}
