import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs } from '../../../core/document/text-types';
import { svgLength } from '../../../engines/svg/lengths';
import { BUNDLED_FONTS, faceFromStyleName } from '../../../engines/type/fonts/catalog';
import type { ComputedStyle } from './computed-style';
import { withoutSymbolFont } from './symbol-font';

const WEIGHTS: Readonly<Record<string, number>> = { bold: 700, bolder: 700, lighter: 300 };
/** Height of overlines above the baseline, in ems. */
const OVERLINE = 0.95;
const LANGUAGE = /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i;

/**
 * Returns whether text runs vertically. Letters of scripts other than the East Asian ones then lie on their
 * side.
 */
export function isVertical(style: ComputedStyle): boolean {
  return /^(tb|vertical)/.test(style['writing-mode']);
}

/** Returns the character attributes for a style. */
export function charOf(style: ComputedStyle): CharAttrs {
  const fontSize = style['font-size'];
  const spacing = style['letter-spacing'];
  const letterSpacing = spacing === 'normal' ? 0 : svgLength(spacing, { ref: fontSize, fontSize });
  const font = fontOf(withoutSymbolFont(style['font-family']));
  const weight = WEIGHTS[style['font-weight']] ?? Number(style['font-weight']);
  const language = style['xml:lang'];
  return {
    ...CHAR_DEFAULTS,
    fontFamily: font.family,
    fontWeight: weight > 0 && weight <= 1000 && weight !== 400 ? weight : font.weight,
    fontStyle: /italic|oblique/.test(`${style['font-style']} ${font.style}`) ? 'italic' : 'normal',
    fontSize: Math.round(fontSize * 1000) / 1000,
    tracking: fontSize ? Math.round((letterSpacing / fontSize) * 1e5) / 100 : 0,
    kernMode: style['font-kerning'] === 'none' || style.kerning === '0' ? 'none' : 'metrics',
    verticalRoman: isVertical(style),
    caps: style['font-variant'].includes('small-caps') ? 'small' : 'normal',
    ...linesOf(style),
    ...(LANGUAGE.test(language) && { language }),
  };
}

/**
 * Returns the decoration lines of a style. An overline becomes a raised strikethrough, or a raised underline
 * if there already is a strikethrough.
 */
function linesOf(style: ComputedStyle): Partial<CharAttrs> {
  const [under, through, over] = ['underline', 'line-through', 'overline'].map(line =>
    style['text-decoration'].includes(line),
  );
  const height = OVERLINE * style['font-size'];
  return {
    underline: under || (over && through),
    strike: through || over,
    ...(over && !through && { strikeStyle: { offset: height } }),
    ...(over && through && !under && { underlineStyle: { offset: -height } }),
  };
}

/**
 * Returns the first font of a list. Many programs write the name of a font face there, with or without its
 * family behind it, such as "Lato-Bold, Lato".
 */
function fontOf(list: string): { family: string; weight: number; style: string } {
  const [first, ...others] = list.split(',').map(name => name.trim().replace(/^(["'])(.*)\1$/, '$2'));
  const [start, face] = first.split('-');
  const isFamily = (name: string) => name.replaceAll(' ', '') === start;
  const family =
    face && (others.find(isFamily) ?? BUNDLED_FONTS.find(({ family }) => isFamily(family))?.family);
  if (family) return { family, ...faceFromStyleName(face) };
  return { family: first || 'sans-serif', weight: 400, style: 'normal' };
}
