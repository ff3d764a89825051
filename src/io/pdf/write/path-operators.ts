import type { Node } from '../../../core/document/node';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { dashPatternOf } from '../../../paint/model/dash-alignment';
import { unbaked } from '../../baked-document';
import { formatPdfNumber as f } from '../objects/pdf-syntax';

const CAPS = { butt: 0, round: 1, square: 2 } as const;
const JOINS = { miter: 0, round: 1, bevel: 2 } as const;
const NEAR = 1e-9;

/** Pieces of a content stream in one text, each ending its line. */
export function streamText(ops: readonly string[]): string {
  let text = '';
  for (const piece of ops) text += piece.endsWith('\n') ? piece : `${piece}\n`;
  return text;
}

/** The operators that build a path; empty for one without anchors. */
export function pathOps(subpaths: readonly Subpath[]): string {
  let ops = '';
  for (const { anchors, closed } of subpaths) {
    const count = anchors.length;
    if (!count) continue;
    ops += `${f(anchors[0].x)} ${f(anchors[0].y)} m\n`;
    const segments = count < 2 ? 0 : closed ? count : count - 1;
    for (let i = 0; i < segments; i++) {
      const from = anchors[i];
      const to = anchors[i + 1 === count ? 0 : i + 1];
      const isStraight =
        Math.abs(from.ox - from.x) < NEAR &&
        Math.abs(from.oy - from.y) < NEAR &&
        Math.abs(to.ix - to.x) < NEAR &&
        Math.abs(to.iy - to.y) < NEAR;
      if (!isStraight) ops += `${f(from.ox)} ${f(from.oy)} ${f(to.ix)} ${f(to.iy)} ${f(to.x)} ${f(to.y)} c\n`;
      // Closing draws the last line.
      else if (i < count - 1) ops += `${f(to.x)} ${f(to.y)} l\n`;
    }
    if (closed) ops += 'h\n';
  }
  return ops;
}

/** A matrix as text. Scales and turns need more decimals than places, since they reach across a whole object. */
export function matrixText([a, b, c, d, x, y]: Readonly<Matrix>): string {
  return [...[a, b, c, d].map(value => f(value, 7)), f(x), f(y)].join(' ');
}

export function matrixOps(matrix: Readonly<Matrix>): string {
  return `${matrixText(matrix)} cm\n`;
}

export function rectOps({ x, y, w, h }: Rect): string {
  return `${f(x)} ${f(y)} ${f(w)} ${f(h)} re\n`;
}

/** Width, ends, corners and dashes of a node's stroke. Dashes keep their length under any width factor. */
export function strokeState(node: Node, widthFactor = 1): string {
  const { strokeWidth = 1, strokeCap = 'butt', strokeJoin = 'miter', miterLimit = 10 } = node;
  const shape = `${f(strokeWidth * widthFactor)} w ${CAPS[strokeCap] ?? 0} J ${JOINS[strokeJoin] ?? 0} j`;
  // Fitted to the path as it was drawn, which is where the canvas measures.
  const pattern = node.dash?.length ? dashPatternOf(unbaked(node)) : null;
  const lengths = pattern?.dash.some(length => length > 0) ? pattern.dash : [];
  const dash = `[${lengths.map(length => f(length)).join(' ')}] ${f(lengths.length ? dashStart(lengths, pattern!.offset) : 0)} d`;
  return `${shape} ${f(Math.max(1, miterLimit))} M\n${dash}\n`;
}

/** Where a pattern begins, which PDF wants to be positive. */
function dashStart(lengths: readonly number[], offset: number): number {
  if (offset >= 0) return offset;
  const period = lengths.reduce((sum, length) => sum + length, 0) * (lengths.length % 2 ? 2 : 1);
  return offset + Math.ceil(-offset / period) * period;
}
