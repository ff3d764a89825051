import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { CharAttrs } from '../../core/document/text-types';
import { allowedName } from './write/names';

/** What the names of text styles can say of a font. */
export type DxfFont = Pick<CharAttrs, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

const BOLD = 600;

/** The text style for a font: where others see one of their own fonts, this program finds the right one by the name. */
export function dxfStyleOf({ fontFamily, fontWeight, fontStyle }: DxfFont): { name: string; file: string } {
  const [isBold, isItalic] = [fontWeight >= BOLD, fontStyle === 'italic'];
  const name = allowedName(
    [fontFamily, ...(isBold ? ['Bold'] : []), ...(isItalic ? ['Italic'] : [])].join(' '),
  );
  const face = isBold ? (isItalic ? 'bi' : 'bd') : isItalic ? 'i' : '';
  return { name, file: `arial${face}.ttf` };
}

/** What was chosen from a list of families, by the names of styles: drawings have thousands of texts and few styles. */
const chosen = new WeakMap<readonly string[], Map<string, DxfFont>>();

/** What the text of a drawing is set in: the font that its style is named after, else a plain one. */
export function dxfFont(style: string, families: readonly string[]): DxfFont {
  const known = chosen.get(families) ?? new Map<string, DxfFont>();
  chosen.set(families, known);
  let font = known.get(style);
  if (!font) known.set(style, (font = findFont(style, families)));
  return font;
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
