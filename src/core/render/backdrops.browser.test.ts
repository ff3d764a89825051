/*
 * Checks the grids and the layer pool against a real canvas. The document grid is judged by spying
 * on calls to the context; the transparency grid and the layers by pixels read back, which show
 * the effect of transform, clip and alpha. The grid tests share one context, replaced before each
 * test so that no scale carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { drawDocumentGrid, drawTransparencyGrid } from './document-grid';
import { LayerPool } from './offscreen-layers';

let context: CanvasRenderingContext2D;

beforeEach(() => {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 200;
  context = canvas.getContext('2d')!;
});

const pixel = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data];

/** Returns the distances between the vertical lines of the grid. */
function gaps(zoom: number, grid: object): number[] {
  const spy = vi.spyOn(context, 'moveTo');
  drawDocumentGrid(context, { x: -10, y: 0, w: 100 / zoom, h: 100 / zoom }, zoom, grid, 'lines', '#000');
  // Horizontal lines start at the left edge, x = -10, and vertical ones at the top, y = 0, so only
  // vertical lines remain.
  const places = spy.mock.calls.filter(([x, y]) => y === 0 && x !== -10).map(([x]) => x);
  spy.mockRestore();
  const sorted = [...new Set(places)].sort((a, b) => a - b);
  return [...new Set(sorted.slice(1).map((x, i) => x - sorted[i]))];
}

// 72 / 8 gives 9 points. At zoom 0.05 those are 0.45 pixels, so the step doubles four times to 144
// points, or 7.2 pixels. Unusable values fall back to 72 and 8; the string '4' doesn't count as a
// number, or the gap would be 18.
test.each([
  [1, { spacing: 72, subdivisions: 8 }, 9],
  [0.05, { spacing: 72, subdivisions: 8 }, 144],
  [1, { spacing: 0, subdivisions: 8 }, 9],
  [1, { spacing: 72, subdivisions: Number.NaN }, 9],
  [1, { spacing: -5, subdivisions: '4' }, 9],
  [1, { spacing: 80, subdivisions: 1e12 }, (80 / 1e12) * 2 ** 37],
])('at zoom %d a grid of %o has lines %d points apart', (zoom, grid, gap) => {
  const [first, ...others] = gaps(zoom, grid);
  expect(first).toBeCloseTo(gap, 5);
  for (const other of others) expect(other).toBeCloseTo(gap, 5);
});

test('dots are larger where two major lines cross', () => {
  const spy = vi.spyOn(context, 'rect');
  drawDocumentGrid(
    context,
    { x: 0, y: 0, w: 20, h: 20 },
    1,
    { spacing: 20, subdivisions: 2 },
    'dots',
    '#000',
  );
  // Dots stand at 0, 10 and 20 in both directions. Only the four corners are on two major lines.
  expect(spy.mock.calls.map(([, , side]) => side)).toEqual([3, 1.5, 3, 1.5, 1.5, 1.5, 3, 1.5, 3]);
});

test('transparency shows as squares of one size on screen, however large the artboard', () => {
  const settings = { size: 8, color1: '#ffffff', color2: '#ff0000' };
  context.scale(2, 2);
  const visible = { x: 0, y: 0, w: 100, h: 100 };
  drawTransparencyGrid(context, { x: 5, y: 5, w: 50, h: 50 }, visible, 2, settings);
  const [white, red] = [
    [255, 255, 255, 255],
    [255, 0, 0, 255],
  ];
  // The artboard starts at pixel 5 * 2 = 10, so the first square ends at 18.
  expect([pixel(11, 11), pixel(17, 11), pixel(19, 11), pixel(19, 19)]).toEqual([white, white, red, white]);
  expect(pixel(112, 20)[3]).toBe(0);
  const huge = { x: -8_000_000, y: -8_000_000, w: 16_000_000, h: 16_000_000 };
  drawTransparencyGrid(context, huge, visible, 2, settings);
  expect([pixel(1, 1), pixel(7, 1), pixel(9, 1), pixel(9, 9)]).toEqual([white, white, red, white]);
});

test('layers are shared by size, come back empty, and are kept up to a limit', () => {
  const pool = new LayerPool(64 * 64 * 4 * 3);
  const first = pool.acquire(10, 60);
  expect([first.canvas.width, first.canvas.height]).toEqual([64, 64]);
  first.context.translate(5, 5);
  first.context.clip(new Path2D());
  first.context.globalAlpha = 0.2;
  pool.release(first);
  const again = pool.acquire(64, 1);
  expect(again).toBe(first);
  // A leftover translation, empty clip or alpha would keep pixel (2, 2) from becoming opaque.
  again.context.fillRect(0, 0, 64, 64);
  expect(again.context.getImageData(2, 2, 1, 1).data[3]).toBe(255);
  pool.release(again);
  expect(pool.acquire(5, 5).context.getImageData(2, 2, 1, 1).data[3]).toBe(0);
  const many = Array.from({ length: 5 }, () => pool.acquire(1, 1));
  for (const layer of many) pool.release(layer);
  // The limit has room for three layers of 64 by 64 at four bytes a pixel, so the two released
  // first are shrunk to nothing.
  expect(many.map(layer => layer.canvas.width)).toEqual([0, 0, 64, 64, 64]);
});
