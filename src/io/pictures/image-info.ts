import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';

const FORMAT_LABELS: Readonly<Record<string, string>> = {
  'image/png': 'PNG',
  'image/jpeg': 'JPEG',
  'image/webp': 'WebP',
  'image/gif': 'GIF',
  'image/svg+xml': 'SVG',
};

/** Information about a placed image, such as its resolution for print. */
export interface ImageInfo {
  name: string;
  format: string;
  pixels: { w: number; h: number };
  /** The size on the page in points. */
  placed: { w: number; h: number };
  /** Pixels per inch at that size; 0 if it has no size. */
  ppi: { x: number; y: number };
  /** In percent; 100 means one point per pixel. */
  scale: { x: number; y: number };
  /** Counterclockwise, in degrees. */
  rotation: number;
  /** The size of the embedded file; 0 if the document only has its address. */
  bytes: number;
  /** The path or address of the linked file; null for an embedded image. */
  location: string | null;
  /** The document has neither the image nor its address. */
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
    // Adding 0 turns -0 into 0.
    rotation: Math.round((-Math.atan2(b, a) * 180 * 100) / Math.PI) / 100 + 0,
    bytes: external ? 0 : Math.round((Math.max(0, data.length - data.indexOf(',') - 1) * 3) / 4),
    location: shortAddress(link?.path || link?.url || external) || null,
    missing: !data,
  };
}

/** Shortens data URLs, which contain the whole image. */
const shortAddress = (place: string) => place.replace(/^(data:[^,]{0,60},).*$/s, '$1…');
