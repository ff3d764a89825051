import { isFiniteNumber } from '../../base/numbers';
import type { GridSettings } from '../document/node';
import type { Rect } from '../geometry/types';

declare module '../document/node' {
  interface RootRecord {
    /** Appearance of transparency, and the color of simulated paper. */
    transparencyGrid?: TransparencyGridSettings;
    /** Shows placed images in outline mode. */
    showImagesInOutline?: boolean;
  }
}

export interface TransparencyGridSettings {
  /** Side length of a square in screen pixels. */
  size?: number;
  color1?: string;
  color2?: string;
  /** Fills artboards with `color1` even while the squares are hidden. */
  simulatePaper?: boolean;
}

/** Minimum distance of lines or dots in screen pixels. Denser grids are thinned out. */
const LEAST_GAP = 6;

/** Draws the grid over a document rectangle, in document points. */
export function drawDocumentGrid(
  context: CanvasRenderingContext2D,
  rect: Rect,
  zoom: number,
  grid: Partial<GridSettings> | null | undefined,
  style: 'lines' | 'dots',
  color: string,
): void {
  const spacing = positive(grid?.spacing, 72);
  let step = spacing / positive(grid?.subdivisions, 8);
  while (step * zoom < LEAST_GAP) step *= 2;
  const isMajor = (at: number) => Math.abs(at / spacing - Math.round(at / spacing)) < 1e-6;
  const columns = multiples(step, rect.x, rect.x + rect.w);
  const rows = multiples(step, rect.y, rect.y + rect.h);
  context.save();
  context.fillStyle = color;
  context.strokeStyle = color;
  context.lineWidth = 1 / zoom;
  context.setLineDash([]);
  if (style === 'dots') {
    context.beginPath();
    for (const y of rows) {
      for (const x of columns) {
        const side = (isMajor(x) && isMajor(y) ? 3 : 1.5) / zoom;
        context.rect(x - side / 2, y - side / 2, side, side);
      }
    }
    context.fill();
  } else {
    const alpha = context.globalAlpha;
    for (const major of [false, true]) {
      context.beginPath();
      for (const x of columns) if (isMajor(x) === major) line(context, x, rect.y, x, rect.y + rect.h);
      for (const y of rows) if (isMajor(y) === major) line(context, rect.x, y, rect.x + rect.w, y);
      context.globalAlpha = alpha * (major ? 1 : 0.45);
      context.stroke();
    }
  }
  context.restore();
}

/**
 * Fills the visible part of an artboard with the squares that show transparency. Their size on screen doesn't
 * change with the zoom.
 */
export function drawTransparencyGrid(
  context: CanvasRenderingContext2D,
  artboard: Rect,
  visible: Rect,
  zoom: number,
  settings?: TransparencyGridSettings | null,
): void {
  const { size, color1 = '#ffffff', color2 = '#d9d9d9' } = settings ?? {};
  const side = positive(size, 8) / zoom;
  const x = Math.max(artboard.x, visible.x);
  const y = Math.max(artboard.y, visible.y);
  const w = Math.min(artboard.x + artboard.w, visible.x + visible.w) - x;
  const h = Math.min(artboard.y + artboard.h, visible.y + visible.h) - y;
  const squares = w > 0 && h > 0 ? context.createPattern(squaresTile(color1, color2), 'repeat') : null;
  if (!squares) return;
  // The squares start at the artboard's corner. Move the start near the visible part to keep it precise.
  const near = (from: number, to: number) => from + 2 * side * Math.floor((to - from) / (2 * side));
  squares.setTransform(new DOMMatrix([side, 0, 0, side, near(artboard.x, x), near(artboard.y, y)]));
  context.save();
  context.imageSmoothingEnabled = false;
  context.fillStyle = squares;
  context.fillRect(x, y, w, h);
  context.restore();
}

/** Returns a tile of two by two pixels for a pattern. Drawing each square took longer than most artwork. */
function squaresTile(color1: string, color2: string): HTMLCanvasElement {
  const tile = document.createElement('canvas');
  tile.width = tile.height = 2;
  const context = tile.getContext('2d')!;
  context.fillStyle = color1;
  context.fillRect(0, 0, 2, 2);
  context.fillStyle = color2;
  context.fillRect(1, 0, 1, 1);
  context.fillRect(0, 1, 1, 1);
  return tile;
}

function multiples(step: number, from: number, to: number): number[] {
  const values: number[] = [];
  for (let i = Math.floor(from / step); i * step <= to; i++) values.push(i * step);
  return values;
}

function line(context: CanvasRenderingContext2D, x0: number, y0: number, x1: number, y1: number): void {
  context.moveTo(x0, y0);
  context.lineTo(x1, y1);
}

/** Returns a value if it is a valid size, otherwise the default. Received documents can contain anything. */
function positive(value: unknown, usual: number): number {
  return isFiniteNumber(value) && value > 0 ? value : usual;
}
