/*
 * Keeps the settings of the Liquify tools in the preferences and describes them as dialog fields.
 * One entry holds the brush for all tools, and one entry per operation holds the rest. Entries may
 * be partial or absent: the read functions lay them over the defaults, and the change functions
 * build on those reads, so a change writes back a filled-up object. The dialog's field keys equal
 * the property names, which lets its values be split and stored without a mapping.
 */
import { declarePreferences, type Preferences } from '../../../core/document/preferences';
import type { FormField, FormValues } from '../../../shell/ui/dialog-types';
import { isPatternOp, type LiquifyOp, type LiquifyParams } from './distort-anchors';

/** The brush settings that all Liquify tools share. */
export interface BrushSettings {
  /** Width and height in points. */
  w: number;
  h: number;
  /** In degrees counterclockwise. */
  angle: number;
  /** 1 to 100. */
  intensity: number;
  /** Whether pen pressure scales the intensity. */
  pressure: boolean;
  /** Whether the brush is displayed on the canvas. */
  show: boolean;
}

/** The options of a single tool. Fractions of `LiquifyParams` are percentages here. */
export interface LiquifyOptions
  extends Pick<
    LiquifyParams,
    'rate' | 'complexity' | 'horizontal' | 'vertical' | 'anchors' | 'inHandles' | 'outHandles'
  > {
  detailOn: boolean;
  /** 1 to 10. */
  detail: number;
  /**
   * This and `simplify` are optional because the defaults of scallop, crystallize and wrinkle
   * don't have them.
   */
  simplifyOn?: boolean;
  /** 0 to 100. */
  simplify?: number;
}

/**
 * Adds the entries to the type of the preferences. The template key covers one entry per
 * operation, such as `liquify.warp`. Its type includes undefined, as only the brush entry is
 * declared with a value below.
 */
declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    liquifyBrush: Partial<BrushSettings>;
    [options: `liquify.${string}`]: Partial<LiquifyOptions> | undefined;
  }
}
declarePreferences({ liquifyBrush: {} });

const DEFAULT_BRUSH: BrushSettings = { w: 100, h: 100, angle: 0, intensity: 50, pressure: false, show: true };

/**
 * Shared by the operations that push or turn the outline, while `PATTERN` serves the three that
 * have a complexity. Several operations refer to the same object, so it must not be modified in
 * place.
 */
const BENDING = { detailOn: true, detail: 2, simplifyOn: true, simplify: 50 };
const PATTERN = {
  complexity: 1,
  detailOn: true,
  detail: 2,
  anchors: true,
  inHandles: false,
  outHandles: false,
};

/**
 * In entries with a spread, the order matters: wrinkle sets `inHandles` after `PATTERN` to
 * override its false.
 */
const DEFAULT_OPTIONS: Record<LiquifyOp, LiquifyOptions> = {
  warp: BENDING,
  twirl: { rate: 40, ...BENDING },
  pucker: BENDING,
  bloat: BENDING,
  scallop: PATTERN,
  crystallize: PATTERN,
  wrinkle: { horizontal: 0, vertical: 100, ...PATTERN, inHandles: true },
};

export function brushSettings(prefs: Preferences): BrushSettings {
  // Stored values come last and win, and missing keys fall back to the defaults. A key that is
  // stored as undefined would hide its default.
  return { ...DEFAULT_BRUSH, ...prefs.get('liquifyBrush') };
}

export function changeBrush(prefs: Preferences, patch: Partial<BrushSettings>): void {
  // Writes a new object with all settings, not just the patch. If nothing is stored yet, a patch
  // of `{ w: 110 }` stores that width along with a height of 100, an angle of 0 and the other
  // defaults.
  prefs.set('liquifyBrush', { ...brushSettings(prefs), ...patch });
}

export function liquifyOptions(prefs: Preferences, op: LiquifyOp): LiquifyOptions {
  // Spreading undefined adds nothing, so an operation without an entry gets its plain defaults.
  return { ...DEFAULT_OPTIONS[op], ...prefs.get(`liquify.${op}`) };
}

function changeOptions(prefs: Preferences, op: LiquifyOp, patch: Partial<LiquifyOptions>): void {
  prefs.set(`liquify.${op}`, { ...liquifyOptions(prefs, op), ...patch });
}

export function resetSettings(prefs: Preferences, op: LiquifyOp): void {
  // The brush is shared, so resetting one tool also resets the brush of the others, including
  // whether it is shown. Their own options stay.
  prefs.set('liquifyBrush', DEFAULT_BRUSH);
  prefs.set(`liquify.${op}`, DEFAULT_OPTIONS[op]);
}

/** Returns the fields of the options dialog. `label` is the tool's name. */
export function settingsFields(prefs: Preferences, op: LiquifyOp, label: string): FormField[] {
  // The fields start from the effective settings, with defaults filled in. Which ones appear
  // depends on the operation, and each key has to match a property of `BrushSettings` or
  // `LiquifyOptions`, because `storeSettings` sorts the values by key.
  const brush = brushSettings(prefs);
  const options = liquifyOptions(prefs, op);
  const slider = (key: keyof LiquifyOptions, name: string, min: number, max: number): FormField => {
    return { key, label: name, type: 'range', value: options[key], min, max, step: 1 };
  };
  const percent = (key: keyof LiquifyOptions, name: string): FormField => {
    return { key, label: name, type: 'percent', value: options[key], min: 0, max: 100 };
  };
  const box = (key: keyof LiquifyOptions, name: string): FormField => {
    return { key, label: name, type: 'checkbox', value: options[key] };
  };
  return [
    { type: 'heading', label: 'Brush (all liquify tools)' },
    { key: 'w', label: 'Width', type: 'length', value: brush.w, min: 0.1, max: 5000 },
    { key: 'h', label: 'Height', type: 'length', value: brush.h, min: 0.1, max: 5000 },
    { key: 'angle', label: 'Angle', type: 'angle', value: brush.angle, min: -360, max: 360 },
    { key: 'intensity', label: 'Intensity', type: 'percent', value: brush.intensity, min: 1, max: 100 },
    { key: 'pressure', label: 'Use pen pressure', type: 'checkbox', value: brush.pressure },

    { type: 'heading', label: `${label} options` },
    ...(op === 'twirl'
      ? [
          {
            key: 'rate',
            label: 'Twirl rate',
            type: 'angle',
            value: options.rate,
            min: -180,
            max: 180,
          } as const,
        ]
      : []),
    ...(op === 'wrinkle' ? [percent('horizontal', 'Horizontal'), percent('vertical', 'Vertical')] : []),
    ...(isPatternOp(op)
      ? [
          slider('complexity', 'Complexity', 0, 15),
          box('anchors', 'Brush moves anchor points'),
          box('inHandles', 'Brush moves incoming handles'),
          box('outHandles', 'Brush moves outgoing handles'),
        ]
      : []),
    box('detailOn', 'Add detail where the brush passes'),
    slider('detail', 'Detail', 1, 10),
    ...(isPatternOp(op)
      ? []
      : [box('simplifyOn', 'Simplify after each stroke'), slider('simplify', 'Simplify', 0, 100)]),
    { key: 'show', label: 'Show brush size', type: 'checkbox', value: brush.show },
  ];
}

/** Stores the dialog's values: the brush for all tools, the rest for this one. */
export function storeSettings(prefs: Preferences, op: LiquifyOp, values: FormValues): void {
  // Whatever isn't named here lands in the tool's own options. A new brush setting therefore has
  // to be added to both lists, or it would be stored for this tool alone.
  const { w, h, angle, intensity, pressure, show, ...options } = values;
  changeBrush(prefs, { w, h, angle, intensity, pressure, show } as BrushSettings);
  changeOptions(prefs, op, options as Partial<LiquifyOptions>);
}
