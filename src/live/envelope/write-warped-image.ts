import { decodedImage, imagesMissedBy } from '../../core/render/decoded-images';
import { pngDataUrl } from '../../engines/mesh/mesh-picture';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import type { Markup, SvgWriter } from '../../io/export-hooks';
import { writeClippedPicture } from '../mesh-tools/write-mesh-svg';
import type { WarpedImageNode } from './warped-image';
import { rasterizeWarpedImage } from './warped-raster';

/**
 * Writes a distorted image as a plain image with the distorted pixels. Returns nothing if it isn't available.
 */
export function writeWarpedImageSvg(writer: SvgWriter, node: WarpedImageNode, depth: number): Markup {
  const picture = rasterizeWarpedImage(writer.doc, node);
  if (!picture) return '';
  const outline = node.preserve === 'clip' ? node.outline : null;
  return writeClippedPicture(writer, node, depth, {
    dataUrl: pngDataUrl(picture.image),
    rect: picture.rect,
    outline,
  });
}

export async function writeWarpedImagePdf(
  painter: PdfPainter,
  { ops, res }: PdfContext,
  node: WarpedImageNode,
): Promise<void> {
  await Promise.all(imagesMissedBy(() => decodedImage(painter.doc, node.asset)).loading);
  const picture = rasterizeWarpedImage(painter.doc, node);
  if (!picture) {
    painter.warnings.add('Some images could not be decoded and were left out.');
    return;
  }
  const { opacity = 1, blendMode = 'normal', outline, preserve } = node;
  const { x, y, w, h } = picture.rect;
  const image = res.name(res.xobject, 'Im', await painter.pixelsXObject(picture.image));
  const state = painter.extGState(opacity, opacity, blendMode);
  ops.push('q');
  if (state !== null) ops.push(`/${res.name(res.ext, 'GS', state)} gs`);
  if (preserve === 'clip') ops.push(`${painter.pathOps([{ anchors: outline, closed: true }])} W n`);
  const place = [w, 0, 0, -h, x, y + h].map(value => painter.f(value)).join(' ');
  ops.push(`${place} cm`, `/${image} Do`, 'Q');
}
