/*
 * Turns the vertices of a surface polyline into separate two-point paths, one per distinct edge as
 * seen in x and y. The flags choose between a walk over listed faces and a walk over a grid. Both
 * walks only propose pairs of vertices to a shared callback, which drops unusable pairs and
 * collects the rest in a map.
 */
import { DxfPathBuilder } from '../curves/path-builder';
import { type DxfRecord, type DxfVertex, dxfNumber } from '../read/records';

/** Flags of polylines that are three-dimensional surfaces. */
export const [MESH, POLYFACE] = [16, 64];
const [CLOSED_M, CLOSED_N] = [1, 32];
const [PLACE, FACE] = [64, 128];

/** Returns the visible edges of a mesh or polyface, without duplicates. */
export function polyfaceEdges(polyline: DxfRecord): DxfPathBuilder[] {
  const vertices = polyline.vertices ?? [];
  const flags = dxfNumber(polyline, 70);
  const edges = new Map<string, DxfPathBuilder>();
  const join = (a: DxfVertex | undefined, b: DxfVertex | undefined): void => {
    if (!a || !b || (a.x === b.x && a.y === b.y)) return;
    // Sorting the ends gives an edge shared by two faces the same key in either direction: (0,0)
    // to (1,0) and its reverse both yield "0 0,1 0".
    const key = [`${a.x} ${a.y}`, `${b.x} ${b.y}`].sort().join();
    if (!edges.has(key)) edges.set(key, new DxfPathBuilder(a.x, a.y).line(b.x, b.y));
  };
  if (flags & POLYFACE) joinFaces(vertices, join);
  else joinMesh(vertices, dxfNumber(polyline, 71, 1), dxfNumber(polyline, 72, 1), flags, join);
  return [...edges.values()];
}

type Join = (a: DxfVertex | undefined, b: DxfVertex | undefined) => void;

function joinFaces(vertices: readonly DxfVertex[], join: Join): void {
  // Face indices count from 1 within these vertices alone, so face records must not take up
  // places.
  const places = vertices.filter(({ flags }) => flags & PLACE);
  for (const { flags, faces } of vertices) {
    if (!(flags & FACE) || flags & PLACE) continue;
    // Zeros are unused corners. Without them, 1, 2, 3, 0 closes from 3 back to 1.
    const corners = faces.filter(index => index !== 0);
    for (const [i, index] of corners.entries()) {
      const next = corners[(i + 1) % corners.length];
      // Invisible edges start with a negative number.
      if (index > 0) join(places[index - 1], places[Math.abs(next) - 1]);
    }
  }
}

/**
 * Joins each vertex to its neighbors in the next column and row. Rows are rounded up to keep a
 * partly filled last one: 5 vertices in 2 columns allow 3 rows, and the callback skips the absent
 * sixth.
 */
function joinMesh(vertices: readonly DxfVertex[], m: number, n: number, flags: number, join: Join): void {
  const columns = Math.max(1, Math.min(Math.floor(n), vertices.length));
  // The file may state any size, so it is limited by the number of vertices.
  const rows = Math.max(1, Math.min(Math.floor(m), Math.ceil(vertices.length / columns)));
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) {
      const vertex = vertices[row * columns + column];
      if (column + 1 < columns || flags & CLOSED_N)
        join(vertex, vertices[row * columns + ((column + 1) % columns)]);
      if (row + 1 < rows || flags & CLOSED_M) join(vertex, vertices[((row + 1) % rows) * columns + column]);
    }
}
