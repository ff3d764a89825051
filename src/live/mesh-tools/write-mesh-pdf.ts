import type { BlendMode } from '../../core/document/node';
import type { PdfContext, PdfPainter } from '../../io/pdf-painter';
import { type MeshNode, meshBounds, meshOutline } from '../mesh/mesh-node';
import { meshShadingData } from '../mesh/mesh-shading';

export const PDF_BLEND_NAMES: Readonly<Partial<Record<BlendMode, string>>> = {
  multiply: 'Multiply',
  screen: 'Screen',
  overlay: 'Overlay',
  darken: 'Darken',
  lighten: 'Lighten',
  colorDodge: 'ColorDodge',
  colorBurn: 'ColorBurn',
  hardLight: 'HardLight',
  softLight: 'SoftLight',
  difference: 'Difference',
  exclusion: 'Exclusion',
  hue: 'Hue',
  saturation: 'Saturation',
  color: 'Color',
  luminosity: 'Luminosity',
};

/** Writes a mesh as what PDF calls a shading, clipped by its outline. */
export function writeMeshPdf(painter: PdfPainter, { ops, res }: PdfContext, mesh: MeshNode): void {
  const shading = meshShadingObject(painter, mesh);
  const { opacity = 1, blendMode = 'normal' } = mesh;
  const state = mesh.points.some(({ a = 1 }) => a < 0.999)
    ? maskedState(painter, mesh)
    : painter.extGState(opacity, opacity, blendMode);
  ops.push('q');
  if (state !== null) ops.push(`/${res.name(res.ext, 'GS', state)} gs`);
  ops.push(`${painter.pathOps([{ anchors: meshOutline(mesh), closed: true }])} W n`);
  ops.push(`/${res.name(res.shading, 'Sh', shading)} sh`, 'Q');
}

/** The number of a shading with the colours of a mesh, or for a mask with its opacities. */
export function meshShadingObject(painter: PdfPainter, mesh: MeshNode, gray = false): number {
  const { bytes, decode } = meshShadingData(mesh, gray);
  const ranges = [...decode.map(value => painter.f(value)), gray ? '0 1' : '0 1 0 1 0 1'].join(' ');
  const space = gray ? 'DeviceGray' : 'DeviceRGB';
  const bits = '/BitsPerCoordinate 32 /BitsPerComponent 16 /BitsPerFlag 8';
  return painter.w.addStream(`/ShadingType 6 /ColorSpace /${space} ${bits} /Decode [${ranges}]`, bytes);
}

/** A graphics state under which the opacities of the points make the mesh transparent. */
function maskedState(painter: PdfPainter, mesh: MeshNode): number {
  const { w, f } = painter;
  const gray = meshShadingObject(painter, mesh, true);
  const resources = w.add(`<< /Shading << /Sh1 ${gray} 0 R >> >>`);
  const { x, y, w: width, h } = meshBounds(mesh);
  const box = [x - 2, y - 2, x + width + 2, y + h + 2].map(value => f.call(painter, value)).join(' ');
  const group = '/Group << /S /Transparency /CS /DeviceGray >>';
  const form = w.addStream(
    `/Type /XObject /Subtype /Form /BBox [${box}] ${group} /Resources ${resources} 0 R`,
    '/Sh1 sh\n',
  );
  const { opacity = 1, blendMode } = mesh;
  const alpha = f.call(painter, opacity);
  const mode = blendMode && PDF_BLEND_NAMES[blendMode];
  const mask = `/SMask << /Type /Mask /S /Luminosity /G ${form} 0 R >>`;
  return w.add(`<< /Type /ExtGState ${mask} /ca ${alpha} /CA ${alpha}${mode ? ` /BM /${mode}` : ''} >>`);
}
