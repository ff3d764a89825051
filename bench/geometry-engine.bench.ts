/*
 * Compares the geometry engine with two public libraries, one for polygons and one for curves. The
 * tests unite two large outlines, unite thousands of small shapes, and outline the strokes of
 * letters. All inputs are encoded, flattened or drawn beforehand, so the timed functions contain
 * just the geometry work and the handling of native objects. One helper prepares the polygons and
 * another the curves.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { test } from 'vitest';
import { seededRandom } from '../src/base/random';
import { flattenSubpath, makeAnchor } from '../src/core/geometry/curves';
import { identityMatrix } from '../src/core/geometry/matrix';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import type { Anchor } from '../src/core/geometry/types';
import { glyphCommandsToSubpaths } from '../src/core/text/glyph-contours';
import { encodeGeomInput, GeomOp } from '../src/engines/geometry/geometry-codec';
import { loadedGeometryEngine } from '../src/engines/geometry/run-geometry';
import { parseFontBytes } from '../src/engines/type/fonts/read-fonts';
import { loadEngineFromDisk } from '../test/fixtures/geometry-engine';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

/**
 * Used by the engine and for flattening the outlines, so both sides work to the same precision.
 */
const TOLERANCE = 0.02;
/**
 * A module has no require of its own. This one also finds files inside installed packages.
 */
const require = createRequire(import.meta.url);

/** The parts of the two public libraries that are used here. */
interface PolygonLibrary {
  /**
   * Objects of both libraries live in WebAssembly memory, which the garbage collector doesn't
   * free. Whoever creates one must call delete.
   */
  PathsD: new () => { push_back(path: unknown): void; delete(): void };
  MakePathD(coordinates: number[]): { delete(): void };
  UnionD(a: unknown, b: unknown, fillRule: unknown, decimals: number): { delete(): void };
  FillRule: { NonZero: unknown };
}
interface CurvePath {
  copy(): CurvePath;
  stroke(options: { width: number; miter_limit: number; join: unknown; cap: unknown }): void;
  simplify(): boolean;
  moveTo(x: number, y: number): void;
  cubicTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void;
  close(): void;
  delete(): void;
}
interface CurveLibrary {
  NewPath(): CurvePath;
  MakeFromOp(a: CurvePath, b: CurvePath, op: unknown): CurvePath | null;
  PathOp: { UNION: unknown };
  StrokeJoin: { MITER: unknown };
  StrokeCap: { BUTT: unknown };
}

async function loadLibrary<T>(name: string): Promise<T> {
  const script = require.resolve(name);
  // The binary lies next to the script under the same name. It is read from disk and handed over,
  // so the library needn't fetch it.
  const wasmBinary = readFileSync(script.replace(/\.js$/, '.wasm'));
  return require(script)({ wasmBinary, locateFile: (file: string) => join(dirname(script), file) });
}

/** Creates a wavy ring. More anchors make more crossings with its neighbor. */
function ring(count: number, cx: number, phase: number): Anchor[] {
  const step = (2 * Math.PI) / count;
  const at = (angle: number) => {
    // The radius grows with the count, so neighboring anchors stay about 12.6 apart at every size.
    // One wave always spans 20 anchors, which makes 100 waves for 2,000 anchors.
    const radius = 2 * count + 16 * Math.sin((angle * count) / 20 + phase);
    return [cx + radius * Math.cos(angle), radius * Math.sin(angle)];
  };
  return Array.from({ length: count }, (_, i) => {
    const [x, y] = at(i * step);
    // A second point a tiny angle further on gives the direction and speed of the curve.
    const [nextX, nextY] = at(i * step + 1e-6);
    // Dividing the difference by 1e-6 gives the derivative. Multiplied by the step and divided by
    // 3, it becomes the length of a Bézier handle.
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
  // The smallest count has to come first, because the larger ones are judged by its time.
  for (const count of [2000, 10_000, 50_000]) {
    // The second ring is moved by 4 and its waves are shifted, so the two outlines cross again and
    // again.
    const outlines = [ring(count, 0, 0), ring(count, 4, 2)];
    const input = encodeGeomInput(
      outlines.map(anchors => ({ subpaths: [{ anchors, closed: true }], filled: true })),
    );
    const ms = await medianTime(() => engine.runRaw(GeomOp.UNITE, input, TOLERANCE), 25);

    const flat = uniteFlattened(polygons, outlines);
    const name = `${count.toLocaleString('en')} anchors each`;
    rows.push({ name: `${name}, against polygons`, ms, baseline: await medianTime(flat, 25), bound: 1 });

    if (count === 2000) {
      smallest = ms;
      rows.push({ name: `${name}, against 50 ms`, ms, baseline: onThisMachine(50), bound: 1 });
      // Both paths are kept for all runs. Only the result of each union is deleted, if there is
      // one.
      const [a, b] = outlines.map(anchors => drawCurves(curves, [{ anchors }]));
      const bent = () => curves.MakeFromOp(a, b, curves.PathOp.UNION)?.delete();
      rows.push({ name: `${name}, against curves`, ms, baseline: await medianTime(bent, 5), bound: 1 });
    } else {
      // The time that growth by n log n would allow, relative to 2,000 anchors: about 6.06 times
      // as much for 10,000 and 35.6 times for 50,000.
      const growth = (count * Math.log(count)) / (2000 * Math.log(2000));
      rows.push({ name: `${name}, against n log n`, ms, baseline: smallest * growth, bound: 1.5 });
    }
  }
  report('Uniting two outlines', rows);
});

test('uniting many shapes', async () => {
  loadEngineFromDisk();
  const engine = loadedGeometryEngine()!;
  const polygons = await loadLibrary<PolygonLibrary>('clipper2-wasm');
  // The fixed seed puts the dots in the same places each time the benchmark runs.
  const random = seededRandom(1);
  const dots = (size: number) =>
    Array.from({ length: 5000 }, () => ellipseAnchors(random() * 1000, random() * 1000, size, size));
  // The rings share the center 1, 1 and their radius grows by 1 each, from 1 to 1,000, so none of
  // them touches another.
  const scenes: [string, Anchor[][]][] = [
    ['5,000 dots, most of them alone', dots(4)],
    ['5,000 dots that cover each other', dots(40)],
    [
      '1,000 rings in each other',
      Array.from({ length: 1000 }, (_, i) => ellipseAnchors(-i, -i, 2 * i + 2, 2 * i + 2)),
    ],
  ];
  const rows: Ratio[] = [];
  for (const [name, outlines] of scenes) {
    const input = encodeGeomInput(
      outlines.map(anchors => ({ subpaths: [{ anchors, closed: true }], filled: true })),
    );
    const ms = await medianTime(() => engine.runRaw(GeomOp.UNITE, input, TOLERANCE));
    rows.push({ name, ms, baseline: await medianTime(uniteFlattened(polygons, outlines), 5), bound: 1 });
  }
  report('Uniting many shapes, against polygons', rows);
});

test('outlining the strokes of letters', async () => {
  loadEngineFromDisk();
  const engine = loadedGeometryEngine()!;
  const curves = await loadLibrary<CurveLibrary>('pathkit-wasm/bin/pathkit.js');
  const file = readFileSync(require.resolve('@fontsource/inter/files/inter-latin-400-normal.woff'));
  const font = await parseFontBytes(new Uint8Array(file).buffer);
  const text = 'Sphinxofblackquartz,judgemyvow!0123456789&@';
  const letters = Array.from({ length: 1000 }, (_, i) => {
    const { commands } = font.charToGlyph(text[i % text.length]).getPath(0, 0, 20);
    return glyphCommandsToSubpaths(commands, identityMatrix());
  });
  // Drawn once for all widths. The timed function must leave these paths as they are.
  const drawn = letters.map(subpaths => drawCurves(curves, subpaths));
  const rows: Ratio[] = [];
  for (const width of [1, 2, 4, 8, 40]) {
    const input = encodeGeomInput(
      letters.map(subpaths => ({ subpaths })),
      [width, 0, 0, 10, 0, 0],
    );
    const ms = await medianTime(() => engine.runRaw(GeomOp.STROKE, input, TOLERANCE));
    const baseline = await medianTime(() => {
      for (const letter of drawn) {
        // Stroking replaces the path by its outline, so each run works on a copy. Copying and
        // deleting count as part of the baseline.
        const path = letter.copy();
        path.stroke({ width, miter_limit: 10, join: curves.StrokeJoin.MITER, cap: curves.StrokeCap.BUTT });
        path.simplify();
        path.delete();
      }
    });
    rows.push({ name: `${width} wide, letters 20 high`, ms, baseline, bound: 1 });
  }
  report('Outlining the strokes of 1,000 letters, against curves', rows);
});

/** Both get plain numbers. The time that the library needs to return its points isn't counted. */
function uniteFlattened(library: PolygonLibrary, outlines: readonly Anchor[][]): () => void {
  // Runs when the helper is called, not when the returned function is, so flattening stays outside
  // the measured time.
  const corners = outlines.map(anchors => {
    return flattenSubpath(anchors, true, TOLERANCE)
      .slice(1)
      .flatMap(({ x, y }) => [x, y]);
  });
  return () => {
    // The union takes two groups of paths. The first outline forms one and all others the second:
    // of 5,000 dots, 1 and 4,999.
    const [first, others] = [corners.slice(0, 1), corners.slice(1)].map(list => {
      const paths = new library.PathsD();
      for (const numbers of list) {
        const path = library.MakePathD(numbers);
        paths.push_back(path);
        // The list holds its own copy after push_back, so the single path can go at once.
        path.delete();
      }
      return paths;
    });
    // Three decimals mean a grid of 0.001, which is finer than the tolerance of 0.02.
    library.UnionD(first, others, library.FillRule.NonZero, 3).delete();
    first.delete();
    others.delete();
  };
}

function drawCurves(library: CurveLibrary, subpaths: readonly { anchors: readonly Anchor[] }[]): CurvePath {
  const path = library.NewPath();
  for (const { anchors } of subpaths) {
    path.moveTo(anchors[0].x, anchors[0].y);
    anchors.forEach((from, i) => {
      // After the last anchor there is no next one, so the curve leads back to the first. An
      // outline thus gets as many curves as anchors.
      const to = anchors[i + 1] ?? anchors[0];
      path.cubicTo(from.ox, from.oy, to.ix, to.iy, to.x, to.y);
    });
    path.close();
  }
  return path;
}
