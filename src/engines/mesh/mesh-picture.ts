import { bytesToBase64 } from '../../base/bytes';
import { encodePng } from '../../base/encode-png';
import type { RasterImage } from '../../base/raster-image';
import type { Rect } from '../../core/geometry/types';
import { type MeshGrid, meshBounds } from './mesh-node';
import { rasterizeMesh } from './mesh-raster';

/** An image of a mesh for files, with its position in the document. */
export interface MeshPng extends Rect {
  dataUrl: string;
  pxW: number;
  pxH: number;
}

/** Draws pixels on a new canvas. Returns null if there is no DOM. */
export function rasterToCanvas(raster: RasterImage): HTMLCanvasElement | null {
  if (typeof document === 'undefined') return null;
  const canvas = document.createElement('canvas');
  canvas.width = raster.width;
  canvas.height = raster.height;
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.putImageData(new ImageData(raster.data, raster.width, raster.height), 0, 0);
  return canvas;
}

/**
 * Renders a mesh as a PNG with `scale` pixels per point, but no side longer than 4096 pixels. Returns null for
 * an empty mesh.
 */
export function meshPngDataUrl(mesh: MeshGrid, scale = 4): MeshPng | null {
  const { x, y, w, h } = meshBounds(mesh);
  if (!(w > 0 && h > 0)) return null;
  const perPoint = Math.min(scale, 4096 / Math.max(w, h));
  const pxW = Math.max(1, Math.ceil(w * perPoint));
  const pxH = Math.max(1, Math.ceil(h * perPoint));
  const [sx, sy] = [pxW / w, pxH / h];
  const raster = rasterizeMesh(mesh, [sx, 0, 0, sy, -x * sx, -y * sy], pxW, pxH);
  return { dataUrl: pngDataUrl(raster), x, y, w, h, pxW, pxH };
}

export function pngDataUrl(raster: RasterImage): string {
  const encoded = rasterToCanvas(raster)?.toDataURL('image/png') ?? '';
  // Browsers return an empty URL if the canvas is too large.
  if (encoded.startsWith('data:image/png') && encoded.length >= 64) return encoded;
  return `data:image/png;base64,${bytesToBase64(encodePng(raster.data, raster.width, raster.height))}`;
}
