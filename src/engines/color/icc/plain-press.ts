import { clamp } from '../../../base/numbers';
import { colorConverter } from '../../paint/color';
import type { Press } from './press';

/** Returns a press that uses the program's current color conversion. */
export const plainPress = (): Press => ({
  convert: rgb => {
    const { c, m, y, k } = colorConverter.toCmyk({ r: rgb[0] * 255, g: rgb[1] * 255, b: rgb[2] * 255 });
    return [c, m, y, k].map(value => clamp(value / 100, 0, 1));
  },
});
