import type { ComputedStyle } from './computed-style';

const LATIN = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const GREEK = 'ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖαβχδεφγηιϕκλμνοπθρστυϖωξψζ';

/** What TeX's font of signs has in the places from 0 to 127; its script capitals stay letters. */
const TEX_SIGNS = [
  ...'−·×∗÷⋄±∓⊕⊖⊗⊘⊙◯∘∙≍≡⊆⊇≤≥≼≽∼≈⊂⊃≪≫≺≻',
  ...'←→↑↓↔↗↘≃⇐⇒⇑⇓⇔↖↙∝′∞∈∋△▽/↦∀∃¬∅ℜℑ⊤⊥',
  ...'ℵABCDEFGHIJKLMNOPQRSTUVWXYZ∪∩⊎∧∨',
  ...'⊢⊣⌊⌋⌈⌉{}⟨⟩|∥↕⇕\\≀√∐∇∫⊔⊓⊑⊒§†‡¶♣♢♡♠',
];

/** Some programs put the signs of the old Symbol font into a range of their own. */
function greekLetter(letter: string): string {
  if (!/[a-z\uf041-\uf07a]/i.test(letter)) return letter;
  const latin = String.fromCharCode(letter.charCodeAt(0) & 0xff);
  return GREEK[LATIN.indexOf(latin)] ?? latin;
}

/** The first places can't be written in files, so that plotting programs have those signs from 161 on. */
function texSign(letter: string): string {
  const code = letter.charCodeAt(0);
  const place = code < 128 ? code : code < 171 ? code - 161 : code - 163;
  return (letter.trim() && TEX_SIGNS[place]) || letter;
}

/** Fonts that show other signs than their texts say, by the beginnings of lists of fonts. */
const SIGN_FONTS: readonly { family: RegExp; shown: (letter: string) => string }[] = [
  { family: /^\s*["']?symbol["']?\s*(?:,|$)/i, shown: greekLetter },
  { family: /^\s*["']?cmsy\d*["']?\s*(?:,|$)/i, shown: texSign },
];

const signFont = (families: string) => SIGN_FONTS.find(({ family }) => family.test(families));

/** The fonts of a list without an old one that has signs in the places of letters. */
export function withoutSymbolFont(families: string): string {
  const font = signFont(families);
  return font ? families.replace(font.family, '') || 'Open Sans' : families;
}

/** What a text in such a font shows; other texts stay as they are. */
export function shownLetters(text: string, style: ComputedStyle): string {
  const font = signFont(style['font-family']);
  return font ? Array.from(text, font.shown).join('') : text;
}
