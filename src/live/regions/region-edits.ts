import { deepEqual } from '../../base/equal';
import { pointInRect } from '../../core/bounds/rects';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { flattenSubpath, makeAnchor, subpathsBounds } from '../../core/geometry/curves';
import { filledOutline } from '../../core/geometry/filled-outline';
import { nodeSubpaths, type PathItem } from '../../editing/operations/engine-shapes';
import { dissolve } from '../../editing/operations/grouping';
import { gatherInto, moveObjects } from '../../editing/operations/selected-objects';
import { windingAt } from '../../engines/geometry/planar-map/inside';
import { edgeSamplePoints, faceSamplePoints } from '../../engines/geometry/planar-map/planar-lookup';
import type { Pair, PlanarEdge, PlanarFace, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { REGION_GAP_DEFAULTS, type RegionGapOptions } from '../../engines/geometry/planar-map/region-gaps';
import { regionMap, regionSources } from './region-map';
import { entryEdges, entryFaces, rememberFound } from './region-paint';
import {
  type EdgeEntry,
  type EdgeStyle,
  type FaceEntry,
  isPaintableSource,
  isPaintRegions,
  type PaintRegionsNode,
  type PaintRegionsRecord,
} from './region-records';

/** The functions that change the document must run inside a transaction. */

/** Fills faces of a group. Null removes their fill. */
export function setFacePaint(
  doc: Document,
  id: string,
  faces: readonly PlanarFace[],
  fill: Paint | null,
): void {
  const group = doc.get(id);
  if (isPaintRegions(group) && faces.length)
    doc.update(
      id,
      recordPatch(group, { faces: withFacePaint(regionMap(doc, group), group.live.faces, faces, fill) }),
    );
}

/**
 * Returns the fill entries of a group after some faces were repainted. Unpainted faces need an entry, too:
 * otherwise they would take the color of a neighbor when the line between them moves.
 */
export function withFacePaint(
  map: PlanarMap,
  entries: readonly FaceEntry[],
  faces: readonly PlanarFace[],
  fill: Paint | null,
): FaceEntry[] {
  const kept = withoutPoints(map, entries, new Set(faces.map(face => face.id)), entryFaces);
  return [...kept, { fill, pts: faces.flatMap(face => faceSamplePoints(face)) }];
}

/** Strokes edges of a group. A null stroke hides the one inherited from the source. */
export function setEdgePaint(
  doc: Document,
  id: string,
  edges: readonly PlanarEdge[],
  style: Partial<EdgeStyle>,
): void {
  const group = doc.get(id);
  if (isPaintRegions(group) && edges.length)
    doc.update(
      id,
      recordPatch(group, { edges: withEdgePaint(regionMap(doc, group), group.live.edges, edges, style) }),
    );
}

/** Returns the stroke entries of a group after some edges were repainted. */
export function withEdgePaint(
  map: PlanarMap,
  entries: readonly EdgeEntry[],
  edges: readonly PlanarEdge[],
  { stroke = null, strokeWidth = 1, ...style }: Partial<EdgeStyle>,
): EdgeEntry[] {
  const kept = withoutPoints(map, entries, new Set(edges.map(edge => edge.id)), entryEdges);
  const pts = edges.flatMap(edgeSamplePoints);
  return [...kept, { ...(stroke && style), stroke, strokeWidth: stroke ? strokeWidth : 0, pts }];
}

/** Removes points on `taken` parts, or on none, from entries. Unaffected entries stay the same objects. */
function withoutPoints<E extends FaceEntry | EdgeEntry>(
  map: PlanarMap,
  entries: readonly E[],
  taken: ReadonlySet<number>,
  find: (map: PlanarMap, entry: E) => readonly number[],
): E[] {
  return entries.flatMap(entry => {
    const ids = find(map, entry);
    const isKept = (id: number) => id >= 0 && !taken.has(id);
    if (ids.length && ids.every(isKept)) return entry;
    const pts = entry.pts.filter((_, i) => isKept(ids[i]));
    if (!pts.length) return [];
    const rest = { ...entry, pts };
    rememberFound(map, rest, ids.filter(isKept));
    return rest;
  });
}

/** Returns the patch of a repainted group, which no longer follows its graphic style. */
export function recordPatch({ live }: PaintRegionsNode, changed: Partial<PaintRegionsRecord>): NodePatch {
  return { live: { ...live, ...changed } as PaintRegionsRecord, graphicStyle: undefined };
}

/** Returns entries that give each face the fill of the topmost source around it. */
function initialFaceFills(doc: DocumentView, map: PlanarMap, sources: readonly PathItem[]): FaceEntry[] {
  const areas = sources.filter(({ fill }) => fill).map(source => filledArea(doc, source));
  const entries: FaceEntry[] = [];
  const entryOf = new Map<Paint, FaceEntry>();
  for (const face of map.faces) {
    const points = faceSamplePoints(face);
    if (!points.length) continue;
    const [x, y] = points[0];
    const fill = areas.findLast(area => area.contains(x, y))?.fill;
    if (!fill) continue;
    let entry = entryOf.get(fill) ?? entries.find(each => deepEqual(each.fill, fill));
    if (!entry) entries.push((entry = { fill, pts: [] }));
    entryOf.set(fill, entry);
    for (const point of points) entry.pts.push(point);
  }
  return entries;
}

function filledArea(doc: DocumentView, source: PathItem) {
  const outlines = nodeSubpaths(doc, source).map(filledOutline);
  const polys = outlines.map(({ anchors }) =>
    flattenSubpath(anchors, true, 0.2).map(({ x, y }): Pair => [x, y]),
  );
  const bounds = subpathsBounds(outlines);
  const isEvenOdd = source.type === 'compound' && source.fillRule === 'evenodd';
  return {
    fill: source.fill!,
    contains(x: number, y: number): boolean {
      if (!bounds || !pointInRect({ x, y }, bounds)) return false;
      const winding = windingAt(polys, x, y);
      // Each loop around the point changes the winding number by one, in either direction.
      return isEvenOdd ? winding % 2 !== 0 : winding !== 0;
    },
  };
}

/** Creates a Paint Regions group from objects and returns its id, or null if none of them can be a source. */
export function makePaintRegions(
  editor: Editor,
  ids: readonly string[],
  gaps: Partial<RegionGapOptions> = {},
): string | null {
  const { doc } = editor;
  const sources = doc.sortByPaintOrder(ids).filter(id => isPaintableSource(doc, doc.get(id)));
  if (!sources.length) return null;
  const live: PaintRegionsRecord = {
    kind: 'paintRegions',
    faces: [],
    edges: [],
    gaps: { ...REGION_GAP_DEFAULTS, ...gaps },
  };
  const id = gatherInto(editor, createGroup([], { live }), sources);
  const group = doc.get(id) as PaintRegionsNode;
  const map = regionMap(doc, group);
  const faces = initialFaceFills(doc, map, regionSources(doc, group));
  const painted = new Set(faces.flatMap(entry => entryFaces(map, entry)));
  const unpainted = map.faces.filter(face => !painted.has(face.id));
  doc.update(id, recordPatch(group, { faces }));
  setFacePaint(doc, id, unpainted, null);
  return id;
}

/** Adds objects to a group and returns the ids of those that were added. New faces take their fills. */
export function mergeIntoPaintRegions(editor: Editor, id: string, ids: readonly string[]): string[] {
  const { doc, isolation } = editor;
  if (!isPaintRegions(doc.get(id))) return [];
  const added = doc
    .sortByPaintOrder(ids)
    .filter(each => each !== id && !doc.isAncestor(id, each) && isPaintableSource(doc, doc.get(each)));
  if (!added.length) return [];
  moveObjects(doc, added, id, isolation);
  const group = doc.get(id) as PaintRegionsNode;
  const sources = regionSources(doc, group).filter(source =>
    added.some(each => each === source.id || doc.isAncestor(each, source.id)),
  );
  const fills = initialFaceFills(doc, regionMap(doc, group), sources);
  doc.update(id, recordPatch(group, { faces: [...group.live.faces, ...fills] }));
  return added;
}

/** Replaces a group with its sources, which get back their original look, and returns their ids. */
export function releasePaintRegions(doc: Document, id: string): string[] {
  return isPaintRegions(doc.get(id)) ? dissolve(doc, [id]) : [];
}

/** Closes each gap with an invisible path, regardless of the gap options. Returns the new ids. */
export function closeGapsWithPaths(doc: Document, id: string): string[] {
  const group = doc.get(id);
  if (!isPaintRegions(group)) return [];
  return regionMap(doc, group).gaps.map(({ c }) => {
    const anchors = [makeAnchor(c[0], c[1]), makeAnchor(c[6], c[7])];
    const path = createPath(anchors, false, { fill: null, stroke: null, strokeWidth: 0 }, { name: 'Gap' });
    return doc.insert(path, id).id;
  });
}
