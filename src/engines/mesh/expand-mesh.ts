import { clamp, roundTo } from '../../base/numbers';
import { createGroup, createPath } from '../../core/document/create-node';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import type { Point, Segment } from '../../core/geometry/types';
import { rgbToHex } from '../paint/color';
import { coonsPoint, meshColorAt } from './coons';
import {
  type MeshGrid,
  type MeshNode,
  type MeshPatch,
  meshOutline,
  meshPatch,
  meshPointRgba,
} from './mesh-node';

/** Maximum number of pieces in total, and along one side of a patch. */
const MOST_CELLS = 12_000;
const MOST_ALONG_SIDE = 48;
/**
 * Width of the stroke that hides the gaps between pieces. With a thinner one, a grid would be visible on
 * screen.
 */
const OVERLAP = 1;

/**
 * Converts a mesh to solid-color pieces, clipped to its outline. Opaque pieces have a thin stroke in their
 * own color, so that the background doesn't show between them.
 */
export function meshToPatchPaths(mesh: MeshNode): { items: string[]; extra: Map<string, Node> } {
  const budget = Math.max(1, Math.floor(MOST_CELLS / Math.max(1, mesh.rows * mesh.cols)));
  const pieces: Node[] = [];
  for (let i = 0; i < mesh.rows; i++)
    for (let j = 0; j < mesh.cols; j++) addPieces(pieces, mesh, i, j, budget);
  pieces.push(
    createPath(meshOutline(mesh), true, { fill: null, stroke: null }, { id: newVirtualId(mesh.id) }),
  );
  const children = pieces.map(({ id }) => id);
  const group = createGroup(children, { id: newVirtualId(mesh.id), clip: true });
  const extra = new Map<string, Node>([[group.id, group]]);
  for (const piece of pieces) extra.set(piece.id, { ...piece, parent: group.id });
  return { items: [group.id], extra };
}

/** Returns the average color of all points in CSS format. */
export function averageMeshColor({ points }: MeshGrid): string {
  const sums = [0, 0, 0, 0];
  for (const point of points)
    meshPointRgba(point).forEach((value, k) => {
      sums[k] += value / points.length;
    });
  const [r, g, b] = sums.map(Math.round);
  return `rgba(${r}, ${g}, ${b}, ${roundTo(sums[3], 3)})`;
}

function addPieces(pieces: Node[], mesh: MeshNode, i: number, j: number, budget: number): void {
  const patch = meshPatch(mesh, i, j);
  const [across, down] = patchExpandSteps(patch, budget);
  const corners: Point[][] = [];
  for (let row = 0; row <= down; row++)
    corners.push(Array.from({ length: across + 1 }, (_, k) => coonsPoint(patch, k / across, row / down)));
  for (let row = 0; row < down; row++)
    for (let k = 0; k < across; k++) {
      const around = [corners[row][k], corners[row][k + 1], corners[row + 1][k + 1], corners[row + 1][k]];
      const [r, g, b, alpha] = meshColorAt(mesh, i, j, (k + 0.5) / across, (row + 0.5) / down);
      const color = rgbToHex({ r, g, b });
      const paint = { type: 'solid' as const, color };
      const style =
        alpha >= 0.999
          ? { fill: paint, stroke: paint, strokeWidth: OVERLAP, strokeJoin: 'round' as const }
          : { fill: { ...paint, opacity: roundTo(alpha, 3) }, stroke: null, strokeWidth: 0 };
      const anchors = around.map(({ x, y }) => makeAnchor(x, y));
      pieces.push(createPath(anchors, true, style, { id: newVirtualId(mesh.id) }));
    }
}

/**
 * Returns the number of pieces for a patch in both directions. Patches with different colors and long edges
 * have more.
 */
function patchExpandSteps(patch: MeshPatch, budget: number): [across: number, down: number] {
  const { top, bottom, left, right, A, B, C, D } = patch;
  const colors = [A, B, C, D].map(corner => {
    const [r, g, b, a] = meshPointRgba(corner);
    return [r, g, b, 255 * a];
  });
  const spread = Math.max(
    ...[0, 1, 2, 3].map(k => {
      const values = colors.map(color => color[k]);
      return Math.max(...values) - Math.min(...values);
    }),
  );
  const most = Math.min(MOST_ALONG_SIDE, Math.max(1, Math.floor(Math.sqrt(budget))));
  const steps = (...edges: Segment[]) =>
    clamp(Math.ceil(Math.max(spread / 4, Math.max(...edges.map(measure)) / 10)), 1, most);
  return [steps(top, bottom), steps(left, right)];
}

function measure([x0, y0, ax, ay, , , x1, y1]: Segment): number {
  return Math.hypot(x1 - x0, y1 - y0) + Math.hypot(ax - x0, ay - y0) / 2;
}
