import type { PathNode } from '../../core/document/node';
import { distanceBetween } from '../../core/geometry/points';
import type { Anchor, Point } from '../../core/geometry/types';

/** Ends closer than this are merged into one anchor, in points. */
export const MERGED = 0.01;

/** The next path of a line: the end of the line where it is added, and whether it has to be reversed. */
export interface Fit {
  path: PathNode;
  atEnd: boolean;
  reversed: boolean;
}

/**
 * The open paths that are still to be joined, indexed by the cells of their end points. Drawings can have
 * thousands.
 */
export class LooseEnds {
  private readonly left: Set<PathNode>;
  private readonly cells = new Map<string, PathNode[]>();

  constructor(paths: readonly PathNode[]) {
    this.left = new Set(paths);
    for (const path of paths)
      for (const end of endsOf(path)) {
        const [cell] = cellsAround(end, 0);
        const filed = this.cells.get(cell);
        if (filed) filed.push(path);
        else this.cells.set(cell, [path]);
      }
  }

  get size(): number {
    return this.left.size;
  }

  takeFirst(): PathNode {
    const [path] = this.left;
    this.left.delete(path);
    return path;
  }

  /** Removes and returns the path with an end nearest to one of the line's ends. */
  takeNearest(line: readonly [head: Anchor, tail: Anchor]): Fit {
    const touching = line
      .flatMap(end => cellsAround(end, 1))
      .flatMap(cell => this.cells.get(cell) ?? [])
      .filter(path => this.left.has(path));
    const fit = nearest(line, touching);
    const found = fit && fit.gap < MERGED ? fit : nearest(line, this.left)!;
    this.left.delete(found.path);
    return found;
  }
}

const endsOf = ({ anchors }: PathNode) => [anchors[0], anchors[anchors.length - 1]];

/**
 * Returns the keys of the cells within `steps` of a point. Ends that merge are in the same or in adjacent
 * cells.
 */
function cellsAround({ x, y }: Point, steps: number): string[] {
  const [column, row] = [Math.floor(x / MERGED), Math.floor(y / MERGED)];
  const names: string[] = [];
  for (let i = -steps; i <= steps; i++)
    for (let k = -steps; k <= steps; k++) names.push(`${column + i} ${row + k}`);
  return names;
}

function nearest(
  [head, tail]: readonly [Anchor, Anchor],
  paths: Iterable<PathNode>,
): (Fit & { gap: number }) | null {
  let best: (Fit & { gap: number }) | null = null;
  const consider = (gap: number, path: PathNode, atEnd: boolean, reversed: boolean) => {
    if (!best || gap < best.gap) best = { gap, path, atEnd, reversed };
  };
  for (const path of paths) {
    const [start, end] = endsOf(path);
    consider(distanceBetween(tail, start), path, true, false);
    consider(distanceBetween(tail, end), path, true, true);
    consider(distanceBetween(head, end), path, false, false);
    consider(distanceBetween(head, start), path, false, true);
  }
  return best;
}
