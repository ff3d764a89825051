import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, NodePatch } from '../../core/document/node';
import { transformAnchors } from '../../core/geometry/curves';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import {
  type InterlaceNode,
  type InterlaceRecord,
  type InterlaceZone,
  isInterlace,
} from './interlace-records';

const NO_PAINT = { fill: null, stroke: null, strokeWidth: 0 };
const BASE = 'il';

/** The children as they are, and above them each zone with copies in its own order. */
export function generateInterlace(doc: DocumentView, group: Node): GeneratedArtwork {
  if (!isInterlace(group)) return { items: [] };
  const extra = new Map<string, Node>();
  const zones = group.live.zones.flatMap(zone => zoneArtwork(doc, group, zone, extra) ?? []);
  return { items: [...group.children, ...zones], extra };
}

function zoneArtwork(
  doc: DocumentView,
  group: InterlaceNode,
  { subpaths, order }: InterlaceZone,
  extra: Map<string, Node>,
): string | null {
  const id = newVirtualId(BASE);
  const add = (node: Node): string => {
    extra.set(node.id, node);
    return node.id;
  };
  const copies = order.flatMap(child => {
    const node = group.children.includes(child) ? doc.get(child) : undefined;
    if (!node || node.hidden) return [];
    return add(
      transformIntoVirtual(doc, node, IDENTITY_MATRIX, extra, { base: BASE, patch: { parent: id } }),
    );
  });
  if (!copies.length) return null;
  const clipId = newVirtualId(BASE);
  const outlines = subpaths.map(({ anchors }) =>
    add(createPath(anchors, true, NO_PAINT, { id: newVirtualId(BASE), parent: clipId })),
  );
  add(createCompound(outlines, NO_PAINT, { id: clipId, parent: id, fillRule: 'evenodd' }));
  const plain = { clip: true, opacity: 1, blendMode: 'normal' as const, effects: [] };
  return add(createGroup([...copies, clipId], { id, name: 'Zone', parent: group.id, ...plain }));
}

/** Has the zones follow the children through a matrix. */
export function transformZones({ live }: InterlaceNode, matrix: Matrix): NodePatch {
  const zones = live.zones.map(zone => ({
    ...zone,
    subpaths: zone.subpaths.map(({ anchors, closed }) => ({
      anchors: transformAnchors(anchors, matrix),
      closed,
    })),
  }));
  return { live: { ...live, zones } as InterlaceRecord };
}
