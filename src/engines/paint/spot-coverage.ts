import { clamp } from '../../base/numbers';
import { hexToRgb } from './color';

/**
 * How much of an ink gives a color, 0 to 1. A tint says so itself; without one it is the coverage that comes closest.
 */
export function spotCoverage(color: string, ink: string, tint?: number | null): number {
  if (typeof tint === 'number' && Number.isFinite(tint)) return clamp(tint, 0, 1);
  const [wanted, full] = [color, ink].map(each => {
    const { r, g, b } = hexToRgb(each);
    return [r, g, b].map(value => 1 - value / 255);
  });
  const weight = full.reduce((sum, value) => sum + value * value, 0);
  // White ink hides what is beneath it.
  if (weight < 1e-6) return 1;
  return clamp(wanted.reduce((sum, value, i) => sum + value * full[i], 0) / weight, 0, 1);
}
