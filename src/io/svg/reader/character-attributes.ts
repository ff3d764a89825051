import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs } from '../../../core/document/text-types';
import { svgLength } from '../primitives/lengths';
import type { ComputedStyle } from './computed-style';

const WEIGHTS: Readonly<Record<string, number>> = { bold: 700, bolder: 700, lighter: 300 };
const LANGUAGE = /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i;

/** Whether lines run downwards; letters of other scripts than the East Asian ones lie on their side then. */
export function isVertical(style: ComputedStyle): boolean {
  return /^(tb|vertical)/.test(style['writing-mode']);
}

/** The character attributes that a style means. */
export function characterOf(style: ComputedStyle): CharAttrs {
  const fontSize = style['font-size'];
  const spacing = style['letter-spacing'];
  const letterSpacing = spacing === 'normal' ? 0 : svgLength(spacing, { ref: fontSize, fontSize });
  const weight = style['font-weight'];
  const decoration = style['text-decoration'];
  const language = style['xml:lang'];
  return {
    ...CHAR_DEFAULTS,
    fontFamily: familyOf(style['font-family']),
    fontWeight: WEIGHTS[weight] ?? (Number(weight) > 0 && Number(weight) <= 1000 ? Number(weight) : 400),
    fontStyle: /italic|oblique/.test(style['font-style']) ? 'italic' : 'normal',
    fontSize: Math.round(fontSize * 1000) / 1000,
    tracking: fontSize ? Math.round((letterSpacing / fontSize) * 1e5) / 100 : 0,
    kernMode: style['font-kerning'] === 'none' || style.kerning === '0' ? 'none' : 'metrics',
    verticalRoman: isVertical(style),
    underline: decoration.includes('underline'),
    strike: decoration.includes('line-through'),
    ...(LANGUAGE.test(language) && { language }),
  };
}

/** The first family of a list. Many programs write the name of the face before that of its family: "Lato-Bold, Lato". */
function familyOf(list: string): string {
  const [first, ...others] = list.split(',').map(name => name.trim().replace(/^(["'])(.*)\1$/, '$2'));
  const [family, face] = first.split('-');
  const isFaceOf = (name: string) => !!face && name.replaceAll(' ', '') === family;
  return others.find(isFaceOf) ?? (first || 'sans-serif');
}
