/** Line breaking, hanging punctuation, and spacing for Japanese and Chinese. */

const CLOSING =
  ')]}\uff09\uff3d\uff5d\u3015\u3009\u300b\u300d\u300f\u3011\u3019\u3017\u301f\u2019\u201d\uff60\u00bb';
const OPENING =
  '([{\uff08\uff3b\uff5b\u3014\u3008\u300a\u300c\u300e\u3010\u3018\u3016\u301d\u2018\u201c\uff5f\u00ab';
const STOPS = '\u3001\u3002\uff0c\uff0e,.';
const MIDDLE = '\u30fb\uff1a\uff1b:;';
const QUESTIONS = '?!\uff1f\uff01\u203c\u2047\u2048\u2049';
const ITERATION = '\u30fd\u30fe\u309d\u309e\u3005\u303b';
const SMALL_KANA =
  '\u3041\u3043\u3045\u3047\u3049\u3063\u3083\u3085\u3087\u308e\u3095\u3096' +
  '\u30a1\u30a3\u30a5\u30a7\u30a9\u30c3\u30e3\u30e5\u30e7\u30ee\u30f5\u30f6' +
  '\u31f0\u31f1\u31f2\u31f3\u31f4\u31f5\u31f6\u31f7\u31f8\u31f9\u31fa\u31fb\u31fc\u31fd\u31fe\u31ff';
const PROLONGED = '\u30fc\u2010\u30a0\u2013\u301c\uff5e';
const INSEPARABLE = new Set('\u2014\u2015\u2026\u2025\u3033\u3034\u3035');

const SOFT_START = CLOSING + STOPS + MIDDLE + QUESTIONS + ITERATION;

/** Characters that must not start or end a line. */
const KINSOKU_SETS: Record<string, { noStart: Set<string>; noEnd: Set<string> } | undefined> = {
  soft: { noStart: new Set(SOFT_START), noEnd: new Set(OPENING) },
  hard: { noStart: new Set(SOFT_START + SMALL_KANA + PROLONGED), noEnd: new Set(OPENING) },
};

/** Whether the rules of a kinsoku set allow a line break between two characters. */
export function kinsokuAllows(set: string, before?: string, after?: string): boolean {
  const rules = KINSOKU_SETS[set];
  if (!rules) return true;
  if (after && rules.noStart.has(after)) return false;
  if (before && rules.noEnd.has(before)) return false;
  return !(before && before === after && INSEPARABLE.has(before));
}

/** Whether this is a comma or full stop, which may hang outside the margin. */
export function isBurasagariChar(c: string): boolean {
  return c !== '' && STOPS.includes(c);
}

/** East Asian brackets, quotation marks, and punctuation, which use only half of their width. */
export const HALF_EMPTY = /[\u00b7\u2018-\u201d\u3000-\u301f\u30fb\uff08-\uff5d]/;

const EAST_ASIAN =
  /^[\u2e80-\u2fdf\u3000-\u30ff\u3100-\u31ff\u3400-\u4dbf\u4e00-\u9fff\uac00-\ud7af\ud840-\ud8bf\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef]/;
const BREAKS_ANYWHERE = /^[\u3001-\u30ff\u3400-\u9fff\uac00-\ud7af\ud840-\ud8bf\uf900-\ufaff\uff00-\uffef]/;
const LATIN_LIKE = /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}0-9]/u;

export function isEastAsian(c: string): boolean {
  return c >= '\u2e80' && EAST_ASIAN.test(c);
}

/** Whether a line may break before and after the character, apart from kinsoku rules. */
export function breaksAnywhere(c: string): boolean {
  return c >= '\u3001' && BREAKS_ANYWHERE.test(c);
}

function isLatinLike(c: string): boolean {
  return LATIN_LIKE.test(c) && !isEastAsian(c);
}

function mojikumiClass(c: string): 'open' | 'close' | 'stop' | 'middle' | null {
  if (!isEastAsian(c)) return null;
  if (OPENING.includes(c)) return 'open';
  if (CLOSING.includes(c)) return 'close';
  if (STOPS.includes(c)) return 'stop';
  return MIDDLE.includes(c) ? 'middle' : null;
}

/** Removes the font's kerning between punctuation marks that `applyMojikumi` spaces. */
export function unkernMarks(text: string, kerns: Float64Array): void {
  for (let i = 1; i < text.length; i++)
    if (mojikumiClass(text[i]) && mojikumiClass(text[i - 1])) kerns[i] = 0;
}

/**
 * Sets punctuation at half width, and adds a quarter em between ideographs and Latin text. Changes the
 * advances and kerning of [start, end).
 */
export function applyMojikumi(
  text: string,
  start: number,
  end: number,
  advances: Float64Array,
  kerns: Float64Array,
  sizes: Float64Array,
): void {
  for (let i = start; i < end; i++) {
    const own = mojikumiClass(text[i]);
    const next = i + 1 < end ? text[i + 1] : '';
    const nextClass = next ? mojikumiClass(next) : null;
    const size = sizes[i];
    const gives = (own === 'close' || own === 'stop') && nextClass;
    if (gives && advances[i] > 0.6 * size) advances[i] -= size / 2;
    if (!next) continue;
    const nextSize = sizes[i + 1] || size;
    if (nextClass === 'open' && own) kerns[i + 1] -= nextSize / 2;
    const plain = !own && isEastAsian(text[i]);
    const nextPlain = !nextClass && isEastAsian(next);
    if ((plain && isLatinLike(next)) || (nextPlain && isLatinLike(text[i]))) kerns[i + 1] += nextSize / 4;
  }
}
