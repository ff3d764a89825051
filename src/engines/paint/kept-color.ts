import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import { inksOf } from './named-inks';

/**
 * The paint of an object that keeps its colour as plain text, with the inks and the swatch kept beside it. These count as
 * long as they name the same colour.
 */
export function keptPaint(color: string, fields: ColorFields | undefined): SolidPaint {
  return { type: 'solid', ...(fields?.color === color ? fields : { color }) };
}

/** What has to be kept beside the text of a colour; nothing for one that is only seen on screens. */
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

/** In documents for a press, plain black and white say what they are printed with. */
export function withPlainInks<C extends ColorFields>(doc: DocumentView, color: C): C {
  const cmyk = doc.root.colorMode === 'CMYK' ? inksOf(color) : undefined;
  return cmyk ? { ...color, mode: 'cmyk', cmyk } : color;
}
