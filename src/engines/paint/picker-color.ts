import { clamp } from '../../base/numbers';
import type { Cmyk, ColorFields } from '../../core/document/paint-types';
import { type ChosenColor, chosenColor, colorOfInks } from './chosen-color';
import {
  colorConverter,
  type Hsv,
  hexToRgb,
  hsvToRgb,
  type Rgb,
  rgbToHex,
  rgbToHsv,
  webSafeColor,
} from './color';
import { channelPosition, fieldColor, type PickerChannel, type PickerPosition } from './picker-field';

/** A color that may be linked to a swatch. */
export type PickedColor = ChosenColor & Pick<ColorFields, 'swatchId'>;

/**
 * The state of a color picker, in RGB and HSB at once. Grays and black keep their hue and saturation, so that
 * these return when the color becomes more vivid.
 */
export class PickerColor {
  rgb: Rgb = { r: 0, g: 0, b: 0 };
  /** Not rounded. */
  hsv: Hsv = { h: 0, s: 0, v: 0 };
  /** The inks of the color, until it is changed in another model. */
  private inks: Cmyk | undefined;
  /** The swatch from which the color was picked, until it is changed. */
  private swatchId: string | undefined;
  private onlyWeb = false;

  constructor(color: PickedColor) {
    this.take(color);
  }

  get chosen(): PickedColor {
    const { hex, inks, swatchId } = this;
    return { ...chosenColor({ color: hex, cmyk: inks }), ...(swatchId && { swatchId }) };
  }

  get hex(): string {
    return rgbToHex(this.rgb);
  }

  get cmyk(): Cmyk {
    return this.inks ?? colorConverter.toCmyk(this.rgb);
  }

  /** Whether colors are limited to the web palette. */
  get webOnly(): boolean {
    return this.onlyWeb;
  }

  set webOnly(only: boolean) {
    this.onlyWeb = only;
    if (only) this.setRgb(this.rgb);
  }

  /** Sets a color with its inks and swatch, if any. */
  take({ color, cmyk, swatchId }: PickedColor): void {
    this.setRgb(hexToRgb(color));
    if (this.onlyWeb) return;
    this.inks = cmyk;
    this.swatchId = swatchId;
  }

  setRgb(rgb: Rgb): void {
    this.inks = this.swatchId = undefined;
    const hex = rgbToHex(rgb);
    this.rgb = hexToRgb(this.onlyWeb ? webSafeColor(hex) : hex);
    const next = rgbToHsv(this.rgb);
    if (next.s === 0 || next.v === 0) next.h = this.hsv.h;
    if (next.v === 0) next.s = this.hsv.s;
    this.hsv = next;
  }

  setHsv(patch: Partial<Hsv>): void {
    const { h, s, v } = { ...this.hsv, ...patch };
    const next = { h: clamp(h, 0, 360), s: clamp(s, 0, 100), v: clamp(v, 0, 100) };
    if (this.onlyWeb) {
      this.setRgb(hsvToRgb(next));
      return;
    }
    this.inks = this.swatchId = undefined;
    this.hsv = next;
    this.rgb = hexToRgb(rgbToHex(hsvToRgb(next)));
  }

  setCmyk(patch: Partial<Cmyk>): void {
    this.take(colorOfInks({ ...this.cmyk, ...patch }));
  }

  position(channel: PickerChannel): PickerPosition {
    return channelPosition(channel, this.rgb, this.hsv);
  }

  /** Sets the color from a position in the field. */
  pick(channel: PickerChannel, x: number, y: number): void {
    const [across, up] = [clamp(x, 0, 1), 1 - clamp(y, 0, 1)];
    if (channel === 'h') this.setHsv({ s: 100 * across, v: 100 * up });
    else if (channel === 's') this.setHsv({ h: 360 * across, v: 100 * up });
    else if (channel === 'v') this.setHsv({ h: 360 * across, s: 100 * up });
    else this.setRgb(fieldColor(channel, x, y, this.position(channel).t));
  }

  /** Sets the strip's component from a position on it. */
  slide(channel: PickerChannel, t: number): void {
    const share = 1 - clamp(t, 0, 1);
    if (channel === 'h') this.setHsv({ h: 360 * share });
    else if (channel === 's' || channel === 'v') this.setHsv({ [channel]: 100 * share });
    else this.setRgb({ ...this.rgb, [channel]: 255 * share });
  }
}
