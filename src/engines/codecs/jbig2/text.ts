import { Jbig2ArithState, type RefinementOptions, readOffsets } from './arithmetic';
import { type Bitmaps, type Jbig2Bitmap, OR } from './bitmaps';
import { type HuffmanTable, readHuffman, standardTable, tableOfLengths } from './huffman';
import { damaged, type Jbig2BitReader, Jbig2Error } from './reader';

/** Returns how many bits the number of a symbol has, by the count of symbols. */
export const idBits = (count: number): number => (count > 1 ? Math.ceil(Math.log2(count)) : 0);

/** Reads the numbers of a text, in arithmetic or Huffman codes. */
export interface TextSource {
  /** Returns null at the end of a strip, which only a `step` can be. */
  next(kind: TextNumber): number | null;
  /** Returns the position of a symbol across its strip, whose height is 2 ** `stripBits`. */
  within(stripBits: number): number;
  symbol(): number;
  isRefined(): boolean;
  /** Refines a bitmap with the data that follow. */
  refine(width: number, height: number, reference: Jbig2Bitmap, dx: number, dy: number): Jbig2Bitmap;
}

export type TextNumber =
  'stripStep' | 'firstStep' | 'step' | 'widthChange' | 'heightChange' | 'xChange' | 'yChange';

export interface TextLayout {
  instances: number;
  stripBits: number;
  /** The corner that is positioned: 0 is lower left, 1 upper left, 2 lower right, 3 upper right. */
  corner: number;
  isTransposed: boolean;
  operator: number;
  /** Added to the distance between two symbols. */
  spacing: number;
  isRefined: boolean;
}

export const AGGREGATE: Omit<TextLayout, 'instances'> = {
  stripBits: 0,
  corner: 1,
  isTransposed: false,
  operator: OR,
  spacing: 0,
  isRefined: true,
};

/** Draws symbols on a bitmap. */
export function setText(
  bitmaps: Bitmaps,
  target: Jbig2Bitmap,
  symbols: readonly Jbig2Bitmap[],
  source: TextSource,
  layout: TextLayout,
): void {
  const { instances, stripBits, corner, isTransposed, operator, spacing } = layout;
  const isRight = corner > 1;
  const isBottom = corner === 0 || corner === 2;
  const step = 2 ** stripBits;
  let strip = -number(source, 'stripStep') * step;
  let first = 0;
  let placed = 0;
  while (placed < instances) {
    strip += number(source, 'stripStep') * step;
    first += number(source, 'firstStep');
    let along = first;
    for (let isFirst = true; ; isFirst = false) {
      if (!isFirst) {
        const way = source.next('step');
        if (way === null) break;
        along += way + spacing;
      }
      if (placed++ === instances) throw damaged('Too many symbol instances');
      const across = strip + source.within(stripBits);
      const symbol = nextSymbol(source, symbols, layout);
      const { width, height } = symbol;
      const length = (isTransposed ? height : width) - 1;
      const comesFirst = isTransposed ? isBottom : isRight;
      if (comesFirst) along += length;
      const [x, y] = isTransposed ? [across, along] : [along, across];
      bitmaps.put(target, symbol, isRight ? x - width + 1 : x, isBottom ? y - height + 1 : y, operator);
      if (!comesFirst) along += length;
    }
  }
}

function number(source: TextSource, kind: TextNumber): number {
  const value = source.next(kind);
  if (value === null) throw damaged('Bad Huffman code');
  return value;
}

function nextSymbol(
  source: TextSource,
  symbols: readonly Jbig2Bitmap[],
  { isRefined }: TextLayout,
): Jbig2Bitmap {
  const symbol = symbols[source.symbol()];
  if (!symbol) throw damaged('Unknown symbol');
  if (!isRefined || !source.isRefined()) return symbol;
  const wider = number(source, 'widthChange');
  const higher = number(source, 'heightChange');
  const dx = Math.floor(wider / 2) + number(source, 'xChange');
  const dy = Math.floor(higher / 2) + number(source, 'yChange');
  return source.refine(symbol.width + wider, symbol.height + higher, symbol, dx, dy);
}

const KINDS: Readonly<Record<TextNumber, string>> = {
  stripStep: 'IADT',
  firstStep: 'IAFS',
  step: 'IADS',
  widthChange: 'IARDW',
  heightChange: 'IARDH',
  xChange: 'IARDX',
  yChange: 'IARDY',
};

export function arithmeticText(
  arithmetic: Jbig2ArithState,
  bits: number,
  refinement: RefinementOptions,
): TextSource {
  return {
    next: kind => arithmetic.integer(KINDS[kind]),
    within: stripBits => (stripBits ? (arithmetic.integer('IAIT') ?? 0) : 0),
    symbol: () => arithmetic.symbolId(bits),
    isRefined: () => arithmetic.integer('IARI') === 1,
    refine: (width, height, reference, dx, dy) =>
      arithmetic.refine(width, height, reference, dx, dy, refinement),
  };
}

export interface TextTables extends Record<TextNumber, HuffmanTable> {
  refinementSize: HuffmanTable;
  /** A table, or the number of bits if symbol numbers have a fixed length. */
  symbols: HuffmanTable | number;
}

export function huffmanText(
  reader: Jbig2BitReader,
  tables: TextTables,
  arithmetic: Jbig2ArithState,
  refinement: RefinementOptions,
): TextSource {
  const { symbols } = tables;
  return {
    next: kind => readHuffman(reader, tables[kind]),
    within: stripBits => reader.bits(stripBits),
    symbol: () => (typeof symbols === 'number' ? reader.bits(symbols) : (readHuffman(reader, symbols) ?? -1)),
    isRefined: () => reader.bit() === 1,
    refine(width, height, reference, dx, dy) {
      const size = readHuffman(reader, tables.refinementSize) ?? 0;
      arithmetic.start(reader, size);
      const refined = arithmetic.refine(width, height, reference, dx, dy, refinement);
      reader.skip(size);
      return refined;
    },
  };
}

/** Decodes a text region and draws it on a bitmap. If the data are damaged, keeps the symbols before that. */
export function decodeText(
  bitmaps: Bitmaps,
  reader: Jbig2BitReader,
  symbols: readonly Jbig2Bitmap[],
  custom: readonly HuffmanTable[],
  makeTarget: (isBlack: boolean) => Jbig2Bitmap,
): Jbig2Bitmap {
  const flags = reader.bits(16);
  const isHuffman = (flags & 1) === 1;
  const isRefined = (flags & 2) === 2;
  const template = flags >> 15;
  const tables = isHuffman ? chooseTables(reader.bits(16), custom) : null;
  const moved = isRefined && !template ? readOffsets(reader, 2) : [];
  const layout: TextLayout = {
    instances: reader.bits(32),
    stripBits: (flags >> 2) & 3,
    corner: (flags >> 4) & 3,
    isTransposed: (flags & 64) > 0,
    operator: (flags >> 7) & 3,
    spacing: ((flags >> 10) << 27) >> 27,
    isRefined,
  };
  const arithmetic = new Jbig2ArithState(bitmaps);
  let source: TextSource;
  if (tables) {
    const complete = { ...tables, symbols: readSymbolTable(reader, symbols.length) };
    source = huffmanText(reader, complete, arithmetic, { template, moved });
  } else {
    arithmetic.start(reader);
    source = arithmeticText(arithmetic, idBits(symbols.length), { template, moved });
  }
  const target = makeTarget((flags & 512) > 0);
  try {
    setText(bitmaps, target, symbols, source, layout);
  } catch (error) {
    if (!(error instanceof Jbig2Error)) throw error;
  }
  return target;
}

/**
 * Returns the tables that the flags select, with two bits for each but the last. 3 is the next table of the
 * file itself.
 */
function chooseTables(flags: number, custom: readonly HuffmanTable[]): Omit<TextTables, 'symbols'> {
  const own = custom.values();
  const choose = (shift: number, ...numbers: number[]) => chooseTable((flags >> shift) & 3, numbers, own);
  return {
    firstStep: choose(0, 6, 7),
    step: choose(2, 8, 9, 10),
    stripStep: choose(4, 11, 12, 13),
    widthChange: choose(6, 14, 15),
    heightChange: choose(8, 14, 15),
    xChange: choose(10, 14, 15),
    yChange: choose(12, 14, 15),
    refinementSize: chooseTable(flags & 16384 ? 3 : 0, [1], own),
  };
}

/** Returns a table from the standard or, for 3, the next table of the file itself. */
export function chooseTable(
  choice: number,
  numbers: readonly number[],
  own: Iterator<HuffmanTable>,
): HuffmanTable {
  const number = numbers[choice];
  const table = choice === 3 ? own.next().value : number && standardTable(number);
  if (!table) throw damaged('Missing Huffman table');
  return table;
}

/** Reads the codes of the symbols. The lengths of these codes are encoded as well. */
function readSymbolTable(reader: Jbig2BitReader, count: number): HuffmanTable {
  const runs = tableOfLengths(Array.from({ length: 35 }, () => reader.bits(4)));
  const lengths: number[] = [];
  while (lengths.length < count) {
    const code = readHuffman(reader, runs)!;
    if (code < 32) lengths.push(code);
    else {
      const times = code === 32 ? 3 + reader.bits(2) : code === 33 ? 3 + reader.bits(3) : 11 + reader.bits(7);
      const length = code === 32 ? (lengths.at(-1) ?? 0) : 0;
      for (let i = 0; i < times; i++) lengths.push(length);
    }
  }
  reader.align();
  return tableOfLengths(lengths.slice(0, count));
}
