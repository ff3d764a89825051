import { genericByName } from '../../type/fonts/generic-family';

/** The style of a font according to its name and description, for finding a substitute. */
export interface FontStyle {
  family: string;
  /** From 100 to 900. */
  weight: number;
  style: 'normal' | 'italic';
  /** Text doesn't fit if its substitute has another width. */
  width: 'condensed' | 'normal' | 'expanded';
  category: 'sans' | 'serif' | 'mono' | 'symbol';
  /** Whether it is a standard font that every reader of PDF and PostScript files has. */
  standard: boolean;
}

/** What a file states about a font, in addition to its name. */
export interface FontDescription {
  family?: string;
  weight?: number;
  italicAngle?: number;
  flags?: number;
}

export const FONT_FLAGS = {
  fixedPitch: 1,
  serif: 2,
  symbolic: 4,
  nonsymbolic: 32,
  italic: 64,
  forceBold: 262_144,
} as const;

/** Parses a PostScript font name, such as "ABCDEF+MinionPro-SemiboldIt". Never throws. */
export function fontStyleOf(fontName: string | null | undefined, description?: FontDescription): FontStyle {
  const name = withoutSubsetPrefix(fontName ?? '');
  const standard = STANDARD_FONTS.get(name);
  if (standard) return { ...standard, family: baseOf(name), width: 'normal', standard: true };
  const { base, words } = splitName(name);
  const { italicAngle, flags = 0 } = description ?? {};
  const family = withoutSubsetPrefix(description?.family?.trim() ?? '');
  return {
    family: (!ONLY_STYLE.test(family) && family) || base.replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 '),
    weight: weightOf(words, description),
    style:
      /italic|oblique|slanted/.test(words) || italicAngle || flags & FONT_FLAGS.italic ? 'italic' : 'normal',
    width: /cond|narrow|compress/.test(words)
      ? 'condensed'
      : /exten|expand|wide/.test(words)
        ? 'expanded'
        : 'normal',
    category: flags & FONT_FLAGS.fixedPitch ? 'mono' : flags & FONT_FLAGS.serif ? 'serif' : categoryOf(base),
    standard: false,
  };
}

/** Removes the prefix of fonts that are only partly embedded: six capital letters and a plus sign. */
const withoutSubsetPrefix = (name: string): string => name.replace(/^[A-Z]{6}\+/, '');

const baseOf = (name: string): string => name.split(/[-,]/, 1)[0].replace(/(PSMT|PS|MT)$/, '');

/**
 * Matches styles that follow the family without a hyphen. The last word of "Times New Roman" isn't a style.
 */
const JOINED_STYLE =
  /^(.+?)((?:Bold|Italic|Oblique|Light|Medium|Black|Semibold|SemiBold|Regular|(?<!New)Roman|Book)+)$/;

/** Matches fonts of scientific papers in which a single letter means bold. */
const TEX_BOLD = /^(CM|SF)(SS)?BX?(TI|SL)?\d/;

/** Matches a style in place of the family, as some programs write it. */
const ONLY_STYLE = /^(?:Regular|Roman|Book|Light|Medium|Semibold|Bold|Black|Italic|Oblique)+$/i;

const STYLE_WORD =
  /thin|hair|light|demi|semi|bold|heavy|black|medium|regular|roman|normal|book|ital|obli|slant|cond|narrow|compr|ext|exp|wide/i;

/** Whether a word after a hyphen belongs to the family, as in "MS-Gothic". Short words are styles. */
const isPartOfFamily = (word: string): boolean =>
  /^\p{Lu}{1,2}\p{Ll}{3,}$/u.test(word) && !STYLE_WORD.test(word);

function splitName(name: string): { base: string; words: string } {
  const base = baseOf(name);
  const [, mark, words = ''] = /([-,])([^-,]*)/.exec(name) ?? [];
  if (mark === '-' && isPartOfFamily(words)) return { base: `${base} ${words}`, words: '' };
  const joined = words ? null : JOINED_STYLE.exec(base);
  if (TEX_BOLD.test(base)) return { base, words: 'bold' };
  return joined ? { base: joined[1], words: joined[2].toLowerCase() } : { base, words: words.toLowerCase() };
}

/** The first match in a style counts. */
const WEIGHTS: readonly (readonly [RegExp, number])[] = [
  [/thin|hairline/, 100],
  [/extralight|ultralight/, 200],
  [/light/, 300],
  [/demi|semibold/, 600],
  [/extrabold|ultrabold|heavy/, 800],
  [/black/, 900],
  [/bold/, 700],
  [/medium/, 500],
];

function weightOf(words: string, { weight: described = 0, flags = 0 }: FontDescription = {}): number {
  let weight = WEIGHTS.find(([word]) => word.test(words))?.[1] ?? 400;
  const saysRegular = /regular|roman|book/.test(words);
  if (weight === 400 && !saysRegular && described >= 100 && described <= 900) weight = described;
  return flags & FONT_FLAGS.forceBold ? Math.max(weight, 700) : weight;
}

/**
 * Guesses the category from the family name. Fonts of scientific papers have no other information about it.
 */
function categoryOf(family: string): FontStyle['category'] {
  const paper = /^(?:CM|SF)(?:(TT)|R|B|TI|SL|CSC|U)/i.exec(family);
  if (paper) return paper[1] ? 'mono' : 'serif';
  return ({ monospace: 'mono', serif: 'serif', 'sans-serif': 'sans' } as const)[genericByName(family)];
}

type Standard = Pick<FontStyle, 'category' | 'weight' | 'style'>;

const STANDARD_FONTS: ReadonlyMap<string, Standard> = new Map([
  ...variants('sans', 'Helvetica', 'Helvetica-Bold', 'Helvetica-Oblique', 'Helvetica-BoldOblique'),
  ...variants('sans', 'Arial', 'Arial-BoldMT', 'Arial-ItalicMT', 'Arial-BoldItalicMT'),
  ...variants('sans', 'ArialMT'),
  ...variants('serif', 'Times-Roman', 'Times-Bold', 'Times-Italic', 'Times-BoldItalic'),
  ...variants(
    'serif',
    ...['TimesNewRomanPSMT', 'TimesNewRomanPS-BoldMT'],
    ...['TimesNewRomanPS-ItalicMT', 'TimesNewRomanPS-BoldItalicMT'],
  ),
  ...variants('mono', 'Courier', 'Courier-Bold', 'Courier-Oblique', 'Courier-BoldOblique'),
  ...variants('mono', 'CourierNewPSMT'),
  ...variants('symbol', 'Symbol'),
  ...variants('symbol', 'ZapfDingbats'),
]);

/** Returns styles for names in the order regular, bold, italic, bold italic. */
function variants(category: FontStyle['category'], ...names: string[]): [string, Standard][] {
  return names.map((name, i) => [
    name,
    { category, weight: i & 1 ? 700 : 400, style: i & 2 ? 'italic' : 'normal' },
  ]);
}
