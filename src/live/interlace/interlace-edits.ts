import { deepEqual } from '../../base/equal';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { pointInRect, rectsIntersect } from '../../core/bounds/rects';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { flattenSubpath, subpathsBounds } from '../../core/geometry/curves';
import type { Rect, Subpath } from '../../core/geometry/types';
import { isPlainGroup } from '../../core/live/live-kinds';
import { hitTestNode } from '../../editing/gestures/hit-test';
import { dissolve } from '../../editing/operations/grouping';
import { gatherInto } from '../../editing/operations/selected-objects';
import { isInside } from '../../engines/geometry/planar-map/inside';
import type { Pair } from '../../engines/geometry/planar-map/planar-types';
import {
  type InterlaceNode,
  type InterlaceRecord,
  type InterlaceZone,
  isInterlace,
} from './interlace-records';

/** The functions that change the document must run inside a transaction. */

/**
 * Creates an interlaced group from objects and returns its id, or null for fewer than two unlocked objects.
 */
export function makeInterlace(editor: Editor, ids: readonly string[]): string | null {
  const { doc } = editor;
  const members = doc.sortByPaintOrder(ids).filter(id => doc.has(id) && !doc.get(id)!.locked);
  if (members.length < 2) return null;
  const live: InterlaceRecord = { kind: 'interlace', zones: [] };
  return gatherInto(editor, createGroup([], { live }), members);
}

/** Replaces a group with its children in their normal stacking order, and returns their ids. */
export function releaseInterlace(doc: Document, id: string): string[] {
  return isInterlace(doc.get(id)) ? dissolve(doc, [id]) : [];
}

/** Converts a closed subpath to a polygon. */
export function polygonOf({ anchors }: Pick<Subpath, 'anchors'>): Pair[] {
  return flattenSubpath(anchors, true, 0.2).map(({ x, y }): Pair => [x, y]);
}

interface ZoneArea {
  bounds: Rect | null;
  polygons: Pair[][];
}

const areas = new WeakMap<Pick<InterlaceZone, 'subpaths'>, ZoneArea>();

function areaOf(zone: Pick<InterlaceZone, 'subpaths'>): ZoneArea {
  let area = areas.get(zone);
  if (!area) {
    area = { bounds: subpathsBounds(zone.subpaths), polygons: zone.subpaths.map(polygonOf) };
    areas.set(zone, area);
  }
  return area;
}

function zoneContains(zone: Pick<InterlaceZone, 'subpaths'>, x: number, y: number): boolean {
  const { bounds, polygons } = areaOf(zone);
  if (!bounds || !pointInRect({ x, y }, bounds)) return false;
  return polygons.filter(polygon => isInside(polygon, x, y)).length % 2 === 1;
}

/** Returns the visible children at a point, from bottom to top. */
export function childrenHitAt(
  doc: DocumentView,
  group: InterlaceNode,
  x: number,
  y: number,
  tolerance = 0,
): string[] {
  const isHit = (node: Node): boolean => {
    if (node.hidden) return false;
    return isPlainGroup(node) ? childRecords(doc, node).some(isHit) : hitTestNode(doc, node, x, y, tolerance);
  };
  return childRecords(doc, group)
    .filter(isHit)
    .map(({ id }) => id);
}

/** Returns the stacking order of all children at a point, from bottom to top. */
export function stackingOrderAt({ children, live }: InterlaceNode, x: number, y: number): string[] {
  const order = [...children];
  for (const zone of live.zones) {
    if (!zoneContains(zone, x, y)) continue;
    const members = zone.order.filter(id => children.includes(id));
    const places = order.flatMap((id, i) => (members.includes(id) ? i : []));
    for (const [i, place] of places.entries()) order[place] = members[i];
  }
  return order;
}

/** Returns the children whose bounds overlap an area. */
export function zoneCandidates(
  doc: DocumentView,
  group: InterlaceNode,
  zone: Pick<InterlaceZone, 'subpaths'>,
): string[] {
  const { bounds } = areaOf(zone);
  return group.children.filter(id => {
    const own = bounds && geometricBounds(doc, doc.get(id));
    return own && rectsIntersect(own, bounds);
  });
}

export interface InterlaceOptions {
  /** Sends the topmost child to the back instead of bringing the lowest one to the front. */
  back?: boolean;
  /** The affected children, if they aren't those at the point. */
  at?: readonly string[];
}

/**
 * Changes the stacking order within an area around a point. Returns false if there are fewer than two
 * children to reorder.
 */
export function interlaceAt(
  doc: Document,
  id: string,
  area: Pick<InterlaceZone, 'subpaths'>,
  x: number,
  y: number,
  { back = false, at }: InterlaceOptions = {},
): boolean {
  const group = doc.get(id);
  if (!isInterlace(group)) return false;
  const candidates = zoneCandidates(doc, group, area);
  const hit = at ?? childrenHitAt(doc, group, x, y);
  const order = stackingOrderAt(group, x, y).filter(child => candidates.includes(child));
  const affected = order.filter(child => hit.includes(child));
  if (affected.length < 2) return false;
  const [lowest, topmost] = [affected[0], affected.at(-1)!];
  const moved = back ? topmost : lowest;
  const others = order.filter(child => child !== moved);
  const place = back ? others.indexOf(lowest) : others.indexOf(topmost) + 1;
  storeZone(doc, group, { subpaths: area.subpaths, order: others.toSpliced(place, 0, moved) }, x, y);
  return true;
}

/**
 * Stores a zone and replaces the previous one in the same place. Zones with the normal order aren't stored.
 */
function storeZone(doc: Document, group: InterlaceNode, zone: InterlaceZone, x: number, y: number): void {
  const { live, children } = group;
  const kept = live.zones.filter(each => !(zoneContains(each, x, y) && haveSameBounds(each, zone)));
  const inOrder = (order: readonly string[]) => order.filter(id => zone.order.includes(id));
  // A larger zone at the same point may define another order.
  const below = stackingOrderAt({ ...group, live: { ...live, zones: kept } }, x, y);
  const isNatural = [children, below].every(order => deepEqual(inOrder(order), zone.order));
  const zones = isNatural ? kept : [...kept, zone];
  doc.update(group.id, { live: { ...live, zones } as InterlaceRecord });
}

function haveSameBounds(a: InterlaceZone, b: InterlaceZone): boolean {
  const [one, other] = [areaOf(a).bounds, areaOf(b).bounds];
  return (
    !!one && !!other && (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(one[side] - other[side]) <= 1)
  );
}
