import type { RasterImage } from '../../base/raster-image';

/** How much of each pixel is subject, from 0 to 255, with an edge that is softened by one pixel on either side. */
export function matteFromMask(mask: Uint8Array, width: number, height: number, smooth = true): Uint8Array {
  const matte = mask.map(kept => 255 * kept);
  if (!smooth) return matte;
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++) {
      let [sum, count] = [0, 0];
      for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++)
        for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++, count++)
          sum += mask[row * width + column];
      if (sum && sum < count) matte[i] = Math.round((255 * sum) / count);
    }
  return matte;
}

/** How far from the edge, in pixels of the mask, the background still shines into the subject's colours. */
const EDGE = 4;

/**
 * For the pixels around the edge of the subject, the nearest one well inside it, from which they take their colour: their
 * own is half background, and would show as an outline on any other ground. All others, and those of fine hair that has no
 * inside, stand for themselves.
 */
function insideOfEdge(mask: Uint8Array, width: number, height: number): Int32Array {
  const nearest = new Int32Array(mask.length).fill(-1);
  let rim: number[] = [];
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++) {
      if (!mask[i]) continue;
      let isInside = true;
      let isRim = false;
      for (let dy = -2; dy <= 2; dy++)
        for (let dx = -2; dx <= 2; dx++) {
          const [column, row] = [x + dx, y + dy];
          if (column < 0 || row < 0 || column >= width || row >= height || mask[row * width + column])
            continue;
          isRim = true;
          if (Math.max(Math.abs(dx), Math.abs(dy)) < 2) isInside = false;
        }
      if (!isInside) continue;
      nearest[i] = i;
      if (isRim) rim.push(i);
    }
  for (let step = 0; step < EDGE && rim.length; step++) {
    const next: number[] = [];
    for (const from of rim) {
      const x = from % width;
      for (const dx of [0, -1, 1])
        for (const dy of [0, -1, 1]) {
          const at = from + dy * width + dx;
          if (x + dx < 0 || x + dx >= width || at < 0 || at >= mask.length || nearest[at] >= 0) continue;
          nearest[at] = nearest[from];
          next.push(at);
        }
    }
    rim = next;
  }
  return nearest.map((inside, i) => (inside < 0 ? i : inside));
}

/** A copy of the picture, of whatever size, in which only the subject shows. Pauses after some rows. */
export function* cutOut(
  photo: RasterImage,
  mask: Uint8Array,
  size: { width: number; height: number },
  smooth: boolean,
): Generator<void, RasterImage> {
  const { width, height } = photo;
  const data = photo.data.slice();
  const matte = matteFromMask(mask, size.width, size.height, smooth);
  const inside = insideOfEdge(mask, size.width, size.height);
  const columns = places(width, size.width);
  const rows = places(height, size.height);
  const pixels = new Uint32Array(data.buffer);
  const source = new Uint32Array(photo.data.buffer, photo.data.byteOffset, width * height);
  for (let y = 0, i = 0; y < height; y++) {
    const upper = rows.first[y] * size.width;
    const lower = rows.second[y] * size.width;
    const down = rows.share[y];
    if (y % 64 === 63) yield;
    for (let x = 0; x < width; x++, i++) {
      const [left, right, across] = [columns.first[x], columns.second[x], columns.share[x]];
      const [a, b, c, d] = [
        matte[upper + left],
        matte[upper + right],
        matte[lower + left],
        matte[lower + right],
      ];
      // Nearly all of a photo is either subject or background.
      if (a === b && a === c && a === d && (a === 0 || a === 255)) {
        if (!a) data[4 * i + 3] = 0;
        continue;
      }
      const above = a + (b - a) * across;
      const below = c + (d - c) * across;
      const kept = above + (below - above) * down;
      if (kept > 0) {
        const at = rows.own[y] * size.width + columns.own[x];
        const from = inside[at];
        if (from !== at) {
          // The same place within that pixel of the mask, where the picture has several for each.
          const dx = Math.round((((from % size.width) - columns.own[x]) * width) / size.width);
          const dy = Math.round(((Math.floor(from / size.width) - rows.own[y]) * height) / size.height);
          const column = Math.min(width - 1, Math.max(0, x + dx));
          pixels[i] = source[Math.min(height - 1, Math.max(0, y + dy)) * width + column];
        }
      }
      data[4 * i + 3] = (photo.data[4 * i + 3] * kept) / 255;
    }
  }
  return { width, height, data };
}

/** For each pixel along a side the two of the mask that it lies between, how near to the second, and the one it is in. */
function places(count: number, old: number) {
  const [first, second, own] = [0, 1, 2].map(() => new Int32Array(count));
  const share = new Float32Array(count);
  for (let i = 0; i < count; i++) {
    const place = Math.min(old - 1, Math.max(0, ((i + 0.5) * old) / count - 0.5));
    first[i] = Math.floor(place);
    second[i] = Math.min(old - 1, first[i] + 1);
    share[i] = place - first[i];
    own[i] = Math.min(old - 1, Math.floor(((i + 0.5) * old) / count));
  }
  return { first, second, share, own };
}
