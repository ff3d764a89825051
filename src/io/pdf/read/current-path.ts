import { hasOutHandle, makeAnchor } from '../../../core/geometry/curves';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';

const SAME_POINT = 1e-6;

/** The path under construction, in document points. */
export class CurrentPath {
  subpaths: Subpath[] = [];

  moveTo(ctm: Matrix, x: number, y: number): void {
    const at = applyMatrix(ctm, x, y);
    this.subpaths.push({ anchors: [makeAnchor(at.x, at.y)], closed: false });
  }

  lineTo(ctm: Matrix, x: number, y: number): void {
    const open = this.open();
    if (!open) {
      this.moveTo(ctm, x, y);
      return;
    }
    const at = applyMatrix(ctm, x, y);
    open.anchors.push(makeAnchor(at.x, at.y));
  }

  /** Adds a curve. Without a first control point, the current point gets no handle. */
  curveTo(
    ctm: Matrix,
    first: readonly [number, number] | null,
    bx: number,
    by: number,
    x: number,
    y: number,
  ): void {
    if (!this.subpaths.length) this.moveTo(ctm, ...(first ?? [bx, by]));
    const { anchors } = this.open()!;
    if (first) {
      const out = applyMatrix(ctm, first[0], first[1]);
      const last = anchors[anchors.length - 1];
      last.ox = out.x;
      last.oy = out.y;
    }
    const into = applyMatrix(ctm, bx, by);
    const at = applyMatrix(ctm, x, y);
    anchors.push(makeAnchor(at.x, at.y, into.x, into.y));
  }

  rectangle(ctm: Matrix, x: number, y: number, w: number, h: number): void {
    this.moveTo(ctm, x, y);
    this.lineTo(ctm, x + w, y);
    this.lineTo(ctm, x + w, y + h);
    this.lineTo(ctm, x, y + h);
    this.close();
  }

  close(): void {
    const last = this.subpaths.at(-1);
    if (last) closeSubpath(last);
  }

  /** Returns the subpaths and clears the path. */
  take(): Subpath[] {
    const { subpaths } = this;
    this.subpaths = [];
    return subpaths;
  }

  /** Returns the subpath to continue. After a closed subpath, a new one begins at its first point. */
  private open(): Subpath | null {
    const last = this.subpaths.at(-1);
    if (!last?.closed) return last ?? null;
    const [{ x, y }] = last.anchors;
    const next: Subpath = { anchors: [makeAnchor(x, y)], closed: false };
    this.subpaths.push(next);
    return next;
  }
}

/** Closes a subpath. Merges the last point with the first one if both are at the same place. */
export function closeSubpath(subpath: Subpath): void {
  if (subpath.closed) return;
  const { anchors } = subpath;
  const [first] = anchors;
  const last = anchors[anchors.length - 1];
  // A single curve that ends where it began needs both anchors.
  const fewest = hasOutHandle(first) ? 2 : 1;
  if (
    anchors.length > fewest &&
    Math.abs(first.x - last.x) < SAME_POINT &&
    Math.abs(first.y - last.y) < SAME_POINT
  ) {
    first.ix = last.ix;
    first.iy = last.iy;
    anchors.pop();
  }
  subpath.closed = true;
}
