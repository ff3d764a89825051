/** The few questions about single UTF-16 units that measuring, breaking and placing share. */

export const LINE_BREAK = '\u2028';
export const SOFT_HYPHEN = '\u00ad';

/** White space that a line may break after and that doesn't count at its end. */
export function isSpaceChar(c: string): boolean {
  if (c < '\u2000') return c === ' ' || c === '\t';
  return (c <= '\u200b' && c !== '\u2007') || c === '\u3000';
}

/** White space that keeps what it parts on one line. */
export function isGlueSpace(c: string): boolean {
  return c === '\u00a0' || c === '\u2007' || c === '\u202f';
}

/** Units that steer the composition instead of being drawn. */
export function isControlChar(c: string): boolean {
  return c === '\n' || c === LINE_BREAK || c === SOFT_HYPHEN || c === '\t';
}

/** The spaces that justification stretches; an ideographic one is as wide as its neighbours, like an indent. */
export function isWordSpace(c: string): boolean {
  return c === ' ';
}

/** `end` moved back over the white space and forced breaks before it, not beyond `start`. */
export function trimEnd(text: string, start: number, end: number): number {
  let at = end;
  while (at > start && (isSpaceChar(text[at - 1]) || text[at - 1] === LINE_BREAK)) at--;
  return at;
}

/** Whether a line may break after a unit as after a hyphen: not within numbers and what begins with a minus. */
export function breaksAfterHyphen(text: string, i: number): boolean {
  const c = text[i];
  if (c !== '-' && c !== '\u2010' && c !== '/') return c === SOFT_HYPHEN || c === '\u2013' || c === '\u2014';
  const [before = ' ', after = ''] = [text[i - 1], text[i + 1]];
  return !isSpaceChar(before) && !isGlueSpace(before) && before !== '\n' && !/\d/.test(after);
}

const LETTER = /\p{L}/u;
export function isLetter(c: string): boolean {
  const code = c.charCodeAt(0);
  if (code < 128) return (code >= 97 && code <= 122) || (code >= 65 && code <= 90);
  return LETTER.test(c);
}

/**
 * Text from a key, the clipboard or another program as a text object holds it: nothing in it that no one can see, and
 * letters in one piece with their accents. Ideographs stay as they are, since names have their own forms of them.
 */
export function cleanText(given: string): string {
  const text = given.replace(/\r\n?|[\f\u0085\u2029]/g, '\n').replaceAll('\v', LINE_BREAK);
  return text
    .replace(/(?![\t\n])\p{Cc}/gu, '')
    .replace(IN_PIECES, letters => letters.normalize('NFC'))
    .replace(SYMBOL_BULLETS, '•');
}

/** Letters followed by their accents, and syllables of Korean letters. */
const IN_PIECES = /\p{L}\p{M}+|[\u1100-\u11ff]+/gu;

/**
 * Bullets before the items of a list, as office programs copy them from symbol fonts that no other text is set in: points,
 * and on deeper levels squares, boxes, arrows, ticks and diamonds.
 */
const SYMBOL_BULLETS = /(?<=^[\t ]*)[\uf0b7\uf0a7\uf0a8\uf0d8\uf0fc\uf071\uf076](?=\s)/gm;
