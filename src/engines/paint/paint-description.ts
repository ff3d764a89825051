/*
 * Turns paints into text for display, in words, ink percentages or RGB numbers. paintName prefers
 * the name of a matching swatch and falls back to paintDescription, which settles mixed and empty
 * values before it reads the paint's type.
 */
import type { DocumentView } from '../../core/document/document-view';
import type { Mixed, Paint } from '../../core/document/paint-types';
import { colorConverter, hexToRgb, rgbToHex } from './color';
import { namedInks } from './named-inks';
import { MIXED, matchingSwatchId } from './paint';
import { swatchById } from './swatches';

/** Describes a paint in words and numbers, in the document's color mode. */
export function paintDescription(
  paint: Paint | Mixed | null | undefined,
  mode: 'RGB' | 'CMYK',
  doc: DocumentView,
): string {
  if (paint === MIXED) return 'Mixed';
  if (!paint) return 'None';
  switch (paint.type) {
    case 'linear':
      return `Linear gradient, ${paint.stops.length} stops`;
    case 'radial':
      return `Radial gradient, ${paint.stops.length} stops`;
    case 'solid':
      break;
    default:
      return paint.type;
  }
  const swatch = swatchById(doc, paint.swatchId);
  // A missing tint counts as full strength, so no tint gives 100% and a tint of 0.35 gives 35%.
  // Other swatches go on to the numbers.
  if (swatch?.spot) return `${swatch.name} ${Math.round((paint.tint ?? 1) * 100)}%`;
  const rgb = hexToRgb(paint.color);
  if (mode === 'CMYK') {
    const { c, m, y, k } = namedInks(paint, true) ?? colorConverter.toCmyk(rgb);
    const inks = Object.entries({ C: c, M: m, Y: y, K: k });
    return inks.map(([ink, percent]) => `${ink} ${Math.round(percent)}%`).join('  ');
  }
  return `R ${rgb.r}  G ${rgb.g}  B ${rgb.b}  ${rgbToHex(rgb).toUpperCase()}`;
}

/** Returns the name of a paint's swatch, or a description if it has none. */
export function paintName(doc: DocumentView, paint: Paint | Mixed | null): string {
  // MIXED is a string, on which the `in` check of matchingSwatchId would throw, so it skips the
  // search.
  const swatch = paint === MIXED ? undefined : swatchById(doc, matchingSwatchId(doc, paint));
  // With `||`, a swatch whose name is empty gets the description too.
  return swatch?.name || paintDescription(paint, doc.root.colorMode, doc);
}
