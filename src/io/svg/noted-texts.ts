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
import { type AnyPaint, isPlainPaint, noteText, textNote, textOfNote } from '../text-notes';
import { type OutputText, type OutputTextRun, outputTextRuns } from '../text-runs';
import { lacksBold } from './writer/font-attributes';

/** Each piece is compared with all others; no text that people have set along a line has so many. */
const MOST_PIECES = 3000;

/** Patterns that a note names are those of its letters. */
const isAnyPaint = () => true;

/** What `text` elements say by themselves; all else would be lost. */
const SAID = new Set([
  ...['fontFamily', 'fontWeight', 'fontStyle', 'fontSize', 'leading', 'language'],
  ...['tracking', 'position', 'baselineShift', 'fill', 'stroke', 'strokeWidth', 'len'],
  // These name styles of the document, or break lines, which such texts do by hand.
  ...['charStyle', 'paraStyle', 'composer'],
]);

/**
 * What tells the importer which text an element was; nothing for a `text` element that says all of it, be it with its
 * alignment (`isAnchored`) or without one.
 */
export function textNoteAttribute(node: TextNode, isTextElement: boolean, isAnchored = false): Markup {
  const note = textNote(node, isAnyPaint);
  const isKnown =
    isTextElement && isSaid(note ?? {}, isAnchored) && !looksPlainer(node) && hasEvenLines(node);
  if (!note || isKnown) return '';
  return ` data-text="${escapeMarkup(noteText(withPaintsMoved(note, invertMatrix(node.transform))))}"`;
}

/** Whether a text is bold in a family that isn't, or raised as a whole: its letters then look like plain or small ones. */
function looksPlainer(node: TextNode): boolean {
  const ranges = styledRanges(node);
  const isRaised = ranges.length === 1 && baselineShiftOf(ranges[0].style) !== 0;
  return isRaised || ranges.some(({ style }) => lacksBold(style));
}

/** Whether the lines of a text stand at even distances, and none is empty: others are read as several texts. */
function hasEvenLines(node: TextNode): boolean {
  const { text, lines } = layoutText(node);
  const steps = lines.slice(1).map(({ y }, i) => y - lines[i].y);
  const isEven = steps.every(step => Math.abs(step - steps[0]) < 0.001);
  return isEven && (lines.length < 2 || lines.every(({ start, end }) => text.slice(start, end).trim()));
}

/** In a file the gradients of a text lie in its own space, as its letters do. */
export function withPaintsMoved<T extends Partial<TextNode>>(text: T, matrix: Matrix): T {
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
  // Of text from the right that is only true in one piece, without anything that moves its letters.
  const isPlain =
    !bidiLevels(text, null) || !['len', 'tracking', 'baselineShift'].some(key => keys.includes(key));
  return kind === 'point' && !vertical && !paras && isPlain && keys.every(key => SAID.has(key));
}

/**
 * The text that a note tells of, or null where its letters have changed since: then they count. A line that is still one piece in its
 * old place says other words in its old look, and what underlines it goes with them.
 */
export function notedText(note: unknown, letters: readonly Node[], transform: Matrix): TextNode | null {
  const texts = letters.filter(node => node.type === 'text');
  const told = texts.length > MOST_PIECES ? null : textOfNote(note, transform, isAnyPaint);
  if (!told) return null;
  let text = withPaintsMoved(told, transform);
  let output = outputTextRuns(text, PIECES);
  const said = plain(texts.map(each => each.text));
  const written = plain(output.runs.map(run => run.text));
  if (said !== written) {
    const isLine =
      texts.length === 1 && text.kind === 'point' && !text.runs && written === plain([text.text]);
    if (!isLine) return null;
    text = { ...text, text: texts[0].text.replace(DIRECTION_MARKS, '') };
    output = outputTextRuns(text, PIECES);
  }
  const paints = paintsOfLetters(output, letters, transform);
  if (!paints) return null;
  const whole = withPatterns(text, paints);
  return text.runs ? { ...whole, runs: text.runs.map(run => withPatterns(run, paints)) } : whole;
}

/** The paints of letters by those of the text that shows them; null where they say, stand or look otherwise. */
function paintsOfLetters(
  { runs, bars }: OutputText,
  letters: readonly Node[],
  transform: Matrix,
): Map<AnyPaint, AnyPaint> | null {
  const texts = letters.filter(node => node.type === 'text');
  if (letters.length - texts.length > bars.length) return null;
  const paints = new Map<AnyPaint, AnyPaint>();
  for (const letter of texts) {
    const alike = runs.filter(run => saysAs(letter, run) && looksAs(letter, run));
    // In a font that nobody has here, letters don't stand where they did.
    const isSure = !!findFontFamily(letter.char.fontFamily);
    const run = alike.find(each => standsAs(letter, each, transform)) ?? (isSure ? undefined : alike[0]);
    if (!run) return null;
    for (const side of SIDES) paints.set(run.style[side], letter[side]);
  }
  return paints;
}

/** Whether a text shows just these letters, each line at its place. */
export function showsLetters(text: TextNode, letters: readonly Node[]): boolean {
  const output = outputTextRuns(text, PIECES);
  const lines = letters.flatMap<Node>(node => (node.type === 'text' ? linesOf(node) : node));
  const said = lines.flatMap(node => (node.type === 'text' ? node.text : []));
  const isSame = said.length <= MOST_PIECES && plain(said) === plain(output.runs.map(run => run.text));
  return isSame && !!paintsOfLetters(output, lines, text.transform);
}

/** Each line of a text as one of its own. */
function linesOf(node: TextNode): TextNode[] {
  const { chars, lines, text } = layoutText(node);
  if (lines.length < 2) return [node];
  return lines.map(({ start, end, y }) => {
    const { fill = null, stroke = null, ...char } = { ...node.char, ...chars.sty[start] };
    return { ...node, text: text.slice(start, end), y, char, fill, stroke };
  });
}

const PIECES = { byWord: true, byColumn: true };

const SIDES = ['fill', 'stroke'] as const;

/** A text or a run of it with the patterns that its letters have, which go by other names in its document. */
function withPatterns<T extends { fill?: AnyPaint; stroke?: AnyPaint }>(
  look: T,
  found: ReadonlyMap<AnyPaint, AnyPaint>,
): T {
  const sides = SIDES.filter(side => look[side] && !isPlainPaint(look[side]));
  return { ...look, ...Object.fromEntries(sides.map(side => [side, found.get(look[side]) ?? null])) };
}

/** Somebody may have put the same letters in another order, as in a misspelled word. */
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
  return a?.type === b?.type || (a?.type === 'pattern' && !isPlainPaint(b));
}

const DIRECTION_MARKS = /[\u200f\u2067\u2069]/g;

/** Text without spaces and marks for its direction. */
const bare = (text: string) => text.replace(DIRECTION_MARKS, '').replace(/\s/g, '');

/** The letters, whatever order they are written in. */
const plain = (texts: readonly string[]) => [...bare(texts.join(''))].sort().join('');
