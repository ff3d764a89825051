import type { LiveObject } from '../../../core/document/node';

/** Gap options of a Paint Regions group. */
export interface RegionGapOptions {
  on: boolean;
  size: string;
  /** In points. Used if `size` is `custom`. */
  custom: number;
  /** The color in which closed gaps are shown. */
  color: string;
}

export const REGION_GAP_DEFAULTS: Readonly<RegionGapOptions> = Object.freeze({
  on: true,
  size: 'small',
  custom: 3,
  color: '#ff4f6d',
});

export const REGION_GAP_SIZES: Readonly<Record<'small' | 'medium' | 'large', number>> = Object.freeze({
  small: 3,
  medium: 6,
  large: 12,
});

/** Returns the largest gap, in points, that the group closes. 0 means none. */
export function regionGapSize(live: LiveObject | undefined): number {
  const options: RegionGapOptions = { ...REGION_GAP_DEFAULTS, ...(live?.gaps as Partial<RegionGapOptions>) };
  if (!options.on) return 0;
  if (options.size === 'custom') return Math.max(0, Number(options.custom)) || 0;
  const preset = Object.entries(REGION_GAP_SIZES).find(([name]) => name === options.size);
  return preset?.[1] ?? REGION_GAP_SIZES.small;
}

/** Returns the options with another gap size. Uses a preset if one has this size. */
export function withGapSize(options: RegionGapOptions, points: number): RegionGapOptions {
  const preset = Object.entries(REGION_GAP_SIZES).find(([, size]) => size === points);
  return preset ? { ...options, size: preset[0] } : { ...options, size: 'custom', custom: points };
}
