/**
 * The letters of a text stand in its file anyway. What is noted beside them says only where in the text each belongs, so that
 * nobody finds there what somebody has blackened, and corrections of other programs count.
 */
export interface LetterPattern {
  /** The text with a mark in the place of each letter. */
  pattern: string;
  /** Which letter of the text each is that the file shows; -1 for those that only the page has. Absent where that is their order. */
  order?: number[];
}

/**
 * What somebody may correct, as a comma in a price. Brackets and the like don't count: files for old devices have them turned
 * around. Neither do emoji, which are pictures.
 */
const LETTER = /(?!\p{Bidi_Mirrored})[\p{L}\p{M}\p{N}\p{P}\p{Sc}\p{Sm}]/gu;
const [AS_SHOWN, SMALL] = ['x', 'l'];
/** So many characters after the first may belong to one glyph. */
const REACH = 12;

export interface ShownString {
  text: string;
  /** The offset of its first character in the text. */
  index: number;
  /** It only lies beside outlines. Where others show the same letters, these count: not all files have the unseen ones. */
  isUnseen?: boolean;
}

/** Strings in the order in which they are shown; null where they aren't all of the text. */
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

/** The text of a pattern, with the letters that a file shows; null where these are others than it was made for. */
export function textOfPattern({ pattern, order }: LetterPattern, shown: readonly string[]): string | null {
  const drawn = shown.flatMap(lettersOf);
  const marks = pattern.match(/[xl]/g) ?? [];
  let places = order ?? marks.map((_, k) => k);
  // EPS files lack the unseen letters beside outlines, as a stroke around the same text has them.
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
