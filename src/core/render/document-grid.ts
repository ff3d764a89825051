import { isFiniteNumber } from '../../base/numbers';
import type { GridSettings } from '../document/node';
import type { Rect } from '../geometry/types';

declare module '../document/node' {
  interface RootRecord {
    /** How transparency shows, and the colour of simulated paper. */
    transparencyGrid?: TransparencyGridSettings;
    /** Placed images stay visible in outline mode. */
    showImagesInOutline?: boolean;
  }
}

export interface TransparencyGridSettings {
  /** Side of a square in screen pixels. */
  size?: number;
  color1?: string;
  color2?: string;
  /** Artboards have `color1` even while the squares are hidden. */
  simulatePaper?: boolean;
}

/** Lines or dots closer than this on screen are thinned out. */
const LEAST_GAP = 6;

/** Draws the grid over a document rectangle; one unit is one document point. */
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

/** Fills the visible part of an artboard with the squares that stand for transparency; they keep their size on screen. */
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
  // The squares start in the artboard's corner, which may lie too far away to count exactly from there.
  const near = (from: number, to: number) => from + 2 * side * Math.floor((to - from) / (2 * side));
  squares.setTransform(new DOMMatrix([side, 0, 0, side, near(artboard.x, x), near(artboard.y, y)]));
  context.save();
  context.imageSmoothingEnabled = false;
  context.fillStyle = squares;
  context.fillRect(x, y, w, h);
  context.restore();
}

/** Two by two pixels, which a pattern repeats; drawing every square took longer than most artwork. */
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

/** A received document may say anything here; what is no size counts as the usual one. */
function positive(value: unknown, usual: number): number {
  return isFiniteNumber(value) && value > 0 ? value : usual;
}
