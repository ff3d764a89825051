import type { PathCommand } from '../../engines/type/fonts/parsed-font';
import { cubicControl } from '../geometry/cubic';
import { makeAnchor } from '../geometry/curves';
import { applyMatrix } from '../geometry/matrix';
import type { Anchor, Matrix, Subpath } from '../geometry/types';

/**
 * Converts the outline of a glyph to subpaths transformed by `m`. All of them are closed, although the font
 * parser omits most closing commands.
 */
export function glyphCommandsToSubpaths(commands: readonly PathCommand[], m: Readonly<Matrix>): Subpath[] {
  const subpaths: Subpath[] = [];
  let anchors: Anchor[] = [];
  /** The current point, before the transform. */
  let pen = { x: 0, y: 0 };

  const corner = (x: number, y: number) => {
    const at = applyMatrix(m, x, y);
    anchors.push(makeAnchor(at.x, at.y));
  };
  const curve = (x1: number, y1: number, x2: number, y2: number, x: number, y: number) => {
    const [out, into] = [applyMatrix(m, x1, y1), applyMatrix(m, x2, y2)];
    Object.assign(anchors.at(-1)!, { ox: out.x, oy: out.y });
    corner(x, y);
    Object.assign(anchors.at(-1)!, { ix: into.x, iy: into.y });
  };
  const finish = () => {
    const [first, last] = [anchors[0], anchors.at(-1)];
    if (anchors.length > 1 && meet(first, last!)) {
      anchors.pop();
      Object.assign(first, { ix: last!.ix, iy: last!.iy });
    }
    if (anchors.length > 1) subpaths.push({ anchors, closed: true });
    anchors = [];
  };

  for (const c of commands) {
    if (c.type === 'Z' || c.type === 'M') finish();
    else if (!anchors.length) corner(pen.x, pen.y);
    if (c.type === 'Z') continue;
    if (c.type === 'C') curve(c.x1, c.y1, c.x2, c.y2, c.x, c.y);
    else if (c.type === 'Q') {
      const [x1, y1] = [cubicControl(pen.x, c.x1), cubicControl(pen.y, c.y1)];
      curve(x1, y1, cubicControl(c.x, c.x1), cubicControl(c.y, c.y1), c.x, c.y);
    }
    // After each curve, the font parser adds a line to the current point.
    else if (c.type === 'M' || c.x !== pen.x || c.y !== pen.y) corner(c.x, c.y);
    pen = c;
  }
  finish();
  return subpaths;
}

const meet = (a: Anchor, b: Anchor) => Math.abs(a.x - b.x) <= 1e-6 && Math.abs(a.y - b.y) <= 1e-6;
