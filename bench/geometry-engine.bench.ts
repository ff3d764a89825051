import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { test } from 'vitest';
import { flattenSubpath, makeAnchor } from '../src/core/geometry/curves';
import type { Anchor } from '../src/core/geometry/types';
import { encodeGeomInput, GeomOp } from '../src/geometry/engine/geometry-codec';
import { loadedGeometryEngine } from '../src/geometry/engine/run-geometry';
import { loadEngineFromDisk } from '../test/fixtures/geometry-engine';
import { medianTime, type Ratio, report } from './measure';

const TOLERANCE = 0.02;
const require = createRequire(import.meta.url);

/** What the two public libraries offer that is used here. */
interface PolygonLibrary {
  PathsD: new () => { push_back(path: unknown): void; delete(): void };
  MakePathD(coordinates: number[]): { delete(): void };
  UnionD(a: unknown, b: unknown, fillRule: unknown, decimals: number): { delete(): void };
  FillRule: { NonZero: unknown };
}
interface CurvePath {
  moveTo(x: number, y: number): void;
  cubicTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void;
  close(): void;
  delete(): void;
}
interface CurveLibrary {
  NewPath(): CurvePath;
  MakeFromOp(a: CurvePath, b: CurvePath, op: unknown): CurvePath | null;
  PathOp: { UNION: unknown };
}

async function loadLibrary<T>(name: string): Promise<T> {
  const script = require.resolve(name);
  const wasmBinary = readFileSync(script.replace(/\.js$/, '.wasm'));
  return require(script)({ wasmBinary, locateFile: (file: string) => join(dirname(script), file) });
}

/** A wavy ring whose number of crossings with its neighbour grows with its number of anchors. */
function ring(count: number, cx: number, phase: number): Anchor[] {
  const step = (2 * Math.PI) / count;
  const at = (angle: number) => {
    const radius = 2 * count + 16 * Math.sin((angle * count) / 20 + phase);
    return [cx + radius * Math.cos(angle), radius * Math.sin(angle)];
  };
  return Array.from({ length: count }, (_, i) => {
    const [x, y] = at(i * step);
    const [nextX, nextY] = at(i * step + 1e-6);
    const dx = ((nextX - x) * step) / 3e-6;
    const dy = ((nextY - y) * step) / 3e-6;
    return makeAnchor(x, y, x - dx, y - dy, x + dx, y + dy);
  });
}

test('uniting two outlines', async () => {
  loadEngineFromDisk();
  const engine = loadedGeometryEngine()!;
  const polygons = await loadLibrary<PolygonLibrary>('clipper2-wasm');
  const curves = await loadLibrary<CurveLibrary>('pathkit-wasm/bin/pathkit.js');
  const rows: Ratio[] = [];
  let smallest = 0;
  for (const count of [2000, 10_000, 50_000]) {
    const outlines = [ring(count, 0, 0), ring(count, 4, 2)];
    const input = encodeGeomInput(
      outlines.map(anchors => ({ subpaths: [{ anchors, closed: true }], filled: true })),
    );
    const ms = await medianTime(() => engine.runRaw(GeomOp.UNITE, input, TOLERANCE), 25);

    // Both are handed plain numbers; what it takes the library to hand its points back isn't counted.
    const corners = outlines.map(anchors => {
      return flattenSubpath(anchors, true, TOLERANCE)
        .slice(1)
        .flatMap(({ x, y }) => [x, y]);
    });
    const flat = () => {
      const [first, second] = corners.map(numbers => {
        const paths = new polygons.PathsD();
        const path = polygons.MakePathD(numbers);
        paths.push_back(path);
        path.delete();
        return paths;
      });
      polygons.UnionD(first, second, polygons.FillRule.NonZero, 3).delete();
      first.delete();
      second.delete();
    };
    const name = `${count.toLocaleString('en')} anchors each`;
    rows.push({ name: `${name}, against polygons`, ms, baseline: await medianTime(flat, 25), bound: 1 });

    if (count === 2000) {
      smallest = ms;
      rows.push({ name: `${name}, against 50 ms`, ms, baseline: 50, bound: 1 });
      const [a, b] = outlines.map(anchors => drawCurves(curves, anchors));
      const bent = () => curves.MakeFromOp(a, b, curves.PathOp.UNION)?.delete();
      rows.push({ name: `${name}, against curves`, ms, baseline: await medianTime(bent, 5), bound: 1 });
    } else {
      const growth = (count * Math.log(count)) / (2000 * Math.log(2000));
      rows.push({ name: `${name}, against n log n`, ms, baseline: smallest * growth, bound: 1.5 });
    }
  }
  report('Uniting two outlines', rows);
});

function drawCurves(library: CurveLibrary, anchors: readonly Anchor[]): CurvePath {
  const path = library.NewPath();
  path.moveTo(anchors[0].x, anchors[0].y);
  anchors.forEach((from, i) => {
    const to = anchors[i + 1] ?? anchors[0];
    path.cubicTo(from.ox, from.oy, to.ix, to.iy, to.x, to.y);
  });
  path.close();
  return path;
}
