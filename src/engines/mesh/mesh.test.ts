/*
 * Checks mesh gradients from the outline of a path to the written picture. A path becomes a grid,
 * whose points are stored row by row, so in a grid with `cols` columns the point at row i and
 * column j has the index i * (cols + 1) + j. Many tests start from the small colored mesh below,
 * change its lines or points and compare places, handles or colors with numbers that can be worked
 * out by hand. Changes to nodes run inside a transaction of a drawing. The last tests count the
 * bytes of a PDF shading and of a PNG.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { encodePng } from '../../base/encode-png';
import type { SolidPaint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import { ellipseAnchors, polygonAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import type { PaintChange } from '../paint/node-paints';
import { addSwatch } from '../paint/swatches';
import { addMeshPointToNode, deleteMeshLines, deleteMeshPoints } from './change-mesh';
import { convertPathToMesh } from './convert-path';
import { coonsPoint, meshColorAt } from './coons';
import { meshToPatchPaths } from './expand-mesh';
import { addMeshPoint, deleteMeshColumn, insertMeshColumn, nearestSlide, slideMeshPoint } from './mesh-edits';
import { meshFromPath } from './mesh-from-path';
import { hitMeshHandle, hitMeshLine, hitMeshPoint, meshPatchAt } from './mesh-hits';
import {
  type MeshGrid,
  type MeshNode,
  makeMeshNode,
  meshBounds,
  meshGridCurves,
  meshOutline,
  meshPatch,
  withMeshHandle,
} from './mesh-node';
import { MESH_PAINTS, recoloredPoint } from './mesh-paints';
import { rasterizeMesh } from './mesh-raster';
import { MESH_REACH, meshShadingData } from './mesh-shading';

const COLORS = ['#ff0000', '#00ff00', '#0000ff', '#ffff00'];
/**
 * Sides of 90 put even handles at 30 and 60, so results can be compared as whole numbers.
 */
const square = roundedRectAnchors(0, 0, 90, 90);

/** A mesh on a square with its corners red, green, blue and yellow, row by row. */
const colored = (anchors: Anchor[] = square): MeshNode => {
  // One row and one column give 2 × 2 points, exactly as many as there are colors.
  const { rows, cols, points } = meshFromPath(anchors, { rows: 1, cols: 1 });
  return makeMeshNode(
    rows,
    cols,
    points.map((point, k) => ({ ...point, c: COLORS[k] })),
  );
};

/** Where the surface lies at some places of the whole grid, each from 0 to 1. */
const surface = (mesh: MeshGrid, places: readonly (readonly [number, number])[]) =>
  places.map(([u, v]) => {
    // A place of 1 would fall into a patch behind the last one, so the index is limited. With two
    // columns, u = 1 gives j = 1 and the local position 2 - 1 = 1.
    const [i, j] = [
      Math.min(mesh.rows - 1, Math.floor(v * mesh.rows)),
      Math.min(mesh.cols - 1, Math.floor(u * mesh.cols)),
    ];
    const { x, y } = coonsPoint(meshPatch(mesh, i, j), u * mesh.cols - j, v * mesh.rows - i);
    // Adding 0 turns -0 into 0, which `toEqual` would treat as different numbers.
    return [x, y].map(value => Math.round(value * 1e6) / 1e6 + 0);
  });

test('a rectangle becomes one patch with even edges', () => {
  const mesh = meshFromPath(square);
  expect([mesh.rows, mesh.cols]).toEqual([1, 1]);
  expect(mesh.points.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [90, 0],
    [0, 90],
    [90, 90],
  ]);
  // Handles are absolute positions a third of the way along an edge. Those that would leave the
  // grid lie on the point itself.
  expect(mesh.points[0]).toMatchObject({ rx: 30, ry: 0, dx: 0, dy: 30, lx: 0, ly: 0, ux: 0, uy: 0 });
  expect(meshOutline(mesh)).toHaveLength(4);
  expect(meshGridCurves(mesh).map(({ kind }) => kind)).toEqual(['h', 'h', 'v', 'v']);
});

test('outlines of any sort are covered to their border', () => {
  // The cases cover what `prepareMeshOutline` has to handle: fewer than four anchors, a duplicate
  // at the seam and the wrong direction. With twelve corners, four of them have to be chosen. The
  // two anchors enclose an area only through their handles.
  const outlines: Record<string, Anchor[]> = {
    'a triangle': polygonAnchors(50, 50, 40, 3),
    'two anchors': [makeAnchor(0, 0, 0, -60, 0, 60), makeAnchor(90, 0, 90, 60, 90, -60)],
    'a doubled end': [...square, makeAnchor(0, 0)],
    'counter-clockwise': [...square].reverse(),
    'twelve corners': polygonAnchors(50, 50, 40, 12),
    'a circle': ellipseAnchors(10, 10, 80, 80),
  };
  for (const [name, anchors] of Object.entries(outlines)) {
    const mesh = meshFromPath(anchors, { rows: 3, cols: 2 });
    const [own, shape] = [meshBounds(mesh), meshBounds(meshFromPath(anchors))];
    // Three rows and two columns have 4 × 3 points.
    expect(mesh.points, name).toHaveLength(12);
    // A curve that runs across several segments is only approximate, as in `divideSide`, so the
    // bounds may differ a little from those of the mesh with its default size.
    for (const key of ['x', 'y', 'w', 'h'] as const)
      expect(Math.abs(own[key] - shape[key]), `${name}: ${key}`).toBeLessThan(4);
    // Top and bottom, left and right aren't mixed up.
    expect(mesh.points[0].y, name).toBeLessThan(mesh.points[9].y);
    // With three points in a row, 2 is the top right point and 9 the bottom left one.
    expect(mesh.points[0].x, name).toBeLessThan(mesh.points[2].x);
  }
});

test('colors run between the corners, and later patches win clicks', () => {
  const mesh = colored();
  const at = (s: number, t: number) => meshColorAt(mesh, 0, 0, s, t);
  // The places go around the patch while points are stored row by row, so yellow, the last point,
  // comes before blue here.
  expect([at(0, 0), at(1, 0), at(1, 1), at(0, 1)]).toEqual([
    [255, 0, 0, 1],
    [0, 255, 0, 1],
    [255, 255, 0, 1],
    [0, 0, 255, 1],
  ]);
  const finer = insertMeshColumn(mesh, 0, 0.5);
  // x = 45 lies on the line between both patches. The right one is found, where this is s = 0.
  expect(meshPatchAt(finer, 45, 45)).toMatchObject({ i: 0, j: 1, s: 0 });
  expect(meshPatchAt(finer, 45, 91)).toBeNull();
  // Point 1 is the new one at (45, 0). It is about 2.2 away from here, but about 9.2 from the next
  // place, which is more than the reach of 5.
  expect(hitMeshPoint(finer, 47, 1, 5)).toBe(1);
  expect(hitMeshPoint(finer, 47, 9, 5)).toBe(-1);
  // Border points have no handles out of the grid, and none that lies on its point is hit.
  expect(hitMeshHandle(mesh, [0], 0, 0, 5)).toBeNull();
  expect(hitMeshHandle(mesh, [0], 29, 1, 5)).toEqual({ k: 0, dir: 'r' });
  // The corner belongs to the top and the left line, and the horizontal one is found.
  expect(hitMeshLine(mesh, 0, 0, 1)).toMatchObject({ kind: 'h', i: 0, j: 0 });
});

test('new lines keep the surface, and taking them out brings the old edges back', () => {
  const circle = colored(ellipseAnchors(0, 0, 90, 60));
  // Both places lie on the new line, so `finer` is evaluated at the left edge of its second patch
  // and `circle` in the middle of its only one.
  const places = [
    [0.5, 0.25],
    [0.5, 0.9],
  ] as const;
  const finer = insertMeshColumn(circle, 0, 0.5);
  expect(surface(finer, places)).toEqual(surface(circle, places));
  // The insertion splits the horizontal edges and shortens their handles. Removing the column has
  // to join the halves into the former curves.
  const back = deleteMeshColumn(finer, 1);
  back.points.forEach((point, k) => {
    for (const key of ['rx', 'ry', 'lx', 'ly', 'dx', 'dy'] as const)
      expect(point[key]).toBeCloseTo(circle.points[k][key], 6);
  });

  // The center is on no line, so a row and a column are added. With three points in a row, the
  // middle one has the index 3 + 1 = 4.
  const added = addMeshPoint(circle, 45, 30)!;
  expect([added.mesh.rows, added.mesh.cols, added.k]).toEqual([2, 2, 4]);
  expect(added.mesh.points[4].x).toBeCloseTo(45, 3);
  // On a line only a line across it is added.
  const onBorder = addMeshPoint(colored(), 30, 1, 2)!;
  // The place is 1 below the top border and thus within the distance of 2. The new point comes
  // between the two corners of the top row.
  expect([onBorder.mesh.rows, onBorder.mesh.cols, onBorder.k]).toEqual([1, 2, 1]);
});

test('a point slides along its line without bending it', () => {
  const { mesh, k } = addMeshPoint(colored(), 45, 30)!;
  const middle = mesh.points[k];
  // Point 0 is a corner of the grid and can't slide.
  expect(nearestSlide(mesh, 0, 10, 10)).toBeNull();
  const along = nearestSlide(mesh, k, middle.x + 10, middle.y)!;
  expect(along.axis).toBe('h');
  const slid = slideMeshPoint(mesh, k, 'h', along.u);
  expect(slid.points[k].x).toBeCloseTo(middle.x + 10, 0);
  // Without the column, point 2 is the left end of the inner horizontal line. Its handle is the
  // same with and without the slide, so the line has kept its shape.
  expect(deleteMeshColumn(slid, 1).points[2].rx).toBeCloseTo(deleteMeshColumn(mesh, 1).points[2].rx, 6);
});

test('a path is replaced by a mesh in its colors that keeps what it is as a whole', () => {
  const stops = [
    { offset: 0, color: '#000000' },
    { offset: 1, color: '#ffffff', opacity: 0.5 },
  ];
  const opacityMask = {
    art: { root: 'm', nodes: [rectPath('m', 0, 0, 9, 9)] },
    transform: [1, 0, 0, 1, 0, 0],
  };
  // The siblings around `a` show whether the mesh takes its place in the layer.
  const doc = drawing(
    rectPath('below', 0, 0, 10, 10),
    rectPath('a', 0, 0, 90, 90, {
      name: 'Pepper',
      opacity: 0.5,
      fill: { type: 'linear', angle: 0, stops },
      opacityMask: opacityMask as never,
    }),
    rectPath('above', 0, 0, 10, 10),
    rectPath('locked', 0, 0, 10, 10, { locked: true }),
  );
  doc.transact('Mesh', () => {
    const mesh = convertPathToMesh(doc, 'a', { rows: 1, cols: 2 })!;
    expect(doc.get('layer')!.children).toEqual(['below', mesh.id, 'above', 'locked']);
    expect(mesh).toMatchObject({ name: 'Pepper', opacity: 0.5, opacityMask });
    // The top row lies at offsets 0, 0.5 and 1. Halfway, 127.5 is rounded to 128, which is 80 in
    // hexadecimal, and the opacity is (1 + 0.5) / 2.
    expect(mesh.points.slice(0, 3).map(({ c, a }) => [c, a])).toEqual([
      ['#000000', 1],
      ['#808080', 0.75],
      ['#ffffff', 0.5],
    ]);
    expect(convertPathToMesh(doc, 'locked')).toBeNull();

    // The point adds a row and a column. With four points in a row, it has the index 4 + 1 = 5.
    expect(addMeshPointToNode(doc, mesh.id, 20, 50, { color: { color: '#ff0000' } })).toBe(5);
    // Points 0 and 3 are now the ends of the top row, and corners can't be deleted.
    expect(deleteMeshPoints(doc, mesh.id, [0, 3])).toBe(false);
    // Both lines through the point go, which leaves the grid of the conversion. The border line
    // below has to stay.
    expect(deleteMeshLines(doc, mesh.id, 5)).toBe(true);
    expect(doc.get(mesh.id)).toMatchObject({ rows: 1, cols: 2 });
    expect(deleteMeshLines(doc, mesh.id, { kind: 'h', i: 0, j: 0 })).toBe(false);
  });
});

test('a point follows the swatch of its color until it gets another one', () => {
  const [point, ...others] = colored(ellipseAnchors(0, 0, 90, 60)).points;
  const linked = recoloredPoint(point, { color: '#102030', swatchId: 'brand' });
  // Acts like an edit of the swatch `brand` and returns other paints as they are.
  const change =
    (color: string): PaintChange =>
    paint =>
      'swatchId' in paint && paint.swatchId === 'brand' ? ({ ...paint, color } as SolidPaint) : paint;
  const mesh = makeMeshNode(1, 1, [linked, ...others]);
  const changed = { ...mesh, ...MESH_PAINTS.change(mesh, change('#405060')) } as MeshNode;
  expect(changed.points[0]).toEqual(recoloredPoint(point, { color: '#405060', swatchId: 'brand' }));
  // `toBe` makes sure that points without the link aren't even copied.
  expect(changed.points[1]).toBe(others[0]);
  const filled = drawing(
    ...['brand', 'foil'].map(swatchId =>
      rectPath(swatchId, 0, 0, 9, 9, { fill: { type: 'solid', color: '#102030', swatchId } }),
    ),
  );
  filled.transact('Inks', () =>
    addSwatch(filled, { id: 'foil', paint: { type: 'solid', color: '#102030' }, spot: true }),
  );
  const links = filled.transact('Meshes', () =>
    ['brand', 'foil'].map(id => convertPathToMesh(filled, id)!.points[0].link?.swatchId),
  );
  // Both paths have the same color, but `foil` is a spot color, and its link isn't carried over to
  // the mesh.
  expect(links).toEqual(['brand', undefined]);
  // Points between others take their fields along, but not their colors.
  const mixed = { ...mesh, points: [{ ...linked, c: '#000000' }, ...others] };
  // The point still has its link, but its own color no longer matches, so there is nothing to
  // change.
  expect(MESH_PAINTS.change(mixed, change('#405060'))).toBeNull();
});

test('every pixel of a mesh is painted at any scale, also where patches are cut differently', () => {
  const mesh = insertMeshColumn(colored(ellipseAnchors(0, 0, 90, 60)), 0, 0.3);
  // Bends the line between the two patches by moving the lower handle of the new top point.
  const bent = {
    ...mesh,
    points: mesh.points.with(1, withMeshHandle(mesh.points[1], 'd', { x: 60, y: 25 })),
  };
  for (const scale of [0.3, 2, 37, 2000]) {
    // Puts the center of the mesh, (45, 30), at pixel (60, 40). At scale 2, the bitmap starts at
    // (30, 20).
    const [x, y] = [45 * scale - 60, 30 * scale - 40];
    const { pixels, mask } = rasterizeMesh(bent, [scale, 0, 0, scale, -x, -y], 120, 80);
    // At 0.3, the mesh is only 27 by 18 pixels large, so small scales check just the center. From
    // 10 on, the bitmap lies within the mesh and has to be filled.
    const inside = scale < 10 ? 60 + 40 * 120 : 0;
    expect(mask[inside]).toBeGreaterThan(0);
    if (scale < 10) continue;
    expect(
      mask.every(value => value > 0),
      `at ${scale}`,
    ).toBe(true);
    // The unsigned shift reads the top byte, the opacity, as 255 instead of -1.
    expect(pixels.every(pixel => pixel >>> 24 === 255)).toBe(true);
  }
  // The corners have their exact colors, and the border spreads by two pixels.
  const { data, mask } = rasterizeMesh(colored(), [1, 0, 0, 1, 4, 4], 98, 98);
  const pixel = (px: number, py: number) => [...data.subarray(4 * (px + 98 * py), 4 * (px + 98 * py) + 4)];
  // The center of the pixel is 0.5 / 90 away from the corner in both directions. Red has the
  // weight (179 / 180)², and 255 times this is about 252.
  expect(pixel(4, 4)).toEqual([252, 1, 1, 255]);
  // The mesh starts at pixel 4, which has 1. The two pixels of the spread have 2, and the one
  // before them 0.
  expect([1, 2, 3, 4].map(px => mask[px + 98 * 40])).toEqual([0, 2, 2, 1]);
});

test('expanded pieces are clipped by the outline, and few where colors are alike', () => {
  const plain = makeMeshNode(1, 1, meshFromPath(roundedRectAnchors(0, 0, 6, 6)).points);
  const { items, extra } = meshToPatchPaths(plain);
  const group = extra.get(items[0])!;
  expect(group).toMatchObject({ type: 'group', clip: true });
  // A single color needs one piece. The other child is the outline that clips it.
  expect(group.children).toHaveLength(2);
  expect(extra.get(group.children![0])).toMatchObject({ strokeWidth: 1, fill: { color: '#ffffff' } });
  expect(extra.get(group.children![1])).toMatchObject({ fill: null, stroke: null });
  const clear = { ...plain, points: plain.points.map(point => ({ ...point, a: 0.5 })) };
  // Translucent pieces have no stroke. Where strokes overlapped, the color would be denser.
  expect([...meshToPatchPaths(clear).extra.values()][1]).toMatchObject({
    stroke: null,
    fill: { opacity: 0.5 },
  });
  // 48 × 48 pieces, the group and its outline.
  expect(meshToPatchPaths(colored()).extra.size).toBe(48 * 48 + 2);
});

test('a shading for PDF holds each patch around its border', () => {
  const { bytes, matrix } = meshShadingData(colored(), () => [1, 0, 0]);
  // 97 bytes for the flag and the points, and 4 corners × 3 components × 2 bytes.
  expect(bytes).toHaveLength(121);
  // In its own space, the mesh ends before the next whole number.
  const scale = 90 / MESH_REACH;
  // Coordinates end at 0.98, so the scale is 90 / 0.98 to reach 90 again.
  expect(matrix).toEqual([scale, 0, 0, scale, 0, 0]);
  expect(Math.ceil(MESH_REACH) - MESH_REACH).toBeGreaterThan(0.01);
  const view = new DataView(bytes.buffer);
  // Skips the flag and turns the 24 numbers of twelve points back into units of the mesh.
  const places = Array.from({ length: 24 }, (_, k) =>
    Math.round((view.getUint32(1 + 4 * k) / 0xffffffff) * 90),
  );
  // Clockwise from the top left. The start isn't repeated at the end.
  expect(places.join(' ')).toBe('0 0 30 0 60 0 90 0 90 30 90 60 90 90 60 90 30 90 0 90 0 60 0 30');
  expect(view.getUint16(97)).toBe(0xffff);
  expect(meshShadingData(colored(), () => [1]).bytes).toHaveLength(105);
});

test('a picture is written without the platform, in several blocks when it is large', () => {
  const small = encodePng([1, 2, 3, 4], 1, 1);
  // 43 bytes come before: 8 of the signature, 25 of the header chunk, 8 for length and type of the
  // data chunk and 2 of the zlib header. Then follow the mark of the last block, the length 5 and
  // its complement, low bytes first, the filter 0 and the pixel.
  expect([...small.subarray(43, 53)]).toEqual([1, 5, 0, 250, 255, 0, 1, 2, 3, 4]);
  const large = encodePng(new Uint8Array(4 * 200 * 100), 200, 100);
  // A row has 1 + 4 × 200 = 801 bytes. All 80100 exceed the 65535 that a stored block can hold, so
  // there are two blocks with 5 bytes each in front.
  expect(large.length).toBe(8 + 25 + 12 + 2 + 801 * 100 + 2 * 5 + 4 + 12);
});
