import type { DeviceRect } from '../core/render/draw-hooks';

/**
 * Closes joints: the see-through lines between shapes that share a border. Antialiasing covers each pixel
 * there only partly, and painted over each other, the parts don't add up. The background would shine through
 * in print and on colored pages.
 */

/** The minimum alpha of a joint pixel that is covered by up to six equal parts: 1 - (5 / 6) ** 6 is 0.665. */
const LEAST_ALPHA = 0.66 * 255;
/**
 * The minimum sum of the parts of a fully covered pixel. Lower than 255, since edges are imprecise by a few
 * hundredths of a pixel.
 */
const WHOLE = 238;
/** The maximum width of a joint in pixels, for places where several meet. */
const WIDEST = 3;
/**
 * Only squares of this size that may contain joints are drawn again. Adjacent squares are combined up to
 * `LONGEST` pixels.
 */
const SQUARE = 256;
const LONGEST = 2048;
/**
 * The interval of the lines and columns that are searched for joints. Hardly any joint lies completely
 * between them.
 */
const EVERY = 32;
/**
 * If shapes are hardly larger than pixels, most pixels are joints. Such parts are drawn this many times
 * larger and scaled down.
 */
const TIMES = 4;
/** The share of joint pixels above which a part is drawn larger. */
const MANY = 1 / 16;
/**
 * The maximum difference between two sides that count as alike, and between them and their joint, for it to
 * take their color.
 */
const ALIKE = 12;
const LIKE_SIDES = 28;
/** The minimum alpha of a pixel that is covered by any number of equal parts: slightly below 1 - 1 / e. */
const CROWDED_ALPHA = 0.62 * 255;

type Direction = readonly [dx: number, dy: number];
const ACROSS: Direction = [1, 0];
const DOWN: Direction = [0, 1];
const ALL_WAYS: readonly Direction[] = [ACROSS, DOWN, [1, 1], [1, -1]];

/** Draws a part of the artwork into a context with the size of that part, or `times` as large. */
type DrawPart = (context: CanvasRenderingContext2D, part: DeviceRect, times: number) => void;

/** Returns the parts of an image that may contain joints. */
export function partsWithJoints(picture: HTMLCanvasElement): DeviceRect[] {
  const { width, height } = picture;
  if (width <= SQUARE || height <= SQUARE) return [{ x: 0, y: 0, w: width, h: height }];
  // The last squares extend to the border, since a narrow remainder would contain hardly any searched line.
  const across = Math.floor(width / SQUARE);
  const down = Math.floor(height / SQUARE);
  const squares = new Uint8Array(across * down);
  const mark = (x: number, y: number) => {
    const row = Math.min(down - 1, Math.floor(y / SQUARE));
    squares[Math.min(across - 1, Math.floor(x / SQUARE)) + row * across] = 1;
  };
  const lines = everySoMany(picture, 1, EVERY);
  for (const i of [...thinPlaces(lines, [ACROSS]).places, ...unevenPlaces(lines)])
    mark(i % lines.width, Math.floor(i / lines.width) * EVERY);
  const columns = everySoMany(picture, EVERY, 1);
  for (const i of thinPlaces(columns, [DOWN]).places)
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

/** Makes the joints in a part of an image opaque. */
export function closeJoints(picture: HTMLCanvasElement, part: DeviceRect, draw: DrawPart): void {
  const context = picture.getContext('2d')!;
  const seen = withMargin(part, picture);
  const pixels = context.getImageData(seen.x, seen.y, seen.w, seen.h);
  const thin = thinPlaces(pixels, ALL_WAYS);
  const many = MANY * seen.w * seen.h;
  if (!thin.places.length && unevenPlaces(pixels).length < many) return;
  // Adding up the partial coverage fills joints completely, but not gaps, thin lines or translucent artwork.
  const { w: width, h: height } = seen;
  const sum = newContext(width, height);
  sum.globalCompositeOperation = 'lighter';
  draw(sum, seen, 1);
  const covered = sum.getImageData(0, 0, width, height).data;
  const joints = new ImageData(width, height);
  thin.places.forEach((i, n) => {
    if (covered[4 * i + 3] < WHOLE) return;
    joints.data.set(pixels.data.subarray(4 * i, 4 * i + 3), 4 * i);
    joints.data[4 * i + 3] = 255;
    takeAfterSides(joints.data, i, pixels.data, thin.sides[n], pixels.data[4 * i + 3]);
  });
  const left: number[] = [];
  for (let i = 3; i < covered.length; i += 4)
    if (covered[i] >= WHOLE && isFaint(pixels.data[i]) && !joints.data[i]) left.push(i);
  if (left.length > many) {
    const { data } = drawnLarger(seen, draw);
    for (const i of left) {
      // Translucent artwork stays translucent at any size.
      if (data[i] - pixels.data[i] < (255 - pixels.data[i]) / 2) continue;
      joints.data.set(data.subarray(i - 3, i), i - 3);
      joints.data[i] = 255;
    }
  }
  sum.putImageData(joints, 0, 0);
  context.drawImage(sum.canvas, seen.x, seen.y);
}

/**
 * Thin lines of nearly opaque pixels, by index, with the nearest opaque pixels on both sides. -1 means beyond
 * the border.
 */
interface Thin {
  places: number[];
  sides: (readonly [before: number, after: number])[];
}

/** The joints of an image with the alpha of each pixel. */
export interface Joints extends Thin {
  alphas: number[];
}

/**
 * Finds the joints in an image without a background. They are also the joints in other images of the same
 * artwork.
 */
export function findJoints(picture: HTMLCanvasElement, part: DeviceRect, draw: DrawPart): Joints {
  const seen = withMargin(part, picture);
  const pixels = picture.getContext('2d')!.getImageData(seen.x, seen.y, seen.w, seen.h);
  const joints: Joints = { places: [], sides: [], alphas: [] };
  const thin = thinPlaces(pixels, ALL_WAYS);
  if (!thin.places.length) return joints;
  const sum = newContext(seen.w, seen.h);
  sum.globalCompositeOperation = 'lighter';
  draw(sum, seen, 1);
  const covered = sum.getImageData(0, 0, seen.w, seen.h).data;
  const inPicture = (i: number) =>
    i < 0 ? i : seen.x + (i % seen.w) + (seen.y + Math.floor(i / seen.w)) * picture.width;
  thin.places.forEach((i, n) => {
    const [x, y] = [seen.x + (i % seen.w), seen.y + Math.floor(i / seen.w)];
    const isOwn = x >= part.x && y >= part.y && x < part.x + part.w && y < part.y + part.h;
    if (!isOwn || covered[4 * i + 3] < WHOLE) return;
    const [before, after] = thin.sides[n];
    joints.places.push(inPicture(i));
    joints.sides.push([inPicture(before), inPicture(after)]);
    joints.alphas.push(pixels.data[4 * i + 3] / 255);
  });
  return joints;
}

/** Removes the background color that shines through joints. */
export function removeGround(data: Uint8ClampedArray, ground: Uint8ClampedArray, joints: Joints): void {
  joints.places.forEach((place, i) => {
    const alpha = joints.alphas[i];
    for (let channel = 0; channel < 3; channel++) {
      const at = 4 * place + channel;
      data[at] = (data[at] - (1 - alpha) * ground[channel]) / alpha;
    }
    takeAfterSides(data, place, data, joints.sides[i], 255 * alpha);
  });
}

/**
 * Gives a joint the color of its sides if these look alike. Otherwise shadows would be darker there, as they
 * are on translucent artwork. What differs by more than shows through the joint is a thin line, and stays.
 */
function takeAfterSides(
  data: Uint8ClampedArray,
  place: number,
  around: Uint8ClampedArray,
  [before, after]: Thin['sides'][number],
  alpha: number,
): void {
  const [one, other] = [before < 0 ? after : before, after < 0 ? before : after];
  if (one < 0) return;
  const most = Math.min(LIKE_SIDES, 255 - alpha);
  for (let channel = 0; channel < 3; channel++) {
    const [a, b] = [around[4 * one + channel], around[4 * other + channel]];
    if (Math.abs(a - b) > ALIKE || Math.abs(data[4 * place + channel] - (a + b) / 2) > most) return;
  }
  for (let channel = 0; channel < 3; channel++)
    data[4 * place + channel] = (around[4 * one + channel] + around[4 * other + channel]) / 2;
}

/** Draws a part at a larger size, closes its joints there, and scales it down by averaging. */
function drawnLarger(part: DeviceRect, draw: DrawPart): ImageData {
  const { w, h } = part;
  let large = newContext(TIMES * w, TIMES * h);
  draw(large, part, TIMES);
  large.resetTransform();
  const whole = { x: 0, y: 0, w: TIMES * w, h: TIMES * h };
  closeJoints(large.canvas, whole, (context, _, times) => {
    // Shapes that are still as small as pixels are left unchanged.
    if (times === 1) draw(context, part, TIMES);
  });
  // Each halving averages four pixels into one.
  for (let times = TIMES / 2; times >= 1; times /= 2) {
    const half = newContext(times * w, times * h);
    half.drawImage(large.canvas, 0, 0, times * w, times * h);
    large.canvas.width = large.canvas.height = 0;
    large = half;
  }
  return large.getImageData(0, 0, w, h);
}

function newContext(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  return canvas.getContext('2d', { willReadFrequently: true })!;
}

/** Samples an image at regular columns and lines, without interpolation. */
function everySoMany(picture: HTMLCanvasElement, columns: number, lines: number): ImageData {
  const width = Math.max(1, Math.floor(picture.width / columns));
  const height = Math.max(1, Math.floor(picture.height / lines));
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
  context.imageSmoothingEnabled = false;
  context.drawImage(picture, 0, 0, width * columns, height * lines, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/** Adds a margin to a part, so that joints along its border are found. */
function withMargin({ x, y, w, h }: DeviceRect, { width, height }: HTMLCanvasElement): DeviceRect {
  const [left, top] = [Math.max(0, x - WIDEST), Math.max(0, y - WIDEST)];
  return {
    x: left,
    y: top,
    w: Math.min(width, x + w + WIDEST) - left,
    h: Math.min(height, y + h + WIDEST) - top,
  };
}

/** Returns the nearly opaque pixels that lie between opaque ones in any of the given directions. */
function thinPlaces({ data, width, height }: ImageData, directions: readonly Direction[]): Thin {
  const found: Thin = { places: [], sides: [] };
  const nextOpaque = (x: number, y: number, dx: number, dy: number): number | null => {
    for (let i = 1; i <= WIDEST; i++) {
      const [atX, atY] = [x + i * dx, y + i * dy];
      // Artwork is assumed to continue beyond the border.
      if (atX < 0 || atY < 0 || atX >= width || atY >= height) return -1;
      const place = atX + atY * width;
      const alpha = data[4 * place + 3];
      if (alpha === 255) return place;
      if (alpha < LEAST_ALPHA) return null;
    }
    return null;
  };
  for (let i = 0, count = width * height; i < count; i++) {
    const alpha = data[4 * i + 3];
    if (alpha === 255 || alpha < LEAST_ALPHA) continue;
    const [x, y] = [i % width, Math.floor(i / width)];
    for (const [dx, dy] of directions) {
      const before = nextOpaque(x, y, -dx, -dy);
      const after = before === null ? null : nextOpaque(x, y, dx, dy);
      if (before === null || after === null) continue;
      found.places.push(i);
      found.sides.push([before, after]);
      break;
    }
  }
  return found;
}

/**
 * Returns nearly opaque pixels that are a local minimum or maximum of alpha. Soft edges have none, since they
 * only rise or fall.
 */
function unevenPlaces({ data, width }: ImageData): number[] {
  const found: number[] = [];
  for (let i = 7; i < data.length - 4; i += 4) {
    const [before, alpha, after] = [data[i - 4], data[i], data[i + 4]];
    if (!isFaint(alpha) || !isFaint(before) || !isFaint(after)) continue;
    if ((alpha - before) * (alpha - after) > 0 && ((i - 3) / 4) % width) found.push((i - 3) / 4);
  }
  return found;
}

const isFaint = (alpha: number): boolean => alpha >= CROWDED_ALPHA && alpha < 255;
