import { clamp } from '../../base/numbers';
import type { Node } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

/** How steps are made between the objects of a blend. */
export interface BlendOptions {
  /** How their number is found: by colour, as given, or by the way between them. */
  spacing: 'smooth' | 'steps' | 'distance';
  steps: number;
  /** In points. */
  distance: number;
  /** `path` turns the steps with the spine. */
  orientation: 'page' | 'path';
  easing: 'linear' | 'in' | 'out' | 'inOut';
  /** 0 to 1. */
  easeAmount: number;
  /** Whether colours follow the easing too. */
  easeColor: boolean;
  colorMode: 'rgb' | 'hue' | 'hueLong';
}

declare module '../../core/document/node' {
  interface GroupNode {
    /** Makes the group a blend: its visible children are joined by steps. Missing options have their defaults. */
    blend?: Partial<BlendOptions>;
  }
  interface PathNode {
    /** The steps of the blend around it follow this path. */
    blendSpine?: boolean;
    /** How the spine was painted before it became one. */
    spineStyle?: Partial<Pick<StyleFields, 'fill' | 'stroke' | 'strokeWidth'>>;
  }
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** What new blends begin with, over the defaults. */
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

/** What new blends are made with. */
export function currentBlendOptions({ prefs }: { prefs: Preferences }): BlendOptions {
  return { ...BLEND_DEFAULTS, ...prefs.get('blendOptions') };
}

/** Where a step goes that would be at the fraction `t` of the way. */
export function applyEasing(t: number, easing: BlendOptions['easing'], amount = 0.5): number {
  const power = 1 + 3 * clamp(amount, 0, 1);
  if (easing === 'in') return t ** power;
  if (easing === 'out') return 1 - (1 - t) ** power;
  if (easing === 'inOut') return t < 0.5 ? (2 * t) ** power / 2 : 1 - (2 - 2 * t) ** power / 2;
  return t;
}
