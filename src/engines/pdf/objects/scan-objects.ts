import { findText, PdfLexer } from './lexer';
import { PdfParser } from './parser';
import { PdfDict, type PdfResolver } from './values';

/** The result of searching a whole file for objects. */
export interface ObjectScan {
  /** The offset of the last object with each number, in file order. */
  offsets: Map<number, number>;
  trailers: PdfDict[];
  /** Objects that may be cross-reference streams, whose dictionaries can replace a trailer. */
  xrefStreams: number[];
}

const isDigit = (code: number) => code >= 0x30 && code <= 0x39;
const isBreak = (code: number) => code === 32 || code === 10 || code === 13;
/** How far after the start of an object its type is searched for. */
const TYPE_SEARCH = 117;

export function scanObjects(b: Uint8Array, doc: PdfResolver | null): ObjectScan {
  const offsets = new Map<number, number>();
  const trailers: PdfDict[] = [];
  const xrefStreams: number[] = [];
  // Search for this keyword, which is faster than searching for the numbers before it.
  for (let word = findText(b, 'obj'); word >= 0; word = findText(b, 'obj', word + 3)) {
    let at = word - 1;
    const skip = (isWanted: (code: number) => boolean): number => {
      const from = at;
      while (at >= 0 && isWanted(b[at])) at--;
      return from - at;
    };
    skip(isBreak);
    if (!skip(isDigit) || !skip(isBreak)) continue;
    const end = at + 1;
    if (!skip(isDigit)) continue;
    let num = 0;
    for (let i = at + 1; i < end; i++) num = num * 10 + b[i] - 0x30;
    offsets.set(num, at + 1);
    if (findText(b, '/XRef', word + 3, word + 3 + TYPE_SEARCH) >= 0) xrefStreams.push(num);
  }
  if (doc)
    for (let at = findText(b, 'trailer'); at >= 0; at = findText(b, 'trailer', at + 7)) {
      const value = new PdfParser(new PdfLexer(b, at + 7), doc).getObj();
      if (value instanceof PdfDict) trailers.push(value);
    }
  return { offsets, trailers, xrefStreams };
}
