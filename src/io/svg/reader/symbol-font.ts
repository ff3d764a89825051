import type { ComputedStyle } from './computed-style';

const LATIN = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const GREEK = 'ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖαβχδεφγηιϕκλμνοπθρστυϖωξψζ';

const FAMILY = /^\s*["']?symbol["']?\s*(?:,|$)/i;

/** The fonts of a list without an old one that has Greek letters in the places of Latin ones. */
export function withoutSymbolFont(families: string): string {
  return FAMILY.test(families) ? families.replace(FAMILY, '') || 'Open Sans' : families;
}

/** What a text in that font shows; other texts stay as they are. Some programs put its signs into a range of their own. */
export function shownLetters(text: string, style: ComputedStyle): string {
  if (!FAMILY.test(style['font-family'])) return text;
  return text.replace(/[a-z\uf041-\uf07a]/gi, letter => {
    const latin = String.fromCharCode(letter.charCodeAt(0) & 0xff);
    return GREEK[LATIN.indexOf(latin)] ?? latin;
  });
}
