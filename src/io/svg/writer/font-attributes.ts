import { escapeMarkup } from '../../../base/escape-markup';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { fontFeatureSettings } from '../../../engines/type/fonts/features';
import { genericFamily } from '../../../engines/type/fonts/generic-family';
import { alternateFeatures } from '../../../engines/type/fonts/glyph-alternates';
import { parsedFontFor, servingFace } from '../../../engines/type/fonts/load-fonts';
import { styleInFont } from '../../../engines/type/fonts/synthetic-italic';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

const GENERIC_FAMILIES = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui']);

/** The attributes that choose a font, its size and its OpenType features, for a style of a whole text. */
export function fontAttributes(writer: SvgFileWriter, style: ResolvedStyle, size: number): Markup {
  const { fontFamily, fontWeight = 400 } = style;
  const weight = fontWeight === 400 || lacksBold(style) ? '' : ` font-weight="${fontWeight}"`;
  const slant = styleInFont(style) === 'italic' ? ' font-style="italic"' : '';
  const font = style.altGlyph == null ? null : parsedFontFor(style);
  const alternate = font && alternateFeatures(font, style.altGlyph!);
  // Fractions are written with a slash that makes them by itself; some fonts take any digit for a part of one.
  const settings = [fontFeatureSettings({ ...style, fractions: false }), alternate]
    .filter(Boolean)
    .join(', ');
  const features = ruleClass(writer, settings && `font-feature-settings:${settings}`);
  return ` font-family="${escapeMarkup(fontFamilyValue(fontFamily))}" font-size="${writer.n(size)}"${weight}${slant}${features}`;
}

/** Whether bold type is asked of a family without a bold face, whose letters other programs would thicken. */
export function lacksBold(style: ResolvedStyle): boolean {
  const serving = style.fontWeight >= 600 ? servingFace(style) : null;
  return !!serving && serving.face.weight < 600;
}

/** A family with a generic one to stand in for it where it is missing. */
export function fontFamilyValue(family: string | null | undefined): string {
  if (!family) return 'sans-serif';
  if (GENERIC_FAMILIES.has(family)) return family;
  const name = /^[a-z][\w-]*$/i.test(family) ? family : `'${family.replace(/['\\]/g, '')}'`;
  return `${name}, ${genericFamily(family)}`;
}

/** What has no attribute, such as OpenType features, stands in a rule of a style sheet, once for all texts. */
function ruleClass(writer: SvgFileWriter, rules: string): Markup {
  if (!rules) return '';
  let name = writer.featureClasses.get(rules);
  if (!name) {
    name = `${writer.madeIdPrefix}tq-ff${writer.featureClasses.size + 1}`;
    writer.featureClasses.set(rules, name);
    writer.defs.push(`<style>.${name}{${escapeMarkup(rules)}}</style>`);
  }
  return ` class="${name}"`;
}
