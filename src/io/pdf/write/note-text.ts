import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { Paint, SolidPaint } from '../../../core/document/paint-types';
import type { CharAttrs } from '../../../core/document/text-types';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { TextShapeItem } from '../../../core/text/text-outlines';
import { layoutText } from '../../../engines/type/layout/layout';
import { type AnyPaint, noteText, textNote } from '../../text-notes';
import { letterPattern, lettersOf } from '../letter-pattern';
import { hasLettersFromRight } from '../read/reading-order';
import { middleOf, type PdfTextNote, type ShownColor, TEXT_TAG } from '../text-marks';
import { glyphRuns } from './glyph-runs';
import type { Look } from './paint-context';
import { isShownAsText, unseen } from './write-glyphs';

/**
 * Returns the operator that starts a text, with a note from which the importer restores it as one object.
 * Empty if that isn't possible or necessary.
 */
export function beginText(
  node: TextNode,
  { opacity, blendMode }: Look,
  items: readonly TextShapeItem[],
): string {
  const painted = items.filter(({ fill, stroke, strokeWidth }) => fill || (stroke && strokeWidth > 0));
  // Letters without an outline are written as pictures.
  const drawn = painted.filter(({ shape }) => shape);
  if (isPlainLine(node) && drawn.length === painted.length) return '';
  const note = textNote(node, isHeld);
  const stack = node.appearance ?? [];
  if (!note || !stack.every(({ fill, stroke }) => isHeld(fill) && isHeld(stroke))) return '';
  const { story, source } = layoutText(node);
  const glyphs = painted
    .filter(({ text }) => text)
    .flatMap(item => {
      const [{ m, glyphs }] = glyphRuns(unseen([item]));
      return glyphs.map(glyph => ({
        ...glyph,
        ...applyMatrix(m, glyph.x, 0),
        // Each frame of a thread notes only its own part of the story.
        index: glyph.index - (story?.start ?? 0),
        isUnseen: !isShownAsText(item),
      }));
    });
  const letters = letterPattern(note.text, glyphs);
  if (!letters) return '';
  const colors = drawn.flatMap(({ fill, stroke }) => [keyOf(fill), keyOf(stroke)].filter(Boolean));
  const order = [...new Set(colors)];
  const told: PdfTextNote = {
    ...note,
    // Always note the colors, even plain black: some files have an ink for it.
    fill: source.fill,
    stroke: source.stroke,
    text: letters.pattern,
    order: letters.order,
    colors: order.length,
    middle: middleOf(glyphs.filter(({ text }) => lettersOf(text).length)),
    transform: node.transform,
    opacity,
    blendMode,
    overprintFill: node.overprintFill,
    overprintStroke: node.overprintStroke,
    appearance: node.appearance,
  };
  const text = noteText(told, value => {
    const shown = order.indexOf(keyOf(value as Paint));
    if (shown < 0) return value;
    return { shown, opacity: (value as SolidPaint).opacity } satisfies ShownColor;
    // PostScript limits the characters and the length of a string.
  }).replace(/[^\x20-\x7e]/g, asEscape);
  if (text.length > LONGEST) return '';
  return `/${TEXT_TAG} << /Note (${text.replace(/[\\()]/g, '\\$&')}) >> BDC\n`;
}

/**
 * Whether a text is a simple line that the importer reads correctly without a note. Maps have tens of
 * thousands of these.
 */
function isPlainLine({
  text,
  kind,
  vertical,
  runs,
  appearance,
  char,
  para,
  fill,
  stroke,
}: TextNode): boolean {
  const isLine = kind === 'point' && !vertical && !/[\n\t]/.test(text) && !hasLettersFromRight(text);
  const isLeft = para.align === 'left' && !para.list;
  const isPlain = isLine && isLeft && !runs && !appearance && fill?.type === 'solid' && !stroke;
  const keys = Object.keys(char) as (keyof CharAttrs)[];
  return isPlain && keys.every(key => READABLE.has(key) || char[key] === CHAR_DEFAULTS[key]);
}

const READABLE: ReadonlySet<keyof CharAttrs> = new Set([
  ...(['fontFamily', 'fontWeight', 'fontStyle', 'fontSize', 'tracking'] as const),
]);

const LONGEST = 60_000;

/** Whether a note can contain a paint. Patterns are stored elsewhere in the file. */
const isHeld = (paint: AnyPaint) => paint?.type !== 'pattern';

const asEscape = (character: string) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;

/** Returns a key that is equal for equal solid paints, and empty for other paints. */
const keyOf = (paint: Paint | null | undefined) => (paint?.type === 'solid' ? JSON.stringify(paint) : '');
