import { clamp } from '../../../base/numbers';
import { hexToHsv, hsvToHex } from '../../paint/color';

export type VariationKind = 'tints' | 'warmCool' | 'vividMuted';

/** The kinds of color variations, each with its two ends. The first one is the default for unknown ids. */
export const COLOR_VARIATIONS: readonly { id: VariationKind; label: string; left: string; right: string }[] =
  [
    { id: 'tints', label: 'Tints and Shades', left: 'Shades', right: 'Tints' },
    { id: 'warmCool', label: 'Warm and Cool', left: 'Cool', right: 'Warm' },
    { id: 'vividMuted', label: 'Vivid and Muted', left: 'Muted', right: 'Vivid' },
  ];

const WARMEST = 30;
const COOLEST = 210;

/**
 * Returns a row of variations with the color in the middle and `steps` on each side. `amount` is the strength
 * in percent.
 */
export function colorVariations(
  color: string,
  kind: VariationKind = 'tints',
  steps = 4,
  amount = 100,
): string[] {
  const strength = clamp(amount, 0, 100) / 100;
  return Array.from({ length: 2 * steps + 1 }, (_, i) =>
    i === steps ? color.toLowerCase() : variation(color, kind, ((i - steps) / steps) * strength),
  );
}

/** Shifts the hue toward the warmest (`t` = 1) or coolest one (`t` = -1), by half of the distance at most. */
export function warmCoolShift(color: string, t: number): string {
  const { h, s, v } = hexToHsv(color);
  const way = (((t > 0 ? WARMEST : COOLEST) - h + 540) % 360) - 180;
  return hsvToHex(h + way * Math.abs(t) * 0.5, s, v);
}

function variation(color: string, kind: VariationKind, t: number): string {
  if (kind === 'warmCool') return warmCoolShift(color, t);
  const { h, s, v } = hexToHsv(color);
  if (kind === 'vividMuted')
    return t < 0 ? hsvToHex(h, s * (1 + t), v) : hsvToHex(h, s + (100 - s) * t, v + (100 - v) * t * 0.3);
  return t < 0 ? hsvToHex(h, s, v * (1 + t)) : hsvToHex(h, s * (1 - t), v + (100 - v) * t);
}
