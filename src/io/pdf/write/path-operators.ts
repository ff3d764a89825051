import type { Node } from '../../../core/document/node';
import type { Anchor, Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { dashPatternOf, writtenDashes } from '../../../engines/paint/dash-alignment';
import { formatPdfNumber as f } from '../../../engines/pdf/objects/pdf-syntax';
import { AsciiText } from '../../../engines/svg/ascii-text';
import { unbakedLine } from '../../baked-document';

const CAPS = { butt: 0, round: 1, square: 2 } as const;
const JOINS = { miter: 0, round: 1, bevel: 2 } as const;
const NEAR = 1e-9;

/** Joins the pieces of a content stream. Each ends with a line break. */
export function streamText(ops: readonly string[]): string {
  let text = '';
  for (const piece of ops) text += piece.endsWith('\n') ? piece : `${piece}\n`;
  return text;
}

const DECIMALS = 4;
const SCALE = 10 ** DECIMALS;
const text = new AsciiText(DECIMALS, true);
const [SPACE, LINE, M, L, C, H] = Array.from(' \nmlch', letter => letter.charCodeAt(0));

/** Returns the operators that build a path; empty if it has no anchors. */
export function pathOps(subpaths: readonly Subpath[]): string {
  for (const { anchors, closed } of subpaths) {
    const count = anchors.length;
    if (!count) continue;
    let from = anchors[0];
    point(from.x, from.y);
    operator(M);
    const segments = count < 2 ? 0 : closed ? count : count - 1;
    for (let i = 1; i <= segments; i++) {
      const to = anchors[i === count ? 0 : i];
      if (!isStraight(from, to)) {
        point(from.ox, from.oy);
        point(to.ix, to.iy);
        point(to.x, to.y);
        operator(C);
        // Closing the path draws the last line.
      } else if (i < count) {
        point(to.x, to.y);
        operator(L);
      }
      from = to;
    }
    if (closed) operator(H);
  }
  return text.take();
}

function isStraight(from: Anchor, to: Anchor): boolean {
  return (
    Math.abs(from.ox - from.x) < NEAR &&
    Math.abs(from.oy - from.y) < NEAR &&
    Math.abs(to.ix - to.x) < NEAR &&
    Math.abs(to.iy - to.y) < NEAR
  );
}

function point(x: number, y: number): void {
  text.number(Math.round(x * SCALE) || 0);
  text.char(SPACE);
  text.number(Math.round(y * SCALE) || 0);
  text.char(SPACE);
}

function operator(letter: number): void {
  text.char(letter);
  text.char(LINE);
}

/**
 * Formats a matrix. Scale and rotation need more decimals than the position, since they affect a whole
 * object.
 */
export function matrixText([a, b, c, d, x, y]: Readonly<Matrix>): string {
  return [...[a, b, c, d].map(value => f(value, 7)), f(x), f(y)].join(' ');
}

export function matrixOps(matrix: Readonly<Matrix>): string {
  return `${matrixText(matrix)} cm\n`;
}

export function rectOps({ x, y, w, h }: Rect): string {
  return `${f(x)} ${f(y)} ${f(w)} ${f(h)} re\n`;
}

/**
 * Returns operators for the width, caps, joins and dashes of a node's stroke. `widthFactor` doesn't change
 * the dashes.
 */
export function strokeState(node: Node, widthFactor = 1): string {
  const { strokeWidth = 1, strokeCap = 'butt', strokeJoin = 'miter', miterLimit = 10 } = node;
  const shape = `${f(strokeWidth * widthFactor)} w ${CAPS[strokeCap] ?? 0} J ${JOINS[strokeJoin] ?? 0} j ${f(Math.max(1, miterLimit))} M\n`;
  if (!node.dash?.length) return `${shape}[] 0 d\n`;
  const pattern = dashPatternOf(unbakedLine(node));
  const lengths = pattern?.dash.some(length => length > 0) ? pattern.dash : [];
  const start = lengths.length ? dashStart(lengths, pattern!.offset) : 0;
  const written = writtenDashes(lengths, strokeCap).map(length => f(length));
  return `${shape}[${written.join(' ')}] ${f(start)} d\n`;
}

/** Returns the start of a dash pattern, which must be positive in PDF. */
function dashStart(lengths: readonly number[], offset: number): number {
  if (offset >= 0) return offset;
  const period = lengths.reduce((sum, length) => sum + length, 0) * (lengths.length % 2 ? 2 : 1);
  return offset + Math.ceil(-offset / period) * period;
}
