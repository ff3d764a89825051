import { artworkModule, now } from '../../base/artwork-modules';
import { isFiniteNumber } from '../../base/numbers';
import { registerLiveKind } from '../../core/live/live-kinds';
import { hasNumbers, isText, type Raw } from '../../files/format/check-values';
import { registerNodeCheck } from '../../files/format/node-checks';
import { gradientMeshHook } from '../../geometry/commands/gradient-mesh-hook';
import { nodeTypeWriters } from '../../io/export-hooks';
import { isHexColor } from '../../paint/model/color';
import type { MeshNode } from '../mesh/mesh-node';

const artwork = artworkModule(() => import('./mesh-artwork'));
const svg = artworkModule(() => import('./write-mesh-svg'));

/** Has meshes drawn, measured, moved, expanded, written to files and read from them. */
export function registerMeshes(): void {
  registerLiveKind('mesh', {
    label: '<Mesh>',
    icon: 'tool-mesh',
    test: ({ type }) => type === 'mesh',
    exportSelf: true,
    generate: (_, node) => now(artwork)?.meshHitArtwork(node as MeshNode) ?? { items: [] },
    draw: (...drawn) => now(artwork)?.drawMesh(...drawn),
    expandArtwork: (_, node) => now(artwork)?.meshToPatchPaths(node as MeshNode) ?? { items: [] },
    transformParams(node, matrix) {
      const points = now(artwork)?.transformMeshPoints((node as MeshNode).points, matrix);
      return points ? { points } : null;
    },
  });
  registerNodeCheck('mesh', checkMesh);
  registerMeshWriters();
  gradientMeshHook.createMeshFromPath = (doc, id, size) =>
    now(artwork)?.meshFromGradient(doc, id, size) ?? null;
}

function registerMeshWriters(): void {
  nodeTypeWriters.svg.mesh = (...mesh) => now(svg)?.writeMeshSvg(...mesh) ?? '';
  nodeTypeWriters.pdf.mesh = (...mesh) => now(artwork)?.writeMeshPdf(...mesh);
}

const [ACROSS, DOWN] = [
  ['x', 'lx', 'rx', 'ux', 'dx'],
  ['y', 'ly', 'ry', 'uy', 'dy'],
];
const PLACES = [...ACROSS, ...DOWN];

/** In points: more than the longest artboard. Patches that are longer take minutes to draw. */
const MAX_LENGTH = 2e6;

function isWithinReach(points: readonly Raw[]): boolean {
  return [ACROSS, DOWN].every(keys => {
    let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const point of points)
      for (const key of keys) {
        least = Math.min(least, point[key] as number);
        most = Math.max(most, point[key] as number);
      }
    return most - least <= MAX_LENGTH;
  });
}

/** A mesh from outside is one only with a point at every crossing of its grid. */
function checkMesh(node: Raw): Raw | null {
  const { rows, cols, points } = node;
  const isSize = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 1;
  if (!isSize(rows) || !isSize(cols) || !Array.isArray(points)) return null;
  const isSound = (point: unknown) =>
    hasNumbers(point, ['a']) &&
    PLACES.every(key => isFiniteNumber(point[key])) &&
    isText(point.c) &&
    isHexColor(point.c);
  return points.length === (rows + 1) * (cols + 1) && points.every(isSound) && isWithinReach(points)
    ? node
    : null;
}
