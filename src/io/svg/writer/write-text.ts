import { escapeMarkup } from '../../../base/escape-markup';
import { getOrMake } from '../../../base/get-or-make';
import type { TextNode } from '../../../core/document/node';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { outlineStyle, type TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { isDrawnFamily } from '../../../engines/type/fonts/drawn-families';
import { isJoinedScript } from '../../../engines/type/layout/letter-joining';
import type { Markup } from '../../export-hooks';
import { type OutputTextBar, type OutputTextRun, outputTextRuns } from '../../text-runs';
import { textNoteAttribute } from '../noted-texts';
import { fontAttrs } from './font-attributes';
import type { SvgFileWriter } from './svg-writer';
import { composited } from './write-compositing';
import { fillAttrs, strokeAttrs } from './write-paints';

/** Writes a text as characters with their fonts, or as outlines. */
export function writeText(writer: SvgFileWriter, node: TextNode, depth: number): Markup {
  const { textMode, outlines } = writer.options;
  const groups = textMode === 'outlines' ? outlines?.get(node.id) : undefined;
  return groups?.length
    ? writeOutlines(writer, node, groups, depth)
    : new TextMarkup(writer, node).write(depth);
}

/** Returns the shapes of a text's characters without paint, for clip paths. */
export function textShapes(writer: SvgFileWriter, node: TextNode): Markup[] {
  const groups = writer.options.outlines?.get(node.id);
  if (groups?.length) return [`<path d="${writer.d(groups.flatMap(({ subpaths }) => subpaths))}"/>`];
  return outputTextRuns(node, { byWord: true }).runs.map(run => {
    const place = writer.matrixAttr(multiplyMatrix(node.transform, run.m));
    const font = fontAttrs(writer, run.style, run.size);
    const attributes = `${place}${font}${spacing(writer, run)}`;
    return `<text${attributes}${preserving(run.text)}>${words(run)}</text>`;
  });
}

function writeOutlines(
  writer: SvgFileWriter,
  node: TextNode,
  groups: readonly TextOutlineGroup[],
  depth: number,
): Markup {
  const path = (group: TextOutlineGroup) => {
    const { fill, stroke, dash, dashOffset } = outlineStyle(node, group);
    const styled = { ...node, stroke, strokeWidth: group.strokeWidth, dash, dashOffset };
    const { stretch } = group;
    if (!stretch) {
      const paints = fillAttrs(writer, node, fill) + strokeAttrs(writer, styled);
      return [`path d="${writer.d(group.subpaths)}"`, paints];
    }
    // Strokes only have uneven widths if their space is stretched, too.
    const space = multiplyMatrix(translateMatrix(writer.ox, writer.oy), stretch);
    const back = invertMatrix(space);
    const even = group.subpaths.map(each => ({ ...each, anchors: transformAnchors(each.anchors, back) }));
    const mapped = multiplyMatrix(invertMatrix(node.transform), space);
    const paints = fillAttrs(writer, node, fill, { mapped }) + strokeAttrs(writer, styled, { mapped });
    return [`path d="${writer.d(even, false)}"${writer.transformAttr(stretch)}`, paints];
  };
  return composited(writer, node, depth, (id, attributes, at) => {
    if (groups.length === 1 && !groups[0].stretch) {
      const [shape, paints] = path(groups[0]);
      return `${writer.nl(at)}<${shape}${id}${paints}${attributes}/>`;
    }
    const elements = groups.map(each => `${writer.nl(at + 1)}<${path(each).join('')}/>`);
    return `${writer.nl(at)}<g${id}${attributes}>${elements.join('')}${writer.nl(at)}</g>`;
  });
}

/** Runs that share one `text` element, with positions in its own space. */
interface Block {
  runs: readonly OutputTextRun[];
  /** The transform to the text's space; null if both are the same. */
  space: Matrix | null;
}

/** A run while it is written. */
interface WrittenRun {
  run: OutputTextRun;
  font: Markup;
  paints: Markup;
  /** Attributes that only this run has. */
  own: Markup;
}

/**
 * Writes one text. Runs that differ only in their position share one `text` element; others need their own.
 * Underlines and strikethroughs are shapes, since every program draws them at another height and thickness.
 */
class TextMarkup {
  private readonly writer: SvgFileWriter;
  private readonly node: TextNode;
  private readonly language: string;

  constructor(writer: SvgFileWriter, node: TextNode) {
    this.writer = writer;
    this.node = node;
    this.language = node.char.language || 'en-US';
  }

  write(depth: number): Markup {
    const { writer, node } = this;
    const { runs, bars } = outputTextRuns(node, { byWord: true, byColumn: true });
    if (!runs.length && !bars.length) return '';
    const drawn = bars.filter(({ paint, style }) => paint ?? style.fill);
    const language = this.language === 'none' ? '' : ` xml:lang="${escapeMarkup(this.language)}"`;
    const blocks = blocksOf(runs);
    const isPlain = !drawn.length && blocks.length === 1 && !blocks[0].space;
    const anchor = isPlain ? anchorOf(node, runs) : '';
    const note = writer.hasNotes ? textNoteAttribute(node, isPlain, !!anchor) : '';
    // A note needs exact positions, so `text-anchor` is only used with one if the font is missing and nothing
    // is exact.
    const isAnchored = !!anchor && (!note || runs.every(isInMissingFont));
    const write = (id: Markup, attributes: Markup, at: number): Markup => {
      const whole = `${id}${writer.matrixAttr(node.transform)}${attributes}${language}${note}`;
      if (isAnchored) {
        // A space between lines would count as part of the previous line.
        const anchored = (run: OutputTextRun): OutputTextRun => ({
          ...run,
          isApart: false,
          m: [1, 0, 0, 1, node.x, run.m[5]],
        });
        const lines = runs.map(anchored);
        return this.lines({ runs: lines, space: null }, `${whole} text-anchor="${anchor}"`, at);
      }
      if (isPlain) return this.lines(blocks[0], whole, at);
      const parts = [
        ...blocks.map(block =>
          this.lines(block, block.space ? writer.transformAttr(block.space) : '', at + 1),
        ),
        ...drawn.map(bar => writer.nl(at + 1) + this.bar(bar)),
      ];
      return `${writer.nl(at)}<g${whole}>${parts.join('')}${writer.nl(at)}</g>`;
    };
    return composited(writer, node, depth, write, { ownSpace: true });
  }

  /** Writes one `text` element with the attributes that all its runs share. */
  private lines({ runs, space }: Block, attributes: Markup, depth: number): Markup {
    const { writer } = this;
    const known = new Map<ResolvedStyle, Markup>();
    const written = runs.map(run => this.prepared(run, space, known));
    const [{ font, paints }] = written;
    const sharesFont = written.every(each => each.font === font);
    const sharesPaints = written.every(each => each.paints === paints);
    const shared = (runs[0].isColumn ? COLUMN : '') + (sharesFont ? font : '') + (sharesPaints ? paints : '');
    const preserved = preserving(runs.map(({ text }) => text).join(''));
    const flows = (i: number) => !!runs[i - 1] && !!runs[i] && flowsOn(runs[i - 1], runs[i]);
    const pieces = written.map((each, i) => {
      const { m, shift, rtl } = each.run;
      // Some programs apply a shift only to the first letter of right-to-left runs, and not at all in a text
      // without `tspan` elements.
      const raise = rtl || runs.length === 1 ? 0 : shift;
      const isAtOrigin = space && runs.length === 1;
      const isPlaced = !isAtOrigin && !flows(i);
      const line = isPlaced ? ` x="${writer.n(m[4])}" y="${writer.n(m[5] + raise)}"` : '';
      const raised = Math.abs(raise) > 1e-9 ? ` dy="${writer.n(-raise)}"` : '';
      const look = (sharesFont ? '' : each.font) + (sharesPaints ? '' : each.paints) + each.own;
      // Some programs drop spaces at the ends of a `tspan` and move all later words to the left.
      const spaced = flows(i + 1) ? each.run.text : each.run.text.trimEnd();
      const own = look + (runs.length > 1 && !preserved ? preserving(spaced) : '');
      return { at: line + raised, own, text: words(each.run), isApart: each.run.isApart };
    });
    const open = `${writer.nl(depth)}<text${attributes}`;
    if (pieces.length === 1) {
      const [{ at, own, text }] = pieces;
      return `${open}${at}${shared}${own}${preserved}>${text}</text>`;
    }
    // Spaces between words are needed for screen readers and copying. If the font changes, some programs drop
    // the previous words unless the space has their font.
    const blank = (i: number) => (sharesFont ? ' ' : `<tspan${written[i - 1].font}> </tspan>`);
    const spans = pieces.map(
      ({ at, own, text, isApart }, i) => `${i && isApart ? blank(i) : ''}<tspan${at}${own}>${text}</tspan>`,
    );
    return `${open}${shared}${preserved}>${spans.join('')}</text>`;
  }

  private prepared(run: OutputTextRun, space: Matrix | null, known: Map<ResolvedStyle, Markup>): WrittenRun {
    const { style, size } = run;
    const paints = getOrMake(known, style, () => this.textPaintAttrs(style, space ?? false));
    const own = spacing(this.writer, run) + this.ownLanguage(style);
    return { run, font: fontAttrs(this.writer, style, size), paints, own };
  }

  private bar({ x, y, w, h, paint, style, m }: OutputTextBar): Markup {
    const { writer, node } = this;
    const n = (value: number) => writer.n(value);
    const fill = fillAttrs(writer, node, paint ?? style.fill, { mapped: m ?? false });
    const place = m ? writer.transformAttr(m) : '';
    return `<rect x="${n(x)}" y="${n(y)}" width="${n(w)}" height="${n(h)}"${place}${fill}/>`;
  }

  private textPaintAttrs({ fill, stroke, strokeWidth }: ResolvedStyle, mapped: Matrix | false): Markup {
    const styled = { ...this.node, stroke, strokeWidth };
    return fillAttrs(this.writer, this.node, fill, { mapped }) + strokeAttrs(this.writer, styled, { mapped });
  }

  private ownLanguage({ language }: ResolvedStyle): Markup {
    const differs = language && language !== 'none' && language !== this.language;
    return differs ? ` xml:lang="${escapeMarkup(language)}"` : '';
  }
}

/** Groups runs that have the same rotation, scale and slant. */
function blocksOf(runs: readonly OutputTextRun[]): Block[] {
  const alike = new Map<string, OutputTextRun[]>();
  let last: OutputTextRun[] | undefined;
  for (const run of runs) {
    const key = `${run.m.slice(0, 4)} ${run.isColumn}`;
    const block = getOrMake(alike, key, () => []);
    // A run doesn't continue from one that is in another element.
    block.push(run.goesOn && block !== last ? { ...run, goesOn: false } : run);
    last = block;
  }
  return Array.from(alike.values(), block => {
    const space = block[0].m;
    if (isMove(space)) return { runs: block, space: null };
    const back = invertMatrix(space);
    return { runs: block.map(run => ({ ...run, m: multiplyMatrix(back, run.m) })), space };
  });
}

/**
 * Returns the `text-anchor` value for a text, so that its alignment is kept in other fonts; empty if it can't
 * have one. Several lines are only anchored if their font is missing, and are else placed one by one.
 */
function anchorOf({ kind, vertical, para, paras }: TextNode, runs: readonly OutputTextRun[]): Markup {
  if (kind !== 'point' || vertical || paras) return '';
  if (runs.length > 1 && !runs.every((run, i) => isInMissingFont(run) && run.m[5] !== runs[i - 1]?.m[5]))
    return '';
  // Trailing space would count as part of the line.
  if (runs.some(({ rtl, tracking, text }) => rtl || tracking || text !== text.trim())) return '';
  return para.align === 'center' ? 'middle' : para.align === 'right' ? 'end' : '';
}

/** Returns whether the font of a run is missing, so that the real width of its letters is unknown. */
const isInMissingFont = ({ style }: OutputTextRun): boolean => !isDrawnFamily(style.fontFamily);

/** Returns whether a run needs no position, since it directly follows the previous one. */
function flowsOn(before: OutputTextRun, run: OutputTextRun): boolean {
  return run.goesOn && isInMissingFont(before) && isInMissingFont(run) && !before.shift && !run.shift;
}

const COLUMN = ' writing-mode="tb"';

const FROM_RIGHT = '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc';
const BEGINS_SO = new RegExp(`^\\u200d?[${FROM_RIGHT}]`);
const ENDS_SO = new RegExp(`[${FROM_RIGHT}\\p{N}]\\u200d?$`, 'u');
const HAS_OTHERS = new RegExp(`[^\\P{L}${FROM_RIGHT}]`, 'u');

/**
 * Returns the escaped text of a run, with direction marks if its letters don't imply that it runs from right
 * to left. The `direction` attribute isn't used, since many programs ignore it and misplace the words.
 */
function words({ text: given, rtl }: OutputTextRun): Markup {
  const text = escapeMarkup(given);
  if (!rtl) return text;
  if (HAS_OTHERS.test(given)) return `\u2067${text}\u2069`;
  return (BEGINS_SO.test(given) ? '' : '\u200f') + text + (ENDS_SO.test(given) ? '' : '\u200f');
}

/** Returns whether tracking moves the letters apart. In joined scripts, it only moves words. */
function isSpacedOut({ text, tracking }: OutputTextRun): boolean {
  return tracking !== 0 && !isJoinedScript(text);
}

/**
 * Returns letter and word spacing, and the text length to keep if another font is substituted. That font is
 * then narrowed or widened, so that its letters don't overlap.
 */
function spacing(writer: SvgFileWriter, run: OutputTextRun): Markup {
  const { tracking, widening, span } = run;
  const isSpaced = isSpacedOut(run);
  const between = widening + (isSpaced ? 0 : tracking);
  return (
    (isSpaced ? ` letter-spacing="${writer.n(tracking)}"` : '') +
    (between ? ` word-spacing="${writer.n(between)}"` : '') +
    (span && !isInMissingFont(run) ? ` textLength="${writer.n(span)}" lengthAdjust="spacingAndGlyphs"` : '')
  );
}

function preserving(text: string): Markup {
  return /^\s|\s$|\s\s/.test(text) ? ' xml:space="preserve"' : '';
}

function isMove([a, b, c, d]: Matrix): boolean {
  return a === 1 && b === 0 && c === 0 && d === 1;
}
