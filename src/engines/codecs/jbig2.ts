import { UserError } from '../../base/user-error';
import { type CodecEngine, putBytes, withCodecEngine } from './codec-engine';
import { Jbig2ArithState, movableCount, readOffsets } from './jbig2/arithmetic';
import { Bitmaps, type Jbig2Bitmap, REPLACE } from './jbig2/bitmaps';
import { decodeHalftone, decodePatterns } from './jbig2/halftones';
import { type HuffmanTable, readTable } from './jbig2/huffman';
import { Jbig2BitReader, Jbig2Error, type Stream } from './jbig2/reader';
import { END_OF_FILE, readSegments, type Segment } from './jbig2/segments';
import { decodeSymbols } from './jbig2/symbols';
import { decodeText } from './jbig2/text';
import { MOST_SIDE } from './limits';

export interface Jbig2Picture {
  width: number;
  height: number;
  /** One bit per pixel, most significant bit first; 0 is black. Each row starts with a new byte. */
  data: Uint8Array<ArrayBuffer>;
}

/**
 * Decodes the first page of a JBIG2 stream from a PDF file. `globals` has the segments that several pictures
 * share. `loadCodecEngine` has to be called first. Leaves out damaged parts.
 */
export function decodeJBIG2(bytes: Uint8Array, globals: Uint8Array | null = null): Jbig2Picture {
  return withCodecEngine(engine => {
    const streams = [globals, bytes].map((part): Stream => {
      return { bytes: part ?? new Uint8Array(), at: part ? putBytes(engine, part) : 0 };
    });
    const decoder = new Jbig2Decoder(engine);
    for (const segment of streams.flatMap(readSegments)) {
      if (segment.type === END_OF_PAGE || segment.type === END_OF_FILE) break;
      decoder.take(segment);
    }
    return decoder.picture();
  });
}

const END_OF_PAGE = 49;
const UNKNOWN = 0xffffffff;

/** The properties at the start of each region segment. */
interface Region {
  width: number;
  height: number;
  x: number;
  y: number;
  operator: number;
}

/** Draws the regions of all segments on a page. */
class Jbig2Decoder {
  private readonly bitmaps: Bitmaps;
  private page: Jbig2Bitmap | null = null;
  private isPageBlack = false;
  /** Whether the page grows with its regions. Its bitmap may then have more rows than it shows. */
  private isGrowing = false;
  private height = 0;
  private readonly symbols = new Map<number, Jbig2Bitmap[]>();
  private readonly patterns = new Map<number, Jbig2Bitmap[]>();
  private readonly tables = new Map<number, HuffmanTable>();
  private readonly regions = new Map<number, Jbig2Bitmap>();

  constructor(engine: CodecEngine) {
    this.bitmaps = new Bitmaps(engine);
  }

  /** Decodes a segment. Ignores one that is too damaged. */
  take(segment: Segment): void {
    try {
      this.decode(segment, new Jbig2BitReader(segment.stream, segment.start, segment.end));
    } catch (error) {
      if (!(error instanceof Jbig2Error || error instanceof WebAssembly.RuntimeError)) throw error;
    }
  }

  picture(): Jbig2Picture {
    if (!this.page) throw new UserError('No page information');
    const { height } = this;
    const { width } = this.page;
    const { bytes, stride } = this.bitmaps.rows(this.page);
    const rowBytes = Math.ceil(width / 8);
    const data = new Uint8Array(rowBytes * height);
    for (let y = 0; y < height; y++)
      data.set(bytes.subarray(y * stride, y * stride + rowBytes), y * rowBytes);
    for (let i = 0; i < data.length; i++) data[i] ^= 0xff;
    return { width, height, data };
  }

  private decode(segment: Segment, reader: Jbig2BitReader): void {
    const { bitmaps } = this;
    const { type, number } = segment;
    switch (type) {
      case 0: {
        const known = this.referred(segment, this.symbols).flat();
        const tables = this.referred(segment, this.tables);
        this.symbols.set(number, decodeSymbols(bitmaps, reader, known, tables));
        return;
      }
      case 16:
        this.patterns.set(number, decodePatterns(bitmaps, reader));
        return;
      case 48:
        this.beginPage(reader);
        return;
      case 50:
        if (this.isGrowing) this.grow(reader.bits(32) + 1);
        return;
      case 53:
        this.tables.set(number, readTable(reader));
        return;
    }
    const decodeRegion = REGIONS[type & ~3];
    if (!decodeRegion || (type & 3) === 1) return;
    const region = readRegion(reader);
    const bitmap = this[decodeRegion](segment, reader, region);
    if (type & 3) this.put(bitmap, region);
    else this.regions.set(number, bitmap);
  }

  /** Returns results of this kind from the segments to which a segment refers. */
  private referred<T>({ references }: Segment, results: ReadonlyMap<number, T>): T[] {
    return references.flatMap(number => results.get(number) ?? []);
  }

  private beginPage(reader: Jbig2BitReader): void {
    const width = reader.bits(32);
    const height = reader.bits(32);
    reader.skip(8);
    this.isPageBlack = (reader.bits(8) & 4) > 0;
    this.isGrowing = height === UNKNOWN;
    this.height = this.isGrowing ? 0 : height;
    this.page = this.bitmaps.create(width, this.height, this.isPageBlack);
  }

  private grow(height: number): void {
    const { page } = this;
    if (!page || height <= this.height) return;
    if (height > page.height) {
      // Reserve more rows than needed. A page that grows in strips would otherwise be copied hundreds of
      // times.
      const room = Math.max(height, Math.min(2 * page.height, MOST_SIDE));
      this.page = this.bitmaps.create(page.width, room, this.isPageBlack);
      this.bitmaps.put(this.page, page, 0, 0, REPLACE);
    }
    this.height = height;
  }

  private put(bitmap: Jbig2Bitmap, { x, y, operator }: Region): void {
    if (this.isGrowing) this.grow(y + bitmap.height);
    if (this.page) this.bitmaps.put(this.page, bitmap, x, y, operator);
  }

  text(segment: Segment, reader: Jbig2BitReader, { width, height }: Region): Jbig2Bitmap {
    const symbols = this.referred(segment, this.symbols).flat();
    const tables = this.referred(segment, this.tables);
    const target = (isBlack: boolean) => this.bitmaps.create(width, height, isBlack);
    return decodeText(this.bitmaps, reader, symbols, tables, target);
  }

  halftone(segment: Segment, reader: Jbig2BitReader, { width, height }: Region): Jbig2Bitmap {
    const patterns = this.referred(segment, this.patterns).flat();
    const target = (isBlack: boolean) => this.bitmaps.create(width, height, isBlack);
    return decodeHalftone(this.bitmaps, reader, patterns, target);
  }

  generic({ stream, end }: Segment, reader: Jbig2BitReader, { width, height }: Region): Jbig2Bitmap {
    const flags = reader.bits(8);
    const rows = height === UNKNOWN ? new Jbig2BitReader(stream, end - 4, end).bits(32) : height;
    if (flags & 1) return this.bitmaps.fax(reader, width, rows);
    const template = (flags >> 1) & 3;
    const moved = readOffsets(reader, movableCount(template));
    const arithmetic = Jbig2ArithState.begin(this.bitmaps, reader);
    return arithmetic.generic(width, rows, { template, moved, typicalRows: (flags & 8) > 0 });
  }

  refinement(segment: Segment, reader: Jbig2BitReader, { width, height, x, y }: Region): Jbig2Bitmap {
    const flags = reader.bits(8);
    const template = flags & 1;
    const moved = template ? [] : readOffsets(reader, 2);
    const [referred] = this.referred(segment, this.regions);
    const reference =
      referred ??
      (this.page ? this.bitmaps.cut(this.page, x, y, width, height) : this.bitmaps.create(width, height));
    const arithmetic = Jbig2ArithState.begin(this.bitmaps, reader);
    const options = { template, moved, typicalRows: (flags & 2) > 0 };
    return arithmetic.refine(width, height, reference, 0, 0, options);
  }
}

/**
 * The kinds of regions, by the segment type without its lowest two bits. These tell whether a region is drawn
 * on the page or only stored.
 */
const REGIONS: Readonly<Record<number, 'text' | 'halftone' | 'generic' | 'refinement'>> = {
  4: 'text',
  20: 'halftone',
  36: 'generic',
  40: 'refinement',
};

function readRegion(reader: Jbig2BitReader): Region {
  const [width, height, x, y] = [0, 0, 0, 0].map(() => reader.bits(32));
  return { width, height, x, y, operator: reader.bits(8) & 7 };
}
