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
  /** The size at which it is placed, in points. */
  placed: { w: number; h: number };
  /** Pixels to the inch at the size at which it is placed; 0 where it has none. */
  ppi: { x: number; y: number };
  /** In percent, where a point for each pixel is 100. */
  scale: { x: number; y: number };
  /** Degrees, counterclockwise. */
  rotation: number;
  /** The size of the file that the document holds; 0 for what lies elsewhere. */
  bytes: number;
  /** Where the linked file is; null for an embedded picture. */
  location: string | null;
  /** The document has neither the picture nor its address. */
  missing: boolean;
}

export function imageInfo(doc: DocumentView, node: ImageNode): ImageInfo {
  const { width, height, transform, link } = node;
  const asset = doc.assets.get(node.asset);
  const data = asset?.data ?? '';
  const mime = asset?.mime ?? /^data:([^;,]+)/.exec(data)?.[1] ?? '';
  const [a, b, c, d] = transform;
  const [sx, sy] = [Math.hypot(a, b), Math.hypot(c, d)];
  const density = (scale: number) => (scale ? 72 / scale : 0);
  const external = asset?.external ? data : '';
  return {
    name: link?.name || node.name || asset?.name || 'Image',
    format: FORMAT_LABELS[mime] ?? (mime.replace('image/', '').toUpperCase() || 'Unknown'),
    pixels: { w: width, h: height },
    placed: { w: width * sx, h: height * sy },
    ppi: { x: density(sx), y: density(sy) },
    scale: { x: sx * 100, y: sy * 100 },
    // Without the sign of a zero.
    rotation: Math.round((-Math.atan2(b, a) * 180 * 100) / Math.PI) / 100 + 0,
    bytes: external ? 0 : Math.round((Math.max(0, data.length - data.indexOf(',') - 1) * 3) / 4),
    location: shortAddress(link?.path || link?.url || external) || null,
    missing: !data,
  };
}

/** Addresses can hold the whole picture. */
const shortAddress = (place: string) => place.replace(/^(data:[^,]{0,60},).*$/s, '$1…');
