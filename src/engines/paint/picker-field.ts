import { clamp } from '../../base/numbers';
import { type Hsv, hsvToRgb, type Rgb } from './color';

/** The component that the color picker's strip shows. The field shows the other two. */
export type PickerChannel = 'h' | 's' | 'v' | 'r' | 'g' | 'b';

/** Positions in the field from its top left corner, and on the strip from its top, all from 0 to 1. */
export interface PickerPosition {
  x: number;
  y: number;
  t: number;
}

/** Returns the color at a position, not rounded. */
export function fieldColor(channel: PickerChannel, x: number, y: number, t: number): Rgb {
  const across = clamp(x, 0, 1);
  const up = 1 - clamp(y, 0, 1);
  const strip = 1 - clamp(t, 0, 1);
  switch (channel) {
    case 'h':
      return hsvToRgb({ h: strip * 360, s: 100 * across, v: 100 * up });
    case 's':
      return hsvToRgb({ h: 360 * across, s: 100 * strip, v: 100 * up });
    case 'v':
      return hsvToRgb({ h: 360 * across, s: 100 * up, v: 100 * strip });
    case 'r':
      return { r: 255 * strip, g: 255 * up, b: 255 * across };
    case 'g':
      return { r: 255 * up, g: 255 * strip, b: 255 * across };
    case 'b':
      return { r: 255 * across, g: 255 * up, b: 255 * strip };
  }
}

/** Returns the position of a color. Needs both models, since grays have no hue in RGB. */
export function channelPosition(channel: PickerChannel, { r, g, b }: Rgb, { h, s, v }: Hsv): PickerPosition {
  const at = (across: number, up: number, strip: number) => ({ x: across, y: 1 - up, t: 1 - strip });
  switch (channel) {
    case 'h':
      return at(s / 100, v / 100, h / 360);
    case 's':
      return at(h / 360, v / 100, s / 100);
    case 'v':
      return at(h / 360, s / 100, v / 100);
    case 'r':
      return at(b / 255, g / 255, r / 255);
    case 'g':
      return at(b / 255, r / 255, g / 255);
    case 'b':
      return at(r / 255, g / 255, b / 255);
  }
}
