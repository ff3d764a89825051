/*
 * Turns the stored result of a trace into document nodes, both for display and for expanding. The
 * path data is parsed once per result and kept in the pixels of the traced copy; each generation
 * then maps it through the current matrix of the source image, so moving or scaling a trace needs
 * no new parsing. Top-level nodes are returned as items, while nodes that are referred to by id,
 * such as the parts of compounds and the lines of seams, go into a map called extra that all the
 * helpers fill.
 */
import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { CompoundNode, GroupNode, Node, PathNode, StyleFields } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import type { Paint } from '../../core/document/paint-types';
import { transformAnchors } from '../../core/geometry/curves';
import { matrixScaleFactor, multiplyMatrix, scaleMatrix } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { blackAsLight } from '../../engines/paint/chosen-color';
import { hexToRgb } from '../../engines/paint/color';
import { paintFromSwatch, swatchesOf } from '../../engines/paint/swatches';
import type { TracedShape, TraceResult } from '../../engines/tracing/trace-result';
import { parseTracePath } from './parse-trace-path';
import {
  isTraceObject,
  type TraceNode,
  type TraceView,
  traceSourceImage,
  usesSwatches,
} from './trace-object';

/** Color of the outlines in the views that show them. */
const TRACE_OUTLINE_COLOR = '#2f6fed';

/**
 * Fields that every generated node except the copy of the image starts with.
 */
const PLAIN = { name: '', hidden: false, locked: false };

interface ParsedResult {
  shapes: ParsedShape[];
  seams: ParsedShape[];
}

interface ParsedShape {
  shape: TracedShape;
  subpaths: Subpath[];
}

/**
 * Keyed by the result object itself, so an entry can be collected along with its result. A result
 * must not be changed in place, or the old shapes would still be found here; a new trace needs a
 * new object.
 */
const parsedResults = new WeakMap<TraceResult, ParsedResult>();

/** Generates the artwork of a trace for its view: the shapes, their outlines or the source image. */
export function generateTraceView(doc: DocumentView, node: Node): GeneratedArtwork {
  return isTraceObject(node) ? traceArtwork(doc, node, node.live.view ?? 'result', true) : { items: [] };
}

/**
 * Generates the shapes only, whatever the view. Leaves out the lines that hide gaps between shapes: they
 * would keep their color when a shape is recolored or deleted.
 */
export function expandedTrace(doc: DocumentView, node: Node): GeneratedArtwork {
  return isTraceObject(node) ? traceArtwork(doc, node, 'result', false) : { items: [] };
}

function traceArtwork(
  doc: DocumentView,
  node: TraceNode,
  view: TraceView,
  withSeams: boolean,
): GeneratedArtwork {
  const image = traceSourceImage(doc, node);
  if (!image) return { items: [] };
  const { result } = node.live;
  // A trace without a result yet shows its source, given by id because the image is a real node of
  // the document.
  if (!result || view === 'source') return { items: [image.id] };
  const { transform, width, height } = image;
  // First scales from traced pixels to the size of the image, then applies the image's own
  // transform. An image 300 wide that was traced at 600 pixels has a factor of 0.5, so without
  // further scaling a stroke of width 3 becomes 1.5.
  const matrix = multiplyMatrix(transform, scaleMatrix(width / result.w, height / result.h));
  const scale = matrixScaleFactor(matrix);
  const { shapes, seams } = parsed(result);
  const extra = new Map<string, Node>();
  const items: Node[] = [];
  const paintOf = paintsOf(doc, node);
  // The given style comes last and so overrides the look of the shape, which is how one function
  // serves for results, outlines and seams.
  const toNode = ({ shape, subpaths }: ParsedShape, parent: Node, style: Partial<StyleFields>) =>
    traceShapeToNode(parent, subpaths, matrix, extra, { ...lookOf(shape, scale, paintOf), ...style });
  if (view === 'result' || view === 'resultOutlines') {
    for (const shape of shapes) items.push(toNode(shape, node, {}));
    // Seams go beneath all shapes, or just above the first one if the result has a ground, which
    // would otherwise cover them.
    if (withSeams && seams.length)
      items.splice(result.hasGround ? 1 : 0, 0, seamGroup(node, seams, toNode, extra));
  }
  // Shows a copy with an id of its own, so that the real image isn't changed. Its opacity is
  // halved: 0.8 becomes 0.4.
  if (view === 'outlinesSource')
    items.push({
      ...image,
      id: newVirtualId(node.id),
      parent: node.id,
      source: node.id,
      opacity: (image.opacity ?? 1) * 0.5,
    });
  if (view !== 'result') {
    // The width follows the longer side of the image as it stands in the document: 1200 units give
    // 2, while 30 would give 0.05 and are raised to 0.1.
    const strokeWidth = Math.max(0.1, (Math.max(width, height) * matrixScaleFactor(transform)) / 600);
    const stroke: Paint = { type: 'solid', color: TRACE_OUTLINE_COLOR };
    const { strokeCap, strokeJoin } = DEFAULT_STYLE;
    // In the view resultOutlines these come on top of the shapes already added above, so each
    // shape is made twice, with different ids.
    for (const shape of shapes)
      items.push(toNode(shape, node, { fill: null, stroke, strokeWidth, strokeCap, strokeJoin }));
  }
  return { items, extra };
}

/** Creates a path for a traced shape, or a compound path if it has holes or several lines. */
function traceShapeToNode(
  parent: Node,
  subpaths: readonly Subpath[],
  matrix: Matrix,
  extra: Map<string, Node>,
  style: Partial<StyleFields>,
): PathNode | CompoundNode {
  // Lines inside the seam group have the group as parent, but their source must still be the
  // trace, which the group passes on.
  const source = parent.source ?? parent.id;
  const pathOf = ({ anchors, closed }: Subpath, container: string, own: Partial<StyleFields>): PathNode => ({
    ...DEFAULT_STYLE,
    ...PLAIN,
    id: newVirtualId(source),
    type: 'path',
    parent: container,
    source,
    anchors: transformAnchors(anchors, matrix),
    closed,
    ...own,
  });
  // A single loop is returned without being entered in extra; the caller decides whether it
  // becomes an item or is referred to by id.
  if (subpaths.length === 1) return pathOf(subpaths[0], parent.id, style);
  const id = newVirtualId(source);
  // The parts keep the default style, as the fill and stroke belong to the compound. It has to be
  // one node for the even-odd rule to cut out the holes.
  const children = subpaths.map(subpath => pathOf(subpath, id, {}));
  for (const child of children) extra.set(child.id, child);
  const compound: CompoundNode = {
    ...DEFAULT_STYLE,
    ...PLAIN,
    id,
    type: 'compound',
    parent: parent.id,
    source,
    fillRule: 'evenodd',
    children: children.map(child => child.id),
    ...style,
  };
  extra.set(id, compound);
  return compound;
}

/** Creates the lines that hide gaps between adjacent fills. */
function seamGroup(
  node: TraceNode,
  seams: readonly ParsedShape[],
  toNode: (shape: ParsedShape, parent: Node, style: Partial<StyleFields>) => Node,
  extra: Map<string, Node>,
): GroupNode {
  // Made without children at first, because the lines need its id as their parent before they
  // exist. The finished group is a copy with the ids filled in, and only that copy is entered in
  // extra.
  const group: GroupNode = {
    ...PLAIN,
    id: newVirtualId(node.id),
    type: 'group',
    parent: node.id,
    source: node.id,
    clip: false,
    children: [],
    isSeams: true,
  };
  // Butt caps replace the round ones from lookOf, so that seams don't reach past their ends.
  const lines = seams.map(seam => toNode(seam, group, { strokeCap: 'butt' }));
  for (const line of lines) extra.set(line.id, line);
  const filled = { ...group, children: lines.map(({ id }) => id) };
  extra.set(group.id, filled);
  return filled;
}

function lookOf(shape: TracedShape, scale: number, paintOf: (color: string) => Paint): Partial<StyleFields> {
  // Only fills have an f, which tells the two kinds of shape apart. The stroke width here has no
  // effect as long as there is no stroke.
  if ('f' in shape) return { fill: paintOf(shape.f), stroke: null, strokeWidth: 1 };
  return {
    fill: null,
    stroke: paintOf(shape.s),
    strokeWidth: shape.sw * scale,
    strokeCap: 'round',
    strokeJoin: 'round',
  };
}

/**
 * Returns a function that converts traced colors to paints. Colors from swatches are linked to them, and
 * grays use black ink only in CMYK documents.
 */
function paintsOf(doc: DocumentView, { live }: TraceNode): (color: string) => Paint {
  // Holds the swatch paints first and gets the other colours as they come up. Swatch keys are in
  // lower case and a traced colour is looked up as it stands, so it must be in lower case to find
  // its swatch.
  const paints = new Map<string, Paint>();
  // In this case only the green channel of a colour is used, which is enough because the three
  // channels of a gray are equal.
  const isBlackInk = live.options.mode === 'gray' && doc.root.colorMode === 'CMYK';
  if (usesSwatches(live.options))
    for (const swatch of swatchesOf(doc)) {
      // Swatches that aren't a solid colour are skipped. If several have the same colour, the
      // first one in the list is linked.
      const paint = swatch.paint?.type === 'solid' && paintFromSwatch(swatch);
      if (paint && paint.type === 'solid' && !paints.has(paint.color.toLowerCase()))
        paints.set(paint.color.toLowerCase(), paint);
    }
  // Shapes of the same colour get the very same paint object, so a paint must be replaced and not
  // modified.
  return color =>
    getOrMake(paints, color, () => ({
      type: 'solid',
      ...(isBlackInk ? blackAsLight(hexToRgb(color).g) : { color }),
    }));
}

function parsed(result: TraceResult): ParsedResult {
  let known = parsedResults.get(result);
  if (!known) {
    const parse = (shape: TracedShape) => ({ shape, subpaths: parseTracePath(shape.d) });
    known = { shapes: result.shapes.map(parse), seams: (result.seams ?? []).map(parse) };
    parsedResults.set(result, known);
  }
  return known;
}
