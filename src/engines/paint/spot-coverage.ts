import { clamp } from '../../base/numbers';
import { hexToRgb } from './color';

/**
 * Returns the amount of an ink, from 0 to 1, that gives a color. Uses the tint if there is one, else the
 * closest match.
 */
export function spotCoverage(color: string, ink: string, tint?: number | null): number {
  if (typeof tint === 'number' && Number.isFinite(tint)) return clamp(tint, 0, 1);
  const [wanted, full] = [color, ink].map(each => {
    const { r, g, b } = hexToRgb(each);
    return [r, g, b].map(value => 1 - value / 255);
  });
  const weight = full.reduce((sum, value) => sum + value * value, 0);
  // White ink covers what is below it.
  if (weight < 1e-6) return 1;
  return clamp(wanted.reduce((sum, value, i) => sum + value * full[i], 0) / weight, 0, 1);
}
