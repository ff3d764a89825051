import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import { inksOf } from './named-inks';

/**
 * Returns the paint for a color stored as text. Inks and swatch are stored separately, and only used while
 * their color is still the same.
 */
export function keptPaint(color: string, fields: ColorFields | undefined): SolidPaint {
  return { type: 'solid', ...(fields?.color === color ? fields : { color }) };
}

/** Returns what has to be stored in addition to a color's text, or undefined if it has no inks or swatch. */
export function besideColor({ color, mode, cmyk, swatchId, tint }: ColorFields): ColorFields | undefined {
  if (!cmyk && !swatchId) return undefined;
  return {
    color,
    ...(mode && { mode }),
    ...(cmyk && { cmyk }),
    ...(swatchId && { swatchId }),
    ...(tint !== undefined && { tint }),
  };
}

/** Adds inks to plain black and white in CMYK documents. */
export function withPlainInks<C extends ColorFields>(doc: DocumentView, color: C): C {
  const cmyk = doc.root.colorMode === 'CMYK' ? inksOf(color) : undefined;
  return cmyk ? { ...color, mode: 'cmyk', cmyk } : color;
}
