import { UserError } from '../../base/user-error';
import { labToSrgb } from '../color/icc/color-math';
import { TOO_LARGE, withCodecEngine } from './codec-engine';
import { type Jp2Header, readJp2Header } from './jpeg2000/boxes';
import { type Codestream, readCodestream } from './jpeg2000/codestream';
import { decodeJpxTile } from './jpeg2000/decode-tile';
import { packedHeaders } from './jpeg2000/packed-headers';
import { MOST_BLOCKS } from './jpeg2000/tile';
import { MOST_PIXELS } from './limits';

export interface JpxPicture {
  width: number;
  height: number;
  /** Bytes per pixel. */
  comps: number;
  data: Uint8Array<ArrayBuffer>;
  colorSpace: 'rgb' | 'gray' | 'cmyk';
  /** Whether the last byte of a pixel is its opacity. */
  alpha: boolean;
}

export interface JpxOptions {
  /** Whether samples are indexes into a palette elsewhere, and must not be changed. */
  isIndexed?: boolean;
}

/**
 * Decodes a JPEG 2000 file or a bare codestream. `loadCodecEngine` has to be called first. Uses as much as
 * possible of damaged or incomplete data.
 */
export function decodeJPX(bytes: Uint8Array, { isIndexed = false }: JpxOptions = {}): JpxPicture {
  const isBare = bytes[0] === 0xff && bytes[1] === 0x4f;
  const jp2 = isBare ? null : readJp2Header(bytes);
  const codestream = readCodestream(bytes, jp2?.start ?? 0, jp2?.end ?? bytes.length);
  const { left, top, right, bottom, components } = codestream.size;
  const width = right - left;
  const height = bottom - top;
  const count = components.length;
  if (!(width > 0 && height > 0)) throw new UserError('This picture has no size.');
  if (width * height > MOST_PIXELS || width * height * count > 4 * MOST_PIXELS)
    throw new UserError(TOO_LARGE);
  const samples = withCodecEngine(engine => {
    const target = { at: engine.take(width * height * count), width };
    const packed = packedHeaders(codestream);
    const room = { blocks: MOST_BLOCKS };
    for (const tile of codestream.tiles.values())
      decodeJpxTile(engine, bytes, codestream, tile, packed.get(tile.index) ?? null, room, target);
    return new Uint8Array(engine.memory.buffer, target.at, width * height * count).slice();
  });
  if (isIndexed) storedNumbers(samples, components);
  return { width, height, ...colorsOf(samples, width * height, codestream, isIndexed ? null : jp2) };
}

/** Converts samples with less than 8 bits from 0 to 255 back to their original numbers. */
function storedNumbers(samples: Uint8Array, components: Codestream['size']['components']): void {
  components.forEach(({ bits }, component) => {
    if (bits >= 8) return;
    const share = (2 ** bits - 1) / 255;
    for (let i = component; i < samples.length; i += components.length)
      samples[i] = Math.round(samples[i] * share);
  });
}

type Colors = Pick<JpxPicture, 'comps' | 'data' | 'colorSpace' | 'alpha'>;

/** A channel of the result: a component, whose values may have to be looked up in a table. */
interface Channel {
  component: number;
  table: Uint8Array | null;
}

/** Puts the channels into their order, and converts them to common color spaces. */
function colorsOf(
  samples: Uint8Array<ArrayBuffer>,
  pixels: number,
  { size }: Codestream,
  jp2: Jp2Header | null,
): Colors {
  const count = size.components.length;
  let channels = channelsOf(size.components, jp2);
  const defined = jp2?.definitions ?? [];
  const ofType = (isColor: boolean) =>
    defined
      .filter(({ type, channel }) => (isColor ? type === 0 : type === 1 || type === 2) && channels[channel])
      .sort((a, b) => (isColor ? a.association - b.association : 0))
      .map(({ channel }) => channels[channel]);
  const opacity = ofType(false).slice(0, 1);
  const ordered = [...ofType(true), ...opacity];
  let alpha = opacity.length > 0;
  if (ordered.length) channels = ordered;

  const isInOrder =
    channels.length === count && channels.every(({ component, table }, i) => component === i && !table);
  const data = isInOrder ? samples : gather(samples, pixels, count, channels);
  const comps = channels.length;
  let space = jp2?.colorSpace ?? null;
  if (space === 'sycc' || space === 'lab') {
    if (comps >= 3) (space === 'lab' ? labToColor : lightToColor)(data, comps);
    space = 'rgb';
  }
  const colors = comps - (alpha ? 1 : 0);
  // Some files state a color space for which they have too few components.
  const colorSpace =
    (space === 'rgb' && colors >= 3) || space === 'gray' || (space === 'cmyk' && colors >= 4)
      ? space
      : colors >= 4
        ? 'cmyk'
        : colors === 3
          ? 'rgb'
          : 'gray';
  alpha ||= (colorSpace === 'rgb' && comps === 4) || (colorSpace === 'gray' && comps === 2);
  return { comps, data, colorSpace, alpha };
}

function channelsOf(components: readonly { bits: number }[], jp2: Jp2Header | null): Channel[] {
  const plain = components.map((_, component): Channel => ({ component, table: null }));
  const { palette, mapping } = jp2 ?? {};
  if (!palette?.length || !mapping) return plain;
  const mapped = mapping
    .filter(({ component }) => component < components.length)
    .map(({ component, isLookedUp, column }): Channel => {
      if (!isLookedUp) return { component, table: null };
      const most = 2 ** components[component].bits - 1;
      const table = Uint8Array.from({ length: 256 }, (_, value) => {
        const entry = palette[Math.min(Math.round((value / 255) * most), palette.length - 1)];
        return Math.round((entry[column] ?? 0) * 255);
      });
      return { component, table };
    });
  return mapped.length ? mapped : plain;
}

function gather(
  samples: Uint8Array,
  pixels: number,
  count: number,
  channels: readonly Channel[],
): Uint8Array<ArrayBuffer> {
  const data = new Uint8Array(pixels * channels.length);
  channels.forEach(({ component, table }, c) => {
    for (let from = component, to = c; to < data.length; from += count, to += channels.length)
      data[to] = table ? table[samples[from]] : samples[from];
  });
  return data;
}

/** Converts brightness and two color differences to RGB. */
function lightToColor(data: Uint8Array, step: number): void {
  const color = new Uint8ClampedArray(3);
  for (let i = 0; i + 2 < data.length; i += step) {
    const [light, blue, red] = [data[i], data[i + 1] - 128, data[i + 2] - 128];
    color[0] = light + 1.402 * red;
    color[1] = light - 0.34413 * blue - 0.71414 * red;
    color[2] = light + 1.772 * blue;
    data.set(color, i);
  }
}

/** Converts L*a*b* to RGB. Reuses the last color, since neighbors are often equal. */
function labToColor(data: Uint8Array, step: number): void {
  let last = -1;
  let color: readonly number[] = [];
  for (let i = 0; i + 2 < data.length; i += step) {
    const key = (data[i] << 16) | (data[i + 1] << 8) | data[i + 2];
    if (key !== last) color = labToSrgb((data[i] / 255) * 100, data[i + 1] - 128, data[i + 2] - 128);
    last = key;
    data.set(color, i);
  }
}
