import { geometricBounds } from '../../core/bounds/node-bounds';
import { type Patches, transformNode } from '../../core/bounds/transform-nodes';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { SymbolDefinition } from '../../core/document/symbol-records';
import { applyMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Point, Rect } from '../../core/geometry/types';
import { isPlainGroup } from '../../core/live/live-kinds';
import { hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';
import { symbolBounds } from './symbol-bounds';

/**
 * Maps the points of a symbol to a scaled instance with 9-slice scaling: corners keep their size, the middle
 * is stretched.
 */
export interface NineSliceMap {
  fn(x: number, y: number): Point;
  /** Like `fn`, but before the rotation. */
  stretched(x: number, y: number): Point;
  /** The instance's matrix without its scale. */
  R: Matrix;
}

const TINY = 1e-9;

/** Returns the middle third in both directions. */
export function defaultSlice9({ x, y, w, h }: Rect): Rect {
  return { x: x + w / 3, y: y + h / 3, w: w / 3, h: h / 3 };
}

/**
 * Returns null if the symbol has no 9-slice guides or the instance isn't scaled. Then a normal transform is
 * enough.
 */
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
  const stretched = (px: number, py: number): Point => ({
    x: nineSliceCoord(px, bounds.x, bounds.x + bounds.w, x, x + w, sx),
    y: nineSliceCoord(py, bounds.y, bounds.y + bounds.h, y, y + h, sy),
  });
  const fn = (px: number, py: number): Point => {
    const at = stretched(px, py);
    return applyMatrix(R, at.x, at.y);
  };
  return { R, fn, stretched };
}

/**
 * Scales one coordinate. The artwork goes from `lo` to `hi`, of which only the part from `a` to `b` is
 * stretched.
 */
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
  // There is no room for the corners, so they are scaled down and the middle disappears.
  const shrunk = Math.min(1, length / (before + after));
  if (v <= a) return start + (v - lo) * shrunk;
  if (v >= b) return start + length - (hi - v) * shrunk;
  return start + before * shrunk;
}

/**
 * Adds the patches that apply 9-slice scaling to a node. Each anchor of a path is mapped separately. Meshes,
 * masks and patterns are stretched with their bounding box. Images, texts and instances move but keep their
 * size.
 */
export function applyNineSlice(doc: DocumentView, node: Node, map: NineSliceMap, patches: Patches): void {
  if (isPlainGroup(node)) {
    for (const id of node.children) {
      const child = doc.get(id);
      if (child) applyNineSlice(doc, child, map, patches);
    }
    // The group's own attributes, such as its mask.
    const own = transformNode(doc, { ...node, children: [] }, boxMatrix(doc, node, map)).get(node.id);
    if (own) patches.set(node.id, own);
    return;
  }
  const matrix = boxMatrix(doc, node, map);
  transformNode(doc, node, matrix, { scaleText: true }, patches);
  if (node.type === 'path') place(patches, node, stretchedOutline(node.anchors, map), map);
  if (node.type !== 'compound') return;
  place(patches, node, {}, map);
  for (const id of node.children) {
    const member = doc.get(id);
    if (member?.type === 'path') place(patches, member, stretchedOutline(member.anchors, map), map);
  }
}

/** Returns the matrix that maps a node's bounding box to its scaled position. */
function boxMatrix(doc: DocumentView, node: Node, { R, stretched }: NineSliceMap): Matrix {
  const { x, y, w, h } = geometricBounds(doc, node) ?? { x: 0, y: 0, w: 0, h: 0 };
  if ('transform' in node) {
    const middle = stretched(x + w / 2, y + h / 2);
    return multiplyMatrix(R, translateMatrix(middle.x - x - w / 2, middle.y - y - h / 2));
  }
  const [from, to] = [stretched(x, y), stretched(x + w, y + h)];
  const sx = w > TINY ? (to.x - from.x) / w : 1;
  const sy = h > TINY ? (to.y - from.y) / h : 1;
  return multiplyMatrix(R, [sx, 0, 0, sy, from.x - sx * x, from.y - sy * y]);
}

function place(patches: Patches, node: Node, outline: NodePatch, map: NineSliceMap): void {
  patches.set(node.id, { ...patches.get(node.id), ...outline, ...stretchedGradients(node, map) });
}

function stretchedOutline(anchors: readonly Anchor[], { fn }: NineSliceMap): NodePatch {
  const placed = (anchor: Anchor): Anchor => {
    const [at, into, out] = [fn(anchor.x, anchor.y), fn(anchor.ix, anchor.iy), fn(anchor.ox, anchor.oy)];
    return { ...anchor, x: at.x, y: at.y, ix: into.x, iy: into.y, ox: out.x, oy: out.y };
  };
  return { anchors: anchors.map(placed), shape: undefined };
}

/** The end points of linear gradients are mapped separately. */
function stretchedGradients({ fill, stroke }: Node, { fn }: NineSliceMap): NodePatch {
  const patch: { fill?: Paint; stroke?: Paint } = {};
  for (const [key, paint] of Object.entries({ fill, stroke })) {
    if (!isGradientPaint(paint) || paint.type !== 'linear' || !hasGradientVector(paint)) continue;
    const [start, end] = [fn(paint.x1, paint.y1), fn(paint.x2, paint.y2)];
    patch[key as 'fill'] = { ...paint, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  }
  return patch as NodePatch;
}
