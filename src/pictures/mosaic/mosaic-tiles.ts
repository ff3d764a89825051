import type { RasterImage } from '../../base/raster-image';
import { resizePixels } from '../../base/resize-pixels';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { GroupNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { transformAnchors } from '../../core/geometry/curves';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import { grayOf } from '../../engines/paint/chosen-color';
import { type Rgb, rgbToHex } from '../../engines/paint/color';
import { loadImagePixels } from '../../raster/image-pixels';

/** Limits the number of tiles, since more can't be edited. */
export const MOSAIC_MAX_TILES = 40_000;
const PIXEL_BUDGET = 2_000_000;

/** The layout of a mosaic. All lengths have the same unit. */
export interface MosaicGrid {
  cols: number;
  rows: number;
  /** The size of the whole mosaic. */
  width: number;
  height: number;
  gapX: number;
  gapY: number;
}

/** Returns the size of each tile; null if the gaps leave no space. */
export function mosaicTileSize({
  cols,
  rows,
  width,
  height,
  gapX,
  gapY,
}: MosaicGrid): { w: number; h: number } | null {
  const w = (width - (cols - 1) * gapX) / cols;
  const h = (height - (rows - 1) * gapY) / rows;
  return cols >= 1 && rows >= 1 && w > 0 && h > 0 ? { w, h } : null;
}

/** Returns the number of rows for which tiles are closest to squares. */
export function squareTileRows({ cols, width, height, gapX, gapY }: Omit<MosaicGrid, 'rows'>): number {
  const side = (width - (cols - 1) * gapX) / cols;
  return Math.max(1, Math.round((height + gapY) / (side + gapY)));
}

/** Returns the average colors of the tiles on a white background, row by row. */
export async function mosaicColors(doc: Document, asset: string, cols: number, rows: number): Promise<Rgb[]> {
  const pixels = await loadImagePixels(doc, asset);
  const { width, height } = pixels;
  const scale = Math.min(1, Math.sqrt(PIXEL_BUDGET / (width * height)));
  const size = (length: number) => Math.max(1, Math.round(length * scale));
  return averageTileColors(resizePixels(pixels, size(width), size(height)), cols, rows);
}

export function averageTileColors({ data, width, height }: RasterImage, cols: number, rows: number): Rgb[] {
  const colors: Rgb[] = [];
  const edge = (i: number, length: number, count: number) => Math.floor((i * length) / count);
  for (let row = 0; row < rows; row++) {
    const top = edge(row, height, rows);
    const bottom = Math.min(height, Math.max(top + 1, edge(row + 1, height, rows)));
    for (let col = 0; col < cols; col++) {
      const left = edge(col, width, cols);
      const right = Math.min(width, Math.max(left + 1, edge(col + 1, width, cols)));
      const sum = [0, 0, 0];
      for (let y = top; y < bottom; y++)
        for (let at = 4 * (y * width + left), end = 4 * (y * width + right); at < end; at += 4) {
          const alpha = data[at + 3] / 255;
          for (let c = 0; c < 3; c++) sum[c] += data[at + c] * alpha + 255 * (1 - alpha);
        }
      const count = (bottom - top) * (right - left);
      const [r, g, b] = count > 0 ? sum.map(value => value / count) : [255, 255, 255];
      colors.push({ r, g, b });
    }
  }
  return colors;
}

export interface MosaicOptions {
  gray?: boolean;
  deleteImage?: boolean;
}

/**
 * Creates a group of rectangles above an image, aligned to its top left corner and rotation. The grid is in
 * the image's units. Must run inside a transaction.
 */
export function buildObjectMosaic(
  doc: Document,
  imageId: string,
  colors: readonly Rgb[],
  grid: MosaicGrid,
  { gray = false, deleteImage = false }: MosaicOptions = {},
): GroupNode | null {
  const image = doc.get(imageId);
  const tile = mosaicTileSize(grid);
  if (image?.type !== 'image' || !tile) return null;
  const parent = doc.parentOf(imageId)!;
  const group = createGroup([], { name: 'Mosaic' });
  const tiles = colors.map((color, i) => {
    const x = (i % grid.cols) * (tile.w + grid.gapX);
    const y = Math.floor(i / grid.cols) * (tile.h + grid.gapY);
    const fill: Paint = { type: 'solid', ...(gray ? grayOf(luma(color)) : { color: rgbToHex(color) }) };
    const anchors = transformAnchors(roundedRectAnchors(x, y, tile.w, tile.h), image.transform);
    return createPath(anchors, true, { fill, stroke: null, strokeWidth: 0 }, { parent: group.id });
  });
  const filled = { ...group, children: tiles.map(({ id }) => id) };
  doc.insert(filled, parent.id, parent.children!.indexOf(imageId) + 1, tiles);
  if (deleteImage) doc.remove(imageId);
  return doc.get(group.id) as GroupNode;
}

const luma = ({ r, g, b }: Rgb) => 0.2126 * r + 0.7152 * g + 0.0722 * b;
