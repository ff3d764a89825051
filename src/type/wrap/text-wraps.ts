import { sameItems } from '../../base/equal';
import { isFiniteNumber, roundTo } from '../../base/numbers';
import { boundsVersion, clippingPath, sharedBounds } from '../../core/bounds/node-bounds';
import {
  containsRect,
  inflateRect,
  pointsBounds,
  rectsIntersect,
  transformRectBounds,
} from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import { leftOut } from '../../core/document/edited-in-place';
import type { Node, TextNode } from '../../core/document/node';
import { flattenSubpath } from '../../core/geometry/curves';
import { filledOutline } from '../../core/geometry/filled-outline';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix } from '../../core/geometry/matrix';
import { pointInPolygon } from '../../core/geometry/point-in-polygon';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import { artworkKindOf } from '../../core/live/live-kinds';
import { segmentIntersectsRect } from '../../editing/gestures/marquee';
import { layoutText } from '../../engines/type/layout/layout';
import { areaFrameBounds } from '../../engines/type/layout/layout-bounds';
import type { TextWraps, WrapShape } from '../../engines/type/layout/layout-types';
import { originalText } from '../attributes/type-targets';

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

/** A closed outline in document coordinates. It stays the same array until the object changes. */
type Outline = readonly Point[];

interface WrapObject {
  node: Node;
  place: number;
  /** Outlines by the scale of the text, computed on demand. */
  outlines: Map<number, readonly Outline[]>;
}

/** Objects with a text wrap in a part of the document, for one state of the document. */
interface WrapObjects {
  version: number;
  structure: number;
  epoch: number;
  objects: readonly WrapObject[];
  order: ReadonlyMap<string, number>;
}

/** Cached by the id of the artwork: the root, or the artwork of a symbol. */
const known = new WeakMap<Document, Map<string, WrapObjects>>();
const answered = new WeakMap<TextNode, { objects: readonly WrapObject[]; wraps: TextWraps | null }>();
const moved = new WeakMap<TextNode, { wraps: TextWraps; moved: TextWraps }>();
const outlines = new WeakMap<object, Map<number, Outline>>();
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
    const wraps = wrapsOf(doc, original);
    return wraps && text !== original ? movedWraps(wraps, original, text) : wraps;
  } finally {
    asking.delete(original.id);
  }
}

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

/**
 * Returns the closed outlines that text wraps around. Outlines inside a rectangle of the same object are
 * omitted, since charts and figures may contain thousands. `scale` is the scale of the text. Flattening
 * depends on it, so that line breaks don't change when text and object are scaled together.
 */
export function wrapOutlines(doc: DocumentView, node: Node | undefined, scale = 1): Outline[] {
  const outlines = shownOutlines(doc, node, scale);
  const grounds: Outline[] = [];
  const lies = (outline: Outline) => grounds.some(ground => containsRect(boxOf(ground), boxOf(outline)));
  for (const ground of outlines.filter(isBox).sort((a, b) => areaOf(b) - areaOf(a)))
    if (grounds.length < MOST_GROUNDS && !lies(ground)) grounds.push(ground);
  return outlines.filter(outline => grounds.includes(outline) || !lies(outline));
}

/** Maximum rectangles to check. The largest ones usually contain everything else. */
const MOST_GROUNDS = 16;

/** Returns the closed outlines of all visible parts of an object. */
function shownOutlines(doc: DocumentView, node: Node | undefined, scale: number): Outline[] {
  if (!node || node.hidden) return [];
  const kind = artworkKindOf(node);
  // Uses the generated artwork, since a 3D object, for example, looks different from its source.
  if (kind && (node.type === 'group' || kind.drawsEffect)) {
    const { items, vdoc } = generateLive(doc, node);
    return items.flatMap(item => shownOutlines(vdoc ?? doc, item, scale));
  }
  if (node.type === 'group' || node.type === 'layer' || node.type === 'compound') {
    // Only the clipping path of a clip group is visible.
    if (node.type === 'group' && node.clip) return shownOutlines(doc, clippingPath(doc, node), scale);
    return childRecords(doc, node).flatMap(child => shownOutlines(doc, child, scale));
  }
  if (node.type === 'path') {
    const { anchors, closed } = node;
    const outline = () => flattenSubpath(filledOutline(node).anchors, true, 0.5 * scale);
    return anchors.length > 1 ? [kept(closed ? anchors : node, outline, scale)] : [];
  }
  // Uses the frame, since the layout of an area text may depend on this object.
  if (node.type === 'text' && node.kind === 'area')
    return [kept(node, () => corners(areaFrameBounds(node), node.transform))];
  if (node.type === 'image')
    return [kept(node, () => corners({ x: 0, y: 0, w: node.width, h: node.height }, node.transform))];
  const bounds = sharedBounds(doc, node, 'geometric');
  if (!bounds) return [];
  // Uses the text's own bounding box, which is rotated with it.
  const box = () =>
    node.type === 'text' ? corners(layoutText(node).bounds, node.transform) : corners(bounds);
  return [kept(bounds, box)];
}

function wrapsOf(doc: Document, text: TextNode): TextWraps | null {
  const { objects, order } = wrapObjects(doc, artworkOf(doc, text.id));
  const place = order.get(text.id);
  if (!objects.length || place === undefined) return null;
  const before = answered.get(text);
  if (before?.objects === objects) return before.wraps;
  const above = objects.filter(
    ({ node, place: own }) => own > place && node.id !== text.id && !doc.isAncestor(node.id, text.id),
  );
  const wraps = above.length ? wrapsAround(doc, text, above, before?.wraps) : null;
  answered.set(text, { objects, wraps });
  return wraps;
}

function wrapsAround(
  doc: Document,
  text: TextNode,
  objects: readonly WrapObject[],
  before: TextWraps | null | undefined,
): TextWraps {
  const frame = areaFrameBounds(text);
  const { x, y, w, h } = frame;
  const [a, b, c, d] = text.transform;
  const scale = roundTo(Math.max(Math.hypot(a, b), Math.hypot(c, d)), 6) || 1;
  const place = hasOpenEnd(text) ? null : transformRectBounds(frame, text.transform);
  // Objects that are far away can move without affecting the text.
  const comesNear = (node: Node, outline: Outline) =>
    !place || rectsIntersect(place, inflateRect(boxOf(outline), 1 + scale * Math.max(0, wrapOffset(node))));
  const shapes = objects.flatMap(object => {
    const { node } = object;
    const outlines = object.outlines.get(scale) ?? wrapOutlines(doc, node, scale);
    object.outlines.set(scale, outlines);
    return node.textWrap?.invert || outlines.some(each => comesNear(node, each)) ? { node, outlines } : [];
  });
  const around = shapes.flatMap(({ node, outlines }) => [node.textWrap, ...outlines]);
  const deps = [text.transform, x, y, w, h, ...around];
  if (before && sameItems(before.deps, deps)) return before;
  const toText = invertMatrix(text.transform ?? IDENTITY_MATRIX);
  const list = shapes.map(
    ({ node, outlines }): WrapShape => ({
      offset: wrapOffset(node),
      invert: !!node.textWrap?.invert,
      polys: outlines.map(outline => outline.map(point => applyMatrix(toText, point.x, point.y))),
    }),
  );
  // Text outside an inverted object isn't affected. Otherwise it would disappear.
  const touches = ({ polys }: WrapShape) => polys.some(polygon => meetsFrame(polygon, frame));
  return { deps, list: list.filter(shape => !shape.invert || touches(shape)) };
}

/** Whether lines of a text may be outside its frame. */
function hasOpenEnd({ areaOptions }: TextNode): boolean {
  const { autoSize, firstBaseline = 'ascent' } = areaOptions ?? {};
  return !!autoSize || !['ascent', 'leading'].includes(firstBaseline);
}

const boxes = new WeakMap<Outline, Rect>();

function boxOf(outline: Outline): Rect {
  let box = boxes.get(outline);
  if (!box) boxes.set(outline, (box = pointsBounds(outline)));
  return box;
}

const areaOf = (outline: Outline) => boxOf(outline).w * boxOf(outline).h;

/** Tolerance for corners, in points. */
const NEAR = 0.01;

/** Whether an outline is an upright rectangle. */
function isBox(outline: Outline): boolean {
  if (outline.length < 4 || outline.length > 5) return false;
  const { x, y, w, h } = boxOf(outline);
  const isNear = (a: number, b: number) => Math.abs(a - b) < NEAR;
  return outline.every((to, i) => {
    const from = outline.at(i - 1)!;
    const isCorner = (isNear(to.x, x) || isNear(to.x, x + w)) && (isNear(to.y, y) || isNear(to.y, y + h));
    return isCorner && (isNear(from.x, to.x) || isNear(from.y, to.y));
  });
}

/** Whether a frame is at least partly inside a closed outline. */
function meetsFrame(outline: Outline, frame: Rect): boolean {
  const crosses = outline.some((to, i) => {
    const from = outline.at(i - 1)!;
    return segmentIntersectsRect(from.x, from.y, to.x, to.y, frame);
  });
  return crosses || pointInPolygon(frame.x, frame.y, outline);
}

/** Adapts wraps to a copy of the text, whose frame may have another position or size. */
function movedWraps(wraps: TextWraps, from: TextNode, to: TextNode): TextWraps {
  const before = moved.get(to);
  if (before?.wraps === wraps) return before.moved;
  const [own, other] = [areaFrameBounds(from), areaFrameBounds(to)];
  const [w, h] = [other.w / (own.w || 1), other.h / (own.h || 1)];
  const place = ({ x, y }: Point) => ({ x: other.x + (x - own.x) * w, y: other.y + (y - own.y) * h });
  const list = wraps.list.map(shape => ({ ...shape, polys: shape.polys.map(each => each.map(place)) }));
  const result = { deps: wraps.deps, list };
  moved.set(to, { wraps, moved: result });
  return result;
}

/** Returns the id of the artwork with a node: the root, or the container of a symbol's artwork. */
function artworkOf(doc: Document, id: string): string {
  if (doc.paintOrder().has(id)) return 'root';
  return doc.ancestors(id).at(-2)?.id ?? 'root';
}

/** Returns all visible objects with a wrap. Those inside another one count as part of it. */
function wrapObjects(doc: Document, artwork: string): WrapObjects {
  const state = { version: doc.nodesVersion, structure: doc.structureVersion(), epoch: boundsVersion() };
  const artworks = known.get(doc) ?? new Map<string, WrapObjects>();
  known.set(doc, artworks);
  const before = artworks.get(artwork);
  if (before?.version === state.version && before.epoch === state.epoch) return before;
  const isSame = !!before && hasSameWraps(doc, before);
  const order = isSame ? before.order : paintOrder(doc, artwork);
  const nodes = isSame ? before.objects.map(({ node }) => doc.get(node.id)!) : findWraps(doc, artwork);
  const objects = nodes.map(node => ({ node, place: order.get(node.id) ?? 0, outlines: new Map() }));
  const now = { ...state, objects, order };
  artworks.set(artwork, now);
  return now;
}

function paintOrder(doc: Document, artwork: string): ReadonlyMap<string, number> {
  if (artwork === 'root') return doc.paintOrder();
  return new Map(doc.descendants(artwork).map(({ id }, place) => [id, place]));
}

/**
 * Whether the objects with a wrap are still the same. If so, a drag doesn't have to search the whole
 * document.
 */
function hasSameWraps(doc: Document, { version, structure, objects }: WrapObjects): boolean {
  if (structure !== doc.structureVersion()) return false;
  const ids = new Set(objects.map(({ node }) => node.id));
  return !!doc.nodes.changesSince(version)?.every(id => ids.has(id) === hasWrap(doc.get(id)));
}

function findWraps(doc: Document, artwork: string): Node[] {
  const absent = leftOut(doc);
  const found: Node[] = [];
  doc.walk(node => {
    if (node.hidden || absent.has(node.id)) return false;
    if (!hasWrap(node)) return true;
    found.push(node);
    return false;
  }, artwork);
  return found;
}

const hasWrap = (node: Node | undefined) => !!node?.textWrap && !node.hidden && node.type !== 'layer';

function corners({ x, y, w, h }: Rect, matrix: Readonly<Matrix> = IDENTITY_MATRIX): Point[] {
  return [
    applyMatrix(matrix, x, y),
    applyMatrix(matrix, x + w, y),
    applyMatrix(matrix, x + w, y + h),
    applyMatrix(matrix, x, y + h),
  ];
}

/** Maximum cached outlines per object. A text that is being scaled needs another one for each frame. */
const MOST_SCALES = 50;

function kept(key: object, make: () => Outline, scale = 1): Outline {
  const known = outlines.get(key) ?? new Map<number, Outline>();
  const outline = known.get(scale) ?? make();
  if (known.size >= MOST_SCALES && !known.has(scale)) known.clear();
  outlines.set(key, known.set(scale, outline));
  return outline;
}
