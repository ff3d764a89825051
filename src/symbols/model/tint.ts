import { clamp } from '../../base/numbers';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import type { Tint } from '../../core/document/symbol-records';
import { hexToHsv, hexToRgb, hsvToRgb, type Rgb, rgbToHex } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';

/** Shifts a color to the tint's hue and saturation. The lightness stays the same. */
export function tintColor(color: string, tint: string, amount: number): string {
  if (!(amount > 0)) return color;
  const from = hexToRgb(color);
  const to = withLightness(tint, lightness(from));
  const share = Math.min(1, amount);
  const mix = (a: number, b: number) => clamp(Math.round(a + (b - a) * share), 0, 255);
  return rgbToHex({ r: mix(from.r, to.r), g: mix(from.g, to.g), b: mix(from.b, to.b) });
}

/** Tints a paint. Removes its swatch links and CMYK values, which would otherwise be used for printing. */
export function tintPaint<P extends Paint | null | undefined>(paint: P, tint: Tint | null | undefined): P {
  if (!paint || !tint) return paint;
  const tinted = <C extends ColorFields>(part: C): C => {
    const { swatchId: _, tint: __, mode: ___, cmyk: ____, ...plain } = part;
    return { ...plain, color: tintColor(part.color, tint.color, tint.amount) } as C;
  };
  if (paint.type === 'solid') return tinted(paint) as P;
  if (paint.type === 'freeform') return { ...paint, points: paint.points.map(tinted) };
  return isGradientPaint(paint) ? { ...paint, stops: paint.stops.map(tinted) } : paint;
}

/** Returns the HSL lightness, from 0 to 1. */
function lightness({ r, g, b }: Rgb): number {
  return (Math.max(r, g, b) + Math.min(r, g, b)) / 510;
}

/** Returns a color with the same hue and saturation, but another lightness. */
function withLightness(color: string, l: number): Rgb {
  const rgb = hexToRgb(color);
  const reach = (Math.max(rgb.r, rgb.g, rgb.b) - Math.min(rgb.r, rgb.g, rgb.b)) / 255;
  const own = 1 - Math.abs(2 * lightness(rgb) - 1);
  const saturation = own ? reach / own : 0;
  const v = l + saturation * Math.min(l, 1 - l);
  return hsvToRgb({ h: hexToHsv(color).h, s: v ? 200 * (1 - l / v) : 0, v: 100 * v });
}
