/**
 * Notes where each letter of a text belongs, without the letters themselves: these are read from the file. So
 * the note can't reveal redacted text, and corrections by other programs are kept.
 */
export interface LetterPattern {
  /**
   * The text with each letter replaced by `x`, or by `l` for a lowercase letter that is shown as a capital.
   */
  pattern: string;
  /**
   * For each letter in the file, its index among the letters of the text; -1 for duplicates. Absent if both
   * are in the same order.
   */
  order?: number[];
}

/**
 * Characters that other programs may correct, such as a comma in a price. Excludes brackets and other
 * mirrored characters, which files for old devices store reversed, and emoji, which are pictures.
 */
const LETTER = /(?!\p{Bidi_Mirrored})[\p{L}\p{M}\p{N}\p{P}\p{Sc}\p{Sm}]/gu;
const [AS_SHOWN, SMALL] = ['x', 'l'];
/** The maximum number of characters that one glyph stands for. */
const REACH = 12;

export interface ShownString {
  text: string;
  /** The offset in the text of its first character. */
  index: number;
  /**
   * True for invisible text behind outlines. Visible strings with the same letters take precedence, since not
   * all files contain the invisible ones.
   */
  isUnseen?: boolean;
}

/**
 * Creates the pattern of a text from the strings that show it, in drawing order. Returns null if a letter
 * isn't shown.
 */
export function letterPattern(text: string, shown: readonly ShownString[]): LetterPattern | null {
  const letters = Array.from(text.matchAll(LETTER), ([letter]) => letter);
  const numbers = new Map(Array.from(text.matchAll(LETTER), ({ index }, k) => [index, k]));
  const marks: string[] = [];
  const places: number[][] = shown.map(() => []);
  const seenFirst = [...shown.entries()].sort(([, a], [, b]) => Number(!!a.isUnseen) - Number(!!b.isUnseen));
  for (const [i, { text: string, index }] of seenFirst)
    for (const letter of lettersOf(string)) {
      let found = -1;
      for (let at = index; at < index + REACH && found < 0; at++) {
        const k = numbers.get(at) ?? -1;
        if (marks[k]) continue;
        if (letters[k] === letter) marks[k] = AS_SHOWN;
        else if (letters[k] === letter.toLowerCase()) marks[k] = SMALL;
        else continue;
        found = k;
      }
      places[i].push(found);
    }
  const order = places.flat();
  if (letters.some((_, k) => !marks[k])) return null;
  let next = 0;
  const pattern = text.replace(LETTER, () => marks[next++]);
  return order.every((k, i) => k === i) ? { pattern } : { pattern, order };
}

/** Restores a text from its pattern and the letters in the file. Returns null if they don't match. */
export function textOfPattern({ pattern, order }: LetterPattern, shown: readonly string[]): string | null {
  const drawn = shown.flatMap(lettersOf);
  const marks = pattern.match(/[xl]/g) ?? [];
  let places = order ?? marks.map((_, k) => k);
  // EPS files omit the invisible letters behind outlines, such as those of a stroke around the same text.
  if (places.length !== drawn.length) places = places.filter(k => k >= 0);
  const known = new Map(places.map((k, i) => [k, drawn[i]]));
  if (places.length !== drawn.length || marks.some((_, k) => !known.get(k))) return null;
  let next = 0;
  return pattern.replace(/[xl]/g, mark => {
    const letter = known.get(next++)!;
    return mark === SMALL ? letter.toLowerCase() : letter;
  });
}

export const lettersOf = (text: string): string[] => text.match(LETTER) ?? [];
