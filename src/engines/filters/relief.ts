import { clamp01, luminance } from './mix-colors';
import type { PixelPlanes } from './pixel-planes';
import { unwrittenPlane } from './plane-memory';

const DIAGONAL = Math.SQRT1_2;

/** Light directions. The vectors point towards the light, with `y` down the page. */
export const LIGHT_DIRECTIONS = {
  bottom: { label: 'Bottom', x: 0, y: 1 },
  bottomLeft: { label: 'Bottom Left', x: -DIAGONAL, y: DIAGONAL },
  left: { label: 'Left', x: -1, y: 0 },
  topLeft: { label: 'Top Left', x: -DIAGONAL, y: -DIAGONAL },
  top: { label: 'Top', x: 0, y: -1 },
  topRight: { label: 'Top Right', x: DIAGONAL, y: -DIAGONAL },
  right: { label: 'Right', x: 1, y: 0 },
  bottomRight: { label: 'Bottom Right', x: DIAGONAL, y: DIAGONAL },
} as const;
export type Light = keyof typeof LIGHT_DIRECTIONS;

/** Returns the horizontal and vertical gradients of a channel, per pixel. */
export function slopes(channel: Float32Array, w: number, h: number): { gx: Float32Array; gy: Float32Array } {
  const gx = unwrittenPlane(channel.length);
  const gy = unwrittenPlane(channel.length);
  for (let y = 0, i = 0; y < h; y++) {
    const up = y ? -w : 0;
    const down = y < h - 1 ? w : 0;
    for (let x = 0; x < w; x++, i++) {
      const left = x ? -1 : 0;
      const right = x < w - 1 ? 1 : 0;
      const nw = channel[i + up + left];
      const ne = channel[i + up + right];
      const sw = channel[i + down + left];
      const se = channel[i + down + right];
      gx[i] = (ne + 2 * channel[i + right] + se - nw - 2 * channel[i + left] - sw) / 8;
      gy[i] = (sw + 2 * channel[i + down] + se - nw - 2 * channel[i + up] - ne) / 8;
    }
  }
  return { gx, gy };
}

/**
 * Returns the strength of edges in a channel. Measured per point, so that it doesn't depend on the
 * resolution.
 */
export function edgesOf(channel: Float32Array, w: number, h: number, k: number): Float32Array {
  const edges = unwrittenPlane(channel.length);
  const part = k / 8;
  for (let y = 0; y < h; y++) {
    const row = y * w;
    const above = Math.max(0, y - 1) * w;
    const below = Math.min(h - 1, y + 1) * w;
    // The weighted sum and the vertical difference of the columns on the left, here and on the right.
    let sum = channel[above] + 2 * channel[row] + channel[below];
    let drop = channel[below] - channel[above];
    let [sumLeft, dropLeft] = [sum, drop];
    for (let x = 0; x < w; x++) {
      const right = x < w - 1 ? x + 1 : x;
      const [top, bottom] = [channel[above + right], channel[below + right]];
      const sumRight = top + 2 * channel[row + right] + bottom;
      const dropRight = bottom - top;
      const gx = sumRight - sumLeft;
      const gy = dropLeft + 2 * drop + dropRight;
      edges[row + x] = Math.sqrt(gx * gx + gy * gy) * part;
      sumLeft = sum;
      dropLeft = drop;
      sum = sumRight;
      drop = dropRight;
    }
  }
  return edges;
}

/**
 * Returns the luminance for edge detection. Transparent areas count as another tone, as single-color text
 * would otherwise have no edges. The borders of photos don't count as edges.
 */
export function outlined(planes: PixelPlanes, { isPhoto }: { isPhoto: boolean }): Float32Array {
  return withSurroundings(planes, isPhoto ? 0 : 0.5);
}

/** Returns the luminance as a height map in which objects are higher than their surroundings. */
export function raised(planes: PixelPlanes, { isPhoto }: { isPhoto: boolean }): Float32Array {
  return withSurroundings(planes, isPhoto ? 0 : -0.5);
}

function withSurroundings(planes: PixelPlanes, tone: number): Float32Array {
  const light = luminance(planes);
  if (tone) for (let i = 0; i < light.length; i++) light[i] += (1 - planes.a[i]) * tone;
  return light;
}

/** Returns the shading of a height map in slanting light. Flat areas are 0.5. */
export function reliefShade(
  height: Float32Array,
  w: number,
  h: number,
  k: number,
  light: Light,
  strength: number,
): Float32Array {
  const { gx, gy } = slopes(height, w, h);
  const { x, y } = LIGHT_DIRECTIONS[light];
  const steep = strength * k * 4;
  for (let i = 0; i < gx.length; i++) {
    const nx = -gx[i] * steep;
    const ny = -gy[i] * steep;
    const lit = (nx * x + ny * y + 1) / (Math.sqrt(nx * nx + ny * ny + 1) * Math.SQRT2);
    gx[i] = clamp01(0.5 + (lit - DIAGONAL) * 1.6);
  }
  return gx;
}
