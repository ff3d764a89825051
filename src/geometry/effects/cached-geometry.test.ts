import { beforeAll, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { nextTask } from '../../base/time-slices';
import { transformAnchors } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import { polygonAnchors } from '../../core/geometry/shapes';
import { registerPathEffect } from '../../core/live/path-effect-registry';
import { effectSubpaths } from '../../core/live/path-effects';
import { artworkSettled } from '../../core/live/settled-artwork';
import { encodeGeomInput, GeomOp } from '../../engines/geometry/geometry-codec';
import { loadedGeometryEngine } from '../../engines/geometry/run-geometry';
import { cachedGeometry, geometryCacheKey } from './cached-geometry';

beforeAll(loadEngineFromDisk);

const shape = (sides: number, x = 0) => {
  const anchors = transformAnchors(polygonAnchors(0, 0, 100, sides), translateMatrix(x, x / 2));
  return [{ subpaths: [{ anchors, closed: true }], filled: true }];
};

test('what an object gave before moves along with it', () => {
  const run = vi.spyOn(loadedGeometryEngine()!, 'runRaw');
  const offset = (x: number) =>
    cachedGeometry(GeomOp.OFFSET, shape(6, x), [5, 0, 4], { owner: 'hexagon' })![0];
  const [start, moved] = [offset(0), offset(12.3)].map(({ subpaths }) => subpaths[0].anchors);
  expect(run).toHaveBeenCalledTimes(1);
  const [fresh] = cachedGeometry(GeomOp.OFFSET, shape(6, 12.3), [5, 0, 4])!;
  expect(moved[0].x).not.toBe(start[0].x);
  fresh.subpaths[0].anchors.forEach(({ x, y }, i) => {
    expect([moved[i].x, moved[i].y]).toEqual([expect.closeTo(x, 6), expect.closeTo(y, 6)]);
  });
  cachedGeometry(GeomOp.OFFSET, shape(6), [6, 0, 4], { owner: 'hexagon' });
  expect(run).toHaveBeenCalledTimes(3);
  run.mockRestore();
});

test('large shapes are answered later; until then the last answer stands in', async () => {
  const pending = vi.fn();
  const ask = (sides: number) =>
    cachedGeometry(GeomOp.UNITE, shape(sides), [], { pending, owner: 'large' })?.[0].subpaths[0].anchors
      .length;
  expect([ask(4000), pending.mock.calls.length]).toEqual([4000, 0]);
  expect([ask(4001), pending.mock.calls.length]).toEqual([4000, 1]);
  await vi.waitFor(() => expect(ask(4001)).toBe(4001));
  expect(cachedGeometry(GeomOp.UNITE, shape(5000))).toBeUndefined();
});

test('artwork that needs many answers at once gets all of them', async () => {
  const ask = () =>
    Array.from({ length: 210 }, (_, i) => cachedGeometry(GeomOp.UNITE, shape(4001, i + 1))).filter(Boolean);
  await vi.waitFor(() => expect(ask()).toHaveLength(210), 30_000);
});

test('what is drawn together is computed together; later frames wait for that', async () => {
  const run = vi.spyOn(loadedGeometryEngine()!, 'runRaw');
  const sides = [4002, 4003, 4004, 4005, 4006, 4007];
  const ask = (more = 0) =>
    sides.map(
      count =>
        cachedGeometry(GeomOp.UNITE, shape(count + more), [], { owner: 'copied' })?.[0].subpaths[0].anchors
          .length,
    );
  ask();
  await nextTask();
  ask(10);
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(sides.length));
  await nextTask();
  expect(ask()).toEqual(sides);
  expect(run).toHaveBeenCalledTimes(sides.length);
  run.mockRestore();
});

test('exports also wait for what was left out while other results were computed', async () => {
  registerPathEffect('testLarge', {
    apply: (_, { sides }, { pending }) =>
      cachedGeometry(GeomOp.UNITE, shape(Number(sides)), [], { pending })?.[0].subpaths,
  });
  registerPathEffect('testLong', {
    apply: () => {
      const end = performance.now() + 10;
      while (performance.now() < end);
    },
  });
  const long = { type: 'testLong' };
  const effects = [
    [{ type: 'testLarge', sides: 4101 }, long],
    [{ type: 'testLarge', sides: 4102 }, long],
    [long],
  ];
  const doc = drawing(...effects.map((effects, i) => rectPath(`${i}`, 0, 0, 9, 9, { effects })));
  await artworkSettled(doc);
  const anchors = ['0', '1'].map(id => effectSubpaths(doc, doc.get(id)!)[0].anchors.length);
  expect(anchors).toEqual([4101, 4102]);
});

test('the key names operation, shapes and rounded tolerance', () => {
  const key = (op: number, sides: number, tol: number) =>
    geometryCacheKey(op, encodeGeomInput(shape(sides)), tol);
  expect(key(0, 5, 0.02)).toBe(key(0, 5, 0.0200004));
  expect(new Set([key(0, 5, 0.02), key(0, 5, 0.020001), key(1, 5, 0.02), key(0, 6, 0.02)]).size).toBe(4);
});
