import type { Swatch } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { colorOfBlack, isBlackInk } from './chosen-color';
import { hexToRgb, rgbToGray } from './color';

/**
 * Returns the default swatches for a CMYK document. Grays become black ink alone, since four inks would give
 * small text colored edges. Uses the color profile of the active document.
 */
export function pressSwatches(swatches: readonly Swatch[]): Swatch[] {
  return swatches.map(swatch => {
    const { paint } = swatch;
    const black = paint.type === 'solid' && paint.color !== '#000000' ? blackIn(paint) : null;
    return black === null ? swatch : { ...swatch, paint: { type: 'solid', ...colorOfBlack(black) } };
  });
}

/** Returns the black ink of a gray, or null for other colors. */
function blackIn({ color, cmyk }: SolidPaint): number | null {
  if (cmyk) return isBlackInk(cmyk) ? cmyk.k : null;
  const rgb = hexToRgb(color);
  return rgb.r === rgb.g && rgb.g === rgb.b ? Math.round(rgbToGray(rgb)) : null;
}
