import { ByteReader } from './byte-reader';

/** The tags that the program reads or writes. */
export const TAG = {
  subfileType: 254,
  width: 256,
  height: 257,
  bits: 258,
  compression: 259,
  colors: 262,
  fillOrder: 266,
  stripOffsets: 273,
  orientation: 274,
  samples: 277,
  rowsPerStrip: 278,
  stripByteCounts: 279,
  xResolution: 282,
  yResolution: 283,
  planes: 284,
  faxOptions: 292,
  resolutionUnit: 296,
  software: 305,
  predictor: 317,
  palette: 320,
  tileWidth: 322,
  tileHeight: 323,
  tileOffsets: 324,
  tileByteCounts: 325,
  extraSamples: 338,
  sampleFormat: 339,
  profile: 34675,
} as const;

/** The values of `TAG.colors`. In `inverseGray`, 0 is white. */
export const COLOR_MODEL = {
  inverseGray: 0,
  gray: 1,
  rgb: 2,
  palette: 3,
  cmyk: 5,
  yCbCr: 6,
  signedLab: 8,
  lab: 9,
} as const;

/** The size of values in bytes, by their type. All other types have one byte. */
const TYPE_SIZES: Readonly<Record<number, number>> = {
  3: 2,
  8: 2,
  4: 4,
  9: 4,
  13: 4,
  5: 8,
  10: 8,
  11: 4,
  12: 8,
  16: 8,
};

/** The maximum number of values to read from a list. */
const MAX_VALUES = 1_048_576;

/** The first directory of a TIFF file, which describes its first picture. */
export class TiffDirectory {
  readonly reader: ByteReader;
  /** Whether the file has more pictures. */
  readonly hasOthers: boolean;
  private readonly entries = new Map<number, number>();

  constructor(bytes: Uint8Array) {
    this.reader = new ByteReader(bytes, bytes[0] === 0x49);
    const start = this.reader.u32(4);
    const count = this.reader.u16(start);
    for (let i = 0; i < count; i++) {
      const at = start + 2 + 12 * i;
      const tag = this.reader.u16(at);
      if (!this.entries.has(tag)) this.entries.set(tag, at);
    }
    this.hasOthers = this.reader.u32(start + 2 + 12 * count) > 0;
  }

  /** Returns all values of a tag; none if the file doesn't have it. */
  list(tag: number): number[] {
    const entry = this.entries.get(tag);
    if (entry === undefined) return [];
    const { reader } = this;
    const type = reader.u16(entry + 2);
    const size = TYPE_SIZES[type] ?? 1;
    const wanted = reader.u32(entry + 4);
    const start = size * wanted > 4 ? reader.u32(entry + 8) : entry + 8;
    const count = Math.min(wanted, MAX_VALUES, Math.max(0, Math.floor((reader.bytes.length - start) / size)));
    return Array.from({ length: count }, (_, i) => this.read(type, start + i * size));
  }

  /** Returns the stored bytes of a tag; none if the file doesn't have it. */
  bytes(tag: number): Uint8Array {
    const entry = this.entries.get(tag);
    const { reader } = this;
    const start = entry === undefined ? 0 : reader.u32(entry + 8);
    return reader.bytes.subarray(start, start + (entry === undefined ? 0 : reader.u32(entry + 4)));
  }

  /** Returns the first value of a tag, or `usual` if the file doesn't have it. */
  value(tag: number, usual: number): number {
    return this.list(tag)[0] ?? usual;
  }

  private read(type: number, at: number): number {
    const { reader } = this;
    switch (type) {
      case 3:
      case 8:
        return reader.u16(at);
      case 4:
      case 9:
      case 13:
        return reader.u32(at);
      case 5:
      case 10:
        return reader.u32(at) / (reader.u32(at + 4) || 1);
      case 11:
        return reader.f32(at);
      case 12:
        return reader.f64(at);
      case 16:
        return reader.littleEndian
          ? reader.u32(at) + 2 ** 32 * reader.u32(at + 4)
          : reader.u32(at + 4) + 2 ** 32 * reader.u32(at);
      default:
        return reader.u8(at);
    }
  }
}
