import { keepLatest } from '../../base/keep-latest';
import { unit } from '../../engines/color/icc/color-math';

/**
 * A color lookup table with regular sample points, in which red varies fastest. Has four bytes per color,
 * like a texture. For conversions with three outputs, the fourth byte is 255.
 */
export interface LutTexture {
  /** Sample points per channel. */
  n: number;
  readonly data: Uint8Array<ArrayBuffer>;
}

const MOST = 16;
const kept = new Map<string, LutTexture>();

/**
 * Creates a lookup table, or returns the cached one for the same key. The conversion is sampled when the data
 * is first read.
 */
export function lutTexture3d(key: string | null, n: number, convert: Convert): LutTexture {
  const known = key === null ? undefined : kept.get(key);
  if (known) return known;
  // Created on demand, since only the GPU reads it.
  let data: LutTexture['data'] | undefined;
  const texture: LutTexture = {
    n,
    get data() {
      return (data ??= pointsOf(n, convert));
    },
  };
  return key === null ? texture : keepLatest(kept, key, texture, MOST);
}

type Convert = (rgb: number[], out?: number[]) => ArrayLike<number>;

function pointsOf(n: number, convert: Convert): LutTexture['data'] {
  const data = new Uint8Array(4 * n ** 3);
  const last = n - 1;
  const rgb = [0, 0, 0];
  const out = [0, 0, 0, 1];
  let at = 0;
  for (let blue = 0; blue < n; blue++)
    for (let green = 0; green < n; green++)
      for (let red = 0; red < n; red++, at += 4) {
        rgb[0] = red / last;
        rgb[1] = green / last;
        rgb[2] = blue / last;
        const values = convert(rgb, out);
        for (let i = 0; i < 3; i++) data[at + i] = Math.round(unit(values[i]) * 255);
        data[at + 3] = values.length > 3 ? Math.round(unit(values[3]) * 255) : 255;
      }
  return data;
}
