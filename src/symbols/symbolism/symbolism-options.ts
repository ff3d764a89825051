import { clamp, isFiniteNumber } from '../../base/numbers';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

/** The options that all symbolism tools share. */
export interface SymbolismOptions {
  /** The diameter of the brush, in points. */
  diameter: number;
  /** 1 to 10. */
  intensity: number;
  /** The density of sprayed instances, from 1 to 10. */
  density: number;
  showBrush: boolean;
  /** The method of each tool. */
  methods: Readonly<Record<MethodTool, SymbolismMethod>>;
  /** The methods for new instances of the sprayer. */
  spray: Readonly<Record<SpraySetting, SymbolismMethod>>;
}

export const SYMBOLISM_METHODS = { average: 'Average', user: 'User Defined', random: 'Random' } as const;
export type SymbolismMethod = keyof typeof SYMBOLISM_METHODS;

export const SPRAY_SETTINGS = {
  scrunch: 'Scrunch',
  size: 'Size',
  spin: 'Spin',
  screen: 'Screen',
  stain: 'Stain',
  style: 'Style',
} as const;
export type SpraySetting = keyof typeof SPRAY_SETTINGS;

/** The tools that have a method. */
export type MethodTool = 'shifter' | 'scruncher' | 'sizer' | 'spinner' | 'stainer' | 'screener' | 'styler';
export type SymbolismToolKey = 'sprayer' | MethodTool;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    symbolismOptions: Partial<SymbolismOptions>;
  }
}
declarePreferences({ symbolismOptions: {} });

const SYMBOLISM_DEFAULTS: SymbolismOptions = {
  diameter: 72,
  intensity: 8,
  density: 5,
  showBrush: true,
  methods: {
    shifter: 'user',
    scruncher: 'user',
    sizer: 'user',
    spinner: 'user',
    stainer: 'user',
    screener: 'user',
    styler: 'user',
  },
  spray: {
    scrunch: 'average',
    size: 'average',
    spin: 'average',
    screen: 'average',
    stain: 'average',
    style: 'average',
  },
};

/** Returns the stored options, with defaults for invalid values. */
export function symbolismOptions(prefs: Preferences): SymbolismOptions {
  const stored = prefs.get('symbolismOptions');
  const { diameter, intensity, density, showBrush, methods, spray } = SYMBOLISM_DEFAULTS;
  const number = (value: unknown, otherwise: number) => (isFiniteNumber(value) ? value : otherwise);
  return {
    diameter: Number(stored?.diameter) > 0 ? number(stored.diameter, diameter) : diameter,
    intensity: clamp(number(stored?.intensity, intensity), 1, 10),
    density: clamp(number(stored?.density, density), 1, 10),
    showBrush: stored?.showBrush ?? showBrush,
    methods: { ...methods, ...stored?.methods },
    spray: { ...spray, ...stored?.spray },
  };
}

export function saveSymbolismOptions(prefs: Preferences, changed: Partial<SymbolismOptions>): void {
  prefs.set('symbolismOptions', { ...symbolismOptions(prefs), ...changed });
}

/** Returns the next larger or smaller diameter. Larger brushes have larger steps. */
export function steppedDiameter(diameter: number, way: 1 | -1): number {
  const step = diameter < 20 ? 2 : diameter < 100 ? 6 : 12;
  return clamp(diameter + way * step, 2, 2000);
}
