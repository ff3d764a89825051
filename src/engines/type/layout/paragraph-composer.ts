import type { HyphenationSettings, ParaAttrs } from '../../../core/document/text-types';
import {
  breakAllowed,
  breaksAfter,
  FIT_TOLERANCE,
  hyphenatableWord,
  type LineBreak,
  naturalWidth,
} from './break-rules';
import { isLetter, isSpaceChar, isWordSpace, LINE_BREAK, SOFT_HYPHEN, trimEnd } from './characters';
import { isBurasagariChar } from './east-asian';
import { hyphenationPoints } from './hyphenate';
import { type CharMetrics, COVERED } from './layout-types';
import { hyphenWidth, spaceWidth } from './measure-text';
import { hyphenationSettings, justificationSettings } from './settings';

/** The line breaks of a whole paragraph, by the start of each line. */
export type BreakMap = Map<number, LineBreak>;

/**
 * The every-line composer. Optimizes all line breaks from `start` to the end of the paragraph, so that the
 * sum of the lines' demerits is minimal. The first line is `firstWidth` wide, the others `otherWidth`.
 * `hyphens` is the number of hyphenated lines directly above. Returns null if there is no solution.
 */
export function breakParagraphOptimal(
  chars: CharMetrics,
  attrs: ParaAttrs,
  start: number,
  end: number,
  firstWidth: number,
  otherWidth: number,
  hyphens = 0,
): BreakMap | null {
  if (end - start < 2) return null;
  const table = breakTable(chars, attrs, end);
  const key = `${start} ${firstWidth} ${otherWidth} ${hyphens}`;
  let map = table.composed.get(key);
  if (map === undefined) {
    if (table.composed.size >= REMEMBERED) table.composed.clear();
    map = chooseBreaks(chars, attrs, table, start, firstWidth, otherWidth, hyphens);
    table.composed.set(key, map);
  }
  return map;
}

/** Whether a line also fits an interval of another width. */
export function breakFits(
  chars: CharMetrics,
  attrs: ParaAttrs,
  start: number,
  { end, hyph }: LineBreak,
  width: number,
  shrink: number,
): boolean {
  let natural = naturalWidth(chars, start, end) + (hyph ? hyphenWidth(chars, end - 1) : 0);
  if (shrink) {
    for (let i = start; i < end; i++) if (chars.text[i] === ' ') natural -= chars.adv[i] * shrink;
  }
  if (attrs.hangingPunctuation || attrs.opticalMargin) natural -= chars.adv[start];
  return natural <= width + 0.5;
}

/** Maximum cached results per paragraph, for different widths. */
const REMEMBERED = 64;

/** All possible breaks in a paragraph, with running totals for each of its units. */
interface BreakTable {
  /** Totals before each unit: the pen position, the width of word spaces, and the width of other glyphs. */
  pen: Float64Array;
  spaces: Float64Array;
  glyphs: Float64Array;
  /** Break positions in ascending order. The last one is the end of the paragraph. */
  at: Int32Array;
  /** The same positions, moved back before white space. */
  content: Int32Array;
  /** `FORCED`, `IN_WORD`, `SOFT`, or 0. */
  kind: Uint8Array;
  /** For a break inside a word, the start of that word. */
  word: Int32Array;
  /** Width of the hyphen that the break adds. */
  hyphen: Float64Array;
  composed: Map<string, BreakMap | null>;
}

const FORCED = 1;
const IN_WORD = 2;
const SOFT = 3;

const tables = new WeakMap<CharMetrics, BreakTable>();

function breakTable(chars: CharMetrics, attrs: ParaAttrs, end: number): BreakTable {
  const known = tables.get(chars);
  if (known) return known;
  const { text, adv, gw, kern, manual } = chars;
  const pen = new Float64Array(end + 1);
  const spaces = new Float64Array(end + 1);
  const glyphs = new Float64Array(end + 1);
  for (let i = 0; i < end; i++) {
    const space = isWordSpace(text[i]);
    pen[i + 1] = pen[i] + adv[i] + (i ? kern[i] + manual[i] : 0);
    spaces[i + 1] = spaces[i] + (space ? adv[i] : 0);
    glyphs[i + 1] = glyphs[i] + (space ? 0 : gw[i]);
  }
  const candidates = findBreaks(chars, end, attrs.hyphenate ? hyphenationSettings(attrs) : null);
  const table: BreakTable = {
    pen,
    spaces,
    glyphs,
    at: Int32Array.from(candidates, c => c.at),
    content: Int32Array.from(candidates, c => trimEnd(text, 0, c.at)),
    kind: Uint8Array.from(candidates, c => c.kind),
    word: Int32Array.from(candidates, c => c.word),
    hyphen: new Float64Array(candidates.length),
    composed: new Map(),
  };
  let style = chars.sty[0];
  let size = 0;
  let width = 0;
  candidates.forEach(({ at, kind }, c) => {
    if (kind !== IN_WORD && kind !== SOFT) return;
    if (chars.sty[at - 1] !== style || chars.size[at - 1] !== size) {
      style = chars.sty[at - 1];
      size = chars.size[at - 1];
      width = hyphenWidth(chars, at - 1);
    }
    table.hyphen[c] = width;
  });
  tables.set(chars, table);
  return table;
}

function findBreaks(chars: CharMetrics, end: number, hyphenation: HyphenationSettings | null) {
  const { text } = chars;
  const found: { at: number; kind: number; word: number }[] = [];
  for (let i = 0; i < end; i++) {
    const c = text[i];
    if (hyphenation && isLetter(c) && !(i && isLetter(text[i - 1]))) {
      const word = hyphenatableWord(chars, i, end);
      const points = word ? hyphenationPoints(word, hyphenation, chars.sty[i].language) : [];
      for (const point of points) {
        if (chars.glyph?.[i + point] !== COVERED) found.push({ at: i + point, kind: IN_WORD, word: i });
      }
    }
    const at = i + 1;
    if (at === end) break;
    if (c === LINE_BREAK) found.push({ at, kind: FORCED, word: 0 });
    else if (isSpaceChar(c) ? isSpaceChar(text[at]) : !breaksAfter(text, i, end)) continue;
    else if (breakAllowed(chars, at, end)) found.push({ at, kind: c === SOFT_HYPHEN ? SOFT : 0, word: 0 });
  }
  found.sort((a, b) => a.at - b.at);
  found.push({ at: end, kind: 0, word: 0 });
  return found;
}

/** Finds the sequence of lines with the lowest total demerits, with the algorithm of Knuth and Plass. */
function chooseBreaks(
  chars: CharMetrics,
  attrs: ParaAttrs,
  table: BreakTable,
  start: number,
  firstWidth: number,
  otherWidth: number,
  hyphens: number,
): BreakMap | null {
  const { pen, at, kind } = table;
  const { first, last, reach } = breaksToConsider(table, start, firstWidth, otherWidth);
  const rules = lineRules(chars, attrs, table, start);
  const ways = new CheapestWays(first - 1, last, hyphenationSettings(attrs).limit, hyphens);
  for (let from = first - 1; from < last && !(pen[at[from]] > reach); from++) {
    if (!ways.isReached(from)) continue;
    const isFirst = from < first;
    const lineStart = isFirst ? start : at[from];
    const line: LineStart = {
      start: lineStart,
      // Kerning before the first unit of a line doesn't count.
      pen: pen[lineStart] + (lineStart ? chars.kern[lineStart] + chars.manual[lineStart] : 0),
      width: isFirst ? firstWidth : otherWidth,
      isAfterHyphen: !isFirst && kind[from] === IN_WORD,
    };
    addLinesFrom(rules, ways, line, from, last);
  }
  let goal = last;
  while (pen[at[goal - 1]] > reach) goal--;
  const breaks: BreakMap = new Map();
  let lineStart = start;
  for (const end of ways.wayTo(goal, last)) {
    breaks.set(lineStart, { end: at[end], hyph: kind[end] === IN_WORD });
    lineStart = at[end];
  }
  return breaks.size ? breaks : null;
}

/** Units after which the rest of a paragraph counts as long, and the number of lines to consider then. */
const LONG_REST = 3000;
const LINES_AHEAD = 12;

/**
 * Returns the first and last break to consider, and the pen position up to which lines begin. If line widths
 * vary, breaks are optimized again for every line. With a long rest, only the next lines are considered.
 */
function breaksToConsider(
  { pen, at }: BreakTable,
  start: number,
  firstWidth: number,
  otherWidth: number,
): { first: number; last: number; reach: number } {
  let first = 0;
  while (at[first] <= start) first++;
  const end = at.length - 1;
  if (!start || at[end] - start <= LONG_REST) return { first, last: end, reach: Number.POSITIVE_INFINITY };
  const reach = pen[start] + firstWidth + LINES_AHEAD * otherWidth;
  let last = first;
  while (last < end && pen[at[last]] < reach + 2 * otherWidth) last++;
  return { first, last, reach };
}

/** Higher limits on consecutive hyphens count as no limit. */
const MOST_HYPHENS = 25;

/**
 * The cheapest known sequence of lines to each break. Since a limit on consecutive hyphens affects the lines
 * that follow, a break has one for every number of hyphenated lines directly above it.
 */
class CheapestWays {
  private readonly start: number;
  private readonly limit: number;
  private readonly counts: number;
  /** The sum of demerits, by break and number of hyphenated lines. */
  private readonly total: Float64Array;
  /** The index in `total` from which the last line comes, or -1. */
  private readonly before: Int32Array;

  /** `start` is the number of the break at which the first line begins. */
  constructor(start: number, last: number, limit: number, hyphens: number) {
    this.start = start;
    this.limit = limit <= MOST_HYPHENS ? limit : 0;
    this.counts = this.limit + 1;
    this.total = new Float64Array((last - start + 1) * this.counts).fill(Number.POSITIVE_INFINITY);
    this.before = new Int32Array(this.total.length).fill(-1);
    this.total[Math.min(hyphens, this.limit)] = 0;
  }

  isReached(at: number): boolean {
    const first = (at - this.start) * this.counts;
    for (let i = first; i < first + this.counts; i++)
      if (this.total[i] < Number.POSITIVE_INFINITY) return true;
    return false;
  }

  addLine(from: number, to: number, demerits: number, isHyphenated: boolean): void {
    const { counts, total } = this;
    const old = (from - this.start) * counts;
    const next = (to - this.start) * counts;
    const step = isHyphenated && this.limit > 0 ? 1 : 0;
    for (let hyphens = 0; hyphens < counts - step; hyphens++) {
      const sum = total[old + hyphens] + demerits;
      const into = step ? next + hyphens + 1 : next;
      if (sum >= total[into]) continue;
      total[into] = sum;
      this.before[into] = old + hyphens;
    }
  }

  /** Returns the line ends on the cheapest way to one of these breaks. Empty if there is none. */
  wayTo(earliest: number, latest: number): number[] {
    const { start, counts, total, before } = this;
    let best = (latest - start) * counts;
    for (let i = best; i >= (earliest - start) * counts; i--) if (total[i] < total[best]) best = i;
    const ends: number[] = [];
    for (let i = best; before[i] >= 0; i = before[i]) ends.unshift(start + Math.floor(i / counts));
    return ends;
  }
}

/** Everything about a paragraph that the demerits of its lines depend on. */
interface LineRules {
  chars: CharMetrics;
  attrs: ParaAttrs;
  table: BreakTable;
  /** The width up to which ragged lines may stay short, so that no word is divided. 0 if justified. */
  zone: number;
  isJustified: boolean;
  /** The fractions of their widths by which word spaces may shrink and stretch, and glyphs may stretch. */
  shrink: number;
  stretch: number;
  glyphStretch: number;
  /** How far the gap between two letters may stretch, in points. */
  letterStretch: number;
  /** The width of a word space. */
  space: number;
}

function lineRules(chars: CharMetrics, attrs: ParaAttrs, table: BreakTable, start: number): LineRules {
  const { wordMin, wordMax, letterDesired, letterMax, glyphMax, ...desired } = justificationSettings(attrs);
  const word = desired.wordDesired || 100;
  const glyph = desired.glyphDesired || 100;
  const space = chars.sty[start] ? spaceWidth(chars.sty[start], chars.size[start]) : 3;
  const isJustified = attrs.align.startsWith('justify');
  return {
    chars,
    attrs,
    table,
    isJustified,
    space,
    zone: isJustified ? 0 : hyphenationSettings(attrs).zone,
    shrink: isJustified ? Math.max(0, 1 - wordMin / word) : 0,
    stretch: Math.max(0, wordMax / word - 1),
    glyphStretch: (glyphMax - glyph) / glyph,
    letterStretch: (space * (letterMax - letterDesired)) / 100,
  };
}

interface LineStart {
  start: number;
  pen: number;
  width: number;
  /** Whether the line above ends with a hyphen. */
  isAfterHyphen: boolean;
}

/** Adds all lines that begin at a break and fit. */
function addLinesFrom(
  rules: LineRules,
  ways: CheapestWays,
  line: LineStart,
  from: number,
  last: number,
): void {
  const { chars, attrs, table, isJustified, shrink: shrinkable, stretch: stretchable, space } = rules;
  const { glyphStretch, letterStretch, zone } = rules;
  const { pen, spaces, glyphs, at, content, kind, hyphen } = table;
  const { start, pen: origin, width, isAfterHyphen } = line;
  const hangs = attrs.burasagari !== 'none';
  const fillsLast = attrs.align === 'justify-all';
  const end = at.length - 1;
  for (let to = from + 1; to <= last; to++) {
    if (at[to] <= start) continue;
    const stop = Math.max(start, content[to]);
    let natural = stop > start ? pen[stop] - origin : 0;
    if (hangs && stop > start && isBurasagariChar(chars.text[stop - 1])) natural -= chars.adv[stop - 1];
    const wordSpaces = spaces[stop] - spaces[start];
    const shrink = wordSpaces * shrinkable;
    if (natural - shrink > width + FIT_TOLERANCE) return;
    const slack = width - natural - hyphen[to];
    const inWord = kind[to] === IN_WORD;
    if (slack + shrink >= -FIT_TOLERANCE && !(inWord && zone > 0 && isFullBeforeWord(rules, line, to))) {
      let badness = 0;
      if (isJustified && (to < end || fillsLast)) {
        const letterGaps = Math.max(0, stop - start - 1) * letterStretch;
        const stretch = wordSpaces * stretchable + letterGaps + (glyphs[stop] - glyphs[start]) * glyphStretch;
        badness = justifiedBadness(slack, stretch, shrink, space);
      } else if (to < end) badness = 100 * ((3 * slack) / Math.max(1, width)) ** 2;
      else if (slack < 0 && shrink > 0) badness = 100 * Math.min(10, -slack / shrink) ** 3;
      const hyphens = inWord ? (isAfterHyphen ? 13_000 : 3_000) : 0;
      ways.addLine(from, to, (10 + badness) * (10 + badness) + hyphens, inWord);
    }
    if (kind[to] === FORCED) return;
  }
}

/** Whether a ragged line is full enough without its part of the word at a break. */
function isFullBeforeWord(
  { chars, table, zone }: LineRules,
  { start, pen, width }: LineStart,
  end: number,
): boolean {
  const word = table.word[end];
  if (word <= start) return false;
  const stop = Math.max(start, trimEnd(chars.text, start, word));
  return width - (stop > start ? table.pen[stop] - pen : 0) < zone;
}

/**
 * Returns how far a justified line is from its natural spacing. 100 means that it uses all of the allowed
 * stretch or shrink. The value isn't limited, since a line with large gaps would otherwise cost no more than
 * a loose one. A line that can't stretch counts as having a single word space.
 */
function justifiedBadness(slack: number, stretch: number, shrink: number, space: number): number {
  let ratio = 0;
  if (slack < 0) ratio = shrink > 0 ? -slack / shrink : 10;
  else if (stretch > 0) ratio = slack / stretch;
  else if (slack > 1) ratio = Math.max(10, (3 * slack) / (space || 1));
  return 100 * ratio * ratio * ratio;
}
