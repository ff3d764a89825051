import type { ColorFields, Paint } from '../../core/document/paint-types';
import { hexToHsv, hexToRgb, hsvToRgb, mixColors, rgbToHex } from '../paint/color';
import { isGradientPaint } from '../paint/gradient';
import { mixInks } from '../paint/mix-inks';
import type { Colorize, ColorizeMethod } from './brush';

/** Returns the color of brush artwork after colorization. */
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

/** Returns the paint of brush artwork after colorization. Patterns are unchanged. */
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
    // Ink values and swatches only apply to their own color. The stroke's color and its tints keep the
    // stroke's inks.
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

/** Returns the color used for colorization, or null if the stroke has none. */
export function strokeKeyColor(stroke: Paint | null | undefined): ColorFields | null {
  if (stroke?.type === 'solid') return stroke;
  return isGradientPaint(stroke) ? (stroke.stops[0] ?? null) : null;
}

/**
 * Returns the share of white that is mixed into the stroke color, from 0 to 1, or null if the color is
 * changed in another way.
 */
function whiteIn(color: string, method: ColorizeMethod): number | null {
  const light = luminance(color);
  if (method === 'tints') return light;
  return method === 'tintsShades' && light >= 0.5 ? (light - 0.5) / 0.5 : null;
}

/** Returns the perceived brightness of a color, from 0 to 1. */
function luminance(color: string): number {
  const { r, g, b } = hexToRgb(color);
  return (0.299 * r + 0.587 * g + 0.114 * b) / 255;
}
