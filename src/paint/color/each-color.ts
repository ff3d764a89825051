import { clamp } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import { eachEdits } from '../../editing/operations/change-each';
import { chosenColor } from '../../engines/paint/chosen-color';
import { colorConverter } from '../../engines/paint/color';
import { COLOR_MODES, type ColorModeId, channelValues, colorOfValues } from '../../engines/paint/color-modes';
import { namedInks } from '../../engines/paint/named-inks';
import { selectedColor, withSelectedColor } from '../focus/focused-paint';

declare module '../../editing/operations/change-each' {
  interface EachEdits {
    /** More or less of one channel of a colour model, in the selected stop of gradients. */
    color: { of: 'fill' | 'stroke'; mode: ColorModeId; channel: number; by: number };
  }
}

eachEdits.color = ({ of, mode, channel, by }) => ({
  [of]: (paint: Paint | null = null) => {
    const color = selectedColor(paint);
    if (!color) return paint;
    const { min, max } = COLOR_MODES[mode].channels[channel];
    const cmyk = namedInks(color, colorConverter.isForPress?.());
    const values = channelValues(mode, chosenColor({ color: color.color, cmyk }));
    const changed = colorOfValues(mode, values.with(channel, clamp(values[channel] + by, min, max)));
    return withSelectedColor(paint, changed) ?? { type: 'solid', ...changed };
  },
});
