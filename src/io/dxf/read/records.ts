/** The lines of a file in pairs: what each means, and its text as it stands in the file. */
export interface DxfPairs {
  codes: number[];
  values: string[];
}

/** An object of a file: the pairs [from, to) behind the one that names its type. */
export interface DxfRecord {
  type: string;
  pairs: DxfPairs;
  from: number;
  to: number;
  /** Of a polyline of the old kind, whose vertices are records of their own. */
  vertices?: DxfVertex[];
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
  const codes: number[] = [];
  const values: string[] = [];
  let at = 0;
  let code = Number.NaN;
  while (at < text.length) {
    let end = at;
    while (end < text.length && !endsLine(text.charCodeAt(end))) end++;
    const line = text.slice(at, end);
    if (Number.isNaN(code)) code = Number.parseInt(line, 10);
    else {
      codes.push(code);
      values.push(line);
      code = Number.NaN;
      if (codes.length % PAIRS_A_STEP === 0) yield;
    }
    at = end + (text.charCodeAt(end) === 13 && text.charCodeAt(end + 1) === 10 ? 2 : 1);
  }
  return { codes, values };
}

const endsLine = (letter: number) => letter === 10 || letter === 13;

/** Where the pairs of each section lie; of two with one name, the later. */
export function findDxfSections({ codes, values }: DxfPairs): Map<string, DxfRange> {
  const sections = new Map<string, DxfRange>();
  const isMark = (at: number, name: string) => codes[at] === 0 && values[at].trim() === name;
  for (let at = 0; at < codes.length; at++) {
    if (codes[at + 1] !== 2 || !isMark(at, 'SECTION')) continue;
    const from = at + 2;
    let to = from;
    while (to < codes.length && !isMark(to, 'ENDSEC')) to++;
    sections.set(values[at + 1].trim(), { from, to });
    at = to;
  }
  return sections;
}

/** The records in a range of pairs. */
export function dxfRecordsIn(pairs: DxfPairs, { from, to }: DxfRange): DxfRecord[] {
  const records: DxfRecord[] = [];
  const { codes, values } = pairs;
  let open: DxfRecord | undefined;
  for (let at = from; at < to; at++) {
    if (codes[at] === 0) {
      if (open) open.to = Math.min(open.to, at);
      records.push((open = { type: values[at].trim(), pairs, from: at + 1, to }));
      // An object within the object, whose codes mean other things.
    } else if (codes[at] === 101 && open) open.to = Math.min(open.to, at);
  }
  return records;
}

/** The text of the first pair with a code, or the default. */
export function dxfValue(record: DxfRecord, code: number): string | undefined;
export function dxfValue(record: DxfRecord, code: number, missing: string): string;
export function dxfValue(record: DxfRecord, code: number, missing?: string): string | undefined {
  const { codes, values } = record.pairs;
  for (let at = record.from; at < record.to; at++) if (codes[at] === code) return values[at].trim();
  return missing;
}

/** The number of the first pair with a code, or the default where that is none. */
export function dxfNumber(record: DxfRecord, code: number, missing = 0): number {
  const { codes, values } = record.pairs;
  for (let at = record.from; at < record.to; at++) if (codes[at] === code) return finite(values[at], missing);
  return missing;
}

export function hasDxfCode(record: DxfRecord, code: number): boolean {
  const { codes } = record.pairs;
  for (let at = record.from; at < record.to; at++) if (codes[at] === code) return true;
  return false;
}

/** All numbers with a code, in their order. */
export function dxfNumbers(record: DxfRecord, code: number): number[] {
  const { codes, values } = record.pairs;
  const found: number[] = [];
  for (let at = record.from; at < record.to; at++) if (codes[at] === code) found.push(finite(values[at]));
  return found;
}

/** The points whose coordinates have these codes. A point begins with its x; a missing y is 0. */
export function dxfPoints(record: DxfRecord, xCode: number, yCode: number): [x: number, y: number][] {
  const { codes, values } = record.pairs;
  const points: [number, number][] = [];
  for (let at = record.from; at < record.to; at++)
    if (codes[at] === xCode) points.push([finite(values[at]), 0]);
    else if (codes[at] === yCode && points.length) points[points.length - 1][1] = finite(values[at]);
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

function finite(text: string, missing = 0): number {
  const value = Number(text);
  return Number.isFinite(value) ? value : missing;
}
