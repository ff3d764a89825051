import { type CharMetrics, type TateChuYoko, type TypeMetrics, UNSHAPED } from './layout-types';
import type { MeasuredParagraph } from './measured-text';

/**
 * The measurements of a whole text in one record. Each array is put together when somebody first reads it:
 * most of them only drawing needs, and a key press should not pay for them.
 */
export function joinMetrics(
  paragraphs: readonly MeasuredParagraph[],
  text: string,
  vertical: boolean,
  tm: TypeMetrics,
): CharMetrics {
  if (paragraphs.length === 1) return paragraphs[0].chars;
  const { length } = text;
  const rest = paragraphs.slice(1);
  const whole = {
    tm,
    text,
    vertical,
    shaped: paragraphs.some(p => p.chars.shaped),
  } as CharMetrics;
  for (const key of LENGTHS) {
    onFirstRead(whole, key, () => {
      const values = new Float64Array(length);
      for (const { start, chars } of paragraphs) values.set(chars[key], start);
      return values;
    });
  }
  onFirstRead(whole, 'disp', () => paragraphs[0].chars.disp.concat(...rest.map(({ chars }) => chars.disp)));
  onFirstRead(whole, 'sty', () => paragraphs[0].chars.sty.concat(...rest.map(({ chars }) => chars.sty)));
  whole.glyph = joinOptional(paragraphs, 'glyph', () => new Int32Array(length).fill(UNSHAPED));
  whole.perGlyph = joinOptional(paragraphs, 'perGlyph', () => new Uint8Array(length));
  whole.ligature = joinOptional(paragraphs, 'ligature', () => new Float64Array(length));
  whole.gs = joinOptional(paragraphs, 'gs', () => new Float64Array(length).fill(1));
  whole.levels = joinOptional(paragraphs, 'levels', () => new Uint8Array(length));
  whole.joined = joinOptional(paragraphs, 'joined', () => new Uint8Array(length));
  whole.rot = joinOptional(paragraphs, 'rot', () => new Uint8Array(length));
  whole.kin = joinOptional(paragraphs, 'kin', () => new Uint8Array(length + 1));
  whole.tcy = joinTateChuYoko(paragraphs, length);
  return whole;
}

const LENGTHS = ['size', 'adv', 'gw', 'kern', 'manual', 'asc', 'desc', 'lead'] as const;

/** Adds a field whose value is worked out once, when it is read. */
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

/** Arrays that only some paragraphs have. */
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
