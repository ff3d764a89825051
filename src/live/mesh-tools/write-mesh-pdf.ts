import { clamp } from '../../base/numbers';
import { finerMesh, MESH_CUTS } from '../../engines/mesh/finer-mesh';
import { type MeshNode, type MeshPoint, meshBounds, meshOutline } from '../../engines/mesh/mesh-node';
import { meshShadingData } from '../../engines/mesh/mesh-shading';
import { mixColors } from '../../engines/paint/color';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import { BLEND_MODES_TO_PDF } from '../../io/pdf/write/graphics-states';

/** Writes a mesh as what PDF calls a shading, clipped by its outline. */
export function writeMeshPdf(painter: PdfPainter, { ops, res }: PdfContext, mesh: MeshNode): void {
  const shading = meshShadingObject(painter, mesh);
  const { opacity = 1, blendMode = 'normal' } = mesh;
  const state = mesh.points.some(({ a = 1 }) => a < 0.999)
    ? maskedState(painter, mesh)
    : painter.extGState(opacity, opacity, blendMode);
  const outline = `${painter.pathOps([{ anchors: meshOutline(mesh), closed: true }])} W n`;
  ops.push('q');
  if (state === null) ops.push(outline, `/${res.name(res.shading, 'Sh', shading)} sh`);
  else {
    // Viewers may draw a mesh patch by patch, each of which would then show through its neighbours.
    const whole = shadingForm(painter, mesh, shading, { space: painter.colorSpace, before: `${outline}\n` });
    ops.push(`/${res.name(res.ext, 'GS', state)} gs`, `/${res.name(res.xobject, 'Fm', whole)} Do`);
  }
  ops.push('Q');
}

/** A larger mesh is fine enough as it is, and would be opened as a picture. */
const MOST_PATCHES = 4000;
/** How much of an ink may be off between two points. */
const TOLERANCE = 0.01;
const INKS = 4;

/**
 * Into how many pieces patches are cut each way. Viewers mix the inks of their corners, which differ from those of the
 * mixed colours, as the canvas and films have them, the more the further the corners are apart.
 */
function cutsFor(painter: PdfPainter, { rows, cols, points }: MeshNode): number {
  const most = Math.floor(Math.sqrt(MOST_PATCHES / (rows * cols)));
  if (most < 2 || painter.components(points[0].c).length < INKS) return 1;
  let off = 0;
  points.forEach((from, k) => {
    const right = (k + 1) % (cols + 1) ? points[k + 1] : undefined;
    for (const to of [right, points[k + cols + 1]]) {
      if (!to || to.c === from.c) continue;
      const [a, b, middle] = [from.c, to.c, mixColors(from.c, to.c, 0.5)].map(color =>
        painter.components(color),
      );
      off = Math.max(off, ...middle.map((amount, ink) => Math.abs(amount - (a[ink] + b[ink]) / 2)));
    }
  });
  // With each cut in half, a fourth of it is left.
  return clamp(Math.ceil(Math.sqrt(off / TOLERANCE)), 1, most);
}

/** The number of a shading with the colours of a mesh, or for a mask with its opacities. */
function meshShadingObject(painter: PdfPainter, mesh: MeshNode, gray = false): number {
  const cuts = gray ? 1 : cutsFor(painter, mesh);
  const finer = finerMesh(mesh, cuts);
  const colors = new Map(finer.points.map(({ c }) => [c, gray ? [] : painter.components(c)]));
  const valuesOf = ({ a = 1, c }: MeshPoint) => (gray ? [a] : colors.get(c)!);
  const { bytes, decode } = meshShadingData(finer, valuesOf);
  const ranges = [...decode.map(value => painter.f(value)), ...valuesOf(mesh.points[0]).map(() => '0 1')];
  const space = gray ? '/DeviceGray' : painter.colorSpace;
  const bits = '/BitsPerCoordinate 32 /BitsPerComponent 16 /BitsPerFlag 8';
  return painter.w.addStream(
    `/ShadingType 6 /ColorSpace ${space} ${bits} /Decode [${ranges.join(' ')}]${cuts > 1 ? ` /${MESH_CUTS} ${cuts}` : ''}`,
    bytes,
  );
}

/** A graphics state under which the opacities of the points make the mesh transparent. */
function maskedState(painter: PdfPainter, mesh: MeshNode): number {
  const { opacity = 1, blendMode } = mesh;
  // Some viewers would apply an opacity beside the mask twice.
  const points = mesh.points.map(point => ({ ...point, a: (point.a ?? 1) * opacity }));
  const gray = meshShadingObject(painter, { ...mesh, points }, true);
  const form = shadingForm(painter, mesh, gray, { space: '/DeviceGray' });
  const mode = blendMode && BLEND_MODES_TO_PDF[blendMode];
  const mask = `/SMask << /Type /Mask /S /Luminosity /G ${form} 0 R >>`;
  return painter.w.add(`<< /Type /ExtGState ${mask}${mode ? ` /BM /${mode}` : ''} >>`);
}

/** A shading over the whole mesh as a piece of artwork of its own, which begins opaque. */
function shadingForm(
  painter: PdfPainter,
  mesh: MeshNode,
  shading: number,
  { space, before = '' }: { space: string; before?: string },
): number {
  const opaque = '<< /Type /ExtGState /ca 1 /BM /Normal /SMask /None >>';
  const resources = painter.w.add(`<< /ExtGState << /GS1 ${opaque} >> /Shading << /Sh1 ${shading} 0 R >> >>`);
  const { x, y, w: width, h } = meshBounds(mesh);
  const box = [x - 2, y - 2, x + width + 2, y + h + 2].map(value => painter.f(value)).join(' ');
  const group = `/Group << /S /Transparency /CS ${space} /I true >>`;
  return painter.w.addStream(
    `/Type /XObject /Subtype /Form /BBox [${box}] ${group} /Resources ${resources} 0 R`,
    `/GS1 gs\n${before}/Sh1 sh\n`,
  );
}
