import { genericByName } from '../../type/fonts/generic-family';

/** The style of a font according to its name and description, for finding a substitute. */
export interface FontStyle {
  family: string;
  /** From 100 to 900. */
  weight: number;
  style: 'normal' | 'italic';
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
  if (standard) return { ...standard, family: baseOf(name), standard: true };
  const { base, words } = splitName(name);
  const { italicAngle, flags = 0 } = description ?? {};
  return {
    family: description?.family?.trim() || base.replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 '),
    weight: weightOf(words, description),
    style:
      /italic|oblique|slanted/.test(words) || italicAngle || flags & FONT_FLAGS.italic ? 'italic' : 'normal',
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
  /^(.+?)((?:Bold|Italic|Oblique|Light|Medium|Black|Semibold|SemiBold|Regular|(?<!New ?)Roman|Book)+)$/;

function splitName(name: string): { base: string; words: string } {
  const base = baseOf(name);
  const [, words = ''] = /[-,]([^-,]*)/.exec(name) ?? [];
  const joined = words ? null : JOINED_STYLE.exec(base);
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

/** Guesses the category from the family name. */
function categoryOf(family: string): FontStyle['category'] {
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
    'TimesNewRomanPSMT',
    'TimesNewRomanPS-BoldMT',
    'TimesNewRomanPS-ItalicMT',
    'TimesNewRomanPS-BoldItalicMT',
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
