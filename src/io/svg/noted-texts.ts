import { escapeMarkup } from '../../base/escape-markup';
import type { Node, TextNode } from '../../core/document/node';
import { applyMatrix, invertMatrix, matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { transformPaint } from '../../engines/paint/transform-paint';
import { findFontFamily } from '../../engines/type/fonts/catalog';
import { bidiLevels } from '../../engines/type/layout/bidi-levels';
import { layoutText } from '../../engines/type/layout/layout';
import { baselineShiftOf } from '../../engines/type/layout/measure-text';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import type { Markup } from '../export-hooks';
import { type AnyPaint, noteText, textNote, textOfNote } from '../text-notes';
import { type OutputTextRun, outputTextRuns } from '../text-runs';
import { lacksBold } from './writer/font-attributes';

/** Above this number, notes are ignored, since every piece is compared with all others. */
const MOST_PIECES = 3000;

/** Fields that `text` elements express by themselves. Texts with any other field need a note. */
const SAID = new Set([
  'fontFamily',
  'fontWeight',
  'fontStyle',
  'fontSize',
  'leading',
  'language',
  'tracking',
  'baselineShift',
  'fill',
  'stroke',
  'strokeWidth',
  'len',
  // These refer to styles of the document, or set line breaks, which `text` elements have as separate lines.
  'charStyle',
  'paraStyle',
  'composer',
]);

/**
 * Returns the attribute that lets the importer restore a text; empty if the element itself is enough.
 * `isAnchored` tells that it also states the alignment.
 */
export function textNoteAttribute(node: TextNode, isTextElement: boolean, isAnchored = false): Markup {
  const note = textNote(node);
  const isKnown =
    isTextElement && isSaid(note ?? {}, isAnchored) && !looksPlainer(node) && hasEvenLines(node);
  if (!note || isKnown) return '';
  return ` data-text="${escapeMarkup(noteText(withPaintsMoved(note, invertMatrix(node.transform))))}"`;
}

/**
 * Returns whether bold or raised letters look plain in the file: the family has no bold face, or the whole
 * text is raised.
 */
function looksPlainer(node: TextNode): boolean {
  const ranges = styledRanges(node);
  const isRaised = ranges.length === 1 && baselineShiftOf(ranges[0].style) !== 0;
  return isRaised || ranges.some(({ style }) => lacksBold(style));
}

/**
 * Returns whether the lines are evenly spaced and none is empty. Otherwise, the importer reads several texts.
 */
function hasEvenLines(node: TextNode): boolean {
  const { text, lines } = layoutText(node);
  const steps = lines.slice(1).map(({ y }, i) => y - lines[i].y);
  const isEven = steps.every(step => Math.abs(step - steps[0]) < 0.001);
  return isEven && (lines.length < 2 || lines.every(({ start, end }) => text.slice(start, end).trim()));
}

/** Moves gradients to the text's own space, in which files store them. */
function withPaintsMoved<T extends Partial<TextNode>>(text: T, matrix: Matrix): T {
  const move = <L extends { fill?: AnyPaint; stroke?: AnyPaint }>(look: L): L => ({
    ...look,
    ...(look.fill && { fill: transformPaint(look.fill, matrix) }),
    ...(look.stroke && { stroke: transformPaint(look.stroke, matrix) }),
  });
  return { ...move(text), ...(text.runs && { runs: text.runs.map(move) }) };
}

function isSaid(
  { text = '', kind = 'point', vertical, char, para, paras, runs = [] }: Partial<TextNode>,
  isAnchored: boolean,
): boolean {
  const given = [char, para, ...runs].flatMap(look => Object.keys(look ?? {}));
  const keys = isAnchored ? given.filter(key => key !== 'align') : given;
  // Right-to-left text is only restored correctly if it is a single piece without spacing or shifts.
  const isPlain =
    !bidiLevels(text, null) || !['len', 'tracking', 'baselineShift'].some(key => keys.includes(key));
  return kind === 'point' && !vertical && !paras && isPlain && keys.every(key => SAID.has(key));
}

/**
 * Returns the text that a note describes; null if another program has changed the letters since. The letters
 * then take precedence.
 */
export function notedText(note: unknown, letters: readonly Node[], transform: Matrix): TextNode | null {
  const texts = letters.filter(node => node.type === 'text');
  const told = texts.length > MOST_PIECES ? null : textOfNote(note, transform);
  if (!told) return null;
  const text = withPaintsMoved(told, transform);
  const { runs, bars } = outputTextRuns(text, { byWord: true, byColumn: true });
  const isShown = (letter: TextNode) => {
    const alike = runs.filter(run => saysAs(letter, run) && looksAs(letter, run));
    // If the font is missing, the measured positions differ, so they aren't compared.
    const isSure = !!findFontFamily(letter.char.fontFamily);
    return alike.some(run => !isSure || standsAs(letter, run, transform));
  };
  const isSame =
    plain(texts.map(each => each.text)) === plain(runs.map(run => run.text)) &&
    letters.length - texts.length <= bars.length &&
    texts.every(isShown);
  return isSame ? text : null;
}

/**
 * Returns whether a letter or word belongs to a run. The order matters: another program may have corrected a
 * typo with the same letters.
 */
function saysAs(letter: TextNode, run: OutputTextRun): boolean {
  const [here, there] = [bare(letter.text), bare(run.text)];
  return here.startsWith(there) || there.startsWith(here);
}

function looksAs({ char, fill, stroke }: TextNode, { style }: OutputTextRun): boolean {
  return char.fontFamily === style.fontFamily && isAlike(fill, style.fill) && isAlike(stroke, style.stroke);
}

function standsAs(letter: TextNode, { size, m, shift }: OutputTextRun, place: Matrix): boolean {
  const [from, to] = [letter.transform, multiplyMatrix(place, m)];
  const [here, there] = [applyMatrix(from, letter.x, letter.y), applyMatrix(to, 0, 0)];
  const [given, wanted] = [letter.char.fontSize * matrixScaleFactor(from), size * matrixScaleFactor(to)];
  return (
    Math.abs(given - wanted) < 0.02 * wanted &&
    Math.hypot(here.x - there.x, here.y - there.y) < 0.05 * wanted + Math.abs(shift)
  );
}

function isAlike(a: AnyPaint, b: AnyPaint): boolean {
  if (a?.type === 'solid' && b?.type === 'solid') return a.color.toLowerCase() === b.color.toLowerCase();
  return a?.type === b?.type;
}

const DIRECTION_MARKS = /[\u200f\u2067\u2069]/g;

/** Removes spaces and direction marks. */
const bare = (text: string) => text.replace(DIRECTION_MARKS, '').replace(/\s/g, '');

/** Returns the sorted letters, to compare texts regardless of their order. */
const plain = (texts: readonly string[]) => [...bare(texts.join(''))].sort().join('');
