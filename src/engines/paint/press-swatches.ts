import type { Swatch } from '../../core/document/node';
import { colorOfBlack } from './chosen-color';
import { hexToRgb, rgbToGray } from './color';

/**
 * The swatches that a document made for a press begins with: grays are black ink alone, since four inks would give small
 * letters coloured edges. Their colours go by the press of the active document.
 */
export function pressSwatches(swatches: readonly Swatch[]): Swatch[] {
  return swatches.map(swatch => {
    const { paint } = swatch;
    if (paint.type !== 'solid' || paint.color === '#000000') return swatch;
    const rgb = hexToRgb(paint.color);
    const isGray = rgb.r === rgb.g && rgb.g === rgb.b;
    return isGray
      ? { ...swatch, paint: { type: 'solid', ...colorOfBlack(Math.round(rgbToGray(rgb))) } }
      : swatch;
  });
}
