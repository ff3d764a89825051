import { type CharMetrics, type TateChuYoko, type TypeMetrics, UNSHAPED } from './layout-types';
import type { MeasuredParagraph } from './measured-text';

/** Arrays that the frames of a story have joined so far. */
export type SharedMetrics = Map<keyof CharMetrics, unknown>;

/**
 * Joins the measurements of paragraphs into one record. Offsets are always relative to the start of the whole
 * text. Each array is only joined when it is first read, since most are needed for drawing but not for every
 * key press. The frames of a story share the arrays, and each adds its own paragraphs.
 */
export function joinMetrics(
  paragraphs: readonly MeasuredParagraph[],
  text: string,
  vertical: boolean,
  tm: TypeMetrics,
  shared: SharedMetrics = new Map(),
): CharMetrics {
  const { length } = text;
  if (paragraphs.length === 1 && !paragraphs[0].start && paragraphs[0].end === length)
    return paragraphs[0].chars;
  const whole = { tm, text, vertical } as CharMetrics;
  onFirstRead(whole, 'shaped', () => paragraphs.some(({ chars }) => chars.shaped));
  const sharedArray = <T>(key: keyof CharMetrics, create: () => T): T => {
    if (!shared.has(key)) shared.set(key, create());
    return shared.get(key) as T;
  };
  for (const key of LENGTHS) {
    onFirstRead(whole, key, () => {
      const values = sharedArray(key, () => new Float64Array(length));
      for (const { start, chars } of paragraphs) values.set(chars[key], start);
      return values;
    });
  }
  const list = <K extends 'disp' | 'sty'>(key: K) =>
    onFirstRead(whole, key, () => {
      const values = sharedArray(key, () => new Array(length)) as unknown[];
      for (const { start, chars } of paragraphs) {
        const own = chars[key];
        for (let i = 0; i < own.length; i++) values[start + i] = own[i];
      }
      return values as CharMetrics[K];
    });
  list('disp');
  list('sty');
  const optional = <K extends OptionalArray>(key: K, create: () => NonNullable<CharMetrics[K]>) =>
    onFirstRead(whole, key, () => joinOptional(paragraphs, key, () => sharedArray(key, create)));
  optional('glyph', () => new Int32Array(length).fill(UNSHAPED));
  optional('perGlyph', () => new Uint8Array(length));
  optional('ligature', () => new Float64Array(length));
  optional('gs', () => new Float64Array(length).fill(1));
  optional('levels', () => new Uint8Array(length));
  optional('joined', () => new Uint8Array(length));
  optional('rot', () => new Uint8Array(length));
  optional('kin', () => new Uint8Array(length + 1));
  onFirstRead(whole, 'tcy', () => joinTateChuYoko(paragraphs, length));
  return whole;
}

const LENGTHS = ['size', 'adv', 'gw', 'kern', 'manual', 'asc', 'desc', 'lead'] as const;

/** Adds a field that is computed when it is first read. */
function onFirstRead<K extends keyof CharMetrics>(
  record: CharMetrics,
  key: K,
  make: () => CharMetrics[K],
): void {
  Object.defineProperty(record, key, {
    configurable: true,
    enumerable: true,
    get() {
      const value = make();
      Object.defineProperty(record, key, { value, enumerable: true });
      return value;
    },
  });
}

type OptionalArray = 'glyph' | 'perGlyph' | 'ligature' | 'gs' | 'levels' | 'joined' | 'rot' | 'kin';

/** Joins arrays that only some paragraphs have. */
function joinOptional<K extends OptionalArray>(
  paragraphs: readonly MeasuredParagraph[],
  key: K,
  create: () => NonNullable<CharMetrics[K]>,
): CharMetrics[K] {
  let values: NonNullable<CharMetrics[K]> | null = null;
  for (const { start, chars } of paragraphs) {
    const part = chars[key];
    if (part) (values ??= create()).set(part, start);
  }
  return values as CharMetrics[K];
}

function joinTateChuYoko(paragraphs: readonly MeasuredParagraph[], length: number) {
  if (!paragraphs.some(p => p.chars.tcy)) return null;
  const groups = new Array<TateChuYoko | null>(length).fill(null);
  for (const { start, chars } of paragraphs) {
    chars.tcy?.forEach((group, i) => {
      if (group) groups[start + i] = { ...group, s: group.s + start };
    });
  }
  return groups;
}
