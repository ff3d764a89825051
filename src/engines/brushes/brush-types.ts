import type {
  BristleShape,
  Brush,
  BrushArt,
  BrushRange,
  BrushType,
  BrushVariation,
  Colorize,
  ColorizeMethod,
  VariationMode,
} from './brush';

/** The types of brushes in menu order. `shortLabel` is the default name of a new brush. */
export const BRUSH_TYPES: readonly { id: BrushType; label: string; shortLabel: string }[] = Object.freeze([
  { id: 'calligraphic', label: 'Calligraphic Brush', shortLabel: 'Calligraphic' },
  { id: 'scatter', label: 'Scatter Brush', shortLabel: 'Scatter' },
  { id: 'art', label: 'Art Brush', shortLabel: 'Art' },
  { id: 'pattern', label: 'Pattern Brush', shortLabel: 'Pattern' },
  { id: 'bristle', label: 'Bristle Brush', shortLabel: 'Bristle' },
]);

export const BRISTLE_SHAPES: readonly { id: BristleShape; label: string }[] = Object.freeze([
  { id: 'roundPoint', label: 'Round Point' },
  { id: 'roundBlunt', label: 'Round Blunt' },
  { id: 'roundCurve', label: 'Round Curve' },
  { id: 'roundAngle', label: 'Round Angle' },
  { id: 'flatPoint', label: 'Flat Point' },
  { id: 'flatBlunt', label: 'Flat Blunt' },
  { id: 'flatCurve', label: 'Flat Curve' },
  { id: 'flatAngle', label: 'Flat Angle' },
  { id: 'fan', label: 'Fan' },
]);

export const COLORIZE_METHODS: readonly { id: ColorizeMethod; label: string }[] = Object.freeze([
  { id: 'none', label: 'None' },
  { id: 'tints', label: 'Tints' },
  { id: 'tintsShades', label: 'Tints and Shades' },
  { id: 'hueShift', label: 'Hue Shift' },
]);

export function makeBrushVariation(
  value: number,
  mode: VariationMode = 'fixed',
  variation = 0,
): BrushVariation {
  return { mode, value, variation };
}

export function makeBrushRange(min: number, max = min, mode: VariationMode = 'fixed'): BrushRange {
  return { mode, min, max };
}

const plainColors = (): Colorize => ({ method: 'none', key: '#000000' });

/** Functions that create the default fields of each type. */
const DEFAULTS: { readonly [T in BrushType]: () => Omit<Extract<Brush, { type: T }>, 'id' | 'name'> } = {
  calligraphic: () => ({
    type: 'calligraphic',
    angle: makeBrushVariation(0),
    roundness: makeBrushVariation(100),
    size: makeBrushVariation(3),
  }),
  scatter: () => ({
    type: 'scatter',
    art: null,
    size: makeBrushRange(100),
    spacing: makeBrushRange(100),
    scatter: makeBrushRange(0),
    rotation: makeBrushRange(0),
    rotateRelative: 'page',
    colorize: plainColors(),
  }),
  art: () => ({
    type: 'art',
    art: null,
    direction: 'right',
    width: makeBrushVariation(100),
    scaling: 'stretch',
    guides: { start: 0.25, end: 0.75 },
    flipAlong: false,
    flipAcross: false,
    overlap: 'none',
    colorize: plainColors(),
  }),
  pattern: () => ({
    type: 'pattern',
    tiles: { side: null, outer: 'auto', inner: 'auto', start: null, end: null },
    scale: makeBrushVariation(100),
    spacing: 0,
    flipAlong: false,
    flipAcross: false,
    fit: 'stretch',
    colorize: plainColors(),
  }),
  bristle: () => ({
    type: 'bristle',
    shape: 'roundPoint',
    size: 3,
    length: 100,
    density: 40,
    thickness: 50,
    opacity: 75,
    stiffness: 50,
  }),
};

/** Returns the fields of a new brush, except for its id and name. */
export function brushTypeDefaults<T extends BrushType>(
  type: T,
): Omit<Extract<Brush, { type: T }>, 'id' | 'name'> {
  if (!Object.hasOwn(DEFAULTS, type)) throw new Error(`Unknown brush type ${type}`);
  return DEFAULTS[type]();
}

/** Returns the artwork if it isn't empty, or else null. Corner tiles can also contain a keyword. */
export function asBrushArt(value: unknown): BrushArt | null {
  const art = value as BrushArt | null | undefined;
  return Array.isArray(art?.items) && art.items.length > 0 ? art : null;
}

/** Whether any setting of a brush has the given variation mode. */
export function hasVariationMode(brush: Brush | null | undefined, mode: VariationMode): boolean {
  return Object.values(brush ?? {}).some(field => (field as Partial<BrushVariation> | null)?.mode === mode);
}

/** Whether strokes with this brush store the pen pressure. */
export function brushUsesPressure(brush: Brush | null | undefined): boolean {
  return brush?.type === 'bristle' || hasVariationMode(brush, 'pressure');
}
