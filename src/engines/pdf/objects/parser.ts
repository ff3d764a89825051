import { findText, type PdfLexer, type PdfToken } from './lexer';
import {
  EOF,
  type Eof,
  isCommand,
  PdfCommand,
  PdfDict,
  PdfName,
  PdfRef,
  type PdfResolver,
  PdfStream,
  type PdfValue,
} from './values';

/** The maximum nesting of lists and dictionaries. Deeper ones are read as empty. */
const DEEPEST = 400;
/** The maximum number of values in a list or dictionary. One with more was never closed. */
const MOST_VALUES = 2_000_000;

const [TRUE, FALSE, NULL, REFERENCE, STREAM, END_STREAM, END_OBJECT] = [
  'true',
  'false',
  'null',
  'R',
  'stream',
  'endstream',
  'endobj',
].map(cmd => PdfCommand.get(cmd));
const [LIST, END_LIST, DICT, END_DICT] = ['[', ']', '<<', '>>'].map(cmd => PdfCommand.get(cmd));

export interface ParserOptions {
  /** False where streams can't occur. */
  allowStreams?: boolean;
  /** False in content streams, which have many numbers but no references. */
  allowRefs?: boolean;
}

/** Creates values from tokens, and skips invalid syntax. */
export class PdfParser {
  readonly lexer: PdfLexer;
  readonly xref: PdfResolver | null;
  private readonly allowStreams: boolean;
  private readonly allowRefs: boolean;
  private readonly ahead: PdfToken[] = [];
  private depth = 0;
  /** The number of values in the outermost list or dictionary. */
  private count = 0;

  constructor(
    lexer: PdfLexer,
    xref: PdfResolver | null = null,
    { allowStreams = true, allowRefs = true }: ParserOptions = {},
  ) {
    this.lexer = lexer;
    this.xref = xref;
    this.allowStreams = allowStreams;
    this.allowRefs = allowRefs;
  }

  token(): PdfToken {
    return this.ahead.length ? this.ahead.shift()! : this.lexer.next();
  }

  peek(n = 0): PdfToken {
    while (this.ahead.length <= n) this.ahead.push(this.lexer.next());
    return this.ahead[n];
  }

  /** Discards the tokens that were read ahead. Call this after moving the lexer. */
  restart(): void {
    this.ahead.length = 0;
  }

  /** Returns the next value. Commands are returned as they are. */
  getObj(): PdfValue | Eof {
    if (!this.depth) this.count = 0;
    else if (++this.count > MOST_VALUES) return this.skipAll();
    const token = this.token();
    if (typeof token === 'number') return this.allowRefs ? this.reference(token) : token;
    if (!(token instanceof PdfCommand)) return token;
    if (token === LIST || token === DICT) {
      if (this.depth >= DEEPEST) return token === LIST ? [] : new PdfDict(this.xref);
      this.depth++;
      const value = token === LIST ? this.list() : this.dict();
      this.depth--;
      return value;
    }
    if (token === TRUE) return true;
    if (token === FALSE) return false;
    return token === NULL ? null : token;
  }

  private skipAll(): Eof {
    this.restart();
    this.lexer.pos = this.lexer.end;
    return EOF;
  }

  private reference(num: number): number | PdfRef {
    if (!isIndex(num)) return num;
    const gen = this.peek();
    if (!isIndex(gen) || this.peek(1) !== REFERENCE) return num;
    this.ahead.splice(0, 2);
    return new PdfRef(num, gen);
  }

  private list(): PdfValue[] {
    const values: PdfValue[] = [];
    for (;;) {
      const next = this.peek();
      if (next === END_LIST || next === EOF) {
        this.token();
        return values;
      }
      const value = this.getObj();
      if (value === EOF || value === END_DICT || value === END_OBJECT) return values;
      values.push(value);
    }
  }

  private dict(): PdfDict | PdfStream {
    const dict = new PdfDict(this.xref);
    for (;;) {
      const key = this.peek();
      if (key === END_OBJECT || key === STREAM) break;
      this.token();
      if (key === END_DICT || key === EOF) break;
      if (!(key instanceof PdfName)) continue;
      if (this.peek() === END_DICT) {
        dict.set(key.name, null);
        continue;
      }
      const value = this.getObj();
      if (value === EOF) break;
      dict.set(key.name, value);
    }
    if (!this.allowStreams || this.peek() !== STREAM) return dict;
    this.token();
    return this.stream(dict);
  }

  /** Reads the data after the keyword `stream`. Corrects wrong lengths. */
  private stream(dict: PdfDict): PdfStream {
    const { lexer } = this;
    const { b, end } = lexer;
    let start = lexer.pos;
    while (start < end && b[start] === 32) start++;
    if (start < end && b[start] === 13) start++;
    if (start < end && b[start] === 10) start++;
    const length = dict.get('Length');
    const stated =
      typeof length === 'number' && length >= 0 ? start + Math.floor(length) : Number.POSITIVE_INFINITY;
    const stop = stated <= end && endsAt(b, stated, end) ? stated : this.streamEnd(start, stated);
    lexer.pos = stop;
    if (isCommand(this.peek(), END_STREAM.cmd)) this.token();
    return new PdfStream(dict, b.subarray(start, stop));
  }

  private streamEnd(start: number, stated: number): number {
    const { b, end } = this.lexer;
    let stop = findText(b, END_STREAM.cmd, start, end);
    if (stop < 0) return stated <= end ? stated : end;
    if (stop > start && b[stop - 1] === 10) stop--;
    if (stop > start && b[stop - 1] === 13) stop--;
    return stop;
  }
}

function isIndex(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 0;
}

/** Whether the data may end here: only line breaks and spaces may precede the keyword that ends them. */
function endsAt(b: Uint8Array, from: number, end: number): boolean {
  let at = from;
  while (at < end && (b[at] === 13 || b[at] === 10 || b[at] === 32)) at++;
  return findText(b, 'ends', at, Math.min(end, at + 4)) === at;
}
