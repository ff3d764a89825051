import { deepEqual } from '../../base/equal';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { facesByOutline } from '../../engines/geometry/planar-map/face-outlines';
import { edgeAt, faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import type { PlanarEdge, PlanarFace, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { regionMap } from './region-map';
import {
  type EdgeEntry,
  type EdgeStyle,
  type FaceEntry,
  type PaintRegionsNode,
  STROKE_STYLE_KEYS,
} from './region-records';

/** The maximum distance between a stored point and its edge, in points. */
export const EDGE_PICK_TOLERANCE = 0.25;

/** The resolved paint of a group: a fill for each face of its map and a stroke for each edge. */
export interface RegionPaint {
  map: PlanarMap;
  fills: readonly (Paint | null)[];
  strokes: readonly (EdgeStyle | null)[];
}

const resolved = new WeakMap<PaintRegionsNode, RegionPaint>();

export function resolveRegionPaint(doc: DocumentView, group: PaintRegionsNode): RegionPaint {
  const map = regionMap(doc, group);
  const known = resolved.get(group);
  if (known?.map === map) return known;
  const paint = { map, fills: resolveFills(map, group), strokes: resolveStrokes(doc, map, group) };
  resolved.set(group, paint);
  return paint;
}

const sourceStyles = new WeakMap<Node, EdgeStyle>();

/** Returns the stroke that edges inherit from their source. */
function inheritedEdgeStroke(owner: Node | undefined): EdgeStyle | null {
  if (!owner?.stroke || !(owner.strokeWidth! > 0)) return null;
  const known = sourceStyles.get(owner);
  if (known) return known;
  const style: Record<string, unknown> = { stroke: owner.stroke, strokeWidth: owner.strokeWidth };
  for (const key of STROKE_STYLE_KEYS) if (owner[key] !== undefined) style[key] = owner[key];
  sourceStyles.set(owner, style as unknown as EdgeStyle);
  return style as unknown as EdgeStyle;
}

/**
 * Gives each face the fill with the most points in it; in a tie, the later entry wins. Counting is needed
 * because some points end up in the neighboring face when a line moves.
 */
function resolveFills(map: PlanarMap, { live }: PaintRegionsNode): (Paint | null)[] {
  const fills: (Paint | null)[] = map.faces.map(() => null);
  const most = new Uint32Array(fills.length);
  const counts = new Uint32Array(fills.length);
  for (const entry of live.faces) {
    const faces = entryFaces(map, entry);
    for (const face of faces) if (face >= 0) counts[face]++;
    for (const face of faces) {
      if (face < 0 || !counts[face]) continue;
      if (counts[face] >= most[face]) {
        fills[face] = entry.fill ?? null;
        most[face] = counts[face];
      }
      counts[face] = 0;
    }
  }
  return fills;
}

interface KnownStrokes {
  entries: readonly EdgeEntry[];
  ofOwners: ReadonlyMap<string | null, EdgeStyle | null>;
  strokes: RegionPaint['strokes'];
}

const knownStrokes = new WeakMap<PlanarMap, KnownStrokes>();

/** Returns the stroke of each edge. Returns the same array while only fills change. */
function resolveStrokes(
  doc: DocumentView,
  map: PlanarMap,
  { live }: PaintRegionsNode,
): RegionPaint['strokes'] {
  const known = knownStrokes.get(map);
  const strokeOf = (owner: string | null) => inheritedEdgeStroke(owner ? doc.get(owner) : undefined);
  if (
    known?.entries === live.edges &&
    [...known.ofOwners].every(([owner, style]) => strokeOf(owner) === style)
  )
    return known.strokes;
  // Edges of one source share a style object, which makes comparing styles fast.
  const ofOwners = new Map<string | null, EdgeStyle | null>();
  const inherited = map.edges.map(({ owner }) => {
    if (!ofOwners.has(owner)) ofOwners.set(owner, strokeOf(owner));
    return ofOwners.get(owner) ?? null;
  });
  const strokes = [...inherited];
  for (const entry of live.edges) {
    const { pts: _, ...style } = entry;
    const restyled = new Map<EdgeStyle | null, EdgeStyle>();
    const isPainted = style.stroke && style.strokeWidth > 0;
    for (const edge of new Set(entryEdges(map, entry))) {
      if (edge < 0) continue;
      const before = strokes[edge] ?? inherited[edge];
      if (isPainted && !restyled.has(before)) restyled.set(before, { ...before, ...style });
      strokes[edge] = isPainted ? restyled.get(before)! : null;
    }
  }
  knownStrokes.set(map, { entries: live.edges, ofOwners, strokes });
  return strokes;
}

interface Found {
  map: PlanarMap;
  /** The id of the face or edge at each point, or -1. */
  ids: readonly number[];
}

/**
 * Caches the ids for each entry. Existing entries stay the same objects when others are added, so only new
 * points are looked up.
 */
const foundOf = new WeakMap<FaceEntry | EdgeEntry, Found>();

/** Returns the id of the face at each point of an entry, or -1. */
export function entryFaces(map: PlanarMap, entry: FaceEntry): readonly number[] {
  return found(map, entry, ({ map: before, ids }) => {
    const now = facesByOutline(map);
    // Points in an unchanged face don't have to be looked up again.
    const moved = before.faces.map(face => now.get(face.outline) ?? -1);
    return entry.pts.map(([x, y], i) => {
      const same = ids[i] < 0 ? -1 : moved[ids[i]];
      return same < 0 ? (faceAt(map, x, y)?.id ?? -1) : same;
    });
  });
}

/** Returns the id of the edge at each point of an entry, or -1. */
export function entryEdges(map: PlanarMap, entry: EdgeEntry): readonly number[] {
  return found(map, entry, () => entry.pts.map(([x, y]) => edgeAt(map, x, y, EDGE_PICK_TOLERANCE)?.id ?? -1));
}

/** Caches ids that are already known for a new entry. */
export function rememberFound(map: PlanarMap, entry: FaceEntry | EdgeEntry, ids: readonly number[]): void {
  foundOf.set(entry, { map, ids });
}

const NOWHERE: Found = {
  map: { vertices: [], edges: [], faces: [], gaps: [], faceOfHalf: new Int32Array() },
  ids: [],
};

function found(
  map: PlanarMap,
  entry: FaceEntry | EdgeEntry,
  find: (before: Found) => readonly number[],
): readonly number[] {
  const before = foundOf.get(entry);
  if (before?.map === map) return before.ids;
  const ids = find(before ?? { ...NOWHERE, ids: entry.pts.map(() => -1) });
  foundOf.set(entry, { map, ids });
  return ids;
}

export interface ConnectedOptions {
  /** Continues across stroked edges. */
  acrossStrokes?: boolean;
  /** Includes only faces with the same fill as the first one. */
  sameFill?: boolean;
}

/** Returns a face and all faces connected to it. */
export function connectedFaces(
  doc: DocumentView,
  group: PaintRegionsNode,
  start: PlanarFace,
  { acrossStrokes = false, sameFill = false }: ConnectedOptions = {},
): PlanarFace[] {
  const { map, fills, strokes } = resolveRegionPaint(doc, group);
  const reached = new Set([start.id]);
  // The loop also visits ids that are added meanwhile.
  for (const id of reached) {
    for (const half of map.faces[id].cycles.flat()) {
      const next = map.faceOfHalf[half ^ 1];
      if (next < 0 || reached.has(next) || (!acrossStrokes && strokes[half >> 1])) continue;
      if (!sameFill || deepEqual(fills[next], fills[start.id])) reached.add(next);
    }
  }
  return [...reached].map(id => map.faces[id]);
}

/** Returns an edge and all connected edges with the same stroke. */
export function connectedEdges({ map, strokes }: RegionPaint, start: PlanarEdge): PlanarEdge[] {
  const atVertex: PlanarEdge[][] = map.vertices.map(() => []);
  for (const edge of map.edges) {
    if (edge.owner === null || !deepEqual(strokes[edge.id], strokes[start.id])) continue;
    atVertex[edge.a].push(edge);
    atVertex[edge.b].push(edge);
  }
  const chain = new Set([start]);
  // The loop also visits edges that are added meanwhile.
  for (const { a, b } of chain)
    for (const vertex of [a, b]) for (const edge of atVertex[vertex].splice(0)) chain.add(edge);
  return [...chain];
}
