/** The lines of a file in pairs: what each means, and where its text stands, which is cut out when it is asked for. */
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

  /** The text of a pair as it stands in the file. */
  raw(at: number): string {
    return this.text.slice(this.starts[at], this.ends[at]);
  }

  value(at: number): string {
    return this.raw(at).trim();
  }

  /** The number of a pair, or the default where it has none. */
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

/** An object of a file: the pairs [from, to) behind the one that names its type. */
export interface DxfRecord {
  type: string;
  pairs: DxfPairs;
  from: number;
  to: number;
  /** Of a polyline of the old kind, whose vertices are records of their own. */
  vertices?: DxfVertex[];
  /** Of a block: the texts that it was given where it stands. */
  attributes?: DxfRecord[];
}

export interface DxfVertex {
  x: number;
  y: number;
  bulge: number;
  flags: number;
  /** The corners of a face, as numbers of vertices. */
  faces: number[];
  /** Widths of the line from here to the next vertex; absent means the polyline's own. */
  startWidth?: number;
  endWidth?: number;
}

export interface DxfRange {
  from: number;
  to: number;
}

/** How many pairs are read between two steps. */
const PAIRS_A_STEP = 20_000;

/** Reads the pairs of a text, in steps. A line that should be a code and is none is left out by itself. */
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

/** The whole number that a stretch of text begins with. Most are a few digits, for which no text is cut out. */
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

/** Where the pairs of each section lie; of two with one name, the later. */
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

/** The records in a range of pairs. */
export function dxfRecordsIn(pairs: DxfPairs, { from, to }: DxfRange): DxfRecord[] {
  const records: DxfRecord[] = [];
  const { codes } = pairs;
  let open: DxfRecord | undefined;
  for (let at = from; at < to; at++) {
    if (codes[at] === 0) {
      if (open) open.to = Math.min(open.to, at);
      records.push((open = { type: pairs.value(at), pairs, from: at + 1, to }));
      // An object within the object, whose codes mean other things.
    } else if (codes[at] === 101 && open) open.to = Math.min(open.to, at);
  }
  return records;
}

/** The text of the first pair with a code, or the default. */
export function dxfValue(record: DxfRecord, code: number): string | undefined;
export function dxfValue(record: DxfRecord, code: number, missing: string): string;
export function dxfValue(record: DxfRecord, code: number, missing?: string): string | undefined {
  const { pairs } = record;
  for (let at = record.from; at < record.to; at++) if (pairs.codes[at] === code) return pairs.value(at);
  return missing;
}

/** The number of the first pair with a code, or the default where that is none. */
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

/** All numbers with a code, in their order. */
export function dxfNumbers(record: DxfRecord, code: number): number[] {
  const { pairs } = record;
  const found: number[] = [];
  for (let at = record.from; at < record.to; at++) if (pairs.codes[at] === code) found.push(pairs.number(at));
  return found;
}

/** The points whose coordinates have these codes. A point begins with its x; a missing y is 0. */
export function dxfPoints(record: DxfRecord, xCode: number, yCode: number): [x: number, y: number][] {
  const { pairs } = record;
  const points: [number, number][] = [];
  for (let at = record.from; at < record.to; at++)
    if (pairs.codes[at] === xCode) points.push([pairs.number(at), 0]);
    else if (pairs.codes[at] === yCode && points.length) points[points.length - 1][1] = pairs.number(at);
  return points;
}

/** The name in a pair, in which letters may stand as their numbers. */
export function dxfName(record: DxfRecord, code: number, missing = ''): string {
  return plainLetters(dxfValue(record, code, missing));
}

/** Replaces the numbers that stand for letters beyond the file's own alphabet. */
export function plainLetters(text: string): string {
  return text.includes('\\')
    ? text.replace(/\\U\+([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
    : text;
}
