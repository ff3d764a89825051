/*
 * Turns a node and everything below it into a tree of items that carry outlines, images, meshes or
 * text, and measures such trees. `collectContentItem` calls itself for the members of groups and
 * of live objects, while paths and compounds end in `collectShape`. Children keep their order, and
 * a clipping path stays the last child of its group, which the bounds rely on. Anything without
 * visible content becomes null and is dropped by the group around it.
 */
import { localBounds } from '../../core/bounds/node-bounds';
import { pointsBounds, transformedRectCorners, unionRect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import { clippingPathId, UNSEEN_OF_CLIPPING_PATHS } from '../../core/document/clipping-path';
import { createCompound } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { isVirtualId } from '../../core/document/ids';
import type { CompoundNode, GroupNode, ImageNode, Node, PathNode, TextNode } from '../../core/document/node';
import { applyLiveCorners } from '../../core/geometry/corners';
import { subpathsBounds, transformAnchors } from '../../core/geometry/curves';
import { applyMatrix, isIdentityMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect, Subpath } from '../../core/geometry/types';
import { standInGroup } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { effectSubpaths, groupSubpathsByPaint, rawSubpaths } from '../../core/live/path-effects';
import { textEffectItems } from '../../effects/text-effects';
import { type MeshNode, meshOutline } from '../../engines/mesh/mesh-node';
import type { WarpedImageNode } from './warped-image';

/** A part of an envelope's contents in a form that can be distorted. */
export type ContentItem =
  | ContentShape
  | ContentGroup
  | { kind: 'image'; node: ImageNode; source: string }
  | { kind: 'warpedImage'; node: WarpedImageNode; source: string }
  | { kind: 'mesh'; node: MeshNode; source: string }
  | { kind: 'affine'; node: TextNode; source: string };

export interface ContentShape {
  kind: 'shape';
  /** Provides the style only; the outline is in `subpaths`. */
  node: PathNode | CompoundNode;
  subpaths: Subpath[];
  source: string;
}

export interface ContentGroup {
  kind: 'group';
  node: GroupNode;
  /**
   * Has at least one child. If `node.clip` is set, the last one is the clipping path. The ids in
   * `node.children` aren't used for the contents.
   */
  children: ContentItem[];
  source: string;
}

export interface CollectOptions {
  /** Collects paths with their effects applied. */
  distortAppearance: boolean;
  /** The id of the node that a click on the result selects. If missing, each node stands for itself. */
  source?: string;
  /** The item is a clipping path, which has to stay a single outline. */
  clips?: boolean;
}

/** Converts a node and its contents to an item. Returns null if nothing is visible. */
export function collectContentItem(
  doc: DocumentView,
  node: Node | undefined,
  options: CollectOptions,
): ContentItem | null {
  if (!node || node.hidden) return null;
  const source = options.source ?? node.id;
  const group = (record: GroupNode, children: (ContentItem | null)[]): ContentGroup | null => {
    const shown = children.filter(child => child !== null);
    return shown.length ? { kind: 'group', node: record, children: shown, source } : null;
  };
  if (node.type === 'image') return { kind: 'image', node, source };
  if (node.type === 'mesh') return { kind: 'mesh', node, source };
  if (node.type === 'warpedImage') return { kind: 'warpedImage', node, source };
  // Has to come before the checks for paths and groups, because a live object can have one of
  // these types and would be collected without its generated contents.
  if (liveGeneratorOf(node)) {
    const { items, vdoc } = generateLive(doc, node);
    // Generated items have virtual ids that aren't in the document, so a click on them selects the
    // live object. Real nodes among the items keep the options of the caller and can still be
    // selected themselves.
    const own = { ...options, source };
    return group(
      standInGroup(node),
      items.map(item => collectContentItem(vdoc, item, isVirtualId(item.id) ? own : options)),
    );
  }
  if (node.type === 'path' || node.type === 'compound') return collectShape(doc, node, options, source);
  if (node.type === 'group') {
    const children = node.children.map(id => {
      const child = doc.get(id);
      const clips = child && id === clippingPathId(node) && isPathOrCompound(child);
      if (!clips) return collectContentItem(doc, child, options);
      // Changes a copy, so the node in the document keeps its style.
      return collectContentItem(doc, { ...child, ...UNSEEN_OF_CLIPPING_PATHS }, { ...options, clips });
    });
    // Tests the list before null entries are removed. If the clipping path is hidden or empty,
    // `[art, null]` becomes `[art]`, and with `clip` still set, the artwork itself would be taken
    // for the clipping path.
    return group({ ...node, clip: node.clip && !!children.at(-1) }, children);
  }
  if (node.type !== 'text') return null;
  const outlines = textEffectItems(node);
  // No outlines are available, so the text stays a text node that can only be transformed as a
  // whole.
  if (!outlines) return { kind: 'affine', node, source };
  return group(
    standInGroup(node),
    outlines.map(({ style, subpaths, fillRule }) => {
      // A compound without children only carries the style, since the outlines are in `subpaths`.
      const look = createCompound([], style, { id: node.id, ...(fillRule && { fillRule }) });
      return { kind: 'shape', node: look, subpaths, source };
    }),
  );
}

function collectShape(
  doc: DocumentView,
  node: PathNode | CompoundNode,
  { distortAppearance, clips }: CollectOptions,
  source: string,
): ContentItem | null {
  const outlines = distortAppearance ? effectSubpaths(doc, node) : plainSubpaths(doc, node);
  const subpaths = outlines.filter(({ anchors }) => anchors.length);
  if (!subpaths.length) return null;
  // Effects can give parts of the outline different paints, which need a shape each. A clipping
  // path isn't split, because it would no longer be a single outline.
  const parts = distortAppearance && !clips ? groupSubpathsByPaint(node, subpaths) : null;
  if (!parts) return { kind: 'shape', node, subpaths, source };
  // Spread last to override the values of the node. The group stands in for the whole node, so an
  // opacity of 0.5 on both the group and a part would show the part at 0.25.
  const plain = { opacity: 1, blendMode: 'normal' as const, effects: [], opacityMask: undefined };
  const children = parts.map(
    (part): ContentShape => ({
      kind: 'shape',
      node: { ...node, ...part.style, ...plain },
      subpaths: part.subpaths.map(({ anchors, closed }) => ({ anchors, closed })),
      source,
    }),
  );
  return { kind: 'group', node: standInGroup(node), children, source };
}

/** Returns the outlines without effects, but with live corners, which are part of the shape. */
function plainSubpaths(doc: DocumentView, node: PathNode | CompoundNode): Subpath[] {
  if (node.type === 'compound') return rawSubpaths(doc, node);
  return [{ anchors: applyLiveCorners(node.anchors, node.closed), closed: node.closed }];
}

/** Returns the bounds of an item after applying a matrix. */
export function contentItemBounds(item: ContentItem, toSpace: Readonly<Matrix>): Rect | null {
  // Applies both matrices to the corners before measuring. Measuring in between would enlarge the
  // result: a square of 10 turned by 45° and back would get a width of 20 instead of 10.
  const cornersOf = (rect: Rect, transform: Readonly<Matrix>) =>
    pointsBounds(transformedRectCorners(rect, transform).map(({ x, y }) => applyMatrix(toSpace, x, y)));
  switch (item.kind) {
    case 'shape':
      return outlinesBounds(item.subpaths, toSpace);
    case 'mesh':
      return outlinesBounds([{ anchors: meshOutline(item.node), closed: true }], toSpace);
    case 'warpedImage':
      return outlinesBounds([{ anchors: item.node.outline, closed: true }], toSpace);
    case 'image':
    case 'affine':
      return cornersOf(localBounds(item.node), item.node.transform);
    case 'group': {
      const { children, node } = item;
      // Artwork outside the clipping path is invisible, so only the last child counts.
      return contentsBounds(node.clip ? children.slice(-1) : children, toSpace);
    }
  }
}

export function contentsBounds(items: readonly ContentItem[], toSpace: Readonly<Matrix>): Rect | null {
  // Null if the list is empty or no item has bounds.
  return items.reduce<Rect | null>((union, item) => unionRect(union, contentItemBounds(item, toSpace)), null);
}

function outlinesBounds(subpaths: readonly Subpath[], toSpace: Readonly<Matrix>): Rect | null {
  // Saves copying all anchors. Otherwise the anchors are transformed before measuring, because the
  // transformed box of a curve can be larger than its real bounds.
  if (isIdentityMatrix(toSpace)) return subpathsBounds(subpaths);
  return subpathsBounds(
    subpaths.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, toSpace), closed })),
  );
}
