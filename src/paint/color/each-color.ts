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
    /** One channel of a colour model, in gradients that of the selected stop. */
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

/** What several paints have in common in each channel, NaN where they differ; null when none of them has a colour. */
export function commonChannels(
  editor: Editor,
  key: 'fill' | 'stroke',
  mode: ColorModeId,
): readonly number[] | null {
  return editor.memo(`channels:${key}:${mode}:${gradientStopState.stop}`, () => {
    const colors = eachValue(editor, key).flatMap(paint => selectedColor(paint) ?? []);
    const distinct = new Map(colors.map(color => [colorKey(color), color]));
    const [first, ...others] = Array.from(distinct.values(), color => valuesOf(mode, color));
    const isShared = (value: number, i: number) =>
      others.every(values => Math.round(values[i]) === Math.round(value));
    return first ? first.map((value, i) => (isShared(value, i) ? value : Number.NaN)) : null;
  });
}
