import type { TextNode } from '../../../core/document/node';
import type { TextShapeItem } from '../../../core/text/text-outlines';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';

const MOST_NAMED = 10;

/** Emoji are expected to be pictures. */
const EMOJI = /\p{Extended_Pictographic}|\p{Regional_Indicator}/u;

/** Returns the letters of a text that nobody expects to become pictures. */
export function letterlike(text: string): string[] {
  const letters = Array.from(new Intl.Segmenter().segment(text.trim()), ({ segment }) => segment);
  return letters.filter(letter => letter.trim() && !EMOJI.test(letter));
}

/**
 * Whether a text has to be written as one picture. That is the case if gradients, patterns or strokes run
 * across all its letters and some letters have no outline. `items` are its glyph shapes, if its fonts have
 * any.
 */
export function isPicturedWhole(node: TextNode, items: readonly TextShapeItem[] | undefined): boolean {
  const isPlain = styledRanges(node).every(
    ({ style: { fill, stroke, strokeWidth } }) =>
      (!fill || fill.type === 'solid') && !(stroke && strokeWidth > 0),
  );
  return !isPlain && (!items || items.some(({ shape, text }) => !shape && letterlike(text).length > 0));
}

/** Returns a warning about letters that become pictures, since no readable font has outlines for them. */
export function picturedLettersNote(letters: readonly string[]): string {
  const more = letters.length > MOST_NAMED ? ` and ${letters.length - MOST_NAMED} more` : '';
  const named = letters.slice(0, MOST_NAMED).join(' ');
  return `No font here has outlines for ${named}${more}; these characters become pictures.`;
}
