import { byteText, PdfLexer } from './lexer';
import { PdfParser } from './parser';
import { EOF, isCommand, PdfDict, type PdfResolver, PdfStream, type PdfValue } from './values';

/** Where an object is: at an offset, in an object stream, or nowhere. */
export type XrefEntry =
  { type: 'n'; offset: number } | { type: 'c'; stm: number; index: number } | { type: 'f' };

/** Adds an entry, unless a newer section already had one. */
export type RecordEntry = (num: number, entry: XrefEntry) => void;

/** How many bytes at the end of a file are searched for the position of its newest section. */
const TAIL = 2048;

/**
 * Reads all sections of the cross-reference, newest first, and returns the newest trailer. Throws if it is
 * broken; the file is then searched for its objects.
 */
export function readXref(bytes: Uint8Array, doc: PdfResolver, record: RecordEntry): PdfDict {
  const tail = byteText(bytes, Math.max(0, bytes.length - TAIL));
  const start = [...tail.matchAll(/startxref\s+(\d+)/g)].at(-1);
  if (!start) throw new Error('No startxref');
  const seen = new Set<number>();
  let newest: PdfDict | null = null;
  for (
    let offset: PdfValue | undefined = Number(start[1]);
    typeof offset === 'number' && !seen.has(offset);
  ) {
    seen.add(offset);
    const trailer = readXrefAt(bytes, offset, doc, record);
    newest ??= trailer;
    const hybrid = trailer.get('XRefStm');
    if (typeof hybrid === 'number' && !seen.has(hybrid)) {
      seen.add(hybrid);
      try {
        readXrefAt(bytes, hybrid, doc, record);
      } catch {
        // The table next to it has what older programs need.
      }
    }
    offset = trailer.get('Prev');
  }
  return newest!;
}

function readXrefAt(bytes: Uint8Array, offset: number, doc: PdfResolver, record: RecordEntry): PdfDict {
  const lexer = new PdfLexer(bytes, offset);
  const parser = new PdfParser(lexer, doc);
  const first = lexer.next();
  if (isCommand(first, 'xref')) return readTable(lexer, doc, record);
  if (typeof first !== 'number' || typeof parser.token() !== 'number' || !isCommand(parser.token(), 'obj'))
    throw new Error('Bad xref offset');
  const stream = parser.getObj();
  if (!(stream instanceof PdfStream) || stream.dict.name('Type') !== 'XRef')
    throw new Error('Bad xref stream');
  readXrefStream(stream, record);
  return stream.dict;
}

function readTable(lexer: PdfLexer, doc: PdfResolver, record: RecordEntry): PdfDict {
  for (;;) {
    const before = lexer.pos;
    let first = lexer.next();
    if (typeof first !== 'number') {
      // Some files lack the keyword `trailer`.
      if (!isCommand(first, 'trailer')) lexer.pos = before;
      break;
    }
    const count = lexer.next();
    if (typeof count !== 'number') throw new Error('Bad xref subsection');
    for (let i = 0; i < count; i++) {
      const [offset, gen, kind] = [lexer.next(), lexer.next(), lexer.next()];
      if (typeof offset !== 'number' || typeof gen !== 'number' || typeof kind === 'number' || kind === EOF)
        throw new Error('Bad xref entry');
      // Some scanners count from 1, but every table begins with object 0, which is free.
      if (first === 1 && i === 0 && gen === 65_535) first = 0;
      if (isCommand(kind, 'n')) record(first + i, { type: 'n', offset });
      else if (isCommand(kind, 'f')) record(first + i, { type: 'f' });
    }
  }
  const trailer = new PdfParser(lexer, doc).getObj();
  if (!(trailer instanceof PdfDict)) throw new Error('Bad trailer');
  return trailer;
}

function readXrefStream({ dict, decoded: data }: PdfStream, record: RecordEntry): void {
  const widths = dict.numbers('W', 3)?.slice(0, 3) ?? [];
  const size = widths.reduce((sum, width) => sum + width, 0);
  if (!(size > 0) || widths.some(width => width < 0)) throw new Error('Bad xref stream');
  const index = dict.numbers('Index') ?? [0, dict.num('Size')];
  let at = 0;
  const field = (width: number, missing: number): number => {
    if (!width) return missing;
    let value = 0;
    for (const end = at + width; at < end; at++) value = value * 256 + data[at];
    return value;
  };
  for (let i = 0; i + 1 < index.length; i += 2)
    for (let k = 0; k < index[i + 1] && at + size <= data.length; k++) {
      const [type, second, third] = [field(widths[0], 1), field(widths[1], 0), field(widths[2], 0)];
      const num = index[i] + k;
      if (type === 0) record(num, { type: 'f' });
      else if (type === 1) record(num, { type: 'n', offset: second });
      else if (type === 2) record(num, { type: 'c', stm: second, index: third });
    }
}
