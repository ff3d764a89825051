import { getOrMake } from '../../base/get-or-make';
import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import { createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, NodePatch } from '../../core/document/node';
import { transformAnchors } from '../../core/geometry/curves';
import { applyMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Point, Rect } from '../../core/geometry/types';
import { type KeptArt, patternArtDocument } from '../../paint/patterns/pattern-art';
import { artOfDesign, type GraphDesign } from './graph-designs';
import type { GraphBar } from './graph-layout-types';
import type { ColumnDesign } from './graph-record';
import { rectAnchors } from './graph-shapes';

/** Fields that the marks of a series take from its legend key. */
export type SeriesFields = NodePatch & { source?: string };

/** Where copies of a design are added, and which fields they take from the legend key. */
export interface DesignPlace {
  doc: DocumentView;
  /** From graph coordinates to document coordinates. */
  matrix: Matrix;
  extra: Map<string, Node>;
  own: SeriesFields;
}

/** Limits the copies in one bar, which would otherwise exhaust memory. */
const MOST_COPIES = 1000;

const arts = new WeakMap<GraphDesign, KeptArt>();

/** Returns the artwork of a design as a document. */
export function designView(doc: DocumentView, design: GraphDesign): DocumentView {
  const art = getOrMake(arts, design, () => ({ name: design.name, art: artOfDesign(design) }));
  return patternArtDocument(doc, art);
}

/** Draws a design centered in a rectangle, as large as fits. */
export function placeGraphDesign(place: DesignPlace, design: GraphDesign, rect: Rect): Node[] {
  const { x, y, w, h } = design.bounds;
  if (!(w > 0) || !(h > 0)) return [];
  const scale = Math.min(rect.w / w, rect.h / h);
  const dx = rect.x + rect.w / 2 - scale * (x + w / 2);
  const dy = rect.y + rect.h / 2 - scale * (y + h / 2);
  return copyGraphDesign(place, design, [scale, 0, 0, scale, dx, dy]);
}

/** Draws a design in place of a bar, upright along the bar. Returns null if the plain bar has to be drawn. */
export function placeColumnDesign(
  place: DesignPlace,
  design: GraphDesign,
  { rect, value, horizontal, negative }: GraphBar,
  { mode = 'vertical', unit = 10, fraction = 'scale', slide = 0.5 }: ColumnDesign,
): Node[] | null {
  const { w, h } = design.bounds;
  const length = horizontal ? rect.w : rect.h;
  if (!(w > 0) || !(h > 0) || length < 1e-6) return [];
  const width = horizontal ? rect.h : rect.w;
  const frame = barFrame(rect, horizontal, negative);
  /**
   * Returns the matrix that places the design in part of a bar. `across` and `wide` are fractions of the
   * bar's width; `from` and `long` are distances along it.
   */
  const part = (across: number, from: number, wide: number, long: number): Matrix =>
    multiplyMatrix(frame, [
      (wide * width) / w,
      0,
      0,
      -long / h,
      across * width - (design.bounds.x * wide * width) / w,
      from + (long * (design.bounds.y + h)) / h,
    ]);

  if (mode === 'uniform') {
    const wide = (w * length) / h / width;
    return copyGraphDesign(place, design, part(0.5 - wide / 2, 0, wide, length));
  }
  if (mode === 'sliding') {
    const natural = (h * width) / w;
    const along = (v: number) => (v <= slide ? v * natural : length - (1 - v) * natural);
    const bend = ({ x, y }: Point) =>
      applyMatrix(frame, ((x - design.bounds.x) / w) * width, along((design.bounds.y + h - y) / h));
    return copyGraphDesign(place, design, part(0, 0, 1, length), bend);
  }
  if (mode !== 'repeat') return copyGraphDesign(place, design, part(0, 0, 1, length));

  const copies = Math.abs(value) / Math.max(1e-9, Number(unit) || 1);
  if (copies > MOST_COPIES) return null;
  const whole = Math.floor(copies + 1e-9);
  const rest = copies - whole;
  const each = length / copies;
  const count = whole + (rest > 1e-6 ? 1 : 0);
  const isChopped = count > whole && fraction === 'chop';
  const drawn = Array.from({ length: count }, (_, k) =>
    copyGraphDesign(place, design, part(0, k * each, 1, k < whole || isChopped ? each : each * rest)),
  ).flat();
  return isChopped ? [clipped(place, drawn, rect)] : drawn;
}

/** Returns the matrix from bar coordinates (x across the bar, y from its base) to graph coordinates. */
function barFrame({ x, y, w, h }: Rect, horizontal: boolean, negative: boolean): Matrix {
  if (horizontal) return negative ? [0, -1, -1, 0, x + w, y + h] : [0, -1, 1, 0, x, y + h];
  return negative ? [1, 0, 0, 1, x, y] : [1, 0, 0, -1, x, y + h];
}

function clipped({ matrix, extra, own: { source } }: DesignPlace, drawn: Node[], rect: Rect): Node {
  const id = newVirtualId('gd');
  const outline = createPath(
    transformAnchors(rectAnchors(rect), matrix),
    true,
    { fill: null, stroke: null },
    { id: newVirtualId('gd'), parent: id },
  );
  const inner = [...drawn, outline];
  for (const node of inner) extra.set(node.id, { ...node, parent: id });
  const children = inner.map(node => node.id);
  const group = createGroup(children, { id, clip: true, ...(source && { source }) });
  extra.set(id, group);
  return group;
}

/**
 * Copies a design with a matrix to graph coordinates. If given, `bend` moves path points instead. Outlines
 * keep their widths.
 */
function copyGraphDesign(
  { doc, matrix, extra, own }: DesignPlace,
  design: GraphDesign,
  into: Matrix,
  bend?: (point: Point) => Point,
): Node[] {
  const original = designView(doc, design);
  const root = original.get(design.root);
  if (!root) return [];
  const copies = new Map<string, Node>();
  const top = transformIntoVirtual(original, root, multiplyMatrix(matrix, into), copies, {
    base: 'gd',
    options: { scaleText: true },
  });
  copies.set(top.id, top);
  for (const [id, { source: stoodFor, ...copy }] of copies) {
    const path = bend && stoodFor ? original.get(stoodFor) : null;
    const bent = path?.type === 'path' && {
      anchors: bentAnchors(path.anchors, matrix, bend!),
      shape: undefined,
    };
    // A click on the copy must select the legend key, not objects inside the design.
    const { source } = own;
    extra.set(id, { ...copy, ...bent, ...(id === top.id ? own : source && { source }) } as Node);
  }
  return [extra.get(top.id)!];
}

function bentAnchors(anchors: readonly Anchor[], matrix: Matrix, bend: (point: Point) => Point): Anchor[] {
  const bent = anchors.map(({ x, y, ix, iy, ox, oy }) => {
    const [at, back, on] = [bend({ x, y }), bend({ x: ix, y: iy }), bend({ x: ox, y: oy })];
    return { x: at.x, y: at.y, ix: back.x, iy: back.y, ox: on.x, oy: on.y };
  });
  return transformAnchors(bent, matrix);
}
