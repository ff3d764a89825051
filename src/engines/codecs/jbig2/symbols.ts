/*
 * Decodes the symbol bitmaps of a JBIG2 dictionary, in arithmetic or Huffman codes. After the
 * header, symbols come in classes of equal height, and a class lists width differences until a
 * null. A bitmap is built from earlier symbols, decoded by itself, or cut from a row that holds
 * its whole class. Finally, alternating runs select which known and new symbols are returned.
 * Everything is read from one shared reader, so the order of reads has to stay.
 */
import { Jbig2ArithState, movableCount, type RefinementOptions, readOffsets } from './arithmetic';
import type { Bitmaps, Jbig2Bitmap } from './bitmaps';
import { type HuffmanTable, readHuffman, standardTable } from './huffman';
import { damaged, type Jbig2BitReader } from './reader';
import {
  AGGREGATE,
  arithmeticText,
  chooseTable,
  huffmanText,
  idBits,
  setText,
  type TextSource,
} from './text';

/** Decodes a dictionary. `known` has the symbols of the dictionaries to which it refers. */
export function decodeSymbols(
  bitmaps: Bitmaps,
  reader: Jbig2BitReader,
  known: readonly Jbig2Bitmap[],
  custom: readonly HuffmanTable[],
): Jbig2Bitmap[] {
  const flags = reader.bits(16);
  const isHuffman = (flags & 1) === 1;
  const isAggregate = (flags & 2) === 2;
  // The custom tables are handed out in turn, one for each choice of 3, so the order of the
  // properties below matters.
  const own = custom.values();
  const tables = isHuffman
    ? {
        height: chooseTable((flags >> 2) & 3, [4, 5], own),
        width: chooseTable((flags >> 4) & 3, [2, 3], own),
        size: chooseTable(flags & 64 ? 3 : 0, [1], own),
        instances: chooseTable(flags & 128 ? 3 : 0, [1], own),
      }
    : null;
  const template = (flags >> 10) & 3;
  const refinementTemplate = (flags >> 12) & 1;
  const moved = isHuffman ? [] : readOffsets(reader, movableCount(template));
  const refinement = {
    template: refinementTemplate,
    moved: isAggregate && !refinementTemplate ? readOffsets(reader, 2) : [],
  };
  const exported = reader.bits(32);
  const created = reader.bits(32);

  // Huffman dictionaries need this state too, since refined bitmaps are arithmetic even there;
  // `huffmanText` starts it anew for each.
  const arithmetic = new Jbig2ArithState(bitmaps);
  if (!tables) arithmetic.start(reader);
  const next = (kind: string, table?: HuffmanTable) =>
    table ? readHuffman(reader, table) : arithmetic.integer(kind);

  const all = [...known];
  const total = known.length + created;
  // Numbers are wide enough for symbols not decoded yet: 3 known and 2 new ones take 3 bits.
  const aggregate = isAggregate
    ? aggregateReader(bitmaps, reader, arithmetic, idBits(total), refinement, tables?.instances)
    : null;
  let height = 0;
  while (all.length < total) {
    height += next('IADH', tables?.height) ?? 0;
    if (height < 0) throw damaged('Negative height');
    let width = 0;
    const widths: number[] = [];
    for (;;) {
      const wider = next('IADW', tables?.width);
      if (wider === null) break;
      width += wider;
      if (width < 0) throw damaged('Negative width');
      // Widths that still wait for their row count as well. Even after the last symbol, the class
      // has to end with a null.
      if (all.length + widths.length >= total) throw damaged('Too many symbols');
      // `all` is passed while it grows, so a symbol can be built from earlier ones of its own
      // class.
      if (aggregate) all.push(aggregate(width, height, all));
      else if (tables) widths.push(width);
      else all.push(arithmetic.generic(width, height, { template, moved }));
    }
    if (!tables || aggregate) continue;
    const row = readRow(
      bitmaps,
      reader,
      widths.reduce((sum, each) => sum + each, 0),
      height,
      tables.size,
    );
    all.push(...bitmaps.cutApart(row, widths));
  }

  const symbols = exportedOf(all, () => next('IAEX', tables ? standardTable(1) : undefined));
  // If the runs end early, tiny bitmaps fill up the stated count, and `total` limits a damaged
  // one.
  while (symbols.length < Math.min(exported, total)) symbols.push(bitmaps.create(1, 1));
  return symbols;
}

/** Returns the symbols that other segments may use. Runs of hidden and of exported symbols alternate. */
function exportedOf(all: readonly Jbig2Bitmap[], nextRun: () => number | null): Jbig2Bitmap[] {
  const symbols: Jbig2Bitmap[] = [];
  // The first run is hidden: with 5 symbols, runs of 3 and 2 export the last two, and a first run
  // of 0 hides none.
  for (let at = 0, isExported = false; at < all.length; isExported = !isExported) {
    const run = nextRun();
    if (run === null || run < 0) break;
    if (isExported) for (const symbol of all.slice(at, at + run)) symbols.push(symbol);
    at += run;
  }
  return symbols;
}

/** Decodes all symbols of the same height, which are stored side by side, in fax codes or uncompressed. */
function readRow(
  bitmaps: Bitmaps,
  reader: Jbig2BitReader,
  width: number,
  height: number,
  sizes: HuffmanTable,
): Jbig2Bitmap {
  const size = readHuffman(reader, sizes) ?? 0;
  const from = reader.align();
  if (size) {
    const row = bitmaps.fax(reader, width, height);
    // The fax decoder may stop before the stated size. From 100 with a size of 40, ending at 130,
    // another 10 bytes are skipped to reach the next class.
    reader.skip(Math.max(0, from + size - reader.align()));
    return row;
  }
  const row = bitmaps.create(width, height);
  const { bytes, stride } = bitmaps.rows(row);
  const rowBytes = Math.ceil(width / 8);
  for (let y = 0; y < height; y++) {
    const start = from + y * rowBytes;
    // Stored rows follow each other every `rowBytes`, but those of the bitmap every `stride`. Rows
    // past the end of the data stay as created.
    bytes.set(reader.stream.bytes.subarray(start, Math.min(start + rowBytes, reader.end)), y * stride);
  }
  reader.skip(rowBytes * height);
  return row;
}

/** Returns a function that reads symbols made of others: either a single one that is refined, or several. */
function aggregateReader(
  bitmaps: Bitmaps,
  reader: Jbig2BitReader,
  arithmetic: Jbig2ArithState,
  bits: number,
  refinement: RefinementOptions,
  counts?: HuffmanTable,
): (width: number, height: number, symbols: readonly Jbig2Bitmap[]) => Jbig2Bitmap {
  const fine = standardTable(15);
  const source: TextSource = counts
    ? huffmanText(
        reader,
        {
          firstStep: standardTable(6),
          step: standardTable(8),
          stripStep: standardTable(11),
          widthChange: fine,
          heightChange: fine,
          xChange: fine,
          yChange: fine,
          refinementSize: standardTable(1),
          symbols: bits,
        },
        arithmetic,
        refinement,
      )
    : arithmeticText(arithmetic, bits, refinement);
  return (width, height, symbols) => {
    const instances = (counts ? readHuffman(reader, counts) : arithmetic.integer('IAAI')) ?? 0;
    if (instances !== 1) {
      const symbol = bitmaps.create(width, height);
      setText(bitmaps, symbol, symbols, source, { ...AGGREGATE, instances });
      return symbol;
    }
    // A single symbol has no refinement flag and no size differences, just a number and an offset,
    // as its size is already known.
    const reference = symbols[source.symbol()];
    if (!reference) throw damaged('Unknown symbol');
    const dx = source.next('xChange') ?? 0;
    const dy = source.next('yChange') ?? 0;
    return source.refine(width, height, reference, dx, dy);
  };
}
