import type { ComputedStyle } from './computed-style';

const LATIN = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const GREEK = 'ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖαβχδεφγηιϕκλμνοπθρστυϖωξψζ';

/** The characters 0 to 127 of the TeX symbol font. Its script capitals remain letters. */
const TEX_SIGNS = [
  ...'−·×∗÷⋄±∓⊕⊖⊗⊘⊙◯∘∙≍≡⊆⊇≤≥≼≽∼≈⊂⊃≪≫≺≻',
  ...'←→↑↓↔↗↘≃⇐⇒⇑⇓⇔↖↙∝′∞∈∋△▽/↦∀∃¬∅ℜℑ⊤⊥',
  ...'ℵABCDEFGHIJKLMNOPQRSTUVWXYZ∪∩⊎∧∨',
  ...'⊢⊣⌊⌋⌈⌉{}⟨⟩|∥↕⇕\\≀√∐∇∫⊔⊓⊑⊒§†‡¶♣♢♡♠',
];

/** Converts a letter of the old Symbol font. Some programs write these in a private Unicode range. */
function greekLetter(letter: string): string {
  if (!/[a-z\uf041-\uf07a]/i.test(letter)) return letter;
  const latin = String.fromCharCode(letter.charCodeAt(0) & 0xff);
  return GREEK[LATIN.indexOf(latin)] ?? latin;
}

/**
 * Converts a character of the TeX symbol font. Files can't contain the first codes, so plotting programs
 * start these at 161.
 */
function texSign(letter: string): string {
  const code = letter.charCodeAt(0);
  const place = code < 128 ? code : code < 171 ? code - 161 : code - 163;
  return (letter.trim() && TEX_SIGNS[place]) || letter;
}

/** Fonts that show other characters than their text contains, matched at the start of a font list. */
const SIGN_FONTS: readonly { family: RegExp; shown: (letter: string) => string }[] = [
  { family: /^\s*["']?symbol["']?\s*(?:,|$)/i, shown: greekLetter },
  { family: /^\s*["']?cmsy\d*["']?\s*(?:,|$)/i, shown: texSign },
];

const signFont = (families: string) => SIGN_FONTS.find(({ family }) => family.test(families));

/** Removes a symbol font from the start of a font list. */
export function withoutSymbolFont(families: string): string {
  const font = signFont(families);
  return font ? families.replace(font.family, '') || 'Open Sans' : families;
}

/** Returns the characters that a text in a symbol font shows. Other text is returned unchanged. */
export function shownLetters(text: string, style: ComputedStyle): string {
  const font = signFont(style['font-family']);
  return font ? Array.from(text, font.shown).join('') : text;
}
