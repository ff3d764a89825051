import { beforeAll, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../../test/fixtures/geometry-engine';
import { createCompound } from '../../../core/document/create-node';
import '../../../core/live/core-live-kinds';
import { normalizeEffect } from '../../../core/live/effect-types';
import type { Ring } from '../rings';
import { type ThreeDEffect, threeDKindDefaults } from '../threed-effect';
import type { ThreeDKind } from '../threed-presets';
import { collectSolids, type Solid } from './collect-solids';
import { earClipTriangulate } from './triangulate';
import { writeGLB } from './write-glb';
import { writeOBJ } from './write-obj';

beforeAll(loadEngineFromDisk);

const fill = { type: 'solid', color: '#ff0000' } as const;
const effects = (kind: ThreeDKind, params: Partial<ThreeDEffect> = {}) => [
  normalizeEffect(threeDKindDefaults(kind, params))!,
];
/** A square with a square hole. */
const frame = (kind: ThreeDKind, params?: Partial<ThreeDEffect>) => [
  createCompound(
    [],
    { fill, stroke: null },
    { id: 'a', fillRule: 'evenodd', effects: effects(kind, params) },
  ),
  rectPath('b', 0, 0, 72, 72),
  rectPath('c', 18, 18, 36, 36),
];

/** What triangles enclose, and cover, in points. */
const measure = ([{ parts }]: Solid[]) => {
  let [volume, area] = [0, 0];
  for (const { positions: p } of parts)
    for (let i = 0; i < p.length; i += 9) {
      const [ux, uy, uz, vx, vy, vz] = [3, 4, 5, 6, 7, 8].map(k => p[i + k] - p[i + (k % 3)]);
      const [nx, ny, nz] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
      volume += (nx * p[i] + ny * p[i + 1] + nz * p[i + 2]) / 6;
      area += Math.hypot(nx, ny, nz) / 2;
    }
  return { volume: Math.round(volume), area: Math.round(area) };
};

const areasOf = (outline: Ring, holes: readonly Ring[] = []) => {
  const points = [...outline, ...holes.flat()];
  return earClipTriangulate(outline, holes).map(corners => {
    const [[ax, ay], [bx, by], [cx, cy]] = corners.map(i => points[i]);
    return ((bx - ax) * (cy - ay) - (by - ay) * (cx - ax)) / 2;
  });
};

test('outlines with holes become triangles of the same area', () => {
  const outer = [
    [0, 0],
    [10, 0],
    [10, 10],
    [0, 10],
  ] as const;
  const hole = (x: number, y: number) =>
    [
      [x, y],
      [x, y + 2],
      [x + 2, y + 2],
      [x + 2, y],
    ] as const;
  const holes = [hole(1, 1), hole(5, 1.5), hole(1, 6), hole(6, 6)];
  const areas = areasOf(outer, holes);
  expect(areas.every(area => area > 0)).toBe(true);
  expect(areas.reduce((a, b) => a + b)).toBeCloseTo(84);
});

test('nothing outside an outline that touches itself is filled', () => {
  const bow = [0, 5, 10, 10, 5, 0].map((x, i) => [x, [0, 5, 0, 10, 5, 10][i]] as const);
  expect(areasOf(bow).filter(Boolean)).toEqual([25, 25]);
});

test('solids have the size, the hole and the color of the drawing', () => {
  const doc = drawing(frame('extrude', { depth: 10 }) as never);
  for (const orientation of ['view', 'model'] as const) {
    const solids = collectSolids(doc, [doc.get('a')!], orientation);
    expect(measure(solids)).toEqual({ volume: 38880, area: 2 * 3888 + 10 * 432 });
    expect(solids).toMatchObject([{ name: 'Extrude 1', parts: [{ material: { color: [1, 0, 0] } }] }]);
  }
  const flat = drawing(frame('rotate') as never);
  expect(measure(collectSolids(flat, [flat.get('a')!], 'view')).area).toBe(3888);
});

test('each edge of an inflated shape with a flat back belongs to two triangles', () => {
  const doc = drawing(rectPath('a', 0, 0, 80, 60, { fill, effects: effects('inflate') }));
  const edges = new Map<string, number>();
  for (const { positions } of collectSolids(doc, [doc.get('a')!], 'view')[0].parts)
    for (let i = 0; i < positions.length; i += 9) {
      const corner = (k: number) => {
        const at = i + 3 * (k % 3);
        return positions
          .slice(at, at + 3)
          .map(value => Math.round(value * 1e4))
          .join();
      };
      for (const k of [0, 1, 2]) {
        const [from, to] = [corner(k), corner(k + 1)];
        const key = [from, to].sort().join(' ');
        edges.set(key, (edges.get(key) ?? 0) + Math.sign(from.localeCompare(to)));
      }
    }
  expect(edges.size).toBeGreaterThan(1000);
  expect([...edges.values()].filter(Boolean)).toEqual([]);
});

test('files say what others read', () => {
  const doc = drawing(rectPath('a', 0, 0, 72, 72, { fill, effects: effects('extrude', { depth: 72 }) }));
  const solids = collectSolids(doc, [doc.get('a')!], 'model');
  const { obj, mtl } = writeOBJ(solids, { scale: 25.4 / 72, name: 'My Logo' });
  const lines = obj.split('\n');
  const count = (keyword: string) => lines.filter(line => line.startsWith(`${keyword} `)).length;
  expect(['v', 'vn', 'f', 'usemtl'].map(count)).toEqual([36, 36, 12, 1]);
  expect(lines.slice(1, 3)).toEqual(['mtllib My_Logo.mtl', 'o Extrude_1']);
  expect(
    lines.filter(line => /^v /.test(line)).every(line => /^v (0|25\.4) (0|-25\.4) -?12\.7$/.test(line)),
  ).toBe(true);
  expect(mtl).toContain('Ks 0.3 0.3 0.3\nNs 326\nd 1\n');

  const bytes = writeGLB(solids, { scale: 0.0254 / 72, name: 'My Logo' });
  const view = new DataView(bytes.buffer);
  const jsonLength = view.getUint32(12, true);
  const json = JSON.parse(new TextDecoder().decode(bytes.subarray(20, 20 + jsonLength)));
  expect([view.getUint32(8, true), json.bufferViews.length, json.accessors.length]).toEqual([
    bytes.length,
    3,
    3,
  ]);
  expect(json.accessors[0].max[0]).toBeCloseTo(0.0254);
});
