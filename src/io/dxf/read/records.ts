/**
 * The lines of a file as pairs of code and value. Stores only the position of each value, which is read from
 * the text on demand.
 */
export class DxfPairs {
  codes = new Int32Array(4096);
  private starts = new Int32Array(4096);
  private ends = new Int32Array(4096);
  private readonly text: string;
  length = 0;

  constructor(text: string) {
    this.text = text;
  }

  add(code: number, start: number, end: number): void {
    if (this.length === this.codes.length) {
      this.codes = doubled(this.codes);
      this.starts = doubled(this.starts);
      this.ends = doubled(this.ends);
    }
    this.codes[this.length] = code;
    this.starts[this.length] = start;
    this.ends[this.length++] = end;
  }

  /** Returns the value of a pair as it is in the file. */
  raw(at: number): string {
    return this.text.slice(this.starts[at], this.ends[at]);
  }

  value(at: number): string {
    return this.raw(at).trim();
  }

  /** Returns the value of a pair as a number, or the default if it isn't one. */
  number(at: number, missing = 0): number {
    const value = Number(this.raw(at));
    return Number.isFinite(value) ? value : missing;
  }
}

function doubled(values: Int32Array): Int32Array<ArrayBuffer> {
  const larger = new Int32Array(2 * values.length);
  larger.set(values);
  return larger;
}

/** An object of a file: the pairs [from, to) after the one with its type. */
export interface DxfRecord {
  type: string;
  pairs: DxfPairs;
  from: number;
  to: number;
  /** The vertices of an old-style polyline, which are separate records in the file. */
  vertices?: DxfVertex[];
  /** The attributes of a block reference, which are texts with individual values. */
  attributes?: DxfRecord[];
}

export interface DxfVertex {
  x: number;
  y: number;
  bulge: number;
  flags: number;
  /** The vertex numbers of a face. */
  faces: number[];
  /** The line width at this vertex; absent means that of the polyline. */
  width?: number;
}

export interface DxfRange {
  from: number;
  to: number;
}

const NO_RANGE: DxfRange = { from: 0, to: 0 };

/** Number of pairs that are read in one step. */
const PAIRS_A_STEP = 20_000;

/** Reads the pairs of a text in steps. Skips lines that should be codes but aren't numbers. */
export function* readDxfPairs(text: string): Generator<void, DxfPairs> {
  const pairs = new DxfPairs(text);
  let code = Number.NaN;
  for (let at = 0; at < text.length; ) {
    let end = at;
    while (end < text.length && !endsLine(text.charCodeAt(end))) end++;
    if (Number.isNaN(code)) code = integerIn(text, at, end);
    else {
      pairs.add(code, at, end);
      code = Number.NaN;
      if (pairs.length % PAIRS_A_STEP === 0) yield;
    }
    at = end + (text.charCodeAt(end) === 13 && text.charCodeAt(end + 1) === 10 ? 2 : 1);
  }
  return pairs;
}

/** Parses the integer at the start of a range. Reads the digits directly, which avoids creating a string. */
function integerIn(text: string, from: number, to: number): number {
  let at = from;
  while (at < to && text.charCodeAt(at) === 32) at++;
  let value = 0;
  const start = at;
  for (let digit = text.charCodeAt(at) - 48; at < to && digit >= 0 && digit <= 9; ) {
    value = value * 10 + digit;
    digit = text.charCodeAt(++at) - 48;
  }
  return at > start ? value : Number.parseInt(text.slice(from, to), 10);
}

const endsLine = (letter: number) => letter === 10 || letter === 13;

/** Returns the range of each section. If a name occurs twice, the last section counts. */
export function findDxfSections(pairs: DxfPairs): Map<string, DxfRange> {
  const { codes, length } = pairs;
  const sections = new Map<string, DxfRange>();
  const isMark = (at: number, name: string) => codes[at] === 0 && pairs.value(at) === name;
  for (let at = 0; at + 1 < length; at++) {
    if (codes[at + 1] !== 2 || !isMark(at, 'SECTION')) continue;
    const from = at + 2;
    let to = from;
    while (to < length && !isMark(to, 'ENDSEC')) to++;
    sections.set(pairs.value(at + 1), { from, to });
    at = to;
  }
  return sections;
}

/** Reads the records in a section one after the other; none if the file has no such section. */
export function* dxfRecordsIn(
  pairs: DxfPairs,
  { from, to }: DxfRange = NO_RANGE,
): Generator<DxfRecord, void> {
  const { codes } = pairs;
  let open: DxfRecord | undefined;
  for (let at = from; at < to; at++) {
    // 101 starts an embedded object, whose codes have other meanings.
    if (open && (codes[at] === 0 || codes[at] === 101)) open.to = Math.min(open.to, at);
    if (codes[at] !== 0) continue;
    if (open) yield open;
    open = { type: pairs.value(at), pairs, from: at + 1, to };
  }
  if (open) yield open;
}

/** Returns the value of the first pair with a code, or the default. */
export function dxfValue(record: DxfRecord, code: number): string | undefined;
export function dxfValue(record: DxfRecord, code: number, missing: string): string;
export function dxfValue(record: DxfRecord, code: number, missing?: string): string | undefined {
  const { pairs } = record;
  for (let at = record.from; at < record.to; at++) if (pairs.codes[at] === code) return pairs.value(at);
  return missing;
}

/** Returns the first value with a code as a number, or the default if it isn't one. */
export function dxfNumber(record: DxfRecord, code: number, missing = 0): number {
  const { pairs } = record;
  for (let at = record.from; at < record.to; at++)
    if (pairs.codes[at] === code) return pairs.number(at, missing);
  return missing;
}

export function hasDxfCode(record: DxfRecord, code: number): boolean {
  const { codes } = record.pairs;
  for (let at = record.from; at < record.to; at++) if (codes[at] === code) return true;
  return false;
}

/** Returns all numbers with a code, in order. */
export function dxfNumbers(record: DxfRecord, code: number): number[] {
  const { pairs } = record;
  const found: number[] = [];
  for (let at = record.from; at < record.to; at++) if (pairs.codes[at] === code) found.push(pairs.number(at));
  return found;
}

/** Returns the points with the given codes. Each starts with its x coordinate; a missing y is 0. */
export function dxfPoints(record: DxfRecord, xCode: number, yCode: number): [x: number, y: number][] {
  const { pairs } = record;
  const points: [number, number][] = [];
  for (let at = record.from; at < record.to; at++)
    if (pairs.codes[at] === xCode) points.push([pairs.number(at), 0]);
    else if (pairs.codes[at] === yCode && points.length) points[points.length - 1][1] = pairs.number(at);
  return points;
}

/** Returns the name in a pair, with escaped characters decoded. */
export function dxfName(record: DxfRecord, code: number, missing = ''): string {
  return plainLetters(dxfValue(record, code, missing));
}

/** Decodes escaped characters, which files use for those outside of their encoding. */
export function plainLetters(text: string): string {
  return text.includes('\\')
    ? text.replace(/\\U\+([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    : text;
}
