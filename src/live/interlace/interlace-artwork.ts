/*
 * Turns an interlaced group into the nodes that are drawn for it, without changing the document.
 * Each zone becomes a clipped group of copied children in the zone's own order, placed in front of
 * the normal children. New nodes are collected in a shared `extra` map that is returned with the
 * ids to draw. The same zones are also moved along when the group is transformed.
 */
import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, NodePatch } from '../../core/document/node';
import { transformAnchors } from '../../core/geometry/curves';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { isTransparentPaint } from '../../engines/paint/gradient';
import { grownOutlines } from './grow-outlines';
import {
  type InterlaceNode,
  type InterlaceRecord,
  type InterlaceZone,
  isInterlace,
} from './interlace-records';

/**
 * Spread or passed wherever a path serves only as geometry, such as a clip or part of a compound.
 */
const NO_PAINT = { fill: null, stroke: null, strokeWidth: 0 };
const BASE = 'il';

/**
 * Generates the children and, in front of them, the zones with copies in their own order. Zones reach
 * slightly over the children, which hides their border. If children are see-through, they are cut out of the
 * zones instead, because two copies on each other look darker.
 */
export function generateInterlace(doc: DocumentView, group: Node): GeneratedArtwork {
  if (!isInterlace(group)) return { items: [] };
  const extra = new Map<string, Node>();
  const { zones } = group.live;
  const woven = new Set(zones.flatMap(({ order }) => order));
  // Only children named in a zone's order matter here, since no others are drawn twice.
  const isSeen = group.children.some(id => woven.has(id) && isSeeThrough(doc, doc.get(id)));
  const shown: { id: string; subpaths: readonly Subpath[] }[] = [];
  for (const { order, subpaths } of zones) {
    // A zone of 5 by 20 points grows by 0.5, one of 20 by 30 by the full 1. With see-through
    // children the outline must match the hole exactly, as any overlap would show as a darker rim.
    const outlines = isSeen ? subpaths : grownOutlines(subpaths);
    const id = zoneArtwork(doc, group, { order, subpaths: outlines }, extra);
    // Keeps the stored outline and not the grown one, because `cutOut` needs it for the holes.
    // Zones that yield no artwork are left out, so no hole is cut without copies to fill it.
    if (id) shown.push({ id, subpaths });
  }
  const ids = shown.map(({ id }) => id);
  if (!isSeen || !ids.length) return { items: [...group.children, ...ids], extra };
  // Cut the zones out of the originals, which would otherwise show through the copies.
  const rest = cutOut(
    group,
    shown.map(({ subpaths }) => subpaths),
  );
  extra.set(rest.id, rest);
  return { items: [rest.id, ...ids], extra };
}

/** Whether objects behind a node are visible through it. */
function isSeeThrough(doc: DocumentView, node: Node | undefined): boolean {
  // A hidden node isn't drawn, so its opacity or paint can't force the cut-out.
  if (!node || node.hidden) return false;
  const { opacity = 1, opacityMask, fill, stroke, effects = [] } = node;
  return (
    opacity < 1 ||
    !!opacityMask ||
    [fill, stroke].some(isTransparentPaint) ||
    effects.some(({ type, hidden }) => !hidden && !hasPathEffectType(type)) ||
    childRecords(doc, node).some(child => isSeeThrough(doc, child))
  );
}

/** Returns a group of the children with holes where the zones are. */
function cutOut(group: InterlaceNode, zones: readonly (readonly Subpath[])[]): Node {
  const black = { ...NO_PAINT, fill: { type: 'solid' as const, color: '#000000' } };
  const root = newVirtualId(BASE);
  const nodes: Node[] = [];
  // Each zone gets a compound of its own. In a single even-odd compound, the shared part of two
  // overlapping zones would cancel out and the originals would show there.
  const holes = zones.map(subpaths => {
    const id = newVirtualId(BASE);
    const outlines = subpaths.map(({ anchors }) =>
      createPath(anchors, true, NO_PAINT, { id: newVirtualId(BASE), parent: id }),
    );
    const ids = outlines.map(outline => outline.id);
    nodes.push(createCompound(ids, black, { id, parent: root, fillRule: 'evenodd' }), ...outlines);
    return id;
  });
  const art = { root, nodes: [createGroup(holes, { id: root }), ...nodes] };
  // The children keep their ids and their order; only the group around them is new, and its mask
  // covers them all together.
  return createGroup([...group.children], {
    id: newVirtualId(BASE),
    parent: group.id,
    opacityMask: { art, transform: [...IDENTITY_MATRIX] },
  });
}

function zoneArtwork(
  doc: DocumentView,
  group: InterlaceNode,
  { subpaths, order }: InterlaceZone,
  extra: Map<string, Node>,
): string | null {
  // Created before the copies and the clip, because both name it as their parent.
  const id = newVirtualId(BASE);
  const add = (node: Node): string => {
    extra.set(node.id, node);
    return node.id;
  };
  // Ids that are no longer children of the group, and hidden children, are skipped. The order of
  // the ids is the order of the copies, from bottom to top.
  const copies = order.flatMap(child => {
    const node = group.children.includes(child) ? doc.get(child) : undefined;
    if (!node || node.hidden) return [];
    return add(
      transformIntoVirtual(doc, node, IDENTITY_MATRIX, extra, { base: BASE, patch: { parent: id } }),
    );
  });
  // Nothing has been added to `extra` at this point, so an empty zone leaves no stray nodes
  // behind.
  if (!copies.length) return null;
  const clipId = newVirtualId(BASE);
  const outlines = subpaths.map(({ anchors }) =>
    add(createPath(anchors, true, NO_PAINT, { id: newVirtualId(BASE), parent: clipId })),
  );
  add(createCompound(outlines, NO_PAINT, { id: clipId, parent: id, fillRule: 'evenodd' }));
  const plain = { clip: true, opacity: 1, blendMode: 'normal' as const, effects: [] };
  // The clip path goes last in the list of children, after the copies.
  return add(createGroup([...copies, clipId], { id, name: 'Zone', parent: group.id, ...plain }));
}

/** Transforms the zones together with the children. */
export function transformZones({ live }: InterlaceNode, matrix: Matrix): NodePatch {
  // Builds new zone objects instead of changing the old ones. `areaOf` caches polygons by zone
  // object, so an edit in place would leave hit tests using the old outlines. The order needs no
  // change, as the children keep their ids.
  const zones = live.zones.map(zone => ({
    ...zone,
    subpaths: zone.subpaths.map(({ anchors, closed }) => ({
      anchors: transformAnchors(anchors, matrix),
      closed,
    })),
  }));
  return { live: { ...live, zones } as InterlaceRecord };
}
