import { inflateRect } from '../../core/bounds/rects';
import { visibleChildrenBounds } from '../../core/bounds/virtual-copies';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { pointInRect } from '../../editing/gestures/marquee';
import { selectedObjects } from '../../editing/operations/selected-objects';
import { isPathItem } from '../../engines/geometry/engine-shapes';
import { edgeAt, faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import { buildPlanarMap } from '../../engines/geometry/planar-map/planar-map';
import type { PlanarEdge, PlanarFace, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { regionMap, regionSources, sourceSegments } from '../../engines/geometry/planar-map/region-map';
import { isPaintableSource, isPaintRegions, type PaintRegionsNode } from './region-records';

/** What a tool points at in a Paint Regions group: a face or an edge. */
export interface RegionTarget {
  group: PaintRegionsNode;
  map: PlanarMap;
  face?: PlanarFace;
  edge?: PlanarEdge;
}

interface ListedGroups {
  version: number;
  groups: PaintRegionsNode[];
}

const listed = new WeakMap<Document, ListedGroups>();

/** The Paint Regions groups that can be painted now, topmost first. */
export function paintRegionGroups(editor: Editor): PaintRegionsNode[] {
  return listedGroups(editor.doc).filter(({ id }) => editor.inIsolation(id));
}

/** All that are neither hidden nor locked. One inside another one only divides that. */
function listedGroups(doc: Document): readonly PaintRegionsNode[] {
  const version = doc.nodesVersion;
  const known = listed.get(doc);
  if (known?.version === version) return known.groups;
  const groups: PaintRegionsNode[] = [];
  const collect = (id: string): void => {
    const node = doc.get(id);
    if (!node?.children || node.hidden || node.locked || node.type === 'compound') return;
    // What an envelope bends isn't where it is seen.
    if (liveGeneratorOf(node)?.ownSpace) return;
    if (isPaintRegions(node)) groups.push(node);
    else for (const child of node.children) collect(child);
  };
  collect('root');
  groups.reverse();
  listed.set(doc, { version, groups });
  return groups;
}

/** The topmost face at a place, or with `edges` the nearest edge. */
export function regionTargetAt(
  editor: Editor,
  x: number,
  y: number,
  tolerance: number,
  { edges = false } = {},
): RegionTarget | null {
  const { doc } = editor;
  for (const group of paintRegionGroups(editor)) {
    const bounds = visibleChildrenBounds(doc, group);
    if (!bounds || !pointInRect({ x, y }, inflateRect(bounds, tolerance))) continue;
    const map = regionMap(doc, group);
    const edge = edges ? edgeAt(map, x, y, tolerance) : null;
    const face = edges ? null : faceAt(map, x, y);
    if (edge) return { group, map, edge };
    if (face) return { group, map, face };
  }
  return null;
}

/** The selected objects that could be made a Paint Regions group, if a place lies in an area that they enclose. */
export function regionCandidates(editor: Editor, x: number, y: number): readonly string[] | null {
  const { ids, map } = editor.memo('regionCandidates', () => {
    const { doc } = editor;
    const ids = selectedObjects(editor).filter(id => isPaintableSource(doc, doc.get(id)));
    const sources = ids.flatMap(id => {
      const node = doc.get(id)!;
      return isPathItem(node) ? node : regionSources(doc, node);
    });
    return { ids, map: buildPlanarMap(sources.flatMap(source => sourceSegments(doc, source))) };
  });
  return ids.length && faceAt(map, x, y) ? ids : null;
}
