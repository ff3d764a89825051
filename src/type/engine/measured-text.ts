import type { TextNode } from '../../core/document/node';
import { onTextCachesReset } from './hooks';
import { defaultLineMetrics, lineMetrics, measureParagraph, type StyleSpan } from './measure-text';
import { paraAttrsAt, paragraphRanges } from './paragraphs';
import { DEFAULT_TYPE_METRICS } from './settings';
import { styledRanges } from './styled-ranges';
import type { CharMetrics, LineMetrics, ParaAttrs, TateChuYoko, TypeMetrics } from './text-types';

/**
 * A paragraph with its measurements. `chars` counts from the paragraph's start, includes the line feed
 * that ends it, and is the same record for as long as the paragraph stays as it is, wherever it moves.
 */
export interface MeasuredParagraph {
  index: number;
  start: number;
  /** Without the line feed. */
  end: number;
  attrs: ParaAttrs;
  chars: CharMetrics;
}

/** Measures the paragraphs of a text; those that were measured before are only looked up. */
export function measureParagraphs(
  node: TextNode,
  text: string,
  vertical: boolean,
  tm: TypeMetrics = DEFAULT_TYPE_METRICS,
): MeasuredParagraph[] {
  const ranges = styledRanges(node);
  let r = 0;
  return paragraphRanges(text).map(({ start, end }, index) => {
    const stop = Math.min(text.length, end + 1);
    const spans: StyleSpan[] = [];
    for (let at = start; at < stop; ) {
      while (r < ranges.length - 1 && ranges[r].end <= at) r++;
      const next = r < ranges.length - 1 ? Math.min(stop, ranges[r].end) : stop;
      spans.push({ len: next - at, style: ranges[r].style });
      at = next;
    }
    const attrs = paraAttrsAt(node, index);
    return { index, start, end, attrs, chars: remember(text.slice(start, stop), spans, attrs, vertical, tm) };
  });
}

/** The measurements of the whole text in one record. */
export function joinMetrics(
  paragraphs: readonly MeasuredParagraph[],
  text: string,
  vertical: boolean,
  tm: TypeMetrics,
): CharMetrics {
  if (paragraphs.length === 1) return paragraphs[0].chars;
  const whole = {
    tm,
    text,
    vertical,
    disp: [],
    sty: [],
    shaped: false,
    perGlyph: false,
  } as unknown as CharMetrics;
  for (const key of LENGTHS) {
    const values = new Float64Array(text.length);
    for (const { start, chars } of paragraphs) values.set(chars[key], start);
    whole[key] = values;
  }
  for (const { chars } of paragraphs) {
    for (const c of chars.disp) whole.disp.push(c);
    for (const style of chars.sty) whole.sty.push(style);
    whole.shaped ||= chars.shaped;
    whole.perGlyph ||= chars.perGlyph;
  }
  const { length } = text;
  whole.glyph = joinOptional(paragraphs, 'glyph', () => new Int32Array(length).fill(-2));
  whole.gs = joinOptional(paragraphs, 'gs', () => new Float64Array(length).fill(1));
  whole.joined = joinOptional(paragraphs, 'joined', () => new Uint8Array(length));
  whole.rot = joinOptional(paragraphs, 'rot', () => new Uint8Array(length));
  whole.kin = joinOptional(paragraphs, 'kin', () => new Uint8Array(length + 1));
  whole.tcy = joinTateChuYoko(paragraphs, length);
  return whole;
}

/** The measurements of a node's text: the node's own, or the story of a thread's head frame. */
export function measureChars(
  node: TextNode,
  text: string,
  vertical: boolean,
  tm: TypeMetrics = DEFAULT_TYPE_METRICS,
): CharMetrics {
  return joinMetrics(measureParagraphs(node, text, vertical, tm), text, vertical, tm);
}

/** The height of a line of a paragraph; `start` and `end` count from the paragraph's start. */
export function paragraphLineMetrics(
  node: TextNode,
  paragraphs: readonly MeasuredParagraph[],
  index: number,
  start: number,
  end: number,
): LineMetrics {
  const own = lineMetrics(paragraphs[index].chars, start, end);
  if (own) return own;
  // The empty paragraph after a last line feed is as high as that line feed.
  const before = paragraphs[index - 1]?.chars;
  return (
    (before && lineMetrics(before, before.text.length - 1, before.text.length)) ?? defaultLineMetrics(node)
  );
}

const LENGTHS = ['size', 'adv', 'gw', 'kern', 'manual', 'asc', 'desc', 'lead'] as const;

type OptionalArray = 'glyph' | 'gs' | 'joined' | 'rot' | 'kin';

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

interface Remembered {
  spans: StyleSpan[];
  attrs: ParaAttrs;
  tm: TypeMetrics;
  vertical: boolean;
  chars: CharMetrics;
}

/** Units kept before the older half of the measurements is let go. */
const GENERATION = 500_000;
let recent = new Map<string, Remembered[]>();
let older = new Map<string, Remembered[]>();
let recentLength = 0;

onTextCachesReset(() => {
  recent = new Map();
  older = new Map();
  recentLength = 0;
});

function remember(
  text: string,
  spans: StyleSpan[],
  attrs: ParaAttrs,
  vertical: boolean,
  tm: TypeMetrics,
): CharMetrics {
  const same = (entry: Remembered) =>
    entry.attrs === attrs && entry.tm === tm && entry.vertical === vertical && sameSpans(entry.spans, spans);
  const known = recent.get(text)?.find(same);
  if (known) return known.chars;
  const entry = older.get(text)?.find(same) ?? {
    spans,
    attrs,
    tm,
    vertical,
    chars: measureParagraph(text, spans, attrs, vertical, tm),
  };
  recentLength += text.length + 1;
  if (recentLength > GENERATION) {
    older = recent;
    recent = new Map();
    recentLength = text.length + 1;
  }
  const list = recent.get(text);
  if (list) list.push(entry);
  else recent.set(text, [entry]);
  return entry.chars;
}

function sameSpans(a: readonly StyleSpan[], b: readonly StyleSpan[]): boolean {
  return a.length === b.length && a.every((span, i) => span.len === b[i].len && span.style === b[i].style);
}
