import type { DeviceRect } from '../core/render/draw-hooks';

/**
 * Where shapes share a border, each covers a part of the pixels along it, and painted over each other they leave a
 * see-through line. In print and on coloured pages the ground would shine through it.
 */

/** How opaque a pixel is at least when six equal parts of it were painted over each other. */
const LEAST_ALPHA = 0.66 * 255;
/** What parts of a pixel add up to at least when they cover it: edges are drawn to a few hundredths of a pixel. */
const WHOLE = 244;
/** The most pixels across a joint, where several meet. */
const WIDEST = 3;
/** Only the squares of this side in which there may be joints are drawn again, side by side up to so many pixels. */
const SQUARE = 256;
const LONGEST = 2048;
/** Every so many lines and columns tell where that is: hardly any joints cross none of them. */
const EVERY = 32;

type Direction = readonly [dx: number, dy: number];
const ACROSS: Direction = [1, 0];
const DOWN: Direction = [0, 1];

/** Paints the artwork of a part of the picture into a context that is as large as the part. */
type DrawPart = (context: CanvasRenderingContext2D, part: DeviceRect) => void;

/** The parts of a picture in which there may be joints. */
export function partsWithJoints(picture: HTMLCanvasElement): DeviceRect[] {
  const { width, height } = picture;
  if (width <= SQUARE || height <= SQUARE) return [{ x: 0, y: 0, w: width, h: height }];
  // The last ones reach to the border: in a narrow rest hardly any line or column would look for joints.
  const across = Math.floor(width / SQUARE);
  const down = Math.floor(height / SQUARE);
  const squares = new Uint8Array(across * down);
  const mark = (x: number, y: number) => {
    const row = Math.min(down - 1, Math.floor(y / SQUARE));
    squares[Math.min(across - 1, Math.floor(x / SQUARE)) + row * across] = 1;
  };
  const lines = everySoMany(picture, 1, EVERY);
  for (const i of thinPlaces(lines, [ACROSS])) mark(i % lines.width, Math.floor(i / lines.width) * EVERY);
  const columns = everySoMany(picture, EVERY, 1);
  for (const i of thinPlaces(columns, [DOWN]))
    mark((i % columns.width) * EVERY, Math.floor(i / columns.width));
  const parts: DeviceRect[] = [];
  squares.forEach((isMarked, i) => {
    if (!isMarked) return;
    const [column, row] = [i % across, Math.floor(i / across)];
    const [x, y] = [column * SQUARE, row * SQUARE];
    const w = column === across - 1 ? width - x : SQUARE;
    const h = row === down - 1 ? height - y : SQUARE;
    const last = parts.at(-1);
    if (last?.y === y && last.x + last.w === x && last.w < LONGEST) last.w += w;
    else parts.push({ x, y, w, h });
  });
  return parts;
}

/** Makes the joints in a part of a picture opaque. */
export function closeJoints(picture: HTMLCanvasElement, part: DeviceRect, draw: DrawPart): void {
  const context = picture.getContext('2d')!;
  const seen = withMargin(part, picture);
  const pixels = context.getImageData(seen.x, seen.y, seen.w, seen.h);
  const thin = thinPlaces(pixels, [ACROSS, DOWN, [1, 1], [1, -1]]);
  if (!thin.length) return;
  // Parts that are added up make whole pixels of joints, but not of gaps, of thin lines and of what is see-through.
  const { w: width, h: height } = seen;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const sum = canvas.getContext('2d', { willReadFrequently: true })!;
  sum.globalCompositeOperation = 'lighter';
  draw(sum, seen);
  const covered = sum.getImageData(0, 0, width, height).data;
  const joints = new ImageData(width, height);
  for (const i of thin) {
    if (covered[4 * i + 3] < WHOLE) continue;
    joints.data.set(pixels.data.subarray(4 * i, 4 * i + 3), 4 * i);
    joints.data[4 * i + 3] = 255;
  }
  sum.putImageData(joints, 0, 0);
  context.drawImage(canvas, seen.x, seen.y);
}

/** One of so many columns and lines of a picture, as they are. */
function everySoMany(picture: HTMLCanvasElement, columns: number, lines: number): ImageData {
  const width = Math.max(1, Math.floor(picture.width / columns));
  const height = Math.max(1, Math.floor(picture.height / lines));
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
  context.imageSmoothingEnabled = false;
  context.drawImage(picture, 0, 0, width * columns, height * lines, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/** The part with what lies around it, so that joints along its border are found, too. */
function withMargin({ x, y, w, h }: DeviceRect, { width, height }: HTMLCanvasElement): DeviceRect {
  const [left, top] = [Math.max(0, x - WIDEST), Math.max(0, y - WIDEST)];
  return {
    ...{ x: left, y: top },
    w: Math.min(width, x + w + WIDEST) - left,
    h: Math.min(height, y + h + WIDEST) - top,
  };
}

/** The pixels that are nearly opaque and lie between opaque ones, in one of the directions. */
function thinPlaces({ data, width, height }: ImageData, directions: readonly Direction[]): number[] {
  const found: number[] = [];
  const reachesOpaque = (x: number, y: number, dx: number, dy: number): boolean => {
    for (let i = 1; i <= WIDEST; i++) {
      const [atX, atY] = [x + i * dx, y + i * dy];
      if (atX < 0 || atY < 0 || atX >= width || atY >= height) return false;
      const alpha = data[4 * (atX + atY * width) + 3];
      if (alpha === 255) return true;
      if (alpha < LEAST_ALPHA) return false;
    }
    return false;
  };
  for (let i = 0, count = width * height; i < count; i++) {
    const alpha = data[4 * i + 3];
    if (alpha === 255 || alpha < LEAST_ALPHA) continue;
    const [x, y] = [i % width, Math.floor(i / width)];
    if (directions.some(([dx, dy]) => reachesOpaque(x, y, dx, dy) && reachesOpaque(x, y, -dx, -dy)))
      found.push(i);
  }
  return found;
}
