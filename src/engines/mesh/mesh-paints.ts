import type { SolidPaint } from '../../core/document/paint-types';
import type { KeptPaints } from '../paint/node-paints';
import { isMesh, type MeshPoint } from './mesh-node';

/** The points of meshes are recoloured as fills are. */
export const MESH_PAINTS: KeptPaints = {
  paints: node => (isMesh(node) ? node.points.map(paintOf) : []),
  change(node, change) {
    if (!isMesh(node)) return null;
    const points = node.points.map((point): MeshPoint => {
      const paint = change(paintOf(point), 'fill');
      return paint.type !== 'solid' || paint.color === point.c ? point : { ...point, c: paint.color };
    });
    return points.some((point, i) => point !== node.points[i]) ? { points } : null;
  },
};

const paints = new WeakMap<MeshPoint, SolidPaint>();

/** The same for each point, so that a colour is worked out only once. */
function paintOf(point: MeshPoint): SolidPaint {
  let paint = paints.get(point);
  if (!paint) paints.set(point, (paint = { type: 'solid', color: point.c }));
  return paint;
}
