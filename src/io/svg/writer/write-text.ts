import { escapeMarkup } from '../../../base/escape-markup';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { TextNode } from '../../../core/document/node';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { subpathsBounds, transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { outlineStyle, type TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { isDrawnFamily } from '../../../engines/type/fonts/drawn-families';
import { isJoinedScript } from '../../../engines/type/layout/letter-joining';
import type { Markup } from '../../export-hooks';
import { type OutputTextBar, type OutputTextRun, outputTextRuns } from '../../text-runs';
import { textNoteAttribute } from '../noted-texts';
import { fontAttributes } from './font-attributes';
import type { SvgFileWriter } from './svg-writer';
import { composited } from './write-compositing';
import { hasDrawnEffects } from './write-filters';
import { fillAttributes, strokeAttributes } from './write-paints';

/** Writes a text with its characters and fonts, or as the outlines that were made of it. */
export function writeText(writer: SvgFileWriter, node: TextNode, depth: number): Markup {
  const { textMode, outlines } = writer.options;
  const groups = textMode === 'outlines' ? outlines?.get(node.id) : undefined;
  if (!groups?.length) return new TextMarkup(writer, node).write(depth);
  return isElsewhere(writer, node, groups) ? '' : writeOutlines(writer, node, groups, depth);
}

/**
 * Letters may reach far out of their lines, so that a text counts as visible a good way beyond. Outlines tell how far
 * they really reach, and would make a slice beside them many times as large.
 */
function isElsewhere(writer: SvgFileWriter, node: TextNode, groups: readonly TextOutlineGroup[]): boolean {
  if (node.appearance || hasDrawnEffects(node) || groups.some(({ stroke }) => stroke)) return false;
  return (
    !writer.reaches(sharedBounds(writer.doc, node, 'visual')) &&
    !groups.some(({ subpaths }) => writer.reaches(subpathsBounds(subpaths)))
  );
}

/** The bare shapes of a text's characters, for clip paths. */
export function textShapes(writer: SvgFileWriter, node: TextNode): Markup[] {
  const groups = writer.options.outlines?.get(node.id);
  if (groups?.length) return [`<path d="${writer.d(groups.flatMap(({ subpaths }) => subpaths))}"/>`];
  return outputTextRuns(node, { byWord: true }).runs.map(run => {
    const place = writer.matrixAttr(multiplyMatrix(node.transform, run.m));
    const font = fontAttributes(writer, run.style, run.size);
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
      const paints = fillAttributes(writer, node, fill) + strokeAttributes(writer, styled);
      return [`path d="${writer.d(group.subpaths)}"`, paints];
    }
    // Only a space that is stretched, too, has strokes of several widths.
    const space = multiplyMatrix(translateMatrix(writer.ox, writer.oy), stretch);
    const back = invertMatrix(space);
    const even = group.subpaths.map(each => ({ ...each, anchors: transformAnchors(each.anchors, back) }));
    const mapped = multiplyMatrix(invertMatrix(node.transform), space);
    const paints =
      fillAttributes(writer, node, fill, { mapped }) + strokeAttributes(writer, styled, { mapped });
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

/** Runs that one `text` element holds, at places in its own space. */
interface Block {
  runs: readonly OutputTextRun[];
  /** From there to the text's space, where that is another one. */
  space: Matrix | null;
}

/** A run on its way into markup. */
interface WrittenRun {
  run: OutputTextRun;
  font: Markup;
  paints: Markup;
  /** What only this run says. */
  own: Markup;
}

/**
 * Writes one text. Runs that only stand at a place share one `text` element; others need their own. Every program draws lines
 * under and through words in a place and a weight of its own, so that they are shapes.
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
    // A note tells where the letters are, which only a font that is here says, too.
    const isAnchored = !!anchor && (!note || runs.every(isInMissingFont));
    const write = (id: Markup, attributes: Markup, at: number): Markup => {
      const whole = `${id}${writer.matrixAttr(node.transform)}${attributes}${language}${note}`;
      if (isAnchored) {
        // A blank between them would count as a part of the line before.
        const anchored = (run: OutputTextRun): OutputTextRun => ({
          ...{ ...run, isApart: false },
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

  /** One `text` element; what all its runs have in common stands there. */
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
      // Some programs move only the first letter of what runs from right to left, or nothing in a text without pieces.
      const raise = rtl || runs.length === 1 ? 0 : shift;
      const isAtOrigin = space && runs.length === 1;
      const isPlaced = !isAtOrigin && !flows(i);
      const line = isPlaced ? ` x="${writer.n(m[4])}" y="${writer.n(m[5] + raise)}"` : '';
      const raised = Math.abs(raise) > 1e-9 ? ` dy="${writer.n(-raise)}"` : '';
      const look = (sharesFont ? '' : each.font) + (sharesPaints ? '' : each.paints) + each.own;
      // Some programs leave out the space at either end of a piece, and set all words behind it too far to the left.
      const spaced = flows(i + 1) ? each.run.text : each.run.text.trimEnd();
      const own = look + (runs.length > 1 && !preserved ? preserving(spaced) : '');
      return { at: line + raised, own, text: words(each.run), isApart: each.run.isApart };
    });
    const open = `${writer.nl(depth)}<text${attributes}`;
    if (pieces.length === 1) {
      const [{ at, own, text }] = pieces;
      return `${open}${at}${shared}${own}${preserved}>${text}</text>`;
    }
    // Without blanks, words would grow together for those who have it read to them, or copy it. In another font than the
    // words before, a blank makes some programs leave these out.
    const blank = (i: number) => (sharesFont ? ' ' : `<tspan${written[i - 1].font}> </tspan>`);
    const spans = pieces.map(
      ({ at, own, text, isApart }, i) => `${i && isApart ? blank(i) : ''}<tspan${at}${own}>${text}</tspan>`,
    );
    return `${open}${shared}${preserved}>${spans.join('')}</text>`;
  }

  private prepared(run: OutputTextRun, space: Matrix | null, known: Map<ResolvedStyle, Markup>): WrittenRun {
    const { style, size } = run;
    let paints = known.get(style);
    if (paints === undefined) known.set(style, (paints = this.paintsOf(style, space ?? false)));
    const own = spacing(this.writer, run) + this.ownLanguage(style);
    return { run, font: fontAttributes(this.writer, style, size), paints, own };
  }

  private bar({ x, y, w, h, paint, style, m }: OutputTextBar): Markup {
    const { writer, node } = this;
    const n = (value: number) => writer.n(value);
    const fill = fillAttributes(writer, node, paint ?? style.fill, { mapped: m ?? false });
    const place = m ? writer.transformAttr(m) : '';
    return `<rect x="${n(x)}" y="${n(y)}" width="${n(w)}" height="${n(h)}"${place}${fill}/>`;
  }

  private paintsOf({ fill, stroke, strokeWidth }: ResolvedStyle, mapped: Matrix | false): Markup {
    const styled = { ...this.node, stroke, strokeWidth };
    return (
      fillAttributes(this.writer, this.node, fill, { mapped }) +
      strokeAttributes(this.writer, styled, { mapped })
    );
  }

  private ownLanguage({ language }: ResolvedStyle): Markup {
    const differs = language && language !== 'none' && language !== this.language;
    return differs ? ` xml:lang="${escapeMarkup(language)}"` : '';
  }
}

/** Puts together what is turned, scaled and slanted alike. */
function blocksOf(runs: readonly OutputTextRun[]): Block[] {
  const alike = new Map<string, OutputTextRun[]>();
  let last: OutputTextRun[] | undefined;
  for (const run of runs) {
    const key = `${run.m.slice(0, 4)} ${run.isColumn}`;
    let block = alike.get(key);
    if (!block) alike.set(key, (block = []));
    // Nothing goes on behind a run that stands in another element.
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
 * How lines stand at the place of their text, so that they do in other fonts, too; nothing for any other text. Several ones
 * are placed one by one in a font that is here.
 */
function anchorOf({ kind, vertical, para, paras }: TextNode, runs: readonly OutputTextRun[]): Markup {
  if (kind !== 'point' || vertical || paras) return '';
  if (runs.length > 1 && !runs.every((run, i) => isInMissingFont(run) && run.m[5] !== runs[i - 1]?.m[5]))
    return '';
  // Space behind the last letter would count.
  if (runs.some(({ rtl, tracking, text }) => rtl || tracking || text !== text.trim())) return '';
  return para.align === 'center' ? 'middle' : para.align === 'right' ? 'end' : '';
}

/** Whether nobody here knows how wide the letters are for those who have the font. */
const isInMissingFont = ({ style }: OutputTextRun): boolean => !isDrawnFamily(style.fontFamily);

/** Whether a run finds its place by itself behind the one before it. */
function flowsOn(before: OutputTextRun, run: OutputTextRun): boolean {
  return run.goesOn && isInMissingFont(before) && isInMissingFont(run) && !before.shift && !run.shift;
}

const COLUMN = ' writing-mode="tb"';

const FROM_RIGHT = '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc';
const BEGINS_SO = new RegExp(`^\\u200d?[${FROM_RIGHT}]`);
const ENDS_SO = new RegExp(`[${FROM_RIGHT}\\p{N}]\\u200d?$`, 'u');
const HAS_OTHERS = new RegExp(`[^\\P{L}${FROM_RIGHT}]`, 'u');

/**
 * The words of a run, with marks where its letters don't tell that it runs from right to left. There is an attribute for
 * that, too, but many programs don't know it, and set the words beside their place.
 */
function words({ text: given, rtl }: OutputTextRun): Markup {
  const text = escapeMarkup(given);
  if (!rtl) return text;
  if (HAS_OTHERS.test(given)) return `\u2067${text}\u2069`;
  return (BEGINS_SO.test(given) ? '' : '\u200f') + text + (ENDS_SO.test(given) ? '' : '\u200f');
}

/** Letters that are written in one stroke stay together, only their words move apart. */
function isSpacedOut({ text, tracking }: OutputTextRun): boolean {
  return tracking !== 0 && !isJoinedScript(text);
}

/** Letter and word spacing, and the width to keep where another font has to stand in. */
function spacing(writer: SvgFileWriter, run: OutputTextRun): Markup {
  const { tracking, widening, span } = run;
  const isSpaced = isSpacedOut(run);
  const between = widening + (isSpaced ? 0 : tracking);
  return (
    (isSpaced ? ` letter-spacing="${writer.n(tracking)}"` : '') +
    (between ? ` word-spacing="${writer.n(between)}"` : '') +
    (span && !isInMissingFont(run) ? ` textLength="${writer.n(span)}"` : '')
  );
}

function preserving(text: string): Markup {
  return /^\s|\s$|\s\s/.test(text) ? ' xml:space="preserve"' : '';
}

function isMove([a, b, c, d]: Matrix): boolean {
  return a === 1 && b === 0 && c === 0 && d === 1;
}
