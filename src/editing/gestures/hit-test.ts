import { now } from '../../base/artwork-modules';
import { clippingPath, sharedBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { hasAppearance } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import { leftOut } from '../../core/document/edited-in-place';
import type { GroupNode, ImageNode, Node, TextNode } from '../../core/document/node';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import { appearanceExpansion } from '../../core/live/appearance-kind';
import { generateLive } from '../../core/live/generate-live';
import { artworkKindOf, liveGeneratorOf } from '../../core/live/live-kinds';
import { childTable } from '../../core/render/child-table';
import { textEngine } from '../../core/text/text-engine';
import { hitPathNode, insideOutline } from './hit-path';

export interface HitOptions {
  /** Tests only outlines, as in outline view. */
  outline?: boolean;
  /** Returns the member of a compound path instead of the compound path. */
  intoCompound?: boolean;
  /** Only nodes that pass this test can be hit. */
  filter?: ((node: Node) => boolean) | null;
  /** Ids of nodes to ignore. */
  skip?: ReadonlySet<string> | null;
  /** Ignores strokes. */
  fillOnly?: boolean;
  /** Tests only the letters of texts, not their frames and paths. */
  letters?: boolean;
}

/**
 * Returns the topmost visible, unlocked node at a document point: a leaf, a compound path or a clipping path.
 * Letters come before the path of a text above them.
 */
export function hitTestDocument(
  doc: DocumentView,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions = {},
): Node | null {
  const hit = topmostAt(doc, x, y, tolerance, options);
  return hit && (lettersOnPath(doc, hit, x, y, tolerance, options) ?? hit);
}

/** Returns the text whose letters are seen at a point on the path of a text, which itself isn't seen. */
export function lettersOnPath(
  doc: DocumentView,
  text: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions = {},
): Node | null {
  if (text.type !== 'text' || text.kind !== 'path') return null;
  // Other artwork beneath the text may cover letters, whether or not it passes the filter.
  let isBeneath = false;
  const filter = (node: Node) => (isBeneath ||= node === text) || passes(node, options);
  const hit = topmostAt(doc, x, y, tolerance, { ...options, letters: true, filter });
  return hit?.type === 'text' && passes(hit, options) ? hit : null;
}

function topmostAt(
  doc: DocumentView,
  x: number,
  y: number,
  tolerance: number,
  wanted: HitOptions,
): Node | null {
  const layers = doc.root.children;
  const absent = leftOut(doc);
  const options = absent.size ? { ...wanted, skip: new Set([...absent, ...(wanted.skip ?? [])]) } : wanted;
  for (let i = layers.length - 1; i >= 0; i--) {
    const layer = doc.get(layers[i]);
    const hit = isFree(layer, options) && hitLayer(doc, layer, x, y, tolerance, options);
    if (hit) return hit;
  }
  return null;
}

/** Returns the topmost hit descendant of a layer or group. */
function hitTestContainer(
  doc: DocumentView,
  container: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions,
): Node | null {
  const children = container.children ?? [];
  if (
    container.type === 'group' &&
    container.clip &&
    children.length &&
    !insideClipPath(doc, container, x, y)
  ) {
    // Outside the clipping path, only the path itself can be hit.
    const clipping = clippingPath(doc, container);
    const hit =
      isFree(clipping, options) && hitTestNode(doc, clipping, x, y, tolerance, { ...options, outline: true });
    return hit && passes(clipping, options) ? clipping : null;
  }
  const table = childTable(doc, container);
  const slots = table?.slotsAround(x, y);
  for (let i = (slots ?? children).length - 1; i >= 0; i--) {
    const slot = slots ? slots[i] : i;
    if (table) {
      const { boxes } = table;
      const k = 4 * slot;
      if (x < boxes[k] - tolerance || x > boxes[k + 2] + tolerance) continue;
      if (y < boxes[k + 1] - tolerance || y > boxes[k + 3] + tolerance) continue;
    }
    const child = doc.get(children[slot]);
    const hit = isFree(child, options) && hitChild(doc, child, x, y, tolerance, options);
    if (hit) return hit;
  }
  return null;
}

/** Returns true if a point hits a node's fill, stroke, text, image or generated artwork. */
export function hitTestNode(
  doc: DocumentView,
  node: Node,
  x: number,
  y: number,
  tolerance: number,
  options: Pick<HitOptions, 'outline' | 'fillOnly' | 'letters'> = {},
): boolean {
  const { outline = false, fillOnly = false, letters = false } = options;
  const drawn = node.type === 'path' || node.type === 'compound';
  const live = (!outline || !(drawn || node.type === 'text')) && !!liveGeneratorOf(node);
  let bounds = sharedBounds(doc, node, 'painted');
  if (live && drawn) bounds = unionRect(bounds, sharedBounds(doc, node, 'geometric'));
  if (!bounds || !inRect(bounds, x, y, tolerance)) return false;
  if (live && hitLiveItems(doc, node, x, y, tolerance, { outline, fillOnly, letters })) return true;
  if (drawn) return !(live && fillOnly) && hitPathNode(doc, node, x, y, tolerance, outline || live, fillOnly);
  if (live) return false;
  if (node.type === 'text' || node.type === 'image') return hitPlaced(node, x, y, tolerance, letters);
  return false;
}

/** Tests the generated artwork of a live node. Returns the document node that it belongs to, or null. */
function hitLiveItems(
  doc: DocumentView,
  node: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions,
): Node | null {
  const places = liveGeneratorOf(node)?.placesAt?.(doc, node, { x, y }, tolerance);
  if (places) {
    for (const place of places) {
      const hit = hitTestContainer(doc, node, place.x, place.y, tolerance, options);
      if (hit) return hit;
    }
    return null;
  }
  const { ownSpace: isOneObject, ownArtwork } = liveGeneratorOf(node) ?? {};
  const { items, vdoc } = generateLive(doc, node);
  for (let i = items.length - 1; i >= 0; i--) {
    const item = items[i];
    if (doc.get(item.id) === item) {
      // The node shows one of its children unchanged.
      const hit = isFree(item, options) && hitChild(doc, item, x, y, tolerance, options);
      if (hit) return hit;
      continue;
    }
    const generated = hitGenerated(vdoc ?? doc, item, x, y, tolerance, options);
    if (!generated) continue;
    if (isOneObject) return passes(node, options) ? node : null;
    const source = generated.source === undefined ? undefined : doc.get(generated.source);
    // Artwork generated from all members of a group counts as the member under the pointer.
    const member = source === node ? hitTestContainer(doc, node, x, y, tolerance, options) : source;
    const others = (!ownArtwork && firstLeaf(doc, node)) || node;
    const answer = member && isFree(member, options) ? member : others;
    if (passes(answer, options)) return answer;
  }
  return null;
}

/** Tests the artwork that a layer's own appearance adds. Returns the document node whose paint is hit. */
function hitLayerAppearance(
  doc: DocumentView,
  layer: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions,
): Node | null {
  const { items, vdoc } = appearanceExpansion(doc, layer);
  for (let i = items.length - 1; i >= 0; i--) {
    const item = items[i];
    if (doc.get(item.id) === item) continue;
    const hit = hitGenerated(vdoc ?? doc, item, x, y, tolerance, options);
    let source = hit?.source === undefined ? undefined : doc.get(hit.source);
    const parent = source && doc.get(source.parent ?? '');
    if (parent?.type === 'compound' && !options.intoCompound) source = parent;
    if (source && isReachable(doc, source, options) && passes(source, options)) return source;
  }
  return null;
}

/** Returns true if a point lies inside the clipping path of a group, or if there is none. */
function insideClipPath(doc: DocumentView, group: GroupNode, x: number, y: number): boolean {
  const path = clippingPath(doc, group);
  if (!path) return true;
  if (path.type === 'path' || path.type === 'compound') return insideOutline(doc, path, x, y);
  const bounds = sharedBounds(doc, path, 'geometric');
  return !bounds || inRect(bounds, x, y, 0);
}

/** Returns the lowest descendant that is not a group. */
export function firstLeaf(doc: DocumentView, container: Node): Node | null {
  for (const id of container.children ?? []) {
    const child = doc.get(id);
    const leaf = child?.type === 'group' ? firstLeaf(doc, child) : child;
    if (leaf) return leaf;
  }
  return null;
}

function hitLayer(
  doc: DocumentView,
  layer: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions,
): Node | null {
  const outline = options.outline || (layer.type === 'layer' && !!layer.outline);
  const own = outline === !!options.outline ? options : { ...options, outline };
  const hit = hitTestContainer(doc, layer, x, y, tolerance, own);
  if (hit || outline || !hasAppearance(layer)) return hit;
  return hitLayerAppearance(doc, layer, x, y, tolerance, own);
}

/** Tests one visible, unlocked child of a container. */
function hitChild(
  doc: DocumentView,
  child: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions,
): Node | null {
  if (child.type === 'layer') return hitLayer(doc, child, x, y, tolerance, options);
  const drawn = child.type === 'path' || child.type === 'compound';
  if (!drawn && artworkKindOf(child)) return hitLiveItems(doc, child, x, y, tolerance, options);
  if (child.type === 'group') return hitTestContainer(doc, child, x, y, tolerance, options);
  if (!passes(child, options) && !(child.type === 'compound' && options.intoCompound)) return null;
  if (!hitTestNode(doc, child, x, y, tolerance, options)) return null;
  if (child.type !== 'compound' || !options.intoCompound) return child;
  for (let i = child.children.length - 1; i >= 0; i--) {
    const member = doc.get(child.children[i]);
    if (member && passes(member, options) && hitTestNode(doc, member, x, y, tolerance, { outline: true }))
      return member;
  }
  return passes(child, options) ? child : null;
}

/** Returns the generated node that is hit: the item or one of its descendants. */
function hitGenerated(
  vdoc: DocumentView,
  item: Node,
  x: number,
  y: number,
  tolerance: number,
  options: HitOptions,
): Node | null {
  if (item.hidden) return null;
  if (item.type !== 'group' || liveGeneratorOf(item)) {
    return hitTestNode(vdoc, item, x, y, tolerance, options) ? item : null;
  }
  if (item.clip && item.children.length && !insideClipPath(vdoc, item, x, y)) return null;
  for (let i = item.children.length - 1; i >= 0; i--) {
    const child = vdoc.get(item.children[i]);
    const hit = child && hitGenerated(vdoc, child, x, y, tolerance, options);
    if (hit) return hit;
  }
  return null;
}

/** Tests a text or image in its own coordinate system. */
function hitPlaced(
  node: TextNode | ImageNode,
  x: number,
  y: number,
  tolerance: number,
  letters: boolean,
): boolean {
  const { transform } = node;
  const at: Point = applyMatrix(invertMatrix(transform), x, y);
  const reach = tolerance / Math.max(1e-6, Math.hypot(transform[0], transform[1]));
  if (node.type === 'text') {
    const engine = now(textEngine);
    const hits = letters ? engine?.hitLetters : engine?.hitTestText;
    return !!hits?.(engine!.layoutText(node), at.x, at.y, reach);
  }
  return inRect({ x: 0, y: 0, w: node.width, h: node.height }, at.x, at.y, reach);
}

function isFree(node: Node | undefined, { skip }: HitOptions): node is Node {
  return !!node && !node.hidden && !node.locked && !skip?.has(node.id);
}

function isReachable(doc: DocumentView, node: Node, options: HitOptions): boolean {
  for (let up: Node | undefined = node; up; up = doc.get(up.parent ?? ''))
    if (!isFree(up, options)) return false;
  return true;
}

function passes(node: Node | undefined, { filter }: HitOptions): boolean {
  return !!node && (!filter || filter(node));
}

function inRect({ x, y, w, h }: Rect, px: number, py: number, margin: number): boolean {
  return px >= x - margin && px <= x + w + margin && py >= y - margin && py <= y + h + margin;
}
