/*
 * Computes the same union in the page and in a real worker and compares the answers, then checks
 * that an engine error raised in the worker rejects the caller's promise.
 */
import { expect, test } from 'vitest';
import { makeAnchor } from '../../core/geometry/curves';
import { GeomOp, type GeomShape } from './geometry-codec';
import { runGeometry } from './run-geometry';

const polygon = (count: number, size = 100): GeomShape => {
  const anchors = Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI;
    return makeAnchor(size * Math.cos(angle), size * Math.sin(angle));
  });
  return { subpaths: [{ anchors, closed: true }], filled: true };
};

test('page and worker give the same answer, and a refusal of the worker reaches the caller', async () => {
  // Together 805 anchors, above the limit of 600, so the call without options goes to the worker.
  const shapes = [polygon(800), polygon(5)];
  const inPage = await runGeometry(GeomOp.UNITE, shapes, [], { worker: false });
  expect(inPage[0].subpaths[0].anchors).toHaveLength(800);
  expect(await runGeometry(GeomOp.UNITE, shapes)).toEqual(inPage);
  const refused = runGeometry(GeomOp.UNITE, [polygon(5, Number.NaN)], [], { worker: true });
  await expect(refused).rejects.toThrow('rejected the input');
});
