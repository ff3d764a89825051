import { genericByName } from '../../type/fonts/generic-family';

/** What a font's name and description tell of its looks, so that an installed font can stand in for it. */
export interface FontStyle {
  family: string;
  /** 100 to 900. */
  weight: number;
  style: 'normal' | 'italic';
  /** A family of one width has the others as styles; text that is set in the wrong one doesn't fit. */
  width: 'condensed' | 'normal' | 'expanded';
  category: 'sans' | 'serif' | 'mono' | 'symbol';
  /** Whether it is one of the fonts that every reader of PDF and PostScript files has. */
  standard: boolean;
}

/** What a file says of a font beside its name. */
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

/** Reads a PostScript font name such as "ABCDEF+MinionPro-SemiboldIt". It never fails. */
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

/** Fonts of which a file holds only some letters have six capitals and a plus before their name. */
const withoutSubsetPrefix = (name: string): string => name.replace(/^[A-Z]{6}\+/, '');

const baseOf = (name: string): string => name.split(/[-,]/, 1)[0].replace(/(PSMT|PS|MT)$/, '');

/** Words of styles that follow a family without a hyphen. "Times New Roman" ends with its own name. */
const JOINED_STYLE =
  /^(.+?)((?:Bold|Italic|Oblique|Light|Medium|Black|Semibold|SemiBold|Regular|(?<!New)Roman|Book)+)$/;

/** Headings of scientific papers are bold by a letter alone. */
const TEX_BOLD = /^(CM|SF)(SS)?BX?(TI|SL)?\d/;

/** Some programs state a style in the place of the family. */
const ONLY_STYLE = /^(?:Regular|Roman|Book|Light|Medium|Semibold|Bold|Black|Italic|Oblique)+$/i;

const STYLE_WORD =
  /thin|hair|light|demi|semi|bold|heavy|black|medium|regular|roman|normal|book|ital|obli|slant|cond|narrow|compr|ext|exp|wide/i;

/** Whether a word behind a hyphen belongs to the family, as in "MS-Gothic". Short ones stand for styles. */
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

/** The first that a style contains counts. */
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

/** What a family's name tells where nobody else does; scientific papers are set in fonts that say nothing of themselves. */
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

/** Names in the order regular, bold, italic, bold italic. */
function variants(category: FontStyle['category'], ...names: string[]): [string, Standard][] {
  return names.map((name, i) => [
    name,
    { category, weight: i & 1 ? 700 : 400, style: i & 2 ? 'italic' : 'normal' },
  ]);
}
