import type { TextNode } from '../../../core/document/node';
import type { TextShapeItem } from '../../../core/text/text-outlines';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';

const MOST_NAMED = 10;

/** Emoji are pictures wherever they are shown. */
const EMOJI = /\p{Extended_Pictographic}|\p{Regional_Indicator}/u;

/** The letters of a text that nobody would expect to be pictures. */
export function letterlike(text: string): string[] {
  const letters = Array.from(new Intl.Segmenter().segment(text.trim()), ({ segment }) => segment);
  return letters.filter(letter => letter.trim() && !EMOJI.test(letter));
}

/**
 * Whether a text can only be shown as one picture: gradients, patterns and lines run over all its letters as the canvas has them,
 * and some letters have no outline to be painted. `items` are its shapes, if its fonts have any.
 */
export function isPicturedWhole(node: TextNode, items: readonly TextShapeItem[] | undefined): boolean {
  const isPlain = styledRanges(node).every(
    ({ style: { fill, stroke, strokeWidth } }) =>
      (!fill || fill.type === 'solid') && !(stroke && strokeWidth > 0),
  );
  return !isPlain && (!items || items.some(({ shape, text }) => !shape && letterlike(text).length > 0));
}

/** Says that letters became pictures, or will, since no font that can be read has them. */
export function picturedLettersNote(letters: readonly string[]): string {
  const more = letters.length > MOST_NAMED ? ` and ${letters.length - MOST_NAMED} more` : '';
  const named = letters.slice(0, MOST_NAMED).join(' ');
  return `No font here has outlines for ${named}${more}; these characters become pictures.`;
}
