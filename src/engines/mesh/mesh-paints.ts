import { deepEqual } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import { besideColor, keptPaint } from '../paint/kept-color';
import type { KeptPaints } from '../paint/node-paints';
import { withoutSwatch } from '../paint/swatch-link';
import { swatchById } from '../paint/swatches';
import { isMesh, type MeshPoint } from './mesh-node';

/** Lets swatches and Recolor change mesh points like fills. */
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

/**
 * Returns a color for mesh points. Removes links to spot swatches, as meshes are printed with process inks.
 */
export function meshColor(doc: DocumentView, color: ColorFields): ColorFields {
  return swatchById(doc, color.swatchId)?.spot ? withoutSwatch(color) : color;
}

const paints = new WeakMap<MeshPoint, SolidPaint>();

/**
 * Returns the paint of a point. Always returns the same record for a point, so that its color is only
 * converted once.
 */
export function meshPointPaint(point: MeshPoint): SolidPaint {
  return getOrMake(paints, point, () => keptPaint(point.c, point.link));
}

/**
 * Returns a point with another color and swatch link. Leaves out inks, as meshes mix RGB colors. Returns the
 * same record if nothing has changed.
 */
export function recoloredPoint(point: MeshPoint, { color, swatchId, tint }: ColorFields): MeshPoint {
  const { link: _, ...bare } = point;
  const link = besideColor({ color, swatchId, tint });
  const next = { ...bare, c: color, ...(link && { link }) };
  return deepEqual(point, next) ? point : next;
}
