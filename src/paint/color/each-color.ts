import { clamp } from '../../base/numbers';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { eachEdits, eachValue } from '../../editing/operations/change-each';
import { chosenColor, colorKey } from '../../engines/paint/chosen-color';
import { colorConverter } from '../../engines/paint/color';
import { COLOR_MODES, type ColorModeId, channelValues, colorOfValues } from '../../engines/paint/color-modes';
import { namedInks } from '../../engines/paint/named-inks';
import { selectedColor, withSelectedColor } from '../focus/focused-paint';
import { gradientStopState } from '../focus/gradient-stop-state';

declare module '../../editing/operations/change-each' {
  interface EachEdits {
    /** Changes one channel of a color; in a gradient, that of the selected stop. */
    color: { of: 'fill' | 'stroke'; mode: ColorModeId; channel: number } & NumberChange;
  }
}

export type NumberChange = { to: number } | { by: number };

eachEdits.color = ({ of, mode, channel, ...how }) => ({
  [of]: (paint: Paint | null = null) => {
    const color = selectedColor(paint);
    if (!color) return paint;
    const { min, max } = COLOR_MODES[mode].channels[channel];
    const values = valuesOf(mode, color);
    const value = 'to' in how ? how.to : values[channel] + how.by;
    const changed = colorOfValues(mode, values.with(channel, clamp(value, min, max)));
    return withSelectedColor(paint, changed) ?? { type: 'solid', ...changed };
  },
});

function valuesOf(mode: ColorModeId, color: ColorFields): number[] {
  const cmyk = namedInks(color, colorConverter.isForPress?.());
  return channelValues(mode, chosenColor({ color: color.color, cmyk }));
}

/**
 * Returns the common value of each channel across the selection, NaN where they differ. Returns null if no
 * paint has a color.
 */
export function commonChannels(
  editor: Editor,
  key: 'fill' | 'stroke',
  mode: ColorModeId,
): readonly number[] | null {
  return editor.memo(`channels:${key}:${mode}:${gradientStopState.stop}`, () => {
    let common: number[] = [];
    const known = new Set<string>();
    for (const paint of eachValue(editor, key)) {
      const color = selectedColor(paint);
      if (!color || known.has(colorKey(color))) continue;
      known.add(colorKey(color));
      const values = valuesOf(mode, color);
      const isShared = (value: number, i: number) => Math.round(value) === Math.round(values[i]);
      common = common.length ? common.map((value, i) => (isShared(value, i) ? value : Number.NaN)) : values;
      // Once all channels differ, further colors change nothing.
      if (common.every(Number.isNaN)) break;
    }
    return common.length ? common : null;
  });
}
