/*
 * Puts generated pairs of shapes through the engine and checks the resulting areas against set
 * identities, so no expected outline has to be stored. `faults` gets areas from `area`, which sums
 * what `areaOf` finds per subpath, and allows an error that grows with the outlines measured by
 * `lengthOf`. The engine must be loaded before the first run. Failures of all seeds are gathered
 * and compared at the end.
 */
import { beforeAll, expect, test } from 'vitest';
import { generatedPair, transformShape } from '../../../test/fixtures/generated-shapes';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { segmentAt } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import { GeomOp, type GeomShape } from './geometry-codec';
import { runGeometrySync } from './run-geometry';

/** Set the variable to run as many pairs as you like: GEOMETRY_PAIRS=100000 npx vitest run generated-pairs */
const PAIRS = Number(process.env.GEOMETRY_PAIRS ?? 1500);
const TOLERANCE = 0.02;

beforeAll(loadEngineFromDisk);

/** The exact area that closed cubics enclose. */
function areaOf({ anchors }: Subpath): number {
  // Measuring from the first anchor keeps the products small, so shapes far from the origin lose
  // fewer digits.
  const [{ x: ox, y: oy }] = anchors;
  let sum = 0;
  for (let i = 0; i < anchors.length; i++) {
    const s = segmentAt(anchors, i).map((value, k) => value - (k % 2 ? oy : ox));
    // Half the integral of x dy - y dx, times 20. A unit square with its handles on the anchors
    // gives 20, so an area of 1.
    sum += s[0] * (6 * s[3] + 3 * s[5] + s[7]) + 3 * s[2] * (s[5] + s[7] - 2 * s[1]);
    sum -= 3 * s[4] * (s[1] + s[3] - 2 * s[7]) + s[6] * (s[1] + 3 * s[3] + 6 * s[5]);
  }
  return sum / 20;
}

function area(op: number, ...shapes: GeomShape[]): number {
  const results = runGeometrySync(op, shapes, [], TOLERANCE);
  return results.reduce((sum, { subpaths }) => {
    // Signed areas are added within a result, so holes count against their outline; the sign is
    // dropped per result.
    return sum + Math.abs(subpaths.reduce((inner, subpath) => inner + areaOf(subpath), 0));
  }, 0);
}

function lengthOf({ subpaths }: GeomShape): number {
  let sum = 0;
  for (const { anchors } of subpaths) {
    for (let i = 0; i < anchors.length; i++) {
      const [x0, y0, x1, y1, x2, y2, x3, y3] = segmentAt(anchors, i);
      sum += Math.hypot(x1 - x0, y1 - y0) + Math.hypot(x2 - x1, y2 - y1) + Math.hypot(x3 - x2, y3 - y2);
    }
  }
  return sum;
}

/** What doesn't add up for a pair, in words. */
function faults(a: GeomShape, b: GeomShape): string[] {
  const allowed = (lengthOf(a) + lengthOf(b)) * TOLERANCE + 1e-6;
  const found: string[] = [];
  const same = (name: string, left: number, right: number) => {
    // Negated so that NaN, which fails each comparison, counts as a fault too.
    if (!(Math.abs(left - right) <= allowed)) found.push(`${name}: ${left} and ${right}`);
  };
  const united = area(GeomOp.UNITE, a, b);
  const common = area(GeomOp.INTERSECT, a, b);
  const alone = area(GeomOp.UNITE, a);
  same('A or B, and A and B, are A and B', united + common, alone + area(GeomOp.UNITE, b));
  same('excluding leaves what is not common', area(GeomOp.EXCLUDE, a, b), united - common);
  same('less the front is what is not common', area(GeomOp.MINUS_FRONT, a, b), alone - common);
  same('faces add up', area(GeomOp.DIVIDE, a, b), united);
  same('what is seen adds up', area(GeomOp.TRIM, a, b), united);
  const [erased] = runGeometrySync(GeomOp.SUBTRACT_EACH, [a, b], [], TOLERANCE);
  // An unchanged shape comes back as it was, overlaps included, so its united area stands in for
  // it.
  const left = erased?.unchanged ? alone : area(GeomOp.SUBTRACT_EACH, a, b);
  same('erasing is subtracting', left, alone - common);
  same('reordered', area(GeomOp.UNITE, b, a), united);
  // Swaps x and y, which reverses directions but keeps areas.
  const turn = (shape: GeomShape) => transformShape(shape, [0, 1, 1, 0, 0, 0]);
  same('mirrored', area(GeomOp.UNITE, turn(a), turn(b)), united);
  return found;
}

test(`${PAIRS} generated pairs add up`, { timeout: 60_000 + PAIRS * 20 }, () => {
  const failed: string[] = [];
  for (let seed = 1; seed <= PAIRS; seed++) {
    const [a, b] = generatedPair(seed);
    try {
      failed.push(...faults(a, b).map(fault => `${seed}: ${fault}`));
    } catch (error) {
      // An error is noted under its seed, and the remaining pairs still run.
      failed.push(`${seed}: ${error}`);
    }
  }
  expect(failed).toEqual([]);
});
