import { sameItems } from '../../base/equal';
import { isFiniteNumber } from '../../base/numbers';
import { boundsVersion } from '../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect, transformRectBounds } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, TextNode } from '../../core/document/node';
import { flattenSubpath, transformAnchors } from '../../core/geometry/curves';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import { pointInPolygon } from '../../core/geometry/point-in-polygon';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { segmentIntersectsRect } from '../../editing/gestures/marquee';
import { areaFrameBounds } from '../../engines/type/layout/layout-bounds';
import type { TextWraps, WrapShape } from '../../engines/type/layout/layout-types';
import { originalText } from '../attributes/type-targets';
import { type WrapPart, wrapParts } from './wrap-parts';

/** Makes area text below this object wrap around it. */
export interface TextWrap {
  /** Distance between object and text in points. */
  offset: number;
  /** Text is set inside the object instead of around it. */
  invert: boolean;
}

declare module '../../core/document/node' {
  interface NodeBase {
    textWrap?: TextWrap;
  }
}

export const TEXT_WRAP_DEFAULTS: Readonly<TextWrap> = Object.freeze({ offset: 6, invert: false });

/** Returns the distance between text and an object with a wrap. */
export function wrapOffset({ textWrap }: Node): number {
  return isFiniteNumber(textWrap?.offset) ? textWrap.offset : TEXT_WRAP_DEFAULTS.offset;
}

/** Returns the nodes with a text wrap among and below these nodes. */
export function wrappedNodes(doc: Document, ids: readonly string[]): Node[] {
  const found: Node[] = [];
  for (const id of ids)
    doc.walk(node => {
      if (node.textWrap && !node.hidden) found.push(node);
      return !node.textWrap && !node.hidden;
    }, id);
  return found;
}

/** Returns the closed outlines that text wraps around, in document coordinates. */
export function wrapPolygons(doc: DocumentView, node: Node | undefined): Point[][] {
  return wrapParts(doc, node).map(({ anchors }) => flattenSubpath(anchors, true, TOLERANCE));
}

/** The precision of flattened outlines, in points. */
const TOLERANCE = 0.5;

/** Texts whose wraps are being computed. */
const asking = new Set<string>();

/**
 * Returns the objects that an area text wraps around, in its own coordinates. Returns the same result until
 * one of them changes. Copies made for drawing get the wraps of their originals.
 */
export function textWrapsFor(doc: Document, text: TextNode): TextWraps | null {
  const original = text.source === undefined ? text : originalText(doc, text);
  // Prevents endless recursion: live artwork may depend on a text in the same thread.
  if (!original || asking.has(original.id)) return null;
  asking.add(original.id);
  try {
    return wrapsOf(doc, original, text);
  } finally {
    asking.delete(original.id);
  }
}

/** What all texts of a document need to know, until it changes. */
interface WrapState {
  version: number;
  epoch: number;
  /** The ids of all nodes with a text wrap, including hidden ones. */
  ids: Set<string>;
  /** The outlines of these nodes, added when a text needs them. */
  parts: Map<string, readonly WrapPart[]>;
}

const states = new WeakMap<Document, WrapState>();
const answers = new WeakMap<TextNode, { state: WrapState; wraps: TextWraps | null }>();

function wrapState(doc: Document): WrapState {
  const { nodes } = doc;
  const { version } = nodes;
  const epoch = boundsVersion();
  const before = states.get(doc);
  if (before?.version === version && before.epoch === epoch) return before;
  const changed = before && nodes.changesSince(before.version);
  const ids = changed ? before.ids : new Set<string>();
  for (const id of changed ?? nodes.keys()) {
    const node = nodes.get(id);
    if (node?.textWrap && node.type !== 'layer') ids.add(id);
    else ids.delete(id);
  }
  const state = { version, epoch, ids, parts: new Map() };
  states.set(doc, state);
  return state;
}

function wrapsOf(doc: Document, original: TextNode, text: TextNode): TextWraps | null {
  const state = wrapState(doc);
  const before = answers.get(text);
  if (before?.state === state) return before.wraps;
  const objects = state.ids.size ? objectsAbove(doc, original.id, state.ids) : [];
  const shapes = objects.map(node => {
    const parts = state.parts.get(node.id) ?? wrapParts(doc, node);
    state.parts.set(node.id, parts);
    return { node, parts };
  });
  const wraps = shapes.length ? wrapsAround(original, text, shapes, before?.wraps) : null;
  answers.set(text, { state, wraps });
  return wraps;
}

/** Returns the visible objects with a wrap above a text, from bottom to top. */
function objectsAbove(doc: Document, textId: string, wrapped: ReadonlySet<string>): Node[] {
  const order = orderAround(doc, textId);
  const place = order.get(textId) ?? Number.POSITIVE_INFINITY;
  const isAbove = (id: string) => order.get(id)! > place && !doc.isAncestor(id, textId);
  // Objects inside another one with a wrap count as part of it.
  const isPart = (id: string) => doc.ancestors(id).some(node => wrapped.has(node.id));
  return [...wrapped]
    .filter(id => isAbove(id) && !isPart(id) && !doc.isHidden(id))
    .sort((a, b) => order.get(a)! - order.get(b)!)
    .map(id => doc.get(id)!);
}

/** Returns the painting order of the artwork that contains a node: the layers or a symbol. */
function orderAround(doc: Document, id: string): ReadonlyMap<string, number> {
  const order = doc.paintOrder();
  const symbol = order.has(id) ? undefined : doc.ancestors(id).at(-2);
  return symbol ? new Map(doc.descendants(symbol.id).map((node, place) => [node.id, place])) : order;
}

interface WrappedObject {
  node: Node;
  parts: readonly WrapPart[];
}

function wrapsAround(
  original: TextNode,
  text: TextNode,
  objects: readonly WrappedObject[],
  before: TextWraps | null | undefined,
): TextWraps {
  const { transform } = original;
  // A copy may have a frame of another position or size.
  const [own, frame] = [areaFrameBounds(original), areaFrameBounds(text)];
  const near = objects.filter(object => object.node.textWrap!.invert || comesNear(original, own, object));
  const sources = near.flatMap(({ node, parts }) => [node.textWrap, ...parts.map(({ source }) => source)]);
  const deps = [transform, ...Object.values(own), ...Object.values(frame), ...sources];
  if (before && sameItems(before.deps, deps)) return before;
  const toOriginal = invertMatrix(transform);
  const toText = frameToFrame(own, frame);
  const list = near.map(
    ({ node, parts }): WrapShape => ({
      offset: wrapOffset(node),
      invert: !!node.textWrap!.invert,
      // Flattened in the text's own space, so that lines break as before when it is scaled with the object.
      polys: parts.map(({ anchors }) =>
        flattenSubpath(transformAnchors(anchors, toOriginal), true, TOLERANCE).map(({ x, y }) =>
          applyMatrix(toText, x, y),
        ),
      ),
    }),
  );
  // Text outside an inverted object isn't affected. Otherwise it would disappear.
  const touches = ({ polys }: WrapShape) => polys.some(polygon => meetsFrame(polygon, frame));
  return { deps, list: list.filter(shape => !shape.invert || touches(shape)) };
}

/** Whether an object may touch lines of a text. Others can move without affecting it. */
function comesNear(
  { transform, areaOptions }: TextNode,
  frame: Rect,
  { node, parts }: WrappedObject,
): boolean {
  const { autoSize, firstBaseline = 'ascent' } = areaOptions ?? {};
  // Lines may be outside the frame.
  if (autoSize || !['ascent', 'leading'].includes(firstBaseline)) return parts.length > 0;
  const [a, b, c, d] = transform;
  const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d));
  const place = inflateRect(transformRectBounds(frame, transform), 1 + scale * Math.max(0, wrapOffset(node)));
  return parts.some(({ box }) => rectsIntersect(place, box));
}

function frameToFrame(from: Rect, to: Rect): Matrix {
  const [across, down] = [to.w / (from.w || 1), to.h / (from.h || 1)];
  return [across, 0, 0, down, to.x - across * from.x, to.y - down * from.y];
}

/** Whether a frame is at least partly inside a closed outline. */
function meetsFrame(outline: readonly Point[], frame: Rect): boolean {
  const crosses = outline.some((to, i) => {
    const from = outline.at(i - 1)!;
    return segmentIntersectsRect(from.x, from.y, to.x, to.y, frame);
  });
  return crosses || pointInPolygon(frame.x, frame.y, outline);
}
