import { getOrMake } from '../../base/get-or-make';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { CharAttrs } from '../../core/document/text-types';
import { allowedName } from './write/names';

/** The font properties that the name of a text style can express. */
export type DxfFont = Pick<CharAttrs, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

const BOLD = 600;

/**
 * Returns the text style for a font. Other programs use the font file; this one recognizes the font by the
 * style's name.
 */
export function dxfStyleOf({ fontFamily, fontWeight, fontStyle }: DxfFont): { name: string; file: string } {
  const [isBold, isItalic] = [fontWeight >= BOLD, fontStyle === 'italic'];
  const name = allowedName(
    [fontFamily, ...(isBold ? ['Bold'] : []), ...(isItalic ? ['Italic'] : [])].join(' '),
  );
  const face = isBold ? (isItalic ? 'bi' : 'bd') : isItalic ? 'i' : '';
  return { name, file: `arial${face}.ttf` };
}

/** Fonts by text style name, for each list of families. Drawings have thousands of texts but few styles. */
const chosen = new WeakMap<readonly string[], Map<string, DxfFont>>();

/** Returns the font that a text style is named after, or a default one. */
export function dxfFont(style: string, families: readonly string[]): DxfFont {
  const known = chosen.get(families) ?? new Map<string, DxfFont>();
  chosen.set(families, known);
  return getOrMake(known, style, () => findFont(style, families));
}

function findFont(style: string, families: readonly string[]): DxfFont {
  const plain = (name: string) => name.toLowerCase().replace(/\s/g, '');
  const familyOf = (name: string) => families.find(each => plain(each) === plain(name));
  const { fontWeight, fontStyle } = CHAR_DEFAULTS;
  const [, family, bold, italic] = /^(.*?)( Bold)?( Italic)?$/i.exec(style)!;
  const named = familyOf(style);
  const face = named ? undefined : familyOf(family);
  if (face)
    return {
      fontFamily: face,
      fontWeight: bold ? 700 : fontWeight,
      fontStyle: italic ? 'italic' : fontStyle,
    };
  const usual = families.find(each => /roboto|arial|helvetica|inter/i.test(each));
  return { fontFamily: named ?? usual ?? 'Inter', fontWeight, fontStyle };
}
