import { getOrMake } from '../../../base/get-or-make';
import type { ParaAttrs, TabStop, TextAlign } from '../../../core/document/text-types';
import { coveredStretches, lineOrder, runsFromRight } from './bidi-levels';
import { isWordSpace, LINE_BREAK, SOFT_HYPHEN, trimEnd } from './characters';
import { measuresFrom } from './divided-words';
import { isBurasagariChar } from './east-asian';
import { distributeJustification, endsIdeographGap, endsLetterGap } from './justify';
import type { CharMetrics, LineExtra, LineMetrics, TextLine } from './layout-types';
import type { ListMarker } from './list-markers';
import { hyphenWidth, measureTextWidth } from './measure-text';
import { sideOf } from './paragraphs';
import { justificationSettings } from './settings';
import { sortedTabStops, type TabContext, tabAdvance } from './tabs';

/** Everything needed to place a line, except its characters. */
export interface LinePlan {
  start: number;
  end: number;
  /** Whether this is the first or last line of its paragraph. */
  first: boolean;
  last: boolean;
  /** The free interval for the line. For point text, both values are the anchor. */
  x0: number;
  x1: number;
  point: boolean;
  /** The origin for tab positions and leaders. */
  cellLeft: number;
  marker: ListMarker | null;
  /** Whether the line ends inside a word. */
  hyphen: boolean;
  metrics: LineMetrics;
}

/** Returns the indent of a line. First lines include space for the list marker. */
export function lineIndent(attrs: ParaAttrs, first: boolean, marker: ListMarker | null): number {
  const indent = attrs.indentLeft + (first ? attrs.indentFirst : 0);
  return first && marker ? Math.max(attrs.indentLeft, indent + marker.w + marker.gap) : indent;
}

/**
 * Returns the free space on both sides of a line. In a right-to-left paragraph, first-line indents, hanging
 * indents, and list markers are on the right.
 */
function insetsOf(
  { indentLeft, indentRight, indentFirst }: ParaAttrs,
  indent: number,
  rtl: boolean,
): [left: number, right: number] {
  if (!rtl) return [indent, indentRight];
  const common = indentLeft - Math.max(0, Math.min(indentLeft, -indentFirst));
  return [common, indentRight + indent - common];
}

/**
 * Places the characters of a line. Offsets are those of `chars`, and the baseline is at 0. Results are
 * cached, so that typing only affects the edited paragraph.
 */
export function composeLine(chars: CharMetrics, attrs: ParaAttrs, plan: LinePlan): TextLine {
  const lines = getOrMake(composed, chars, () => new Map());
  let known = lines.get(plan.start);
  if (!known || !samePlan(known.plan, plan)) {
    known = { plan, line: placeCharacters(measuresFrom(chars, plan.start), attrs, plan) };
    lines.set(plan.start, known);
  }
  return { ...known.line };
}

const composed = new WeakMap<CharMetrics, Map<number, { plan: LinePlan; line: TextLine }>>();

function samePlan(a: LinePlan, b: LinePlan): boolean {
  const [m, n] = [a.metrics, b.metrics];
  return (
    a.end === b.end &&
    a.x0 === b.x0 &&
    a.x1 === b.x1 &&
    a.cellLeft === b.cellLeft &&
    a.first === b.first &&
    a.last === b.last &&
    a.point === b.point &&
    a.hyphen === b.hyphen &&
    a.marker === b.marker &&
    m.asc === n.asc &&
    m.desc === n.desc &&
    m.lead === n.lead
  );
}

/**
 * Returns the start of the white space at the end of a line. A final tab in a paragraph counts as content if
 * it fits, since an underlined one is a line to write on.
 */
function endOfContent(
  text: string,
  { start, end, last, point }: LinePlan,
  xs: Float64Array,
  room: number,
): number {
  const trimmed = trimEnd(text, start, end);
  if (!last && text[end - 1] !== LINE_BREAK) return trimmed;
  const tab = text.lastIndexOf('\t', end - 1);
  return tab >= trimmed && (point || xs[tab + 1 - start] < room + 0.01) ? tab + 1 : trimmed;
}

function placeCharacters(chars: CharMetrics, attrs: ParaAttrs, plan: LinePlan): TextLine {
  const { start, end, x0, x1, point, metrics } = plan;
  const { text } = chars;
  const marker = plan.first ? plan.marker : null;
  const indent = lineIndent(attrs, plan.first, marker);
  const rtl = !!chars.levels && runsFromRight(text);
  const insets = insetsOf(attrs, indent, rtl);
  const tabs: TabContext = {
    stops: sortedTabStops(attrs.tabs),
    origin: point ? indent : x0 - plan.cellLeft + indent,
  };
  const reached: ReachedTab[] = [];
  const xs = lineOffsets(chars, start, end, tabs, reached);
  const hyphen = !plan.last && end > start && (plan.hyphen || text[end - 1] === SOFT_HYPHEN);
  const hyphenWide = hyphen ? hyphenWidth(chars, end - 1) : 0;
  const room = x1 - x0 - indent - attrs.indentRight;
  const contentEnd = endOfContent(text, plan, xs, room);
  if (!point) keepWithin(xs, start, reached.at(-1), room - hyphenWide - xs[contentEnd - start]);
  const natural = xs[contentEnd - start] + hyphenWide;
  const outside = protrusions(chars, attrs, plan, contentEnd, hyphenWide, natural - room);
  const [left, right] = rtl ? outside.toReversed() : outside;
  const width = natural - left - right;

  // Only words after the last tab are spread, so that text stays at its tab stops.
  const free = reached.length ? reached.at(-1)!.i + 1 : start;
  const { position, side, extra } = point
    ? besideAnchor(attrs, x0, width, insets, left)
    : inColumn(chars, attrs, plan, { contentEnd, free, room, width, position: x0 + insets[0] - left });
  const from = extra > 0 ? free : start;
  // A right-to-left line ends at the left.
  const first = position + (rtl ? hyphenWide : 0);
  const { shares, spread } = moveCharacters(chars, attrs, xs, { start, end, contentEnd, from, first, extra });

  const order = lineOrder(chars, { start, contentEnd, end, xs }, hyphenWide);
  const line: TextLine = {
    start,
    end,
    contentEnd,
    xs,
    ...order,
    x: xs[0],
    width: xs[contentEnd - start] - xs[0],
    y: 0,
    asc: metrics.asc,
    desc: metrics.desc,
    lead: metrics.lead,
    para: 0,
    justified: extra !== 0,
    stretched: from,
    spread,
    widening: shares?.space ?? 0,
    gscale: shares?.glyph ?? 1,
    hyphen,
    text: text.slice(start, end),
  };
  const isFlush = extra !== 0 || side === (rtl ? 'right' : 'left');
  const extras = [
    ...(marker ? [markerExtra(marker, attrs, plan, line, isFlush)] : []),
    ...reached.flatMap(tab => tabLeaders(chars, plan, line, tab)),
    ...(hyphen ? [hyphenExtra(chars, line)] : []),
  ];
  return extras.length ? { ...line, extras } : line;
}

/** Places the list marker of a line at the margin if the text is flush with it, or else beside the text. */
function markerExtra(
  marker: ListMarker,
  attrs: ParaAttrs,
  { x0, x1 }: LinePlan,
  { start, contentEnd, xs, rtl = false }: TextLine,
  isFlush: boolean,
): LineExtra {
  const { str, style, size, w, gap } = marker;
  const indent = lineIndent(attrs, true, marker);
  const begin = attrs.indentLeft + attrs.indentFirst;
  const atMargin = rtl ? x1 - insetsOf(attrs, indent, rtl)[1] + indent - begin - w : x0 + begin;
  const beside = rtl ? xs[contentEnd - start] + gap : xs[0] - w - gap;
  return { str, u: isFlush ? atMargin : beside, style, size, w, after: 0 };
}

/** Places the hyphen of a line after its last letter, on the left of a right-to-left one. */
function hyphenExtra(chars: CharMetrics, line: TextLine): LineExtra {
  const { start, end, contentEnd, lefts } = line;
  const w = hyphenWidth(chars, end - 1);
  const [[from, to]] = coveredStretches(line, contentEnd - 1, contentEnd);
  const u = lefts && chars.levels![contentEnd - 1] % 2 ? from - w : to;
  return { str: '-', u, style: chars.sty[end - 1], size: chars.size[end - 1], w, after: end - start };
}

/** Where a line begins, and the width that a justified line gains or loses. */
interface Placement {
  position: number;
  side: 'left' | 'center' | 'right';
  extra: number;
}

/** Places a line of point text. `outside` is how far its first character hangs out on the left. */
function besideAnchor(
  { align }: ParaAttrs,
  anchor: number,
  width: number,
  [leftInset, rightInset]: readonly [number, number],
  outside: number,
): Placement {
  const side = sideOf(align);
  const starts = {
    left: anchor + leftInset,
    center: anchor - width / 2 + (leftInset - rightInset) / 2,
    right: anchor - width - rightInset,
  };
  return { position: starts[side] - outside, side, extra: 0 };
}

/** Aligns or justifies a line in its column. `position` is where it begins if it is aligned left. */
function inColumn(
  chars: CharMetrics,
  attrs: ParaAttrs,
  { start, last }: LinePlan,
  line: { contentEnd: number; free: number; room: number; width: number; position: number },
): Placement {
  const { contentEnd, free, room, width, position } = line;
  const hasSpaces = isParted(chars, start, contentEnd);
  let { align } = attrs;
  if (align.startsWith('justify') && !last && !hasSpaces && contentEnd > start)
    align = alignOfSingleWord(attrs);
  const isJustified = align.startsWith('justify');
  const canGrow = free === start || isParted(chars, free, contentEnd);
  const isStretched = isJustified && (!last || align === 'justify-all') && room > width && canGrow;
  const isSqueezed = isJustified && hasSpaces && width > room + 1e-6;
  if (isStretched || isSqueezed)
    return { position, side: 'left', extra: contentEnd > start ? room - width : 0 };
  const side = sideOf(align);
  const shifts = { left: 0, center: (room - width) / 2, right: room - width };
  return { position: position + shifts[side], side, extra: 0 };
}

function alignOfSingleWord(attrs: ParaAttrs): TextAlign {
  const { singleWord } = justificationSettings(attrs);
  return singleWord === 'justify' ? attrs.align : singleWord;
}

/**
 * Moves the boundaries of a line to their final positions, the first one to `first`. From `from` on, spreads
 * the characters by `extra`. Returns what each kind of gap gets, and whether letters are spaced, too.
 */
function moveCharacters(
  chars: CharMetrics,
  attrs: ParaAttrs,
  xs: Float64Array,
  line: { start: number; end: number; contentEnd: number; from: number; first: number; extra: number },
) {
  const { start, end, contentEnd, from, first, extra } = line;
  const distribute = (width: number) =>
    distributeJustification(chars, from, contentEnd, width, justificationSettings(attrs));
  let shares = extra ? distribute(extra) : null;
  const spread = !!shares && (shares.letter !== 0 || shares.ideograph !== 0 || shares.glyph !== 1);
  // Ligatures are split, since letter spacing separates their letters.
  const ligature = spread ? chars.ligature : null;
  if (ligature) {
    let joined = 0;
    for (let i = from; i < contentEnd; i++) joined += ligature[i];
    if (joined) shares = distribute(extra + joined);
  }
  let moved = first;
  for (let i = start; i <= end; i++) {
    xs[i - start] += moved;
    if (!shares || i < from || i >= contentEnd) continue;
    if (ligature) moved -= ligature[i];
    if (isWordSpace(chars.text[i])) moved += shares.space;
    else if (endsLetterGap(chars, i)) {
      moved += chars.gw[i] * (shares.glyph - 1);
      if (i === contentEnd - 1) continue;
      moved += shares.letter + (endsIdeographGap(chars, i) ? shares.ideograph : 0);
    }
  }
  return { shares, spread };
}

/**
 * Shortens the last tab if its text would extend beyond the line. Line breaks are found before it is known
 * how much text is centered at a tab stop.
 */
function keepWithin(xs: Float64Array, start: number, tab: ReachedTab | undefined, free: number): void {
  if (free >= 0 || (tab?.stop?.align ?? 'left') === 'left') return;
  const after = tab!.i + 1 - start;
  const back = Math.min(-free, xs[after] - xs[after - 1]);
  for (let i = after; i < xs.length; i++) xs[i] -= back;
}

/** A tab in a line, and its tab stop if one is set. */
export interface ReachedTab {
  i: number;
  stop: TabStop | null;
}

/** Returns the position of every boundary from `start` to `end`, relative to the start of the line. */
export function lineOffsets(
  chars: CharMetrics,
  start: number,
  end: number,
  tabs: TabContext,
  reached?: ReachedTab[],
): Float64Array {
  const { text, adv, kern, manual } = chars;
  const offsets = new Float64Array(end - start + 1);
  let pen = 0;
  for (let i = start; i < end; i++) {
    if (i > start) {
      // Kerning is before a unit and moves its start, so it belongs to the boundary.
      pen += kern[i] + manual[i];
      offsets[i - start] = pen;
    }
    if (text[i] === '\t') {
      const { adv: advance, stop } = tabAdvance(chars, i, pen, tabs, end);
      reached?.push({ i, stop });
      pen += advance;
    } else pen += adv[i];
    offsets[i - start + 1] = pen;
  }
  return offsets;
}

/** Returns how far the first and last characters extend beyond the margins. */
function protrusions(
  chars: CharMetrics,
  attrs: ParaAttrs,
  plan: LinePlan,
  contentEnd: number,
  hyphenWide: number,
  excess: number,
): [number, number] {
  const { text, adv } = chars;
  const last = contentEnd - 1;
  if (last < plan.start) return [0, 0];
  let left = 0;
  let right = 0;
  if (attrs.opticalMargin) {
    left = opticalProtrusion(text[plan.start]) * adv[plan.start];
    right = hyphenWide ? opticalProtrusion('-') * hyphenWide : opticalProtrusion(text[last]) * adv[last];
  } else if (attrs.hangingPunctuation) {
    left = hangingAmount(text[plan.start]) * adv[plan.start];
    right = hyphenWide || hangingAmount(text[last]) * adv[last];
  }
  if (!plan.point && attrs.burasagari !== 'none' && isBurasagariChar(text[last])) {
    if (attrs.burasagari === 'forced' || excess - left > 1e-6) right = adv[last];
  }
  return [left, right];
}

const QUOTES_AND_STOPS = '.,\'"\u2018\u2019\u201c\u201d\u201a\u201e';
const GUILLEMETS = '\u00ab\u00bb\u2039\u203a';

/** Returns the fraction of a character's width that optical margins move outside. */
function opticalProtrusion(c: string): number {
  if (QUOTES_AND_STOPS.includes(c)) return 1;
  if ('-\u2010\u2011\u00ad'.includes(c)) return 0.75;
  if (`:;\u2013\u2014*\u2022${GUILLEMETS}`.includes(c)) return 0.5;
  return 'AJTVWYtvwy'.includes(c) ? 0.05 : 0;
}

/** Returns 1 for punctuation that hangs outside the margin as a whole. */
function hangingAmount(c: string): number {
  return `${QUOTES_AND_STOPS}:;-\u2010\u2013\u2014${GUILLEMETS}`.includes(c) ? 1 : 0;
}

/** Whether there are several words. */
function isParted(chars: CharMetrics, start: number, end: number): boolean {
  for (let i = start; i < end; i++)
    if (isWordSpace(chars.text[i]) || (i < end - 1 && endsIdeographGap(chars, i))) return true;
  return false;
}

/** Maximum leaders per tab, since files may contain any tab position. */
const MOST_LEADERS = 10_000;

/** Fills a tab with copies of its leader. These are aligned in all lines of a cell. */
function tabLeaders(
  chars: CharMetrics,
  plan: LinePlan,
  line: TextLine,
  { i, stop }: ReachedTab,
): LineExtra[] {
  const leader = stop?.leader;
  if (!leader?.trim()) return [];
  const style = chars.sty[i];
  const step = measureTextWidth(leader, style);
  if (step < 0.5) return [];
  const [[from, to]] = coveredStretches(line, i, i + 1);
  const grid = plan.point ? plan.x0 : plan.cellLeft;
  const first = Math.ceil((from - grid) / step - 1e-9);
  // A final tab may extend beyond its line.
  const end = plan.point ? to : Math.min(to, plan.x1);
  const count = Math.min(MOST_LEADERS, Math.floor((end + 0.01 - grid) / step) - first);
  return Array.from({ length: Math.max(0, count) }, (_, k) => ({
    str: leader,
    u: grid + (first + k) * step,
    style,
    size: style.fontSize,
    w: step,
    after: i + 1 - plan.start,
  }));
}
