/*
 * Parses the headers of a JPEG 2000 codestream into plain objects, without decoding samples.
 * `readCodestream` walks the marker segments and gives each one it uses to `readSize` or
 * `readMarker` through a `HeaderReader` that can't read past that segment. The size has to come
 * before the other headers and the tiles, because they are skipped or end the loop without it. The
 * picture and its tiles share the `Header` shape, so `readMarker` fills either. For the packets
 * themselves, only positions are kept.
 */
import { UserError } from '../../../base/user-error';

/** The reason why a JPEG 2000 file can't be decoded. */
export class JpxError extends UserError {}

export interface Component {
  bits: number;
  /** How many positions on the grid a sample covers. */
  dx: number;
  dy: number;
}

/** The position of the picture on the grid, and its tiles. */
export interface Size {
  right: number;
  bottom: number;
  left: number;
  top: number;
  tileWidth: number;
  tileHeight: number;
  tileLeft: number;
  tileTop: number;
  components: Component[];
}

/** How the coefficients of a component are stored. */
export interface ComponentStyle {
  levels: number;
  /** Exponents of the size of code blocks. */
  xcb: number;
  ycb: number;
  blockStyle: number;
  isReversible: boolean;
  /** Exponents of the size of precincts, for each resolution. */
  precincts: readonly (readonly [x: number, y: number])[];
}

/** How the packets of a tile are stored. */
export interface CodingStyle extends ComponentStyle {
  hasStartMarks: boolean;
  hasEndMarks: boolean;
  order: number;
  layers: number;
  mixesColors: boolean;
}

export interface Quantization {
  guard: number;
  style: number;
  /**
   * Starts with the lowest resolution, followed by three for each higher one. With style 1, only
   * the first is used and the others are derived from it.
   */
  steps: readonly { exponent: number; mantissa: number }[];
}

/** The headers of the whole picture or of a tile. */
export interface Header {
  cod?: CodingStyle;
  /**
   * Replaces `cod` for single components. Entries of the picture no longer count in a tile that
   * has its own `cod`; `qcc` and `qcd` follow the same rule.
   */
  coc: Map<number, ComponentStyle>;
  qcd?: Quantization;
  qcc: Map<number, Quantization>;
  /** By how many bits regions of interest were raised, for each component. */
  rgn: Map<number, number>;
  /** Packet headers that are stored separately from the packets. */
  packed: { index: number; data: Uint8Array }[];
}

export interface Tile extends Header {
  index: number;
  /** The positions of its data. */
  parts: { start: number; end: number }[];
}

export interface Codestream {
  size: Size;
  header: Header & { cod: CodingStyle; qcd: Quantization };
  tiles: Map<number, Tile>;
}

const newHeader = (): Header => ({
  coc: new Map(),
  qcc: new Map(),
  rgn: new Map(),
  packed: [],
});

const [SOC, SIZ, COD, COC, QCD, QCC, RGN] = [0xff4f, 0xff51, 0xff52, 0xff53, 0xff5c, 0xff5d, 0xff5e];
const [PPM, PPT, SOT, SOD, EOC] = [0xff60, 0xff61, 0xff90, 0xff93, 0xffd9];

/** Reads all headers from `start` on. Truncated data end early. */
export function readCodestream(bytes: Uint8Array, start: number, end: number): Codestream {
  // Begins at index 0 of `bytes` rather than at `start`, so that offsets in the view are also
  // valid indexes of `bytes`.
  const view = new DataView(bytes.buffer, bytes.byteOffset, end);
  if (start + 2 > end || view.getUint16(start) !== SOC) throw new JpxError('Not a JPEG 2000 codestream');
  const header = newHeader();
  const tiles = new Map<number, Tile>();
  let size: Size | null = null;
  let at = start + 2;
  while (at + 4 <= end) {
    const marker = view.getUint16(at);
    // Includes its own two bytes but not the marker, so 2 means an empty segment.
    const length = view.getUint16(at + 2);
    const next = at + 2 + length;
    // A segment that is cut off ends the loop instead of failing, which keeps the tiles found
    // before it.
    if (marker === EOC || length < 2 || next > end) break;
    if (marker === SIZ) size = readSize(new HeaderReader(bytes, at + 4, next));
    else if (marker === SOT && length >= 10) {
      if (!size) break;
      const index = view.getUint16(at + 4);
      const partLength = view.getUint32(at + 6);
      // The length counts from the SOT marker: a part at 100 with length 500 ends at 600. A length
      // of 0 means that it lasts until the end of the data.
      const partEnd = partLength ? Math.min(at + partLength, end) : end;
      // Further parts of a tile add to the same object, so their headers and positions join those
      // of earlier parts.
      const tile = tiles.get(index) ?? { ...newHeader(), index, parts: [] };
      tiles.set(index, tile);
      let inner = next;
      while (inner + 4 <= partEnd && view.getUint16(inner) !== SOD) {
        // Lengths of 0 and 1 are raised to 2, so the next marker is searched after the length
        // field, not inside it.
        const after = inner + 2 + Math.max(2, view.getUint16(inner + 2));
        if (after > partEnd) break;
        readMarker(tile, view.getUint16(inner), new HeaderReader(bytes, inner + 4, after), size);
        inner = after;
      }
      if (inner + 2 <= partEnd) tile.parts.push({ start: inner + 2, end: partEnd });
      // A part length that is shorter than the SOT segment would lead back into it.
      at = Math.max(partEnd, next);
      continue;
    } else if (size) readMarker(header, marker, new HeaderReader(bytes, at + 4, next), size);
    at = next;
  }
  const { cod, qcd } = header;
  // Tiles without their own settings fall back on these two. A SIZ segment too short for even one
  // component fails here as well.
  if (!size?.components.length || !cod || !qcd) throw new JpxError('Missing codestream headers');
  return { size, header: { ...header, cod, qcd }, tiles };
}

/** Reads numbers of a marker segment. Returns 0 beyond its end. */
class HeaderReader {
  private readonly bytes: Uint8Array;
  private at: number;
  private readonly end: number;

  constructor(bytes: Uint8Array, at: number, end: number) {
    this.bytes = bytes;
    this.at = at;
    this.end = end;
  }

  get left(): number {
    return Math.max(0, this.end - this.at);
  }

  u8(): number {
    return this.at < this.end ? this.bytes[this.at++] : 0;
  }

  u16(): number {
    return this.u8() * 256 + this.u8();
  }

  u32(): number {
    // Multiplies instead of shifting, since a shift would make values from 2 ** 31 on negative.
    return this.u16() * 65_536 + this.u16();
  }

  rest(): Uint8Array {
    return this.bytes.subarray(this.at, this.end);
  }
}

function readSize(reader: HeaderReader): Size {
  reader.u16();
  const [right, bottom, left, top] = [reader.u32(), reader.u32(), reader.u32(), reader.u32()];
  const [tileWidth, tileHeight, tileLeft, tileTop] = [reader.u32(), reader.u32(), reader.u32(), reader.u32()];
  // Each component takes three bytes, so a count of 16384 with only 30 bytes left becomes 10.
  const count = Math.min(reader.u16(), Math.floor(reader.left / 3));
  const components = Array.from({ length: count }, () => {
    const depth = reader.u8();
    // The low seven bits store the depth minus one: 7 means 8 bits. Steps of 0 become 1, because
    // positions are divided by them later.
    return {
      bits: (depth & 127) + 1,
      dx: reader.u8() || 1,
      dy: reader.u8() || 1,
    };
  });
  return { right, bottom, left, top, tileWidth, tileHeight, tileLeft, tileTop, components };
}

function readMarker(header: Header, marker: number, reader: HeaderReader, size: Size): void {
  // Indexes take two bytes in pictures with more than 256 components. Each call moves the reader
  // on, so it has to come before the other fields are read.
  const component = () => (size.components.length > 256 ? reader.u16() : reader.u8());
  switch (marker) {
    case COD: {
      const flags = reader.u8();
      // These fields precede the style in the segment, so they must be read before `readStyle` is
      // called below.
      const [order, layers, mixing] = [reader.u8(), reader.u16(), reader.u8()];
      header.cod = {
        hasStartMarks: (flags & 2) > 0,
        hasEndMarks: (flags & 4) > 0,
        order,
        layers,
        mixesColors: mixing > 0,
        ...readStyle(reader, (flags & 1) > 0),
      };
      return;
    }
    case COC: {
      const index = component();
      header.coc.set(index, readStyle(reader, (reader.u8() & 1) > 0));
      return;
    }
    case QCD:
      header.qcd = readQuantization(reader);
      return;
    case QCC:
      header.qcc.set(component(), readQuantization(reader));
      return;
    case RGN: {
      const index = component();
      reader.u8();
      header.rgn.set(index, reader.u8());
      return;
    }
    case PPM:
    case PPT:
      header.packed.push({ index: reader.u8(), data: reader.rest() });
  }
}

/**
 * Reads the fields that COD and COC have in common. The caller has already consumed the flags that
 * tell whether precinct sizes follow.
 */
function readStyle(reader: HeaderReader, hasPrecincts: boolean): ComponentStyle {
  const levels = reader.u8();
  // Exponents are stored minus 2: a stored 4 becomes 6, for blocks 64 wide.
  const xcb = (reader.u8() & 15) + 2;
  const ycb = (reader.u8() & 15) + 2;
  const blockStyle = reader.u8();
  const isReversible = reader.u8() === 1;
  // The standard doesn't allow more, and the engine has no room for them.
  if (levels > 32 || xcb > 10 || ycb > 10 || xcb + ycb > 12) throw new JpxError('Impossible code blocks');
  // The low four bits are for x and the high ones for y, so 0x87 gives [7, 8]. Sizes that are
  // absent or cut off become 255, which is the maximum of 15 for both.
  const precincts = Array.from({ length: levels + 1 }, () => {
    const exponents = hasPrecincts && reader.left ? reader.u8() : 255;
    return [exponents & 15, exponents >> 4] as const;
  });
  return { levels, xcb, ycb, blockStyle, isReversible, precincts };
}

function readQuantization(reader: HeaderReader): Quantization {
  const flags = reader.u8();
  const style = flags & 31;
  const steps = [];
  while (reader.left >= (style ? 2 : 1)) {
    // A single byte holds only an exponent in its upper five bits. Moving it up by 8 lets both
    // forms share the next line: 0x48 becomes 0x4800, with exponent 9 and mantissa 0.
    const value = style ? reader.u16() : reader.u8() << 8;
    steps.push({ exponent: value >> 11, mantissa: value & 2047 });
  }
  // The upper three bits of the flags are the guard bits: 0x42 gives guard 2 and style 2.
  return { guard: flags >> 5, style, steps };
}
