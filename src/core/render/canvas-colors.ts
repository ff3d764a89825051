import { hexToRgb } from '../../engines/paint/color';
import { shownGradientStops } from '../../engines/paint/gradient';
import type { GradientPaint } from '../document/paint-types';

const HEX_COLOR = /^#[0-9a-f]{6}$/i;

/** A colour that lets through what its opacity says. One that can't be read is an error: the surface ignores it. */
export function translucent(color: string, opacity = 1): string {
  if (!HEX_COLOR.test(color) && !CSS.supports('color', color)) throw new Error(`Unreadable colour ${color}`);
  if (!(opacity < 1)) return color;
  const { r, g, b } = hexToRgb(color);
  return `rgba(${r},${g},${b},${opacity})`;
}

/** Gives a style of the drawing surface the colours of a gradient. */
export function withStops(gradient: CanvasGradient, paint: GradientPaint): CanvasGradient {
  for (const { offset, color, opacity } of shownGradientStops(paint.stops))
    gradient.addColorStop(offset, translucent(color, opacity));
  return gradient;
}
