import { escapeMarkup } from '../../../base/escape-markup';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { fontFeatureSettings } from '../../../engines/type/fonts/features';
import { genericFamily } from '../../../engines/type/fonts/generic-family';
import { alternateFeatures } from '../../../engines/type/fonts/glyph-alternates';
import { servingFace } from '../../../engines/type/fonts/load-fonts';
import { parsedFontFor } from '../../../engines/type/fonts/read-fonts';
import { styleInFont } from '../../../engines/type/fonts/synthetic-italic';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

const GENERIC_FAMILIES = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui']);

/** Returns the attributes for a text style's font, size and OpenType features. */
export function fontAttrs(writer: SvgFileWriter, style: ResolvedStyle, size: number): Markup {
  const { fontFamily, fontWeight = 400 } = style;
  const weight = fontWeight === 400 || lacksBold(style) ? '' : ` font-weight="${fontWeight}"`;
  const slant = styleInFont(style) === 'italic' ? ' font-style="italic"' : '';
  const font = style.altGlyph == null ? null : parsedFontFor(style);
  const alternate = font && alternateFeatures(font, style.altGlyph!);
  // Fractions are written with the fraction slash, which needs no feature. With the feature, some fonts would
  // also change other digits.
  const settings = [fontFeatureSettings({ ...style, fractions: false }), alternate]
    .filter(Boolean)
    .join(', ');
  const features = ruleClass(writer, settings && `font-feature-settings:${settings}`);
  return ` font-family="${escapeMarkup(fontFamilyValue(fontFamily))}" font-size="${writer.n(size)}"${weight}${slant}${features}`;
}

/**
 * Returns whether bold text is set in a family without a bold face. Other programs would thicken its letters.
 */
export function lacksBold(style: ResolvedStyle): boolean {
  const serving = style.fontWeight >= 600 ? servingFace(style) : null;
  return !!serving && serving.face.weight < 600;
}

/** Returns a font family with a generic fallback. */
export function fontFamilyValue(family: string | null | undefined): string {
  if (!family) return 'sans-serif';
  if (GENERIC_FAMILIES.has(family)) return family;
  const name = /^[a-z][\w-]*$/i.test(family) ? family : `'${family.replace(/['\\]/g, '')}'`;
  return `${name}, ${genericFamily(family)}`;
}

/**
 * Returns a `class` attribute for properties without an SVG attribute, such as OpenType features. Equal rules
 * share a class.
 */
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
