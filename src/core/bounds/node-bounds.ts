import { now } from '../../base/artwork-modules';
import { onTextCachesReset } from '../../engines/type/layout/hooks';
import { isPathOrCompound } from '../document/appearance';
import { DocumentTree } from '../document/document-tree';
import type { DocumentView } from '../document/document-view';
import type { ImageNode, Node, TextNode } from '../document/node';
import { applyLiveCorners } from '../geometry/corners';
import { subpathBounds, subpathsBounds } from '../geometry/curves';
import type { Rect } from '../geometry/types';
import { generateLive, type LiveResult, sameValues } from '../live/generate-live';
import { artworkKindOf, liveGeneratorOf, liveGeneratorsVersion } from '../live/live-kinds';
import { hasPathEffectType } from '../live/path-effect-registry';
import {
  activePathEffects,
  effectSubpaths,
  onPathEffectCachesCleared,
  pathEffectOutset,
} from '../live/path-effects';
import { textEngine } from '../text/text-engine';
import type { BoundsKind } from './bounds-kind';
import { warnOfDamage } from './damaged-nodes';
import { effectMargin, letterOutset, paintedStrokeOutset } from './outsets';
import { inflateRect, transformRectBounds, unionRect } from './rects';
import { stretchBounds } from './stretch-bounds';
import { strokedBounds } from './stroked-bounds';

/** Bounds by kind; null is a known lack of any, undefined not yet measured. */
type Measured = Partial<Record<BoundsKind, Rect | null>>;

/** Bounds of containers, which hold as long as no node of their document changes. */
interface ContainerBounds {
  version: number;
  epoch: number;
  byRecord: Map<Node, Measured>;
}

let leaves = new WeakMap<Node, Measured>();
/** By the items, which views of one document share. */
let liveResults = new WeakMap<LiveResult['items'], Measured>();
const containers = new WeakMap<DocumentView, ContainerBounds>();
let epoch = 0;
let kindsVersion = 0;

onTextCachesReset(resetBoundsCaches);
onPathEffectCachesCleared(() => {
  liveResults = new WeakMap();
  epoch++;
});

/** Forgets all bounds. To be called when text is set differently although no record changed. */
export function resetBoundsCaches(): void {
  leaves = new WeakMap();
  liveResults = new WeakMap();
  epoch++;
}

/** Rises whenever bounds may have changed without a change of the document. */
export function boundsVersion(): number {
  return epoch;
}

/** The bounds of a node's outline, without stroke and effects. */
export function geometricBounds(doc: DocumentView, node: Node | null | undefined): Rect | null {
  return copy(sharedBounds(doc, node, 'geometric'));
}

/** The bounds of all that a node paints: strokes, arrowheads and effects included. */
export function visualBounds(doc: DocumentView, node: Node | null | undefined): Rect | null {
  return copy(sharedBounds(doc, node, 'visual'));
}

/** A box that holds all that nodes paint. */
export function paintedBounds(doc: DocumentView, ids: Iterable<string>): Rect | null {
  return nodesBounds(
    doc,
    Array.from(ids, id => doc.get(id)),
    'painted',
  );
}

/** The box of a file or a sheet that shows nodes and nothing around them. */
export function wholeBounds(doc: DocumentView, ids: Iterable<string>): Rect | null {
  return nodesBounds(
    doc,
    Array.from(ids, id => doc.get(id)),
    'whole',
  );
}

/** The union of the bounds of all given nodes that exist. */
export function idsBounds(doc: DocumentView, ids: Iterable<string>, visual = false): Rect | null {
  return nodesBounds(
    doc,
    Array.from(ids, id => doc.get(id)),
    visual ? 'visual' : 'geometric',
  );
}

function nodesBounds(doc: DocumentView, nodes: readonly (Node | undefined)[], kind: BoundsKind): Rect | null {
  return unionOf(nodes, node => sharedBounds(doc, node, kind));
}

/** Answers the bounds of a list of nodes for as long as none of the nodes changes; others may change them even so. */
export function boundsOfList(doc: DocumentView, nodes: readonly Node[], visual: boolean): () => Rect | null {
  const measure = () => nodesBounds(doc, nodes, visual ? 'visual' : 'geometric');
  if (!nodes.every(isMeasuredAlone)) return measure;
  const bounds = measure();
  return () => bounds;
}

/**
 * Bounds as the caches hold them, for loops over many nodes. The record is shared: nobody may change it. A damaged
 * node has none.
 */
export function sharedBounds(
  doc: DocumentView,
  node: Node | null | undefined,
  kind: BoundsKind,
): Rect | null {
  if (!node) return null;
  const measured = measuredBefore(doc, node);
  const known = measured?.[kind];
  if (known !== undefined) return known;
  let bounds: Rect | null = null;
  try {
    bounds = finite(measure(doc, node, kind));
  } catch (error) {
    warnOfDamage(node, error);
  }
  if (measured) measured[kind] = bounds;
  return bounds;
}

/** Where the bounds of a node are kept, or null when they can't be. */
function measuredBefore(doc: DocumentView, node: Node): Measured | null {
  if (isLeaf(node)) {
    if (kindsVersion !== liveGeneratorsVersion()) {
      kindsVersion = liveGeneratorsVersion();
      resetBoundsCaches();
    }
    const known = leaves.get(node);
    if (known) return known;
    return isMeasuredAlone(node) ? remembered(leaves, node) : null;
  }
  const version = doc.nodesVersion;
  if (version === undefined) return null;
  let known = containers.get(doc);
  if (known?.version !== version || known.epoch !== epoch)
    containers.set(doc, (known = { version, epoch, byRecord: new Map() }));
  return remembered(known.byRecord, node);
}

function isLeaf({ type }: Node): boolean {
  return type === 'path' || type === 'text' || type === 'image';
}

/**
 * Whether the record alone says what a node measures. Live artwork and path effects depend on more, such as an answer
 * that is still awaited; theirs are the caches to keep.
 */
function isMeasuredAlone(node: Node): boolean {
  return isLeaf(node) && (node.type === 'image' || !(liveGeneratorOf(node) || hasEffectOnPath(node)));
}

function hasEffectOnPath({ effects }: Node): boolean {
  return !!effects?.length && effects.some(effect => hasPathEffectType(effect.type));
}

function remembered<K>(
  map: { get(key: K): Measured | undefined; set(key: K, value: Measured): unknown },
  key: K,
) {
  let measured = map.get(key);
  if (!measured) map.set(key, (measured = {}));
  return measured;
}

function measure(doc: DocumentView, node: Node, kind: BoundsKind): Rect | null {
  if (kind === 'geometric') return measureGeometric(doc, node);
  return kind === 'reshaped' ? measureReshaped(doc, node) : measurePaint(doc, node, kind);
}

function measureReshaped(doc: DocumentView, node: Node): Rect | null {
  const isReshaped = activePathEffects(node) !== null;
  const kind = artworkKindOf(node);
  if (kind && isReshaped) return liveBounds(doc, node, 'reshaped');
  if (isReshaped && isPathOrCompound(node)) return subpathsBounds(effectSubpaths(doc, node));
  const isContainer = node.type === 'group' || node.type === 'layer';
  if (!isContainer || (kind && kind.bounds !== 'source') || liveGroupBeneath(node))
    return measureGeometric(doc, node);
  return node.type === 'group' && node.clip && node.children.length
    ? sharedBounds(doc, clippingPath(doc, node), 'reshaped')
    : childrenBounds(doc, node, 'reshaped');
}

function measureGeometric(doc: DocumentView, node: Node): Rect | null {
  const kind = artworkKindOf(node);
  const standsForItself = !kind || kind.bounds === 'source';
  switch (node.type) {
    case 'path':
      return standsForItself
        ? subpathBounds(applyLiveCorners(node.anchors, node.closed), node.closed)
        : liveBounds(doc, node, 'geometric');
    case 'text':
    case 'image':
      return transformRectBounds(localBounds(node), node.transform);
    case 'compound':
    case 'group':
      if (!standsForItself) return liveBounds(doc, node, 'geometric');
      return sourceBounds(doc, node);
    case 'layer':
    case 'root':
      return childrenBounds(doc, node, 'geometric');
    default:
      return kind ? liveBounds(doc, node, 'geometric') : null;
  }
}

function sourceBounds(doc: DocumentView, node: Node): Rect | null {
  const live = liveGroupBeneath(node);
  if (live) return sharedBounds(doc, live, 'geometric');
  if (node.type === 'group' && node.clip && node.children.length)
    return sharedBounds(doc, clippingPath(doc, node), 'geometric');
  return childrenBounds(doc, node, 'geometric');
}

/** The last copy of each live group without its look, by its `live` record. */
const bareCopies = new WeakMap<object, Node>();

/**
 * A live group as it is under its solid or its stack of paints, which leave its outline to what they are made of: an
 * envelope is still where it bends its children to. Null for other nodes. The same copy comes for as long as only the
 * look changes, so that its artwork isn't made again while a solid is being turned.
 */
export function liveGroupBeneath(node: Node): Node | null {
  if (node.type !== 'group' || !node.live || !(node.effects?.length || node.appearance)) return null;
  if (artworkKindOf(node)?.bounds !== 'source') return null;
  const copy: Node = { ...node, effects: undefined, appearance: undefined };
  const known = bareCopies.get(node.live);
  const bare = known && sameValues(Object.entries(known).flat(), Object.entries(copy).flat()) ? known : copy;
  bareCopies.set(node.live, bare);
  return artworkKindOf(bare) && bare;
}

function measurePaint(doc: DocumentView, node: Node, kind: 'visual' | 'whole' | 'painted'): Rect | null {
  const painted = kind === 'painted';
  const live = node.type === 'image' ? null : artworkKindOf(node);
  if (live) {
    const reach = painted ? (live.reach?.(doc, node) ?? null) : null;
    const bounds = reach === null ? liveBounds(doc, node, kind) : grown(outlineBounds(doc, node), reach);
    return withEffects(doc, node, bounds);
  }
  switch (node.type) {
    case 'path':
    case 'compound': {
      const reshaped = activePathEffects(node) !== null;
      const bounds = reshaped
        ? subpathsBounds(effectSubpaths(doc, node))
        : sharedBounds(doc, node, 'geometric');
      if (!bounds) return null;
      const beyond = effectMargin(node, bounds) + (reshaped ? pathEffectOutset(node, bounds) : 0);
      return painted
        ? grown(bounds, paintedStrokeOutset(node) + beyond)
        : grown(strokedBounds(doc, node), beyond);
    }
    case 'text':
    case 'image': {
      const bounds = sharedBounds(doc, node, 'geometric');
      if (painted && node.type === 'text') return grown(inkBounds(node), effectMargin(node, bounds));
      const outset = node.type === 'text' ? letterOutset(node) : 0;
      const shown = kind === 'whole' && node.type === 'text' ? unionRect(bounds, letterBounds(node)) : bounds;
      return grown(shown, outset + effectMargin(node, bounds));
    }
    case 'group':
      if (node.clip && node.children.length) {
        const clip = clippingPath(doc, node);
        if (!clip) return null;
        // The stroke of the clipping path and the group's shadow lie outside of what is clipped, and a clipping path
        // shows what lies inside it even where it paints nothing itself.
        const shown = painted
          ? unionRect(outlineBounds(doc, clip), sharedBounds(doc, clip, 'painted'))
          : isPathOrCompound(clip)
            ? strokedBounds(doc, clip)
            : sharedBounds(doc, clip, 'geometric');
        return withEffects(doc, node, shown);
      }
      return withEffects(doc, node, childrenBounds(doc, node, kind));
    case 'layer':
    case 'root':
      return withEffects(doc, node, childrenBounds(doc, node, kind));
    default:
      return null;
  }
}

/** The bounds of a path after its path effects, with what these paint. */
function outlineBounds(doc: DocumentView, node: Node): Rect | null {
  if (!activePathEffects(node)) return sharedBounds(doc, node, 'geometric');
  const bounds = subpathsBounds(effectSubpaths(doc, node));
  return bounds && grown(bounds, pathEffectOutset(node, bounds));
}

function inkBounds(node: TextNode): Rect {
  const engine = now(textEngine);
  const bounds = engine ? inflateRect(engine.textBounds(node), engine.textInkReach(node)) : textFrame(node);
  return transformRectBounds(bounds, node.transform);
}

function letterBounds(node: TextNode): Rect | null {
  const box = now(textEngine)?.letterBox(node);
  return box ? transformRectBounds(box, node.transform) : null;
}

function liveBounds(doc: DocumentView, node: Node, kind: BoundsKind): Rect | null {
  const told = artworkKindOf(node)?.bounds;
  const bounds = typeof told === 'function' ? told(doc, node, kind) : undefined;
  if (bounds !== undefined) return bounds;
  const result = generateLive(doc, node);
  if (!result.moved) return artworkBounds(doc, result, kind);
  const { from, x, y } = result.moved;
  const before = artworkBounds(doc, from, kind);
  return before && { ...before, x: before.x + x, y: before.y + y };
}

/** The box around all that a live object shows. */
export function artworkBounds(doc: DocumentView, result: LiveResult, kind: BoundsKind): Rect | null {
  const measured = remembered(liveResults, result.items);
  if (measured[kind] === undefined) {
    let union: Rect | null = null;
    for (const item of result.items)
      if (!item.hidden) union = unionRect(union, sharedBounds(result.vdoc ?? doc, item, kind));
    measured[kind] = union;
  }
  return measured[kind];
}

/** The outline that filters go by: that of what effects have made of the node, be it a solid. */
export function filteredBounds(doc: DocumentView, node: Node): Rect | null {
  const solid = artworkKindOf(node)?.drawsEffect ? liveBounds(doc, node, 'geometric') : null;
  return solid ?? sharedBounds(doc, node, 'reshaped');
}

/** Longer lists of children are measured in stretches. */
const LONG_LIST = 1000;

/** The union of what the children show. Members of a compound path always count: they only shape it. */
function childrenBounds(doc: DocumentView, node: Node, kind: BoundsKind): Rect | null {
  const ids = node.children ?? [];
  const isMember = node.type === 'compound';
  const shown = (id: string): Rect | null => {
    const child = doc.get(id);
    return !child || (child.hidden && !isMember) ? null : sharedBounds(doc, child, kind);
  };
  if (ids.length < LONG_LIST || !(doc instanceof DocumentTree) || doc.get(node.id) !== node)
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

/** The bounds of a text or image in its own space, before its `transform`. */
export function localBounds(node: TextNode | ImageNode): Rect {
  if (node.type === 'image') return { x: 0, y: 0, w: node.width, h: node.height };
  return now(textEngine)?.textBounds(node) ?? textFrame(node);
}

/** Where a text is before it can be set. */
const textFrame = ({ x, y, width = 0, height = 0 }: TextNode): Rect => ({ x, y, w: width, h: height });

/** The last child of a clip group, which shows only what lies inside it. */
export function clippingPath(doc: DocumentView, group: Node): Node | undefined {
  const id = group.children?.at(-1);
  return id === undefined ? undefined : doc.get(id);
}

/** What a node paints with the effects around it, which go by its size without strokes. */
function withEffects(doc: DocumentView, node: Node, bounds: Rect | null): Rect | null {
  if (!node.effects?.length) return bounds;
  return grown(bounds, effectMargin(node, sharedBounds(doc, node, 'geometric')));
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
