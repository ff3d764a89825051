/*
 * Checks that a sound mesh passes validation untouched, and that each of several kinds of damage
 * gets it rejected.
 */
import { expect, test } from 'vitest';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import { meshFromPath } from '../../engines/mesh/mesh-from-path';
import { makeMeshNode } from '../../engines/mesh/mesh-node';
import { checkMesh } from './check-mesh';

test('files bring only meshes that are whole', () => {
  const { rows, cols, points } = meshFromPath(roundedRectAnchors(0, 0, 9, 9));
  const mesh = { ...makeMeshNode(rows, cols, points) };
  // A sound mesh comes back as the very same object, not as a copy.
  expect(checkMesh(mesh)).toBe(mesh);
  // Each patch breaks one rule. For a mesh of one cell, zero rows with two points would even match
  // the expected count, (0 + 1) * (1 + 1), so only the minimum size rejects it.
  const broken: object[] = [
    { rows: 2 },
    { rows: 0, points: points.slice(2) },
    { cols: 1.5 },
    { points: null },
    { points: points.with(1, { ...points[1], lx: Number.NaN }) },
    { points: points.with(1, { ...points[1], c: 'url(x)' }) },
    { points: points.with(1, { ...points[1], dy: 1e9 }) },
    { points: [...points.slice(1), null] },
  ];
  for (const patch of broken) expect(checkMesh({ ...mesh, ...patch }), JSON.stringify(patch)).toBeNull();
});
