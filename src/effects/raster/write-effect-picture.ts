import { sharedBounds } from '../../core/bounds/node-bounds';
import type { Node } from '../../core/document/node';
import { drawNode } from '../../core/render/draw-node';
import { activeRasterEffects } from '../../core/render/raster-effects';
import type { Markup, SvgWriter } from '../../io/export-hooks';
import { documentRasterSettings } from './document-raster-settings';
import { inWholePixels } from './whole-pixels';

const MOST_SIDE = 4096;

/** Writes a node whose effects no SVG element can express as a picture at the resolution of raster effects. */
export function writeEffectPicture(node: Node, writer: SvgWriter, depth: number): Markup | null {
  const { doc } = writer;
  const painted = sharedBounds(doc, node, 'painted');
  if (!painted?.w || !painted.h) return '';
  const last = activeRasterEffects(node)?.at(-1);
  const ppi = Math.max(72, documentRasterSettings(doc).resolution, Number(last?.resolution) || 0);
  const scale = Math.min(ppi / 72, MOST_SIDE / painted.w, MOST_SIDE / painted.h);
  const rect = inWholePixels(painted, 72 * scale);
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(rect.w * scale);
  canvas.height = Math.round(rect.h * scale);
  const context = canvas.getContext('2d')!;
  context.setTransform(scale, 0, 0, scale, -rect.x * scale, -rect.y * scale);
  const inPicture = { opacity: 1, blendMode: 'normal' } as const;
  drawNode(context, doc, { ...node, ...inPicture }, { viewRect: rect, scale, strict: true });

  const { x, y } = writer.map(rect.x, rect.y);
  const [left, top, width, height] = [x, y, rect.w, rect.h].map(value => writer.n(value));
  // Pixels that are meant to be seen stay as sharp as they are.
  const sharp = last?.type === 'rasterize' ? ' image-rendering="pixelated"' : '';
  const rest = { ...node, effects: [], opacityMask: undefined, isolate: false, knockout: false };
  return (
    `${writer.nl(depth)}<image${writer.nameId(node.name)} x="${left}" y="${top}" width="${width}" height="${height}"` +
    ` preserveAspectRatio="none"${sharp}${writer.href(canvas.toDataURL())}${writer.commonAttrs(rest)}/>`
  );
}
