import { getOrMake } from '../../base/get-or-make';

const FIXED: Readonly<Record<number, string>> = {
  1: '#ff0000',
  2: '#ffff00',
  3: '#00ff00',
  4: '#00ffff',
  5: '#0000ff',
  6: '#ff00ff',
  // White on the dark screens of CAD programs, black on paper.
  7: '#000000',
  8: '#808080',
  9: '#c0c0c0',
  250: '#333333',
  251: '#505050',
  252: '#696969',
  253: '#828282',
  254: '#bebebe',
  255: '#ffffff',
};

const BRIGHTNESS = [1, 0.8, 0.6, 0.5, 0.3];

/** Returns the color of an index in the format's fixed palette (ACI). */
export function aciColor(index: number): string {
  if (!(index >= 10 && index <= 249)) return FIXED[index] ?? '#000000';
  const hue = Math.floor((index - 10) / 10) * 15;
  const value = BRIGHTNESS[Math.floor((index % 10) / 2)];
  const chroma = index % 2 ? value / 2 : value;
  const channel = (turn: number): number => {
    const k = (turn + hue / 60) % 6;
    return value - chroma * Math.max(0, Math.min(k, 4 - k, 1));
  };
  return hexColor([5, 3, 1].map(turn => Math.floor(channel(turn) * 255 + 0.5)));
}

/** Returns the color in the low 24 bits of a number. */
export function trueColor(value: number): string {
  return hexColor([(value >> 16) & 255, (value >> 8) & 255, value & 255]);
}

/** Returns the opacity for a transparency value; null if the value refers to the layer or block. */
export function opacityOf(transparency: number): number | null {
  return transparency >>> 24 === 2 ? (transparency & 255) / 255 : null;
}

/** Returns the transparency value for an opacity. */
export function transparencyOf(opacity: number): number {
  return 0x2000000 + Math.round(opacity * 255);
}

const hexColor = (channels: number[]): string =>
  `#${channels.map(channel => channel.toString(16).padStart(2, '0')).join('')}`;

/** Converts "#rrggbb" to a number; black for any other value. */
export function colorToInt24(color: string): number {
  return Number.parseInt(/^#([\da-f]{6})$/i.exec(color)?.[1] ?? '0', 16);
}

let palette: number[] | undefined;
const nearest = new Map<string, number>();

/**
 * Returns the index of the closest palette color. Black and white are both 7, which is visible on any
 * background.
 */
export function nearestAci(color: string): number {
  return getOrMake(nearest, color, () => findNearest(colorToInt24(color)));
}

function findNearest(wanted: number): number {
  const channels = (value: number) => [value >> 16, (value >> 8) & 255, value & 255];
  const [r, g, b] = channels(wanted);
  if (r < 16 && g < 16 && b < 16) return 7;
  palette ??= Array.from({ length: 255 }, (_, i) => colorToInt24(aciColor(i + 1)));
  let best = 0;
  let least = Number.POSITIVE_INFINITY;
  for (const [i, each] of palette.entries()) {
    const [pr, pg, pb] = channels(each);
    const distance = (pr - r) ** 2 + (pg - g) ** 2 + (pb - b) ** 2;
    if (distance < least) [best, least] = [i + 1, distance];
  }
  return best === 255 ? 7 : best;
}
