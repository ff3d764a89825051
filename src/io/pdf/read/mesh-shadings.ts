import type { RasterImage } from '../../../base/raster-image';
import { pointsBounds } from '../../../core/bounds/rects';
import { applyMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../../core/geometry/types';
import { bilinear } from '../../../engines/mesh/coons';
import { coarserMesh, MESH_CUTS } from '../../../engines/mesh/finer-mesh';
import { fillGouraudTriangle, VERTEX } from '../../../engines/mesh/gouraud-triangle';
import { type MeshNode, type MeshPoint, makeMeshNode } from '../../../engines/mesh/mesh-node';
import {
  type ColorDocument,
  clampUnit,
  componentsToHex,
  parseColorSpace,
} from '../../../engines/pdf/objects/color-spaces';
import { parsePdfFunction } from '../../../engines/pdf/objects/functions';
import { dictOf, PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import { type Patch, readPatches } from './mesh-stream';
import { columnAt, handleAt, pointAt, rowAt, straightSurface } from './mesh-surface';

/** Shadings with more patches become pictures, since such meshes are hard to edit. */
const MAX_MESH_PATCHES = 4000;
const MOST_DRAWN_PATCHES = 1_000_000;
/** How far a color channel (0 to 1) may deviate from the file's color. */
const MESH_COLOR_TOLERANCE = 2 / 255;
/** How far separate patches overlap to hide the gaps between them, in points. */
const OVERLAP = 0.5;
/** Pixels per point of a shading that becomes a picture. */
const PIXELS = 2;
const MOST_PIXELS_A_SIDE = 4000;

/** The artwork for a shading that isn't a gradient. */
export interface MeshArtwork {
  meshes: MeshNode[];
  /** Replaces the meshes if there would be too many. `matrix` maps its pixels to the document. */
  picture?: RasterImage & { matrix: Matrix };
}

type ColorOf = (value: readonly number[]) => number[];

/** Converts a shading of type 1 or 4 to 7 to meshes. Returns null for other types and damaged shadings. */
export function meshesFromShading(
  doc: ColorDocument | null,
  given: PdfValue | undefined,
  matrix: Matrix,
): MeshArtwork | null {
  const shading = doc?.fetch(given) ?? given;
  const dict = dictOf(shading);
  const type = dict?.num('ShadingType') ?? 0;
  if (!dict || (type !== 1 && !(type >= 4 && type <= 7))) return null;
  const space = parseColorSpace(doc, dict.get('ColorSpace'));
  const compute = parsePdfFunction(doc, dict.get('Function'));
  const colorOf: ColorOf = value => space.toRGB(compute?.(value) ?? value).map(clampUnit);
  if (type === 1) {
    if (!compute) return null;
    const placed = multiplyMatrix(matrix, (dict.numbers('Matrix', 6) as Matrix | null) ?? [1, 0, 0, 1, 0, 0]);
    const patch = functionPatch(dict.numbers('Domain', 4) ?? [0, 1, 0, 1], placed);
    return { meshes: [meshNodeFromGrid([patch], 1, meshSubdivision([patch], colorOf, 32), colorOf)] };
  }
  if (!(shading instanceof PdfStream)) return null;
  const { patches, cols } = readPatches(shading, space, matrix, MOST_DRAWN_PATCHES);
  if (!patches.length) return null;
  if (patches.length > MAX_MESH_PATCHES && !cols)
    return { meshes: [], picture: drawPatches(patches, colorOf) };
  const factor = Math.max(compute ? meshSubdivision(patches, colorOf, 8) : 1, type === 7 ? 4 : 1);
  const columns = cols || patchLattice(patches);
  if (!columns)
    return { meshes: patches.map(patch => meshNodeFromGrid([widened(patch)], 1, factor, colorOf)) };
  if (patches.length * factor ** 2 > 4 * MAX_MESH_PATCHES)
    return { meshes: [], picture: drawPatches(patches, colorOf) };
  const mesh = meshNodeFromGrid(patches, columns, factor, colorOf);
  return { meshes: [{ ...mesh, ...coarserMesh(mesh, dict.num(MESH_CUTS)) }] };
}

/** Creates a mesh from a grid of patches. Each patch is split into `factor` by `factor` cells. */
function meshNodeFromGrid(
  patches: readonly Patch[],
  columns: number,
  factor: number,
  colorOf: ColorOf,
): MeshNode {
  const rows = patches.length / columns;
  const points: MeshPoint[] = [];
  for (let row = 0; row <= rows * factor; row++)
    for (let col = 0; col <= columns * factor; col++) {
      const i = Math.min(rows - 1, Math.floor(row / factor));
      const j = Math.min(columns - 1, Math.floor(col / factor));
      const patch = patches[i * columns + j];
      const [u, v] = [col / factor - j, row / factor - i];
      // A handle that points to the previous patch belongs to that patch.
      const before = u === 0 && j > 0 ? patches[i * columns + j - 1] : null;
      const above = v === 0 && i > 0 ? patches[(i - 1) * columns + j] : null;
      points.push(gridPoint(patch, u, v, factor, colorOf, before, above));
    }
  return makeMeshNode(rows * factor, columns * factor, points);
}

function gridPoint(
  { surface, values }: Patch,
  u: number,
  v: number,
  factor: number,
  colorOf: ColorOf,
  before: Patch | null,
  above: Patch | null,
): MeshPoint {
  const [row, column] = [rowAt(surface, v), columnAt(surface, u)];
  const { x, y } = pointAt(row, u);
  const right = handleAt(row, u, factor);
  const down = handleAt(column, v, factor);
  const left = before ? handleAt(rowAt(before.surface, v), 1, factor) : right;
  const up = above ? handleAt(columnAt(above.surface, u), 1, factor) : down;
  return {
    x,
    y,
    c: componentsToHex(colorOf(valueAt(values, u, v))),
    a: 1,
    lx: x - left.x,
    ly: y - left.y,
    rx: x + right.x,
    ry: y + right.y,
    ux: x - up.x,
    uy: y - up.y,
    dx: x + down.x,
    dy: y + down.y,
  };
}

function valueAt([a, b, c, d]: Patch['values'], u: number, v: number): number[] {
  return a.map((_, i) => bilinear(a[i], b[i], c[i], d[i], u, v));
}

/** Returns the number of columns if the patches form a grid in their order; otherwise 0. */
function patchLattice(patches: readonly Patch[]): number {
  const corners = patches.flatMap(({ surface: [top, , , bottom] }) => [top[0], top[3], bottom[0], bottom[3]]);
  const reach = Math.max(1, ...corners.slice(0, 4000).map(({ x, y }) => Math.max(Math.abs(x), Math.abs(y))));
  const isNear = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y) <= 1e-6 * reach;
  const isSame = (a: readonly number[], b: readonly number[]) =>
    a.every((value, i) => Math.abs(value - b[i]) <= 1e-6);
  const areBeside = ({ surface: a, values: [, b, c] }: Patch, { surface: z, values: [y, , , x] }: Patch) =>
    a.every((row, i) => isNear(row[3], z[i][0])) && isSame(b, y) && isSame(c, x);
  const areBelow = ({ surface: a, values: [, , c, d] }: Patch, { surface: z, values: [y, x] }: Patch) =>
    a[3].every((point, i) => isNear(point, z[0][i])) && isSame(d, y) && isSame(c, x);
  // The first row ends where the next patch isn't adjacent.
  let columns = 1;
  while (columns < patches.length && areBeside(patches[columns - 1], patches[columns])) columns++;
  if (patches.length % columns) return 0;
  const fits = patches.every(
    (patch, i) =>
      (i % columns === 0 || areBeside(patches[i - 1], patch)) &&
      (i < columns || areBelow(patches[i - columns], patch)),
  );
  return fits ? columns : 0;
}

/**
 * Returns how many cells each side of a patch needs for interpolated colors to match the function. Doubles
 * them up to `most`.
 */
function meshSubdivision(patches: readonly Patch[], colorOf: ColorOf, most: number): number {
  const fits = (factor: number) =>
    patches.every(({ values }) => {
      for (let i = 0; i < factor; i++)
        for (let j = 0; j < factor; j++) {
          const at = (u: number, v: number) => colorOf(valueAt(values, (j + u) / factor, (i + v) / factor));
          const corners = [at(0, 0), at(1, 0), at(1, 1), at(0, 1)];
          const isEven = at(0.5, 0.5).every((channel, k) => {
            const mean = corners.reduce((sum, corner) => sum + corner[k] / 4, 0);
            return Math.abs(mean - channel) <= MESH_COLOR_TOLERANCE;
          });
          if (!isEven) return false;
        }
      return true;
    });
  let factor = 1;
  while (factor < most && !fits(factor)) factor *= 2;
  return factor;
}

/** Returns the area of a color that is a function of the position. */
function functionPatch([x0, x1, y0, y1]: readonly number[], matrix: Matrix): Patch {
  const values: Patch['values'] = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
  const [a, b, c, d] = values.map(([x, y]) => applyMatrix(matrix, x, y));
  return { surface: straightSurface(a, b, c, d), values };
}

/** Enlarges a patch slightly, so that it overlaps its neighbors. */
function widened({ surface, values }: Patch): Patch {
  const corners = [surface[0][0], surface[0][3], surface[3][3], surface[3][0]];
  const x = corners.reduce((sum, point) => sum + point.x / 4, 0);
  const y = corners.reduce((sum, point) => sum + point.y / 4, 0);
  const out = (point: Point): Point => {
    const distance = Math.hypot(point.x - x, point.y - y);
    const factor = distance ? 1 + OVERLAP / distance : 1;
    return { x: x + (point.x - x) * factor, y: y + (point.y - y) * factor };
  };
  return { surface: surface.map(([a, b, c, d]) => [out(a), out(b), out(c), out(d)] as const), values };
}

/** Renders patches to pixels. */
function drawPatches(patches: readonly Patch[], colorOf: ColorOf): MeshArtwork['picture'] {
  const box: Rect = patches.reduce((all, { surface }) => {
    const { x, y, w, h } = pointsBounds(surface.flat());
    const [left, top] = [Math.min(all.x, x), Math.min(all.y, y)];
    return {
      x: left,
      y: top,
      w: Math.max(all.x + all.w, x + w) - left,
      h: Math.max(all.y + all.h, y + h) - top,
    };
  }, pointsBounds(patches[0].surface.flat()));
  const scale = Math.min(PIXELS, MOST_PIXELS_A_SIDE / Math.max(box.w, box.h, 1e-9));
  const [width, height] = [box.w, box.h].map(side => Math.max(1, Math.ceil(side * scale - 1e-6)));
  const pixels = new Uint32Array(width * height);
  const target = { width, height, pixels, mask: new Uint8Array(width * height) };
  for (const { surface, values } of patches) {
    const { w, h } = pointsBounds(surface.flat());
    const steps = Math.min(16, Math.max(1, Math.ceil((Math.max(w, h) * scale) / 8)));
    const vertices = new Float64Array((steps + 1) ** 2 * VERTEX);
    for (let i = 0, at = 0; i <= steps; i++) {
      const row = rowAt(surface, i / steps);
      for (let j = 0; j <= steps; j++, at += VERTEX) {
        const { x, y } = pointAt(row, j / steps);
        const [r, g, b] = colorOf(valueAt(values, j / steps, i / steps));
        vertices.set([(x - box.x) * scale, (y - box.y) * scale, 255 * r, 255 * g, 255 * b, 255], at);
      }
    }
    for (let i = 0; i < steps; i++)
      for (let j = 0; j < steps; j++) {
        const at = (i * (steps + 1) + j) * VERTEX;
        const below = at + (steps + 1) * VERTEX;
        fillGouraudTriangle(target, vertices, at, at + VERTEX, below);
        fillGouraudTriangle(target, vertices, at + VERTEX, below + VERTEX, below);
      }
  }
  const matrix: Matrix = [1 / scale, 0, 0, 1 / scale, box.x, box.y];
  return { width, height, data: new Uint8ClampedArray(pixels.buffer), matrix };
}
