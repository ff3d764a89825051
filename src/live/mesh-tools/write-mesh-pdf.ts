import { clamp } from '../../base/numbers';
import { finerMesh, MESH_CUTS } from '../../engines/mesh/finer-mesh';
import { type MeshNode, type MeshPoint, meshBounds, meshOutline } from '../../engines/mesh/mesh-node';
import { MESH_REACH, meshShadingData } from '../../engines/mesh/mesh-shading';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import { BLEND_MODES_TO_PDF } from '../../io/pdf/blend-modes';

/** Writes a mesh as a PDF shading, clipped to its outline. */
export function writeMeshPdf(painter: PdfPainter, { ops, res }: PdfContext, mesh: MeshNode): void {
  const shading = meshShadingObject(painter, mesh);
  const { opacity = 1, blendMode = 'normal' } = mesh;
  const state = mesh.points.some(({ a = 1 }) => a < 0.999)
    ? maskedState(painter, mesh)
    : painter.extGState(opacity, opacity, blendMode);
  const outline = `${painter.pathOps([{ anchors: meshOutline(mesh), closed: true }])} W n`;
  ops.push('q');
  if (state === null) ops.push(outline, drawn(shading, res.name(res.shading, 'Sh', shading.object)));
  else {
    // Some viewers draw a mesh patch by patch, so adjacent patches would show through each other. Writing the
    // mesh as a group avoids this.
    const whole = shadingForm(painter, mesh, shading, { space: painter.spaceRef, before: `${outline}\n` });
    ops.push(`/${res.name(res.ext, 'GS', state)} gs`, `/${res.name(res.xobject, 'Fm', whole)} Do`);
  }
  ops.push('Q');
}

/** The object of a shading, and the operator that places it. */
interface PlacedShading {
  object: number;
  place: string;
}

const drawn = ({ place }: PlacedShading, name: string): string => `${place} /${name} sh`;

/** Larger meshes are fine enough, and would be opened as images. */
const MOST_PATCHES = 4000;

/**
 * Returns the number of subdivisions of each patch in both directions. Viewers draw patches with few straight
 * edges, which would leave gaps between curved ones, and interpolate inks in them, while the canvas
 * interpolates colors.
 */
const cutsFor = ({ rows, cols }: MeshNode): number =>
  clamp(Math.floor(Math.sqrt(MOST_PATCHES / (rows * cols))), 1, 7);

/** Writes a shading with the colors of a mesh, or with its opacities for a mask. */
function meshShadingObject(painter: PdfPainter, mesh: MeshNode, gray = false): PlacedShading {
  const cuts = cutsFor(mesh);
  const finer = finerMesh(mesh, cuts);
  const colors = new Map(finer.points.map(({ c }) => [c, gray ? [] : painter.colorValues(c)]));
  const valuesOf = ({ a = 1, c }: MeshPoint) => (gray ? [a] : colors.get(c)!);
  const { bytes, matrix } = meshShadingData(finer, valuesOf);
  const reach = `0 ${MESH_REACH}`;
  const ranges = [reach, reach, ...valuesOf(mesh.points[0]).map(() => '0 1')];
  const space = gray ? '/DeviceGray' : painter.spaceRef;
  const bits = '/BitsPerCoordinate 32 /BitsPerComponent 16 /BitsPerFlag 8';
  const object = painter.w.addStream(
    `/ShadingType 6 /ColorSpace ${space} ${bits} /Decode [${ranges.join(' ')}]${cuts > 1 ? ` /${MESH_CUTS} ${cuts}` : ''}`,
    bytes,
  );
  return { object, place: `${matrix.map(value => painter.f(value)).join(' ')} cm` };
}

/** Creates a graphics state with a soft mask from the opacities of the points. */
function maskedState(painter: PdfPainter, mesh: MeshNode): number {
  const { opacity = 1, blendMode } = mesh;
  // The mask includes the opacity of the mesh, as some viewers would otherwise apply it twice.
  const points = mesh.points.map(point => ({ ...point, a: (point.a ?? 1) * opacity }));
  const gray = meshShadingObject(painter, { ...mesh, points }, true);
  const form = shadingForm(painter, mesh, gray, { space: '/DeviceGray' });
  const mode = blendMode && BLEND_MODES_TO_PDF[blendMode];
  const mask = `/SMask << /Type /Mask /S /Luminosity /G ${form} 0 R >>`;
  return painter.w.add(`<< /Type /ExtGState ${mask}${mode ? ` /BM /${mode}` : ''} >>`);
}

/** Writes the shading of a whole mesh as a transparency group that starts opaque. */
function shadingForm(
  painter: PdfPainter,
  mesh: MeshNode,
  shading: PlacedShading,
  { space, before = '' }: { space: string; before?: string },
): number {
  const opaque = '<< /Type /ExtGState /ca 1 /BM /Normal /SMask /None >>';
  const resources = painter.w.add(
    `<< /ExtGState << /GS1 ${opaque} >> /Shading << /Sh1 ${shading.object} 0 R >> >>`,
  );
  const { x, y, w: width, h } = meshBounds(mesh);
  const box = [x - 2, y - 2, x + width + 2, y + h + 2].map(value => painter.f(value)).join(' ');
  const group = `/Group << /S /Transparency /CS ${space} /I true >>`;
  return painter.w.addStream(
    `/Type /XObject /Subtype /Form /BBox [${box}] ${group} /Resources ${resources} 0 R`,
    `/GS1 gs\n${before}${drawn(shading, 'Sh1')}\n`,
  );
}
