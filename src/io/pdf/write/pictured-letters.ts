const MOST_NAMED = 10;

/** Emoji are pictures wherever they are shown. */
const EMOJI = /\p{Extended_Pictographic}|\p{Regional_Indicator}/u;

/** The letters of a text that nobody would expect to be pictures. */
export function letterlike(text: string): string[] {
  const letters = Array.from(new Intl.Segmenter().segment(text.trim()), ({ segment }) => segment);
  return letters.filter(letter => letter.trim() && !EMOJI.test(letter));
}

/** Says that letters became pictures, or will, since no font that can be read has them. */
export function picturedLettersNote(letters: readonly string[]): string {
  const more = letters.length > MOST_NAMED ? ` and ${letters.length - MOST_NAMED} more` : '';
  const named = letters.slice(0, MOST_NAMED).join(' ');
  return `No font here has outlines for ${named}${more}; these characters become pictures.`;
}
