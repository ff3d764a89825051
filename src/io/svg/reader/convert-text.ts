import { deepEqual } from '../../../base/equal';
import { unionRect } from '../../../core/bounds/rects';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs, ResolvedStyle, TextRun } from '../../../core/document/text-types';
import type { Rect } from '../../../core/geometry/types';
import { isVertical } from './character-attributes';
import type { ComputedStyle } from './computed-style';
import { hasStrokeFirst, withStrokeBelow } from './paint-order';
import { paintStyle, withOwnOpacity } from './paint-styles';
import type { Steps, SvgSource, WalkContext } from './svg-source';
import { fontMetrics } from './text-baselines';
import type { TextPath } from './text-paths';
import { type ChunkRun, type TextChunk, TextReader } from './text-reader';
import { withShownSizes } from './type-size';

interface Line extends TextChunk {
  align: 'left' | 'center' | 'right';
  width: number;
}

/** Converts a `text` element to point texts. Lines that belong together become one text. */
export function* convertText(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const chunks = yield* new TextReader(source, context).read(element);
  const paragraphs = paragraphsOf(chunks.map(lineOf), isVertical(context.style));
  // A gradient spans the whole element, even if it becomes several texts.
  const frame = paragraphs.map(frameOf).reduce<Rect | null>(unionRect, null)!;
  const ids = paragraphs.map(lines => textOf(source, lines, context, frame));
  return ids.length > 1 ? [source.art.group(ids)] : ids;
}

function lineOf(chunk: TextChunk): Line {
  const { y, runs } = levelled(chunk);
  const align = alignmentOf(runs[0].style);
  return { ...chunk, y, runs, align, width: runs.reduce((sum, run) => sum + run.width, 0) };
}

export function alignmentOf(style: ComputedStyle): 'left' | 'center' | 'right' {
  const anchor = style['text-anchor'];
  if (anchor === 'middle') return 'center';
  return (anchor === 'end') === (style.direction === 'rtl') ? 'left' : 'right';
}

/** Moves a line up if all its characters have the same baseline shift, and removes the shift. */
function levelled(chunk: TextChunk): TextChunk {
  const [{ char }, ...others] = chunk.runs;
  const shift = char.baselineShift;
  if (!shift || chunk.path || others.some(run => run.char.baselineShift !== shift)) return chunk;
  const runs = chunk.runs.map(run => ({ ...run, char: { ...run.char, baselineShift: 0 } }));
  return { ...chunk, y: chunk.y - shift, runs };
}

/** Returns the distance between two lines; 0 if they start at different positions along the line. */
function stepBetween(last: Line, line: Line, isColumn: boolean): number {
  const [along, across] = isColumn ? [line.y - last.y, last.x - line.x] : [line.x - last.x, line.y - last.y];
  return Math.abs(along) < ROUNDING ? across : 0;
}

/** Maximum distance of equal coordinates, since files round them. */
const ROUNDING = 0.002;
/** Maximum difference between line distances, as a share of the font size. Some files round to two digits. */
const UNEVEN = 0.002;

/** Returns whether a line distance equals the first one of the text. */
function isEven(step: number, [first, second]: readonly Line[], isColumn: boolean): boolean {
  const size = first.runs[0].char.fontSize;
  return Math.abs(step - stepBetween(first, second, isColumn)) < Math.max(ROUNDING, size * UNEVEN);
}

/** Groups lines into texts. Lines belong together if they are aligned and evenly spaced; so do columns. */
function paragraphsOf(lines: readonly Line[], areColumns: boolean): Line[][] {
  const paragraphs: Line[][] = [];
  for (const line of lines) {
    const text = paragraphs.at(-1);
    const last = text?.at(-1);
    const step = last ? stepBetween(last, line, areColumns) : 0;
    const isNext =
      text &&
      last &&
      !line.path &&
      !last.path &&
      line.align === last.align &&
      step > 0 &&
      (text.length < 2 || isEven(step, text, areColumns));
    if (isNext) text.push(line);
    else paragraphs.push([line]);
  }
  return paragraphs;
}

function textOf(source: SvgSource, lines: readonly Line[], context: WalkContext, frame: Rect): string {
  const [first] = lines;
  const isColumn = isVertical(context.style);
  const steps = lines.length - 1;
  // The average over all lines is more precise than a single distance, which is rounded.
  const leading = steps
    ? Math.round((stepBetween(first, lines[steps], isColumn) / steps) * 1000) / 1000
    : null;
  const look = ({ style, char }: ChunkRun) => ({
    char: { ...char, leading },
    paints: paintStyle(source, { ...context, style }, () => frame),
  });
  const base = look(first.runs[0]);
  const runs: TextRun[] = [];
  let text = '';
  for (const [i, line] of lines.entries())
    for (const [k, run] of line.runs.entries()) {
      const end = k === line.runs.length - 1 && i < lines.length - 1 ? '\n' : '';
      // Removes trailing spaces before line breaks, which the file only has for its layout. Centered lines
      // keep them, since they affect their position.
      const words = end && first.align === 'left' ? run.text.trimEnd() : run.text;
      text += words + end;
      const { char, paints } = look(run);
      const { fill, stroke, strokeWidth } = paints;
      const own = differences({ ...base.char, ...base.paints }, { ...char, fill, stroke, strokeWidth });
      const len = words.length + end.length;
      const last = runs.at(-1);
      if (last && deepEqual({ ...own, len: last.len }, last)) last.len += len;
      else runs.push({ len, ...own });
    }
  const isPlain = runs.every(run => Object.keys(run).length === 1);
  const node = createText(text, first.x, first.y, {
    ...(isPlain ? withOwnOpacity(base.paints, context) : base.paints),
    transform: context.ctm,
    char: base.char,
    para: { ...PARA_DEFAULTS, align: first.align },
    ...(!isPlain && { runs }),
    ...(isColumn && { vertical: true }),
    ...(first.path && alongPath(first, first.path)),
  });
  const sized = withShownSizes(node);
  return source.art.add(hasStrokeFirst(context.style) ? withStrokeBelow(sized) : sized);
}

/**
 * Returns the fields for text on a path. Centered and right-aligned text keeps its alignment only if its
 * anchor is at the center or end of the path.
 */
function alongPath({ align, width }: Line, path: TextPath): Partial<TextNode> {
  const { anchors, closed, isFlipped, length, start } = path;
  const isWhole =
    align === 'left' || Math.abs(start - (align === 'center' ? length / 2 : length)) < 0.01 * length;
  const begin = align === 'left' ? start : isWhole ? 0 : start - (align === 'center' ? width / 2 : width);
  return {
    kind: 'path',
    pathAnchors: anchors,
    pathClosed: closed,
    pathOptions: { effect: 'rainbow', align: 'baseline', start: begin, ...(isFlipped && { flip: true }) },
    para: { ...PARA_DEFAULTS, align: isWhole ? align : 'left' },
  };
}

/** Returns the approximate bounds of the lines, to which gradients are relative. */
function frameOf(lines: readonly Line[]): Rect {
  const [{ x, y, align, runs }] = lines;
  const { ascent, descent } = fontMetrics(runs[0].char);
  const w = Math.max(1, ...lines.map(line => line.width));
  const left = align === 'center' ? x - w / 2 : align === 'right' ? x - w : x;
  return { x: left, y: y - ascent, w, h: lines[lines.length - 1].y - y + ascent + descent };
}

function differences(base: ResolvedStyle, own: ResolvedStyle): Partial<ResolvedStyle> {
  return Object.fromEntries(
    Object.entries(own).filter(([key, value]) => !deepEqual(value, base[key as keyof CharAttrs])),
  );
}
