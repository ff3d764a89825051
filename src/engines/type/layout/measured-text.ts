import type { TextNode } from '../../../core/document/node';
import type { ParaAttrs } from '../../../core/document/text-types';
import { onTextCachesReset } from './hooks';
import type { CharMetrics, LineMetrics, TypeMetrics } from './layout-types';
import type { StyleSpan } from './leaning-letters';
import { measureParagraph, type TextFlow } from './measure-paragraph';
import { defaultLineMetrics, lineMetrics } from './measure-text';
import { paraAttrsAt, paragraphRanges } from './paragraphs';
import { DEFAULT_TYPE_METRICS } from './settings';
import { styledRanges } from './styled-ranges';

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
  /** With what it was measured; null until somebody reads `chars`. */
  measured: Remembered | null;
}

/** A paragraph that is measured when somebody asks: most of those of a long story stand on pages that nobody sees. */
class Paragraph implements MeasuredParagraph {
  readonly index: number;
  readonly start: number;
  readonly end: number;
  readonly attrs: ParaAttrs;
  measured: Remembered | null = null;
  /** The whole text, until the paragraph is measured. */
  private text: string;
  private readonly setting: Setting;

  constructor(index: number, { start, end }: { start: number; end: number }, text: string, setting: Setting) {
    this.index = index;
    this.start = start;
    this.end = end;
    this.attrs = setting.attrs;
    this.text = text;
    this.setting = setting;
  }

  get chars(): CharMetrics {
    if (!this.measured) this.take(remember(this.text.slice(this.start, this.end + 1), this.setting));
    return this.measured!.chars;
  }

  /** Has the paragraph take over what an equal one measures. */
  take(measured: Remembered): void {
    this.measured = measured;
    this.text = '';
  }
}

/**
 * The paragraphs of a text, each measured when it is first needed; those that were measured before are only looked up. The
 * ones of its version `before` are found again, however long the text is.
 */
export function measureParagraphs(
  node: TextNode,
  text: string,
  vertical: boolean,
  tm: TypeMetrics = DEFAULT_TYPE_METRICS,
  before: readonly MeasuredParagraph[] = [],
): MeasuredParagraph[] {
  const ranges = styledRanges(node);
  const flow: TextFlow = vertical ? 'vertical' : node.kind === 'path' ? 'path' : 'lines';
  const paragraphs = paragraphRanges(text);
  const added = paragraphs.length - before.length;
  let r = 0;
  return paragraphs.map(({ start, end }, index) => {
    const stop = Math.min(text.length, end + 1);
    const spans: StyleSpan[] = [];
    for (let at = start; at < stop; ) {
      while (r < ranges.length - 1 && ranges[r].end <= at) r++;
      const next = r < ranges.length - 1 ? Math.min(stop, ranges[r].end) : stop;
      spans.push({ len: next - at, style: ranges[r].style });
      at = next;
    }
    const attrs = paraAttrsAt(node, index);
    const setting = { spans, attrs, flow, tm };
    const isKnown = (known: MeasuredParagraph | undefined) =>
      known?.measured &&
      known.chars.text.length === stop - start &&
      text.startsWith(known.chars.text, start) &&
      sameSetting(known.measured, setting);
    const known = [before[index], before[index - added]].find(isKnown);
    const paragraph = new Paragraph(index, { start, end }, text, setting);
    if (known) paragraph.take(known.measured!);
    return paragraph;
  });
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

interface Setting {
  spans: StyleSpan[];
  attrs: ParaAttrs;
  tm: TypeMetrics;
  flow: TextFlow;
}

interface Remembered extends Setting {
  chars: CharMetrics;
}

/** Units kept before the older half of the measurements is let go. */
const GENERATION = 200_000;
/** Settings kept for one text, of which an empty paragraph may have seen many. */
const MOST_SETTINGS = 50;
let recent = new Map<string, Remembered[]>();
let older = new Map<string, Remembered[]>();
let recentLength = 0;

onTextCachesReset(() => {
  recent = new Map();
  older = new Map();
  recentLength = 0;
});

function remember(text: string, setting: Setting): Remembered {
  const same = (entry: Remembered) => sameSetting(entry, setting);
  const known = recent.get(text)?.find(same);
  if (known) return known;
  const { spans, attrs, flow, tm } = setting;
  const measure = () => ({ ...setting, chars: measureParagraph(text, spans, attrs, flow, tm) });
  const entry = older.get(text)?.find(same) ?? measure();
  recentLength += text.length + 1;
  if (recentLength > GENERATION) {
    older = recent;
    recent = new Map();
    recentLength = text.length + 1;
  }
  const list = recent.get(text);
  if (list && list.length < MOST_SETTINGS) list.push(entry);
  else recent.set(text, [entry]);
  return entry;
}

const sameSetting = (a: Setting, b: Setting): boolean =>
  a.attrs === b.attrs && a.tm === b.tm && a.flow === b.flow && sameSpans(a.spans, b.spans);

function sameSpans(a: readonly StyleSpan[], b: readonly StyleSpan[]): boolean {
  return a.length === b.length && a.every((span, i) => span.len === b[i].len && span.style === b[i].style);
}
