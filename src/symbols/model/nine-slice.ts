import { geometricBounds } from '../../core/bounds/node-bounds';
import type { Patches } from '../../core/bounds/transform-nodes';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { SymbolDefinition } from '../../core/document/symbol-records';
import { applyMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Point, Rect } from '../../core/geometry/types';
import { hasGradientVector, isGradientPaint } from '../../paint/model/gradient';
import { symbolBounds } from './symbol-bounds';

/** How a scaled instance places the points of its symbol: the corners keep their size, what lies between stretches. */
export interface NineSliceMap {
  fn(x: number, y: number): Point;
  /** The instance's matrix without its scale. */
  R: Matrix;
}

const TINY = 1e-9;

/** The middle third in both directions. */
export function defaultSlice9({ x, y, w, h }: Rect): Rect {
  return { x: x + w / 3, y: y + h / 3, w: w / 3, h: h / 3 };
}

/** Null where a symbol has no slices, or the instance isn't scaled: a plain transform does then. */
export function nineSliceMap(
  doc: DocumentView,
  definition: SymbolDefinition,
  matrix: Readonly<Matrix>,
): NineSliceMap | null {
  const { slice9 } = definition.symbolDef;
  if (!slice9) return null;
  const [a, b, c, d, e, f] = matrix;
  const sx = Math.hypot(a, b);
  const sy = sx && Math.abs(a * d - b * c) / sx;
  const isScaled = Math.abs(sx - 1) >= TINY || Math.abs(sy - 1) >= TINY;
  const bounds = sx > TINY && sy > TINY && isScaled ? symbolBounds(doc, definition) : null;
  if (!bounds) return null;
  const R: Matrix = [a / sx, b / sx, c / sy, d / sy, e, f];
  const { x, y, w, h } = slice9;
  return {
    R,
    fn: (px, py) =>
      applyMatrix(
        R,
        nineSliceCoord(px, bounds.x, bounds.x + bounds.w, x, x + w, sx),
        nineSliceCoord(py, bounds.y, bounds.y + bounds.h, y, y + h, sy),
      ),
  };
}

/** One coordinate of art from `lo` to `hi` whose part from `a` to `b` stretches, scaled by `s`. */
export function nineSliceCoord(v: number, lo: number, hi: number, a: number, b: number, s: number): number {
  const length = (hi - lo) * s;
  const start = lo * s;
  const before = Math.max(0, a - lo);
  const after = Math.max(0, hi - b);
  const middle = b - a;
  if (before + after <= length && middle > TINY) {
    if (v <= a) return start + v - lo;
    if (v >= b) return start + length - (hi - v);
    return start + before + ((v - a) * (length - before - after)) / middle;
  }
  if (before + after <= TINY) return v * s;
  // There is no room for the corners: they shrink alike, and nothing is left between them.
  const shrunk = Math.min(1, length / (before + after));
  if (v <= a) return start + (v - lo) * shrunk;
  if (v >= b) return start + length - (hi - v) * shrunk;
  return start + before * shrunk;
}

/** Adds the patches that place a node of the master art. Pictures, texts and instances move, but keep their size. */
export function applyNineSlice(doc: DocumentView, node: Node, map: NineSliceMap, patches: Patches): void {
  if (node.type === 'group') {
    for (const id of node.children) {
      const child = doc.get(id);
      if (child) applyNineSlice(doc, child, map, patches);
    }
  } else if (node.type === 'path') {
    patches.set(node.id, { ...stretchedOutline(node.anchors, map), ...stretchedPaints(node, map) });
  } else if (node.type === 'compound') {
    patches.set(node.id, stretchedPaints(node, map));
    for (const id of node.children) {
      const member = doc.get(id);
      if (member?.type === 'path') patches.set(id, stretchedOutline(member.anchors, map));
    }
  } else if ('transform' in node) {
    const bounds = geometricBounds(doc, node);
    const [cx, cy] = bounds
      ? [bounds.x + bounds.w / 2, bounds.y + bounds.h / 2]
      : [node.transform[4], node.transform[5]];
    const to = map.fn(cx, cy);
    const turned = applyMatrix(map.R, cx, cy);
    const move = translateMatrix(to.x - turned.x, to.y - turned.y);
    patches.set(node.id, { transform: multiplyMatrix(move, multiplyMatrix(map.R, node.transform)) });
  }
}

function stretchedOutline(anchors: readonly Anchor[], { fn }: NineSliceMap): NodePatch {
  const place = (anchor: Anchor): Anchor => {
    const [at, into, out] = [fn(anchor.x, anchor.y), fn(anchor.ix, anchor.iy), fn(anchor.ox, anchor.oy)];
    return { ...anchor, x: at.x, y: at.y, ix: into.x, iy: into.y, ox: out.x, oy: out.y };
  };
  return { anchors: anchors.map(place), shape: undefined };
}

function stretchedPaints({ fill, stroke }: Node, { fn }: NineSliceMap): NodePatch {
  const stretched = (paint: Paint | null | undefined): Paint | null => {
    if (!isGradientPaint(paint) || !hasGradientVector(paint)) return paint ?? null;
    const [start, end] = [fn(paint.x1!, paint.y1!), fn(paint.x2!, paint.y2!)];
    return { ...paint, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  };
  return { fill: stretched(fill), stroke: stretched(stroke) };
}
