import { clamp } from '../../../base/numbers';
import { hexToHsv, hsvToHex } from '../../paint/color';

export type VariationKind = 'tints' | 'warmCool' | 'vividMuted';

/** Rows of colours between two extremes, with a colour in the middle. The first kind stands in for unknown ones. */
export const COLOR_VARIATIONS: readonly { id: VariationKind; label: string; left: string; right: string }[] =
  [
    { id: 'tints', label: 'Tints and Shades', left: 'Shades', right: 'Tints' },
    { id: 'warmCool', label: 'Warm and Cool', left: 'Cool', right: 'Warm' },
    { id: 'vividMuted', label: 'Vivid and Muted', left: 'Muted', right: 'Vivid' },
  ];

const WARMEST = 30;
const COOLEST = 210;

/** The colour, `steps` variations on each side of it, from the left end to the right; `amount` is their strength in percent. */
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

/** The colour with its hue up to half-way to the warmest one (`t` = 1) or the coolest (`t` = -1). */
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
