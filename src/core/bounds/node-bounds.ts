import { now } from '../../base/artwork-modules';
import { sameItems } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import { onTextCachesReset } from '../../engines/type/layout/hooks';
import { isPathOrCompound } from '../document/appearance';
import { DocumentTree } from '../document/document-tree';
import type { DocumentView } from '../document/document-view';
import type { ImageNode, Node, TextNode } from '../document/node';
import { applyLiveCorners } from '../geometry/corners';
import { subpathBounds, subpathsBounds, transformAnchors } from '../geometry/curves';
import { IDENTITY_MATRIX, multiplyMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { generateLive, type LiveResult } from '../live/generate-live';
import { artworkKindOf, liveGeneratorOf, liveGeneratorsVersion } from '../live/live-kinds';
import { hasPathEffectType } from '../live/path-effect-registry';
import { hasPathEffects, onPathEffectCachesCleared, pathEffectOutset } from '../live/path-effects';
import { textEngine } from '../text/text-engine';
import type { BoundsKind } from './bounds-kind';
import { warnOfDamage } from './damaged-nodes';
import { effectMargin, letterOutset, strokeOutset } from './outsets';
import { inflateRect, transformRectBounds, unionRect } from './rects';
import { stretchBounds } from './stretch-bounds';
import { effectSubpathsIn, strokedBounds } from './stroked-bounds';

/** Leads from the document to the space to measure in. Null means the document itself. */
type Space = Readonly<Matrix> | null;

type PaintKind = 'visual' | 'whole' | 'painted';

/** Bounds by kind; null means that there are none, undefined that they aren't measured yet. */
type Measured = Partial<Record<BoundsKind, Rect | null>>;

/** Bounds of containers, valid until any node of their document changes. */
interface ContainerBounds {
  version: number;
  epoch: number;
  byRecord: Map<Node, Measured>;
}

let leaves = new WeakMap<Node, Measured>();
/** By the array of items, which different views of one document share. */
let liveResults = new WeakMap<LiveResult['items'], Measured>();
const containers = new WeakMap<DocumentView, ContainerBounds>();
let epoch = 0;
let kindsVersion = 0;

onTextCachesReset(resetBoundsCaches);
onPathEffectCachesCleared(() => {
  liveResults = new WeakMap();
  epoch++;
});

/** Clears all cached bounds. Must be called when text layouts change without a change of records. */
export function resetBoundsCaches(): void {
  leaves = new WeakMap();
  liveResults = new WeakMap();
  epoch++;
}

/** Returns a counter that rises whenever bounds may have changed without a change of the document. */
export function boundsVersion(): number {
  return epoch;
}

/** Returns the bounds of a node's outline, without stroke and effects. */
export function geometricBounds(doc: DocumentView, node: Node | null | undefined): Rect | null {
  return copy(sharedBounds(doc, node, 'geometric'));
}

/** Returns the bounds including strokes, arrowheads and effects. */
export function visualBounds(doc: DocumentView, node: Node | null | undefined): Rect | null {
  return copy(sharedBounds(doc, node, 'visual'));
}

/** Returns bounds that include everything that the nodes paint. */
export function paintedBounds(doc: DocumentView, ids: Iterable<string>): Rect | null {
  return unionOf([...ids], id => sharedBounds(doc, doc.get(id), 'painted'));
}

/** Returns the size of a file or page that shows only these nodes. */
export function wholeBounds(doc: DocumentView, ids: Iterable<string>): Rect | null {
  return unionOf([...ids], id => sharedBounds(doc, doc.get(id), 'whole'));
}

/** Returns the common bounds of all given nodes that exist. */
export function idsBounds(doc: DocumentView, ids: Iterable<string>, visual = false): Rect | null {
  return unionOf([...ids], id => sharedBounds(doc, doc.get(id), visual ? 'visual' : 'geometric'));
}

/**
 * Returns a function for the common bounds of some nodes. It can be used until one of these nodes changes.
 * Bounds that also depend on other nodes are measured at each call.
 */
export function boundsOfList(doc: DocumentView, nodes: readonly Node[], visual: boolean): () => Rect | null {
  const measure = () => unionOf(nodes, node => sharedBounds(doc, node, visual ? 'visual' : 'geometric'));
  if (!nodes.every(isMeasuredAlone)) return measure;
  const bounds = measure();
  return () => bounds;
}

/**
 * Returns the cached bounds of a node, without copying them. For loops over many nodes. Callers must not
 * modify the result. Damaged nodes have no bounds.
 *
 * `space` is a matrix from the document to the space to measure in, such as a rotated frame. Such bounds
 * aren't cached. For bounds with strokes or effects, it must not scale.
 */
export function sharedBounds(
  doc: DocumentView,
  node: Node | null | undefined,
  kind: BoundsKind,
  space: Space = null,
): Rect | null {
  if (!node) return null;
  const measured = space ? null : measuredBefore(doc, node);
  const known = measured?.[kind];
  if (known !== undefined) return known;
  let bounds: Rect | null = null;
  try {
    bounds = finite(
      kind === 'geometric' || kind === 'reshaped'
        ? measureOutline(doc, node, kind, space)
        : measurePaint(doc, node, kind, space),
    );
  } catch (error) {
    warnOfDamage(node, error);
  }
  if (measured) measured[kind] = bounds;
  return bounds;
}

/** Returns the cache for the bounds of a node, or null if they can't be cached. */
function measuredBefore(doc: DocumentView, node: Node): Measured | null {
  if (isLeaf(node)) {
    if (kindsVersion !== liveGeneratorsVersion()) {
      kindsVersion = liveGeneratorsVersion();
      resetBoundsCaches();
    }
    const known = leaves.get(node);
    if (known) return known;
    return isMeasuredAlone(node) ? getOrMake(leaves, node, () => ({})) : null;
  }
  const version = doc.nodesVersion;
  if (version === undefined) return null;
  let known = containers.get(doc);
  if (known?.version !== version || known.epoch !== epoch)
    containers.set(doc, (known = { version, epoch, byRecord: new Map() }));
  return getOrMake(known.byRecord, node, () => ({}));
}

function isLeaf({ type }: Node): boolean {
  return type === 'path' || type === 'text' || type === 'image';
}

/**
 * Whether the bounds of a node only depend on its record. Those of live artwork and path effects can also
 * depend on results that are still missing, and have caches of their own.
 */
function isMeasuredAlone(node: Node): boolean {
  return isLeaf(node) && (node.type === 'image' || !(liveGeneratorOf(node) || hasEffectOnPath(node)));
}

function hasEffectOnPath({ effects }: Node): boolean {
  return !!effects?.length && effects.some(effect => hasPathEffectType(effect.type));
}

function measureOutline(
  doc: DocumentView,
  node: Node,
  kind: 'geometric' | 'reshaped',
  space: Space,
): Rect | null {
  const isReshaped = kind === 'reshaped' && hasPathEffects(node);
  if (node.type === 'image' || (node.type === 'text' && !isReshaped))
    return placedBox(node, localBounds(node), space);
  const artwork = artworkKindOf(node);
  if (artwork && (isReshaped || artwork.bounds !== 'source')) return liveBounds(doc, node, kind, space);
  if (isReshaped && isPathOrCompound(node)) return subpathsBounds(effectSubpathsIn(doc, node, space));
  if (node.type === 'path') {
    const anchors = applyLiveCorners(node.anchors, node.closed);
    return subpathBounds(space ? transformAnchors(anchors, space) : anchors, node.closed);
  }
  const live = liveGroupBeneath(node);
  if (live) return sharedBounds(doc, live, kind, space);
  return node.type === 'group' && node.clip && node.children.length
    ? sharedBounds(doc, clippingPath(doc, node), kind, space)
    : childrenBounds(doc, node, kind, space);
}

/** The last copy of each live group without its effects and appearance, by its `live` record. */
const bareCopies = new WeakMap<object, Node>();

/**
 * Returns a live group without its effects and appearance, if these take their outline from the group: an
 * envelope, for example, still distorts its children under a 3D effect. Null for other nodes. Returns the
 * same copy while only effects or appearance change, so that its artwork isn't generated again.
 */
export function liveGroupBeneath(node: Node): Node | null {
  if (node.type !== 'group' || !node.live || !(node.effects?.length || node.appearance)) return null;
  if (artworkKindOf(node)?.bounds !== 'source') return null;
  const copy: Node = { ...node, effects: undefined, appearance: undefined };
  const known = bareCopies.get(node.live);
  const bare = known && sameItems(Object.entries(known).flat(), Object.entries(copy).flat()) ? known : copy;
  bareCopies.set(node.live, bare);
  return artworkKindOf(bare) && bare;
}

/** Effects surround what a node paints by the same margin on all sides. */
function measurePaint(doc: DocumentView, node: Node, kind: PaintKind, space: Space): Rect | null {
  const bounds = measurePaintBeforeEffects(doc, node, kind, space);
  return node.effects?.length ? grown(bounds, effectMargin(node, lineBounds(doc, node, null))) : bounds;
}

function measurePaintBeforeEffects(
  doc: DocumentView,
  node: Node,
  kind: PaintKind,
  space: Space,
): Rect | null {
  const painted = kind === 'painted';
  const live = node.type === 'image' ? null : artworkKindOf(node);
  if (live) {
    const reach = painted ? (live.reach?.(doc, node) ?? null) : null;
    return reach === null ? liveBounds(doc, node, kind, space) : grown(lineBounds(doc, node, space), reach);
  }
  if (isPathOrCompound(node)) {
    const bounds = lineBounds(doc, node, space);
    return painted ? grown(bounds, strokeOutset(node)) : bounds && strokedBounds(doc, node, space);
  }
  if (node.type === 'text') {
    if (painted) return inkBounds(node, space);
    const bounds = sharedBounds(doc, node, 'geometric', space);
    const shown = kind === 'whole' ? unionRect(bounds, letterBounds(node, space)) : bounds;
    return grown(shown, letterOutset(node));
  }
  if (node.type === 'image') return sharedBounds(doc, node, 'geometric', space);
  if (node.type !== 'group' || !node.clip || !node.children.length)
    return childrenBounds(doc, node, kind, space);
  const clip = clippingPath(doc, node);
  if (!clip) return null;
  // Include the stroke of the clipping path, which is outside the clipped area. A clipping path also shows
  // what is inside it if it isn't painted itself.
  if (painted) return unionRect(lineBounds(doc, clip, space), sharedBounds(doc, clip, 'painted', space));
  return isPathOrCompound(clip)
    ? strokedBounds(doc, clip, space)
    : sharedBounds(doc, clip, 'geometric', space);
}

/** Returns the bounds of the outline, for a path after its path effects and including what these paint. */
function lineBounds(doc: DocumentView, node: Node, space: Space): Rect | null {
  if (!isPathOrCompound(node) || !hasPathEffects(node)) return sharedBounds(doc, node, 'geometric', space);
  const bounds = subpathsBounds(effectSubpathsIn(doc, node, space));
  return bounds && grown(bounds, pathEffectOutset(node, bounds));
}

function inkBounds(node: TextNode, space: Space): Rect {
  const engine = now(textEngine);
  const bounds = engine ? inflateRect(engine.textBounds(node), engine.textInkReach(node)) : textFrame(node);
  return placedBox(node, bounds, space);
}

function letterBounds(node: TextNode, space: Space): Rect | null {
  const box = now(textEngine)?.letterBox(node);
  return box ? placedBox(node, box, space) : null;
}

/** Returns the bounds of a box in the own space of a text or image. */
function placedBox({ transform }: TextNode | ImageNode, box: Rect, space: Space): Rect {
  return transformRectBounds(box, space ? multiplyMatrix(space, transform) : transform);
}

function liveBounds(doc: DocumentView, node: Node, kind: BoundsKind, space: Space): Rect | null {
  const told = artworkKindOf(node)?.bounds;
  // Kinds only know their bounds in the document. In other spaces, their artwork is measured.
  const bounds = typeof told === 'function' && !space ? told(doc, node, kind) : undefined;
  if (bounds !== undefined) return bounds;
  const result = generateLive(doc, node);
  if (!result.moved) return artworkBounds(doc, result, kind, space);
  const { from, x, y } = result.moved;
  const before = artworkBounds(doc, from, kind, space);
  const [a, b, c, d] = space ?? IDENTITY_MATRIX;
  return before && { ...before, x: before.x + a * x + c * y, y: before.y + b * x + d * y };
}

/** Returns the bounds of all artwork of a live object. */
export function artworkBounds(
  doc: DocumentView,
  result: LiveResult,
  kind: BoundsKind,
  space: Space = null,
): Rect | null {
  const measured: Measured = space ? {} : getOrMake(liveResults, result.items, () => ({}));
  if (measured[kind] === undefined) {
    let union: Rect | null = null;
    for (const item of result.items)
      if (!item.hidden) union = unionRect(union, sharedBounds(result.vdoc ?? doc, item, kind, space));
    measured[kind] = union;
  }
  return measured[kind];
}

/** Returns the bounds that filters use: those of the outline after all effects, including 3D. */
export function filteredBounds(doc: DocumentView, node: Node, space: Space = null): Rect | null {
  const solid = artworkKindOf(node)?.drawsEffect ? liveBounds(doc, node, 'geometric', space) : null;
  return solid ?? sharedBounds(doc, node, 'reshaped', space);
}

/** Longer lists of children are measured in stretches. */
const LONG_LIST = 1000;

/**
 * Returns the common bounds of all visible children. Includes hidden members of a compound path, since they
 * shape it.
 */
function childrenBounds(doc: DocumentView, node: Node, kind: BoundsKind, space: Space): Rect | null {
  const ids = node.children ?? [];
  const isMember = node.type === 'compound';
  const shown = (id: string): Rect | null => {
    const child = doc.get(id);
    return !child || (child.hidden && !isMember) ? null : sharedBounds(doc, child, kind, space);
  };
  if (space || ids.length < LONG_LIST || !(doc instanceof DocumentTree) || doc.get(node.id) !== node)
    return unionOf(ids, shown);
  const stretches = stretchBounds(doc, node, kind, epoch + liveGeneratorsVersion(), stretch => ({
    bounds: unionOf(stretch, shown),
    lasts: stretch.every(id => {
      const child = doc.get(id);
      return !child || isMeasuredAlone(child);
    }),
  }));
  return unionOf(stretches, bounds => bounds);
}

function unionOf<T>(items: readonly T[], boundsOf: (item: T) => Rect | null): Rect | null {
  let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const item of items) {
    const bounds = boundsOf(item);
    if (!bounds) continue;
    if (bounds.x < x0) x0 = bounds.x;
    if (bounds.y < y0) y0 = bounds.y;
    if (bounds.x + bounds.w > x1) x1 = bounds.x + bounds.w;
    if (bounds.y + bounds.h > y1) y1 = bounds.y + bounds.h;
  }
  return x0 === Infinity ? null : { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
}

/** Returns the bounds of a text or image in its own space, before its `transform`. */
export function localBounds(node: TextNode | ImageNode): Rect {
  if (node.type === 'image') return { x: 0, y: 0, w: node.width, h: node.height };
  return now(textEngine)?.textBounds(node) ?? textFrame(node);
}

/** Bounds of a text until its layout is available. */
const textFrame = ({ x, y, width = 0, height = 0 }: TextNode): Rect => ({ x, y, w: width, h: height });

/** Returns the last child of a clip group, which clips the others. */
export function clippingPath(doc: DocumentView, group: Node): Node | undefined {
  const id = group.children?.at(-1);
  return id === undefined ? undefined : doc.get(id);
}

function grown(bounds: Rect | null, margin: number): Rect | null {
  return bounds && margin > 0 ? inflateRect(bounds, margin) : bounds;
}

function finite(bounds: Rect | null): Rect | null {
  if (!bounds || Number.isFinite(bounds.x + bounds.y + bounds.w + bounds.h)) return bounds;
  throw new Error('Coordinates that are not numbers');
}

function copy(bounds: Rect | null): Rect | null {
  return bounds && { x: bounds.x, y: bounds.y, w: bounds.w, h: bounds.h };
}
