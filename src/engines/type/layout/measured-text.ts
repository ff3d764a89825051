import type { TextNode } from '../../../core/document/node';
import type { ParaAttrs } from '../../../core/document/text-types';
import { earlierFlow } from './earlier-flow';
import { onTextCachesReset } from './hooks';
import type { CharMetrics, LineMetrics, TypeMetrics } from './layout-types';
import type { StyleSpan } from './leaning-letters';
import { measureParagraph, type TextFlow } from './measure-paragraph';
import { defaultLineMetrics, lineMetrics } from './measure-text';
import { paraAttrsAt, paragraphRanges } from './paragraphs';
import { styledRanges } from './styled-ranges';

/**
 * A paragraph with its measurements. Offsets in `chars` are relative to the paragraph and include its final
 * line feed. As long as the paragraph is unchanged, `chars` is the same object, even if the paragraph moves.
 */
export interface MeasuredParagraph {
  index: number;
  start: number;
  /** Doesn't include the line feed. */
  end: number;
  attrs: ParaAttrs;
  chars: CharMetrics;
  /** The cache entry, or null until `chars` is read. */
  measured: Remembered | null;
}

/** A paragraph that is measured on demand, since most of a long story is never visible. */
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

  /** Uses the measurements of an equal paragraph. */
  take(measured: Remembered): void {
    this.measured = measured;
    this.text = '';
  }
}

/**
 * Returns the paragraphs of a text. They are measured on demand, and equal paragraphs share their
 * measurements. Those of the previous version are reused however long the text is.
 */
export function measureParagraphs(node: TextNode, tm: TypeMetrics): MeasuredParagraph[] {
  const { text } = node;
  const before = earlierFlow(node.id)?.story.paragraphs ?? [];
  const ranges = styledRanges(node);
  const flow: TextFlow = node.vertical ? 'vertical' : node.kind === 'path' ? 'path' : 'lines';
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

/** Returns the metrics of a line. `start` and `end` are relative to the paragraph. */
export function paragraphLineMetrics(
  node: TextNode,
  paragraphs: readonly MeasuredParagraph[],
  index: number,
  start: number,
  end: number,
): LineMetrics {
  const own = lineMetrics(paragraphs[index].chars, start, end);
  if (own) return own;
  // An empty last paragraph has the height of the line feed before it.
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

/** Number of cached units after which the older half of the cache is removed. */
const GENERATION = 200_000;
/** Maximum cached settings per text. An empty paragraph, for example, may have many. */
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
