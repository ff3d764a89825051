import { getOrMake } from '../../base/get-or-make';
import type { Paint } from '../../core/document/paint-types';
import { subpathsBounds } from '../../core/geometry/curves';
import type { Rect, Subpath } from '../../core/geometry/types';
import { extrudeMesh } from './extrude-mesh';
import { centroidOf } from './face-order';
import { type InflatedExtent, type InflatedQuality, inflatedExtents, inflateMesh } from './inflate-mesh';
import { type Mesh, smoothCornerNormals } from './mesh';
import { revolveMesh } from './revolve-mesh';
import { type Point2, type Polyline, polylinesOfSubpaths } from './rings';
import { lengthVec3, normalizeVec3, polygonNormal, type Vec3 } from './space';
import type { ThreeDEffect } from './threed-effect';
import { MESH_QUALITY, type MeshDetail, type MeshQuality } from './threed-presets';

/** An area with a single paint, or lines without a width. */
export interface SourceItem {
  paint: Paint;
  /** Single color that represents the paint for lighting. */
  color: string;
  subpaths: readonly Subpath[];
  /** False for lines, which become ribbons. */
  isArea: boolean;
  opacity: number;
  /** Id of the node that a click on the solid selects. */
  source: string;
}

export interface SolidEntry {
  item: SourceItem;
  mesh: Mesh;
  /** One for each face. */
  normals: Vec3[];
  /** One for each face. */
  centers: Vec3[];
  /** Vertex normals of each smooth face, null for flat faces. */
  corners: (Vec3[] | null)[];
  /** Distance of the farthest vertex from the center of rotation. */
  radius: number;
}

export interface ThreeDModel {
  entries: SolidEntry[];
  /** Center of rotation in the document. */
  origin: Point2;
  radius: number;
}

/** Builds solids from flat areas. Returns null if there are none. */
export function buildThreeDModel(
  items: readonly SourceItem[],
  effect: ThreeDEffect,
  draft = false,
): ThreeDModel | null {
  const bounds = subpathsBounds(items.flatMap(({ subpaths }) => subpaths));
  if (!bounds) return null;
  const origin = originOf(bounds, effect);
  const tolerance = meshTolerance(bounds, effect, draft);
  if (!draft && countFaces(items, effect, tolerance, draft) > MOST_FACES)
    return buildThreeDModel(items, effect, true);
  const inflated = effect.kind === 'inflate' ? inflatedQualities(items, effect, tolerance, draft) : [];
  const entries = items.map(item => solidOf(item, effect, origin, { tolerance, draft, inflated }));
  return { entries, origin, radius: Math.max(0.001, ...entries.map(({ radius }) => radius)) };
}

/**
 * Above this number of faces, solids use the draft mesh, which keeps the page responsive. The faces are too
 * small for the difference to be visible.
 */
const MOST_FACES = 100_000;

const TRIANGLE: Polyline = {
  closed: true,
  points: [
    [1, 0],
    [2, 0],
    [1, 1],
  ],
};

/** Estimates the number of faces from the number of corners, as each adds the same number of faces. */
function countFaces(
  items: readonly SourceItem[],
  effect: ThreeDEffect,
  tolerance: number,
  draft: boolean,
): number {
  // Inflated meshes are limited by the size of their triangles.
  if (effect.kind === 'inflate') return 0;
  const each = buildMesh([TRIANGLE], effect, [0, 0], draft).faces.length / TRIANGLE.points.length;
  return each * items.reduce((sum, item) => sum + countCorners(item, tolerance), 0);
}

const counted = new WeakMap<SourceItem, Map<number, number>>();

function countCorners(item: SourceItem, tolerance: number): number {
  const known = getOrMake(counted, item, () => new Map());
  let count = known.get(tolerance);
  if (count === undefined) {
    const lines = polylinesOfSubpaths(item.subpaths, tolerance, item.isArea);
    count = lines.reduce((sum, { points }) => sum + points.length, 0);
    known.set(tolerance, count);
  }
  return count;
}

/**
 * Approximate maximum number of triangles of all inflated items together. Drafts have fewer, since each
 * movement of the pointer creates new ones.
 */
const MOST_INFLATED = 60_000;
/** The same at low detail, for small shapes that would be flat beside large ones at a finer detail. */
const MOST_INFLATED_AT_LOW = 40_000;
const MOST_INFLATED_IN_DRAFTS = 15_000;

const extents = new WeakMap<SourceItem, Map<string, InflatedExtent[]>>();

/**
 * Returns the chosen quality and the lowest one, which keeps small shapes round where large ones use up the
 * triangles of the chosen one.
 */
function inflatedQualities(
  items: readonly SourceItem[],
  { detail }: ThreeDEffect,
  tolerance: number,
  draft: boolean,
): InflatedQuality[] {
  const qualityOf = (each: MeshDetail, most: number): InflatedQuality => {
    const quality = MESH_QUALITY[each];
    return { quality, smallestCell: smallestCellOf(items, quality, tolerance, most) };
  };
  if (draft) return [qualityOf('low', MOST_INFLATED_IN_DRAFTS)];
  return [qualityOf(detail, MOST_INFLATED), qualityOf('low', MOST_INFLATED_AT_LOW)];
}

/**
 * Returns how small triangles may be for all inflated items together to stay below the maximum. Thinner shapes
 * become flat.
 */
function smallestCellOf(
  items: readonly SourceItem[],
  quality: MeshQuality,
  tolerance: number,
  most: number,
): number {
  const all = items.flatMap(item =>
    getOrMake(
      getOrMake(extents, item, () => new Map()),
      `${tolerance}|${quality.grid}`,
      () => inflatedExtents(polylinesOfSubpaths(item.subpaths, tolerance, item.isArea), quality),
    ),
  );
  const countTriangles = (smallest: number): number =>
    all.reduce((sum, { area, length, cell }) => {
      const size = Math.max(cell, smallest);
      return sum + (2.3 * area) / size ** 2 + length / size;
    }, 0);
  let smallest = 0;
  while (countTriangles(smallest) > most) smallest = Math.max(0.01, 1.25 * smallest);
  return smallest;
}

/** Returns the center of rotation: the middle of the artwork, or a point on the axis of a revolution. */
export function originOf({ x, y, w, h }: Rect, { kind, axis }: ThreeDEffect): Point2 {
  const middle = y + h / 2;
  if (kind === 'revolve') return [axis === 'right' ? x + w : x, middle];
  return [x + w / 2, middle];
}

/** Returns how far the mesh may deviate from the curves of the outline. */
export function meshTolerance({ w, h }: Rect, { detail }: ThreeDEffect, draft: boolean): number {
  const { tolerance, share } = MESH_QUALITY[draft ? 'low' : detail];
  const size = Math.max(2, Math.min(w, h) || Math.max(w, h));
  return Math.min(tolerance, (draft ? 2 : 1) * share * size);
}

/** The latest solids of each item, by their settings. Rotation and lighting don't change them. */
const solids = new WeakMap<SourceItem, Map<string, SolidEntry>>();
/** One for the draft and one for the final quality. */
const MOST_KEPT = 2;

interface Precision {
  tolerance: number;
  draft: boolean;
  /** The qualities of inflated solids. */
  inflated: readonly InflatedQuality[];
}

function solidOf(
  item: SourceItem,
  effect: ThreeDEffect,
  origin: Point2,
  { tolerance, draft, inflated }: Precision,
): SolidEntry {
  const cells = inflated.map(({ smallestCell }) => smallestCell);
  const key = [threeDGeometryKey(effect), draft, tolerance, ...cells, ...origin].join('|');
  const known = getOrMake(solids, item, () => new Map());
  let entry = known.get(key);
  known.delete(key);
  if (!entry) {
    const lines = polylinesOfSubpaths(item.subpaths, tolerance, item.isArea);
    const mesh = buildMesh(lines, effect, origin, draft, inflated);
    const normals = mesh.faces.map(({ rings }) =>
      normalizeVec3(polygonNormal(rings[0].map(i => mesh.verts[i]))),
    );
    const radius = mesh.verts.reduce((most, place) => Math.max(most, lengthVec3(place)), 0);
    entry = {
      item,
      mesh,
      normals,
      centers: mesh.faces.map(({ rings }) => centroidOf(rings[0].map(i => mesh.verts[i]))),
      corners: smoothCornerNormals(mesh, normals),
      radius,
    };
  }
  known.set(key, entry);
  for (const oldest of known.keys()) {
    if (known.size <= MOST_KEPT) break;
    known.delete(oldest);
  }
  return entry;
}

const GEOMETRY_FIELDS: Readonly<Record<string, readonly string[]>> = {
  extrude: ['depth', 'twist', 'taper', 'cap', 'bevel', 'bevelWidth', 'bevelHeight', 'bevelOut', 'bevelBack'],
  revolve: ['angle', 'offset', 'axis', 'cap'],
  inflate: ['depth', 'volume', 'bothSides'],
};

function threeDGeometryKey(effect: ThreeDEffect): string {
  return [effect.kind, effect.detail, ...(GEOMETRY_FIELDS[effect.kind] ?? []).map(key => effect[key])].join(
    '|',
  );
}

function buildMesh(
  lines: readonly Polyline[],
  effect: ThreeDEffect,
  [ox, oy]: Point2,
  draft: boolean,
  inflated: readonly InflatedQuality[] = [],
): Mesh {
  const placed = (place: (x: number) => number): Polyline[] =>
    lines.map(({ points, closed }) => ({ closed, points: points.map(([x, y]) => [place(x - ox), y - oy]) }));
  if (effect.kind === 'inflate')
    return inflateMesh(
      placed(x => x),
      effect,
      inflated,
    );
  if (effect.kind !== 'revolve')
    return extrudeMesh(
      placed(x => x),
      effect,
      draft,
    );
  const { angle, cap, offset, axis } = effect;
  const isMirrored = axis === 'right';
  const mesh = revolveMesh(
    placed(x => Math.max(0, isMirrored ? -x : x) + offset),
    { angle, cap, segments: MESH_QUALITY[draft ? 'low' : effect.detail].segments },
  );
  return isMirrored ? mirrored(mesh) : mesh;
}

function mirrored({ verts, faces, closed }: Mesh): Mesh {
  return {
    verts: verts.map(([x, y, z]) => [-x, y, z]),
    faces: faces.map(face => ({ ...face, rings: face.rings.map(ring => ring.toReversed()) })),
    closed,
  };
}
