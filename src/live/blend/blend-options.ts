import { clamp } from '../../base/numbers';
import type { Node } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

/** How the steps between the objects of a blend are created. */
export interface BlendOptions {
  /** Determines the number of steps: by color difference, as a fixed number, or by distance. */
  spacing: 'smooth' | 'steps' | 'distance';
  steps: number;
  /** In points. */
  distance: number;
  /** `path` rotates the steps with the spine. */
  orientation: 'page' | 'path';
  easing: 'linear' | 'in' | 'out' | 'inOut';
  /** From 0 to 1. */
  easeAmount: number;
  /** Applies the easing to colors, too. */
  easeColor: boolean;
  colorMode: 'rgb' | 'hue' | 'hueLong';
}

declare module '../../core/document/node' {
  interface GroupNode {
    /**
     * Makes the group a blend, with steps between its visible children. Missing options have their defaults.
     */
    blend?: Partial<BlendOptions>;
  }
  interface PathNode {
    /** The path is the spine of the blend that contains it. */
    blendSpine?: boolean;
    /** The original paint of a spine, which is restored when it leaves the blend. */
    spineStyle?: Partial<Pick<StyleFields, 'fill' | 'stroke' | 'strokeWidth'>>;
  }
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The default options of new blends, which override `BLEND_DEFAULTS`. */
    blendOptions: Partial<BlendOptions>;
  }
}
declarePreferences({ blendOptions: {} });

export const BLEND_DEFAULTS: Readonly<BlendOptions> = Object.freeze<BlendOptions>({
  spacing: 'smooth',
  steps: 5,
  distance: 20,
  orientation: 'page',
  easing: 'linear',
  easeAmount: 0.5,
  easeColor: true,
  colorMode: 'rgb',
});

export const MAX_BLEND_STEPS = 1000;
export const MIN_BLEND_DISTANCE = 0.01;

export const BLEND_SPACINGS = [
  { value: 'smooth', label: 'Smooth Color' },
  { value: 'steps', label: 'Specified Steps' },
  { value: 'distance', label: 'Specified Distance' },
] as const;

export const EASING_OPTIONS = [
  { value: 'linear', label: 'Even' },
  { value: 'in', label: 'Ease In (bunched at the start)' },
  { value: 'out', label: 'Ease Out (bunched at the end)' },
  { value: 'inOut', label: 'Ease In and Out' },
] as const;

export const BLEND_COLOR_MODES = [
  { value: 'rgb', label: 'Straight (RGB)' },
  { value: 'hue', label: 'Around the Hue Wheel' },
  { value: 'hueLong', label: 'Around the Hue Wheel (long way)' },
] as const;

export const BLEND_ORIENTATIONS = [
  { value: 'page', label: 'Align to Page', icon: 'blend-orient-page' },
  { value: 'path', label: 'Align to Path', icon: 'blend-orient-path' },
] as const;

export function isBlend(node: Node | null | undefined): boolean {
  return node?.type === 'group' && !!node.blend;
}

export function blendOptionsOf(node: Node | null | undefined): BlendOptions {
  return { ...BLEND_DEFAULTS, ...(node?.type === 'group' && node.blend) };
}

/** Returns the options for new blends. */
export function currentBlendOptions({ prefs }: { prefs: Preferences }): BlendOptions {
  return { ...BLEND_DEFAULTS, ...prefs.get('blendOptions') };
}

/** Returns the eased position of a step. `t` is its position with even spacing, from 0 to 1. */
export function applyEasing(t: number, easing: BlendOptions['easing'], amount = 0.5): number {
  const power = 1 + 3 * clamp(amount, 0, 1);
  if (easing === 'in') return t ** power;
  if (easing === 'out') return 1 - (1 - t) ** power;
  if (easing === 'inOut') return t < 0.5 ? (2 * t) ** power / 2 : 1 - (2 - 2 * t) ** power / 2;
  return t;
}
