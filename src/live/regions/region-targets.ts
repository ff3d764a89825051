import { inflateRect, pointInRect } from '../../core/bounds/rects';
import { visibleChildrenBounds } from '../../core/bounds/virtual-copies';
import { isPathOrCompound } from '../../core/document/appearance';
import { type DocumentView, untilChanged } from '../../core/document/document-view';
import type { Editor } from '../../core/editor/editor';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { selectedObjects } from '../../editing/operations/selected-objects';
import { edgeAt, faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import { buildPlanarMap } from '../../engines/geometry/planar-map/planar-map';
import type { PlanarEdge, PlanarFace, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { regionMap, regionSources, sourceSegments } from './region-map';
import { isPaintableSource, isPaintRegions, type PaintRegionsNode } from './region-records';

/** The face or edge of a Paint Regions group under the pointer. */
export interface RegionTarget {
  group: PaintRegionsNode;
  map: PlanarMap;
  face?: PlanarFace;
  edge?: PlanarEdge;
}

/** Returns the Paint Regions groups that can be painted, topmost first. */
export function paintRegionGroups(editor: Editor): PaintRegionsNode[] {
  return listedGroups(editor.doc).filter(({ id }) => editor.inIsolation(id));
}

/** Returns all visible, unlocked groups. Omits nested ones, which only divide the outer group. */
const listedGroups = untilChanged((doc: DocumentView): readonly PaintRegionsNode[] => {
  const groups: PaintRegionsNode[] = [];
  const collect = (id: string): void => {
    const node = doc.get(id);
    if (!node?.children || node.hidden || node.locked || node.type === 'compound') return;
    // Live objects such as envelopes show their contents at another position.
    if (liveGeneratorOf(node)?.ownSpace) return;
    if (isPaintRegions(node)) groups.push(node);
    else for (const child of node.children) collect(child);
  };
  collect('root');
  return groups.reverse();
});

/** Returns the topmost face at a point or, with `edges`, the nearest edge. */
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

/** Returns the selected objects that could become a group; null if they don't enclose the point. */
export function regionCandidates(editor: Editor, x: number, y: number): readonly string[] | null {
  const { ids, map } = editor.memo('regionCandidates', () => {
    const { doc } = editor;
    const ids = selectedObjects(editor).filter(id => isPaintableSource(doc, doc.get(id)));
    const sources = ids.flatMap(id => {
      const node = doc.get(id)!;
      return isPathOrCompound(node) ? node : regionSources(doc, node);
    });
    return { ids, map: buildPlanarMap(sources.flatMap(source => sourceSegments(doc, source))) };
  });
  return ids.length && faceAt(map, x, y) ? ids : null;
}
