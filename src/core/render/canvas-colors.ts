import { hexToRgb } from '../../engines/paint/color';
import { shownGradientStops } from '../../engines/paint/gradient';
import type { GradientPaint } from '../document/paint-types';

const HEX_COLOR = /^#[0-9a-f]{6}$/i;

/**
 * Returns a color with the given opacity. Throws if the color can't be parsed, since the canvas would
 * silently ignore it.
 */
export function translucent(color: string, opacity = 1): string {
  if (!HEX_COLOR.test(color) && !CSS.supports('color', color)) throw new Error(`Unreadable color ${color}`);
  if (!(opacity < 1)) return color;
  const { r, g, b } = hexToRgb(color);
  return `rgba(${r},${g},${b},${opacity})`;
}

/** Adds the stops of a paint to a canvas gradient. */
export function withStops(gradient: CanvasGradient, paint: GradientPaint): CanvasGradient {
  for (const { offset, color, opacity } of shownGradientStops(paint.stops))
    gradient.addColorStop(offset, translucent(color, opacity));
  return gradient;
}
