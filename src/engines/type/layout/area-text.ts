import type { HyphenationSettings, TabStop } from '../../../core/document/text-types';
import { areaAutoSizeAllowed, areaCells, firstBaselineOffset } from './area-cells';
import { runsFromRight } from './bidi-levels';
import type { LineBreak } from './break-rules';
import { composeLine, lineIndent } from './compose-line';
import {
  type AreaStory,
  type EarlierPassages,
  earlierPassages,
  type FlowPlace,
  type FlowRecord,
  findPassage,
  type Passage,
  rememberFlow,
} from './earlier-flow';
import { bandIntervals, type Interval } from './intervals';
import type { AreaCell, LineMetrics, TextLine } from './layout-types';
import { nextLineBreak } from './line-composer';
import type { ListMarker } from './list-markers';
import { type MeasuredParagraph, paragraphLineMetrics } from './measured-text';
import { type BreakMap, breakFits, breakParagraphOptimal } from './paragraph-composer';
import { moveIntoText } from './point-text';
import { hyphenationSettings, justificationSettings } from './settings';
import { sortedTabStops } from './tabs';

export interface AreaFlow {
  lines: TextLine[];
  overflow: boolean;
  visibleEnd: number;
  /** The cells of all frames. */
  cells: AreaCell[];
  inset: number;
  /** Lets later versions of the story reuse this result, as long as a layout keeps it. */
  record: FlowRecord;
}

/** Lays out a story in its frames and aligns the lines vertically in their cells. */
export function layoutAreaText(story: AreaStory): AreaFlow {
  const flow = new StoryFlow(story).whole();
  if (!isAligned(story)) return flow;
  return { ...flow, lines: alignCellLines(alignBesideWraps(story, flow)) };
}

/** Whether any frame aligns its lines vertically, which happens after all of them are set. */
export function isAligned({ frames, vertical }: AreaStory): boolean {
  return !vertical && frames.some(({ areaOptions }) => (areaOptions?.verticalAlign ?? 'top') !== 'top');
}

/** The state of laying out a story from the first cell on. `offsets` moves the text of single cells down. */
export class StoryFlow implements FlowRecord {
  readonly story: AreaStory;
  readonly cells: AreaCell[];
  readonly passages: Passage[] = [];
  private readonly lines: TextLine[] = [];
  private readonly offsets: readonly number[] | undefined;
  private readonly earlier: EarlierPassages | undefined;
  private place: FlowPlace = { cell: 0, baseline: null, spaceAfter: 0 };
  private isFull = false;

  constructor(story: AreaStory, offsets?: readonly number[]) {
    const { frames, wraps, vertical, source } = story;
    this.story = story;
    this.offsets = offsets;
    const fromRight = runsFromRight(source.text);
    this.cells = frames.flatMap((frame, index) => {
      const list = wraps[index]?.list;
      return areaCells(frame, vertical, { fromRight }).map(cell => ({
        ...cell,
        frame: index,
        wraps: list?.length ? list : null,
      }));
    });
    if (offsets) return;
    this.earlier = earlierPassages(story, this.cells);
    rememberFlow(this);
  }

  /** Lays out the story up to the end of a frame. Returns all lines so far. */
  upTo(frame: number): readonly TextLine[] {
    const { story, cells, passages, lines, offsets, earlier } = this;
    const { paragraphs, markers } = story;
    while (!this.isFull && passages.length < paragraphs.length && cells[this.place.cell].frame <= frame) {
      const paragraph = paragraphs[passages.length];
      const marker = markers?.[paragraph.index] ?? null;
      const passage =
        (earlier && findPassage(earlier, paragraph, marker, this.place)) ??
        passCells(story, paragraph, cells, this.place, offsets);
      for (const line of passage.lines) lines.push(line);
      passages.push(passage);
      if (passage.to) this.place = passage.to;
      else this.isFull = true;
    }
    return lines;
  }

  whole(): AreaFlow {
    const { story, cells, lines } = this;
    this.upTo(story.frames.length);
    const textEnd = story.paragraphs[story.paragraphs.length - 1].end;
    const visibleEnd = this.isFull ? (lines[lines.length - 1]?.end ?? 0) : textEnd;
    const overflow = this.isFull && visibleEnd < textEnd;
    return { lines, overflow, visibleEnd, cells, inset: cells[0]?.inset ?? 0, record: this };
  }
}

/** Lays out a paragraph from a given place on. */
function passCells(
  story: AreaStory,
  paragraph: MeasuredParagraph,
  cells: readonly AreaCell[],
  from: FlowPlace,
  offsets?: readonly number[],
): Passage {
  const setting = prepareParagraph(story, paragraph);
  const lines: TextLine[] = [];
  let { cell, baseline } = from;
  while (cell < cells.length) {
    const box = cells[cell];
    const top = box.y + box.inset + (offsets?.[cell] ?? 0);
    const space = setting.at === 0 ? from.spaceAfter + paragraph.attrs.spaceBefore : 0;
    const previous: number | null = baseline;
    const baselineFor = (m: LineMetrics) =>
      previous === null ? top + firstBaselineOffset(box.node, m) : previous + m.lead + space;
    let band = setBand(setting, box, baselineFor);
    // The last cell shows a part of a word rather than nothing.
    if (!band && previous === null && cell === cells.length - 1)
      band = setBand(setting, box, baselineFor, true);
    if (!band) {
      cell++;
      baseline = null;
      continue;
    }
    baseline = band[0].y;
    for (const line of band) {
      line.cell = cell;
      line.frame = box.frame;
      lines.push(line);
    }
    if (setting.at < setting.length) continue;
    const to = { cell, baseline, spaceAfter: paragraph.attrs.spaceAfter };
    return { paragraph, marker: setting.marker, from, to, lines };
  }
  return { paragraph, marker: setting.marker, from, to: null, lines };
}

/** Returns the lines, moved down in their cells as the vertical alignment of each frame requires. */
function alignCellLines({ cells, lines }: AreaFlow): TextLine[] {
  const linesOfCell = cells.map((): TextLine[] => []);
  for (const line of lines) linesOfCell[line.cell!].push(line);
  return linesOfCell.flatMap((own, index) => {
    const cell = cells[index];
    const align = cell.node.areaOptions?.verticalAlign ?? 'top';
    const free = freeSpace(cell, own);
    const isFixed = align === 'top' || cell.poly || cell.wraps || areaAutoSizeAllowed(cell.node);
    if (isFixed || free <= 0.01) return own;
    const baselines = [...new Set(own.map(line => line.y))];
    const step = free / Math.max(1, baselines.length - 1);
    return own.map(line => {
      const by =
        align === 'justify' ? step * baselines.indexOf(line.y) : align === 'center' ? free / 2 : free;
      return { ...line, y: line.y + by };
    });
  });
}

/** Returns the free height below the last line of a cell, or 0 if it has no lines. */
function freeSpace(cell: AreaCell, lines: readonly TextLine[]): number {
  const last = lines[lines.length - 1];
  return last ? cell.y + cell.h - cell.inset - (last.y + last.desc) : 0;
}

/** Maximum number of refined cells, since each one lays out the story up to ten more times. */
const MOST_REFINED = 50;

/**
 * Aligns cells with wrap objects, where a line that is moved down may hold less text. Centered and
 * bottom-aligned cells are moved in steps as long as each still ends with the same character.
 */
function alignBesideWraps(story: AreaStory, first: AreaFlow): AreaFlow {
  let best = first;
  const offsets = first.cells.map(() => 0);
  let refined = 0;
  first.cells.forEach((cell, index) => {
    const align = cell.node.areaOptions?.verticalAlign;
    if (!cell.wraps || cell.poly || areaAutoSizeAllowed(cell.node)) return;
    if (align !== 'center' && align !== 'bottom') return;
    const linesOf = (flow: AreaFlow) => flow.lines.filter(line => line.cell === index);
    const end = linesOf(first).at(-1)?.end;
    if (end === undefined || ++refined > MOST_REFINED) return;
    const wanted = (flow: AreaFlow) => {
      const free = freeSpace(cell, linesOf(flow));
      return align === 'bottom' ? free : (free - offsets[index]) / 2;
    };
    let step = wanted(best);
    for (let tries = 0; tries < 10 && step > 0.25; tries++) {
      const moved = offsets.with(index, offsets[index] + step);
      const trial = new StoryFlow(story, moved).whole();
      const own = linesOf(trial);
      if (trial.visibleEnd === first.visibleEnd && own.at(-1)?.end === end && freeSpace(cell, own) >= -0.01) {
        offsets[index] = moved[index];
        best = trial;
        step = Math.min(step, wanted(trial));
      } else step /= 2;
    }
  });
  return best;
}

/** The state of laying out a paragraph. Offsets are relative to its start. */
interface ParagraphSetting {
  story: AreaStory;
  paragraph: MeasuredParagraph;
  length: number;
  /** The offset up to which it is laid out. */
  at: number;
  /** Number of hyphenated lines directly above. */
  hyphens: number;
  stops: readonly TabStop[];
  marker: ListMarker | null;
  shrink: number;
  hyphenation: HyphenationSettings | null;
  /** Whether line breaks are optimized for the whole paragraph. */
  optimal: boolean;
  breaks: { map: BreakMap; start: number; first: number; other: number } | null;
}

function prepareParagraph(story: AreaStory, paragraph: MeasuredParagraph): ParagraphSetting {
  const { attrs, chars, index } = paragraph;
  const { wordMin, wordDesired } = justificationSettings(attrs);
  return {
    story,
    paragraph,
    length: paragraph.end - paragraph.start,
    at: 0,
    hyphens: 0,
    stops: sortedTabStops(attrs.tabs),
    marker: story.markers?.[index] ?? null,
    shrink: attrs.align.startsWith('justify') && wordDesired > 0 ? Math.max(0, 1 - wordMin / wordDesired) : 0,
    hyphenation: attrs.hyphenate ? hyphenationSettings(attrs) : null,
    optimal: attrs.composer === 'every' && !attrs.tabs?.length && !chars.text.includes('\t'),
    breaks: null,
  };
}

/** A line, or the part of it in one interval of the band. */
interface Piece extends LineBreak {
  start: number;
  interval: Interval;
}

/**
 * Sets the next line of a paragraph at the first height in the cell where it fits. Returns null if the cell
 * is full. Beside wrap objects and in shaped frames, a line may have several pieces.
 */
function setBand(
  setting: ParagraphSetting,
  cell: AreaCell,
  baselineFor: (metrics: LineMetrics) => number,
  mayCut = false,
): TextLine[] | null {
  const { story, paragraph } = setting;
  const metricsOf = (start: number, end: number) =>
    paragraphLineMetrics(story.source, story.paragraphs, paragraph.index, start, end);
  const bottom = cell.y + cell.h - cell.inset + 0.01;
  let m = metricsOf(setting.at, setting.at);
  let baseline = baselineFor(m);
  for (let tries = 0; tries < 2000 && baseline + m.desc <= bottom; tries++) {
    const narrowest = Math.min(cell.w - 2 * cell.inset, m.lead / 2);
    const intervals = bandIntervals(cell, cell.inset, baseline - m.asc, baseline + m.desc).filter(
      ({ x0, x1 }) => x1 - x0 >= narrowest,
    );
    if (!intervals.length) {
      baseline += Math.max(0.5, m.lead / 6);
      continue;
    }
    const pieces = fillIntervals(setting, cell, intervals, mayCut);
    if (!pieces.length) {
      baseline += Math.max(0.5, m.lead / 6);
      continue;
    }
    const taller = pieces.reduce((most, { start, end }) => tallest(most, metricsOf(start, end)), m);
    if (taller !== m) {
      m = taller;
      baseline = Math.max(baseline, baselineFor(m));
      continue;
    }
    return placePieces(setting, cell, pieces, m, baseline);
  }
  return null;
}

/**
 * Fills the free intervals of a band with text. Words that fit elsewhere in the cell aren't cut unless
 * `mayCut` is set.
 */
function fillIntervals(
  setting: ParagraphSetting,
  cell: AreaCell,
  intervals: readonly Interval[],
  mayCut: boolean,
): Piece[] {
  const { attrs } = setting.paragraph;
  const pieces: Piece[] = [];
  let start = setting.at;
  let { hyphens } = setting;
  for (const interval of intervals) {
    if (pieces.length && start >= setting.length) break;
    const indent = lineIndent(attrs, start === 0, setting.marker);
    const room = interval.x1 - interval.x0 - attrs.indentRight;
    const width = Math.max(1, room - indent);
    const origin = interval.x0 - (cell.x + cell.inset) + indent;
    const otherWidth = Math.max(1, room - attrs.indentLeft);
    const { end, hyph, cut } = breakLine(setting, start, width, otherWidth, origin, hyphens);
    const widest = cell.w - 2 * cell.inset - (interval.x1 - interval.x0) + width;
    if (cut && !mayCut && !breakSingleLine(setting, start, widest, origin, hyphens).cut) continue;
    pieces.push({ start, end, hyph, interval });
    hyphens = hyph ? hyphens + 1 : 0;
    start = end;
  }
  return pieces;
}

function breakLine(
  setting: ParagraphSetting,
  start: number,
  width: number,
  otherWidth: number,
  origin: number,
  hyphens: number,
): LineBreak {
  const { paragraph, length, shrink } = setting;
  const { attrs, chars } = paragraph;
  if (setting.optimal) {
    const known = setting.breaks;
    const madeFor = known && (start === known.start ? known.first : known.other);
    if (!known?.map.has(start) || Math.abs(madeFor! - width) > 0.5) {
      const map = breakParagraphOptimal(chars, attrs, start, length, width, otherWidth, hyphens);
      setting.breaks = map && { map, start, first: width, other: otherWidth };
    }
    const entry = setting.breaks?.map.get(start);
    if (entry && breakFits(chars, attrs, start, entry, width, shrink)) return entry;
    setting.breaks = null;
  }
  return breakSingleLine(setting, start, width, origin, hyphens);
}

/** Breaks a line without considering the following ones. */
function breakSingleLine(
  setting: ParagraphSetting,
  start: number,
  width: number,
  origin: number,
  hyphens: number,
): LineBreak {
  const { paragraph, length, shrink, hyphenation } = setting;
  const { attrs, chars } = paragraph;
  return nextLineBreak(
    chars,
    start,
    length,
    width,
    { stops: setting.stops, origin },
    {
      shrink,
      hyphenation: hyphenation && { settings: hyphenation, count: hyphens },
      burasagari: attrs.burasagari,
    },
  );
}

function placePieces(
  setting: ParagraphSetting,
  cell: AreaCell,
  pieces: readonly Piece[],
  metrics: LineMetrics,
  baseline: number,
): TextLine[] {
  const { paragraph, length, marker } = setting;
  return pieces.map(({ start, end, hyph, interval }) => {
    const line = composeLine(paragraph.chars, paragraph.attrs, {
      start,
      end,
      first: start === 0,
      last: end >= length,
      x0: interval.x0,
      x1: interval.x1,
      point: false,
      cellLeft: cell.x + cell.inset,
      marker,
      hyphen: hyph,
      metrics,
    });
    line.y = baseline;
    setting.hyphens = hyph ? setting.hyphens + 1 : 0;
    setting.at = end;
    return moveIntoText(line, paragraph);
  });
}

/** Returns the maximum of both metrics, or `most` itself if `own` isn't larger. */
function tallest(most: LineMetrics, own: LineMetrics): LineMetrics {
  const same = own.asc <= most.asc + 1e-6 && own.desc <= most.desc + 1e-6 && own.lead <= most.lead + 1e-6;
  if (same) return most;
  return {
    asc: Math.max(most.asc, own.asc),
    desc: Math.max(most.desc, own.desc),
    lead: Math.max(most.lead, own.lead),
    cap: Math.max(most.cap, own.cap),
    xh: Math.max(most.xh, own.xh),
  };
}
