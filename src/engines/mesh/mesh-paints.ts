import { isEqual } from '../../base/equal';
import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import { besideColor, keptPaint } from '../paint/kept-color';
import type { KeptPaints } from '../paint/node-paints';
import { withoutSwatch } from '../paint/swatch-link';
import { swatchById } from '../paint/swatches';
import { isMesh, type MeshPoint } from './mesh-node';

/** The points of meshes follow swatches and are recoloured as fills are. */
export const MESH_PAINTS: KeptPaints = {
  paints: node => (isMesh(node) ? node.points.map(meshPointPaint) : []),
  change(node, change) {
    if (!isMesh(node)) return null;
    const points = node.points.map((point): MeshPoint => {
      const before = meshPointPaint(point);
      const paint = change(before, 'fill');
      return paint === before || paint.type !== 'solid' ? point : recoloredPoint(point, paint);
    });
    return points.some((point, i) => point !== node.points[i]) ? { points } : null;
  },
};

/** A colour for points of a mesh. It is printed in process inks, so that it can follow global colours, but no spot ink. */
export function meshColor(doc: DocumentView, color: ColorFields): ColorFields {
  return swatchById(doc, color.swatchId)?.spot ? withoutSwatch(color) : color;
}

const paints = new WeakMap<MeshPoint, SolidPaint>();

/** The same for each point, so that a colour is worked out only once. */
export function meshPointPaint(point: MeshPoint): SolidPaint {
  let paint = paints.get(point);
  if (!paint) paints.set(point, (paint = keptPaint(point.c, point.link)));
  return paint;
}

/** The point in a colour, with its swatch but without its inks: a mesh mixes light. The same record if nothing changes. */
export function recoloredPoint(point: MeshPoint, { color, swatchId, tint }: ColorFields): MeshPoint {
  const { link: _, ...bare } = point;
  const link = besideColor({ color, swatchId, tint });
  const next = { ...bare, c: color, ...(link && { link }) };
  return isEqual(point, next) ? point : next;
}
