import type { Swatch } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { colorOfBlack, isBlackInk } from './chosen-color';
import { hexToRgb, rgbToGray } from './color';

/**
 * The swatches that a document made for a press begins with: grays are black ink alone, since four inks would give small
 * letters coloured edges. Their colours go by the press of the active document.
 */
export function pressSwatches(swatches: readonly Swatch[]): Swatch[] {
  return swatches.map(swatch => {
    const { paint } = swatch;
    const black = paint.type === 'solid' && paint.color !== '#000000' ? blackIn(paint) : null;
    return black === null ? swatch : { ...swatch, paint: { type: 'solid', ...colorOfBlack(black) } };
  });
}

/** How much black ink a gray is; null for other colours. */
function blackIn({ color, cmyk }: SolidPaint): number | null {
  if (cmyk) return isBlackInk(cmyk) ? cmyk.k : null;
  const rgb = hexToRgb(color);
  return rgb.r === rgb.g && rgb.g === rgb.b ? Math.round(rgbToGray(rgb)) : null;
}
