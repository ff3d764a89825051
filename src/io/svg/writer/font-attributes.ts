import { escapeMarkup } from '../../../base/escape-markup';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { fontFeatureSettings } from '../../../type/fonts/features';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

const GENERIC_FAMILIES = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui']);

/** The attributes that choose a font, its size and its OpenType features. */
export function fontAttributes(writer: SvgFileWriter, style: ResolvedStyle, size: number): Markup {
  const { fontFamily, fontWeight = 400, fontStyle } = style;
  const weight = fontWeight === 400 ? '' : ` font-weight="${fontWeight}"`;
  const slant = fontStyle === 'italic' ? ' font-style="italic"' : '';
  const features = featureClass(writer, fontFeatureSettings(style));
  return ` font-family="${escapeMarkup(fontFamilyValue(fontFamily))}" font-size="${writer.n(size)}"${weight}${slant}${features}`;
}

/** A family with a generic one to stand in for it where it is missing. */
export function fontFamilyValue(family: string | null | undefined): string {
  if (!family) return 'sans-serif';
  if (GENERIC_FAMILIES.has(family)) return family;
  const name = /^[a-z][\w-]*$/i.test(family) ? family : `'${family.replace(/['\\]/g, '')}'`;
  const lower = family.toLowerCase();
  if (lower.includes('mono')) return `${name}, monospace`;
  return `${name}, ${lower.includes('serif') && !lower.includes('sans') ? 'serif' : 'sans-serif'}`;
}

/** OpenType features have no attribute: a rule of a style sheet holds them, once for all texts. */
function featureClass(writer: SvgFileWriter, settings: string): Markup {
  if (!settings) return '';
  let name = writer.featureClasses.get(settings);
  if (!name) {
    name = `${writer.options.idPrefix ?? ''}tq-ff${writer.featureClasses.size + 1}`;
    writer.featureClasses.set(settings, name);
    writer.defs.push(`<style>.${name}{font-feature-settings:${escapeMarkup(settings)}}</style>`);
  }
  return ` class="${name}"`;
}
