import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';

const FORMAT_LABELS: Readonly<Record<string, string>> = {
  'image/png': 'PNG',
  'image/jpeg': 'JPEG',
  'image/webp': 'WebP',
  'image/gif': 'GIF',
  'image/svg+xml': 'SVG',
};

/** What people want to know of a placed picture before it is printed. */
export interface ImageInfo {
  name: string;
  format: string;
  pixels: { w: number; h: number };
  /** Pixels to the inch at the size at which it is placed; 0 where it has none. */
  ppi: { x: number; y: number };
  /** Where the linked file is; null for an embedded picture. */
  location: string | null;
}

export function imageInfo(doc: DocumentView, node: ImageNode): ImageInfo {
  const { width, height, transform, link } = node;
  const asset = doc.assets.get(node.asset);
  const mime = asset?.mime ?? /^data:([^;,]+)/.exec(asset?.data ?? '')?.[1] ?? '';
  const [a, b, c, d] = transform;
  const density = (scale: number) => (scale ? 72 / scale : 0);
  return {
    name: link?.name || node.name || asset?.name || 'Image',
    format: FORMAT_LABELS[mime] ?? (mime.replace('image/', '').toUpperCase() || 'Unknown'),
    pixels: { w: width, h: height },
    ppi: { x: density(Math.hypot(a, b)), y: density(Math.hypot(c, d)) },
    location: link?.path || null,
  };
}
