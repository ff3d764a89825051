/** Blurs one channel of a picture: three box blurs in a row are all but a Gaussian, and as quick for any width. */
export function gaussianBlur(
  channel: Float32Array,
  w: number,
  h: number,
  sigmaX: number,
  sigmaY = sigmaX,
): Float32Array {
  let from = channel.slice();
  let to = new Float32Array(channel.length);
  const blur = (box: typeof blurRows, sigma: number, length: number): void => {
    if (!(sigma > 0.3) || length < 2) return;
    for (const radius of boxRadii(Math.min(sigma, length))) {
      if (radius < 1) continue;
      box(from, to, w, h, radius);
      [from, to] = [to, from];
    }
  };
  blur(blurRows, sigmaX, w);
  blur(blurColumns, sigmaY, h);
  return from;
}

/** The radii of the three boxes that together blur as widely as the Gaussian. */
function boxRadii(sigma: number): number[] {
  const variance = 12 * sigma * sigma;
  const width = Math.floor(Math.sqrt(variance / 3 + 1));
  const narrow = width % 2 ? width : width - 1;
  const count = Math.round((variance - 3 * narrow * narrow - 12 * narrow - 9) / (-4 * narrow - 4));
  return [0, 1, 2].map(pass => ((pass < count ? narrow : narrow + 2) - 1) / 2);
}

/** Each value becomes the average of those within the radius in its row. Beyond the ends the last value goes on. */
function blurRows(from: Float32Array, to: Float32Array, w: number, h: number, radius: number): void {
  const size = 2 * radius + 1;
  for (let y = 0; y < h; y++) {
    const first = y * w;
    const last = first + w - 1;
    let sum = from[first] * (radius + 1);
    for (let n = 1; n <= radius; n++) sum += from[Math.min(last, first + n)];
    for (let i = first; i <= last; i++) {
      to[i] = sum / size;
      sum += from[Math.min(last, i + radius + 1)] - from[Math.max(first, i - radius)];
    }
  }
}

/** The same for columns, but row by row as the memory lies. */
function blurColumns(from: Float32Array, to: Float32Array, w: number, h: number, radius: number): void {
  const size = 2 * radius + 1;
  const row = (y: number) => Math.min(h - 1, Math.max(0, y)) * w;
  const sums = new Float64Array(w);
  for (let n = -radius; n <= radius; n++) for (let x = 0, at = row(n); x < w; x++) sums[x] += from[at + x];
  for (let y = 0; y < h; y++) {
    const [enters, leaves] = [row(y + radius + 1), row(y - radius)];
    for (let x = 0, at = y * w; x < w; x++) {
      to[at + x] = sums[x] / size;
      sums[x] += from[enters + x] - from[leaves + x];
    }
  }
}
