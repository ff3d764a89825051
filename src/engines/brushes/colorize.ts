import type { ColorFields, Paint } from '../../core/document/paint-types';
import { hexToHsv, hexToRgb, hsvToRgb, mixColors, rgbToHex } from '../paint/color';
import { isGradientPaint } from '../paint/gradient';
import { mixInks } from '../paint/mix-inks';
import type { Colorize, ColorizeMethod } from './brush';

/** What a colour of a brush's artwork becomes under a stroke of another colour. */
export function colorizeBrushColor(
  color: string,
  method: ColorizeMethod | undefined,
  strokeColor: string | null | undefined,
  key = '#000000',
): string {
  if (!strokeColor) return color;
  switch (method) {
    case 'tints':
      return mixColors(strokeColor, '#ffffff', luminance(color));
    case 'tintsShades': {
      const light = luminance(color);
      return light < 0.5
        ? mixColors('#000000', strokeColor, light / 0.5)
        : mixColors(strokeColor, '#ffffff', (light - 0.5) / 0.5);
    }
    case 'hueShift': {
      if (color.toLowerCase() === key.toLowerCase()) return strokeColor;
      const { h, s, v } = hexToHsv(color);
      if (s < 1) return color;
      return rgbToHex(hsvToRgb({ h: h + hexToHsv(strokeColor).h - hexToHsv(key).h, s, v }));
    }
    default:
      return color;
  }
}

const OF_ONE_COLOR = ['cmyk', 'swatchId', 'tint', 'mode'] as const;

/** A paint of a brush's artwork in the colours that the stroke gives it. Patterns stay as they are. */
export function colorizePaint(
  paint: Paint | null | undefined,
  colorize: Colorize | undefined,
  strokeColor: ColorFields | null,
): Paint | null {
  if (!paint) return null;
  if (!strokeColor || !colorize || colorize.method === 'none') return paint;
  const { method, key } = colorize;
  const recolored = <C extends ColorFields>(part: C): C => {
    const color = colorizeBrushColor(part.color, method, strokeColor.color, key);
    if (color === part.color) return part;
    // Inks and swatch belong to one colour: what has that of the stroke, or a tint of it, is printed in the same inks.
    const white = whiteIn(part.color, method);
    const tint = white === null ? null : mixInks(strokeColor, { color: '#ffffff' }, white);
    const inks = color === strokeColor.color ? strokeColor : tint;
    const recoloredPart = { ...part, color: inks?.color ?? color };
    for (const key of OF_ONE_COLOR) {
      delete recoloredPart[key];
      if (inks?.[key] !== undefined) Object.assign(recoloredPart, { [key]: inks[key] });
    }
    return recoloredPart;
  };
  if (paint.type === 'solid') return recolored(paint);
  return isGradientPaint(paint) ? { ...paint, stops: paint.stops.map(recolored) } : paint;
}

/** The colour that artwork takes on from a stroke, or null for one without a colour. */
export function strokeKeyColor(stroke: Paint | null | undefined): ColorFields | null {
  if (stroke?.type === 'solid') return stroke;
  return isGradientPaint(stroke) ? (stroke.stops[0] ?? null) : null;
}

/** How much white a colour of the artwork adds to that of the stroke, from 0 to 1; null where something else changes it. */
function whiteIn(color: string, method: ColorizeMethod): number | null {
  const light = luminance(color);
  if (method === 'tints') return light;
  return method === 'tintsShades' && light >= 0.5 ? (light - 0.5) / 0.5 : null;
}

/** How light a colour is to the eye, from 0 to 1. */
function luminance(color: string): number {
  const { r, g, b } = hexToRgb(color);
  return (0.299 * r + 0.587 * g + 0.114 * b) / 255;
}
