/** The few questions about single UTF-16 units that measuring, breaking and placing share. */

export const LINE_BREAK = '\u2028';
export const SOFT_HYPHEN = '\u00ad';

/** White space that a line may break after and that doesn't count at its end. */
export function isSpaceChar(c: string): boolean {
  return c === ' ' || c === '\t' || c === '\u3000' || c === '\u00a0';
}

/** Units that steer the composition instead of being drawn. */
export function isControlChar(c: string): boolean {
  return c === '\n' || c === LINE_BREAK || c === SOFT_HYPHEN || c === '\t';
}

/** The spaces that justification stretches. */
export function isWordSpace(c: string): boolean {
  return c === ' ' || c === '\u3000';
}

/** `end` moved back over the white space and forced breaks before it, not beyond `start`. */
export function trimEnd(text: string, start: number, end: number): number {
  let at = end;
  while (at > start && (isSpaceChar(text[at - 1]) || text[at - 1] === LINE_BREAK)) at--;
  return at;
}

/** Whether a line may break after the character. */
export function isHyphenLike(c: string): boolean {
  return HYPHEN_LIKE.includes(c);
}
const HYPHEN_LIKE = '-\u00ad\u2010\u2013\u2014/';

const LETTER = /\p{L}/u;
export function isLetter(c: string): boolean {
  const code = c.charCodeAt(0);
  if (code < 128) return (code >= 97 && code <= 122) || (code >= 65 && code <= 90);
  return LETTER.test(c);
}

/** Text from a key, the clipboard or another program as a text object holds it: nothing in it that no one can see. */
export function cleanText(given: string): string {
  const text = given.replace(/\r\n?|[\u0085\u2029]/g, '\n').replaceAll('\v', LINE_BREAK);
  return text.replace(/(?![\t\n])\p{Cc}/gu, '');
}
