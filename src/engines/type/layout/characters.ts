/** Properties of single UTF-16 units that measuring, line breaking, and placement share. */

export const LINE_BREAK = '\u2028';
export const SOFT_HYPHEN = '\u00ad';

/** White space after which a line may break. It isn't counted at the end of a line. */
export function isSpaceChar(c: string): boolean {
  if (c < '\u2000') return c === ' ' || c === '\t';
  return (c <= '\u200b' && c !== '\u2007') || c === '\u3000';
}

/** Non-breaking white space. */
export function isGlueSpace(c: string): boolean {
  return c === '\u00a0' || c === '\u2007' || c === '\u202f';
}

/** Units that control the layout and aren't drawn. */
export function isControlChar(c: string): boolean {
  return c === '\n' || c === LINE_BREAK || c === SOFT_HYPHEN || c === '\t';
}

/**
 * Spaces that justification stretches. An ideographic space isn't included, since it has a fixed width, like
 * an indent.
 */
export function isWordSpace(c: string): boolean {
  return c === ' ';
}

/** Moves `end` back before white space and forced line breaks, but not beyond `start`. */
export function trimEnd(text: string, start: number, end: number): number {
  let at = end;
  while (at > start && (isSpaceChar(text[at - 1]) || text[at - 1] === LINE_BREAK)) at--;
  return at;
}

/**
 * Whether a line may break after a unit because it is a hyphen, dash, or slash. Not allowed in numbers and
 * after a minus sign.
 */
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
 * Cleans text from the keyboard, the clipboard, or other programs. Removes invisible control characters and
 * combines letters with their accents. Ideographs aren't normalized, since names use certain variants.
 */
export function cleanText(given: string): string {
  const text = given.replace(/\r\n?|[\f\u0085\u2029]/g, '\n').replaceAll('\v', LINE_BREAK);
  return text
    .replace(/(?![\t\n])\p{Cc}/gu, '')
    .replace(IN_PIECES, letters => letters.normalize('NFC'))
    .replace(SYMBOL_BULLETS, '•');
}

/** Letters followed by combining accents, and sequences of Korean letters. */
const IN_PIECES = /\p{L}\p{M}+|[\u1100-\u11ff]+/gu;

/** List bullets in private code points, which office programs copy from symbol fonts. */
const SYMBOL_BULLETS = /(?<=^[\t ]*)[\uf0b7\uf0a7\uf0a8\uf0d8\uf0fc\uf071\uf076](?=\s)/gm;
