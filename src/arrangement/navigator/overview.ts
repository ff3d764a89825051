import { timeSlices } from '../../base/time-slices';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, unionRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Artboard, Node } from '../../core/document/node';
import type { Point, Rect } from '../../core/geometry/types';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { drawNode } from '../../core/render/draw-node';
import { type DrawOptions, THINNEST_LINE } from '../../core/render/draw-options';
import { drawnParts } from '../../shell/panels/paint-thumbnail';

/** The size of the overview in CSS pixels. */
export const OVERVIEW = Object.freeze({ w: 240, h: 170 });

/**
 * The number of objects drawn between time checks, and the longest time in milliseconds that drawing may
 * block the page.
 */
const PAUSE = 20;
const SLICE = 5;

const EMPTY_PAGE: Rect = { x: 0, y: 0, w: 612, h: 792 };

/** Returns the area of the overview with a margin: one artboard, or all artboards and artwork. */
export function navigatorBounds(doc: DocumentView, artboard: Artboard | null, artwork: Rect | null): Rect {
  const all = artboard ?? doc.artboards.reduce<Rect | null>(unionRect, artwork) ?? EMPTY_PAGE;
  return inflateRect(all, Math.max(all.w, all.h) * 0.04 + 1);
}

/** Maps document points to pixels of the overview. */
export interface OverviewMap {
  scale: number;
  /** The position of the document's origin. */
  x: number;
  y: number;
}

export function overviewMap({ x, y, w, h }: Rect): OverviewMap {
  const scale = Math.min(OVERVIEW.w / w, OVERVIEW.h / h);
  return { scale, x: (OVERVIEW.w - w * scale) / 2 - x * scale, y: (OVERVIEW.h - h * scale) / 2 - y * scale };
}

/** Returns the document point at a pixel of the overview. */
export function overviewPoint(map: OverviewMap, x: number, y: number): Point {
  return { x: (x - map.x) / map.scale, y: (y - map.y) / map.scale };
}

export interface OverviewOptions {
  /** Limits the overview to this artboard. */
  artboard: Artboard | null;
  outline: boolean;
  colors: ThemeColors;
}

/**
 * Draws the overview of a document. To keep the page responsive, it works in short slices; the canvas keeps
 * its content until the new one is complete. Returns the map, or null if `isWanted` returned false.
 */
export async function drawOverview(
  canvas: HTMLCanvasElement,
  doc: DocumentView,
  { artboard, outline, colors }: OverviewOptions,
  isWanted: () => boolean,
): Promise<OverviewMap | null> {
  const pause = timeSlices(SLICE);
  const parts: { node: Node; outline: boolean }[] = [];
  let artwork: Rect | null = null;
  for (const id of doc.root.children) {
    const layer = doc.get(id);
    if (!layer) continue;
    const isOutlined = outline || (layer.type === 'layer' && !!layer.outline);
    for (const node of drawnParts(doc, layer)) {
      parts.push({ node, outline: isOutlined });
      if (!artboard) artwork = unionRect(artwork, sharedBounds(doc, node, 'visual'));
      if (parts.length % PAUSE) continue;
      await pause();
      if (!isWanted()) return null;
    }
  }

  const map = overviewMap(navigatorBounds(doc, artboard, artwork));
  const ratio = Math.min(2, window.devicePixelRatio || 1);
  const [width, height] = [Math.round(OVERVIEW.w * ratio), Math.round(OVERVIEW.h * ratio)];
  const copy = Object.assign(document.createElement('canvas'), { width, height });
  const context = copy.getContext('2d', { willReadFrequently: true })!;
  const scale = map.scale * ratio;
  context.fillStyle = colors.pasteboard;
  context.fillRect(0, 0, width, height);
  context.setTransform(scale, 0, 0, scale, map.x * ratio, map.y * ratio);
  const artboards = artboard ? [artboard] : doc.artboards;
  context.fillStyle = '#ffffff';
  for (const { x, y, w, h } of artboards) context.fillRect(x, y, w, h);

  context.save();
  if (artboard) {
    context.beginPath();
    context.rect(artboard.x, artboard.y, artboard.w, artboard.h);
    context.clip();
  }
  const options: DrawOptions = {
    hairline: 1 / scale,
    outlineColor: '#000000',
    scale,
    thinnest: THINNEST_LINE,
    textAsBars: true,
  };
  if (artboard) options.viewRect = artboard;
  for (const [i, part] of parts.entries()) {
    drawNode(context, doc, part.node, { ...options, outline: part.outline });
    if (i % PAUSE !== PAUSE - 1) continue;
    // Browsers defer drawing until pixels are read. Reading one makes the time checks accurate.
    context.getImageData(0, 0, 1, 1);
    await pause();
    if (!isWanted()) return null;
  }
  context.restore();
  context.strokeStyle = colors.artboardBorder;
  context.lineWidth = 1 / scale;
  for (const { x, y, w, h } of artboards) context.strokeRect(x, y, w, h);
  Object.assign(canvas, { width, height });
  canvas.getContext('2d')!.drawImage(copy, 0, 0);
  return map;
}
