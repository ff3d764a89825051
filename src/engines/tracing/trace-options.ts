import { clamp } from '../../base/numbers';

/**
 * Options of the tracer. Stored options may be incomplete, so always pass them through
 * `normalizeTraceOptions`.
 */
export interface TraceOptions {
  mode: 'color' | 'gray' | 'bw';
  palette: 'auto' | 'limited' | 'fullTone' | 'swatches';
  colors: number;
  grays: number;
  threshold: number;
  paths: number;
  corners: number;
  /** Area of the smallest region that is kept, in pixels of the image. */
  noise: number;
  method: 'abutting' | 'overlapping';
  fills: boolean;
  strokes: boolean;
  /** Maximum width of regions that become strokes, in pixels of the image. */
  strokeWidth: number;
  snapLines: boolean;
  ignoreWhite: boolean;
  detail: number;
}

/** The order of the keys must not change, as result keys depend on it. */
const TRACE_DEFAULTS: Readonly<TraceOptions> = Object.freeze({
  mode: 'color',
  palette: 'auto',
  colors: 12,
  grays: 8,
  threshold: 128,
  paths: 70,
  corners: 70,
  noise: 16,
  method: 'abutting',
  fills: true,
  strokes: false,
  strokeWidth: 8,
  snapLines: false,
  ignoreWhite: false,
  detail: 2,
});

export const TRACE_RANGES: Readonly<Record<string, readonly [number, number]>> = {
  colors: [2, 30],
  grays: [2, 32],
  threshold: [1, 255],
  paths: [0, 100],
  corners: [0, 100],
  noise: [1, 250],
  strokeWidth: [1, 100],
  detail: [1, 3],
};

const TRACE_ENUMS: Readonly<Record<string, readonly string[]>> = {
  mode: ['color', 'gray', 'bw'],
  palette: ['auto', 'limited', 'fullTone', 'swatches'],
  method: ['abutting', 'overlapping'],
};

/** Returns complete and valid options. */
export function normalizeTraceOptions(given?: unknown): TraceOptions {
  const source = (given ?? {}) as Record<string, unknown>;
  const options: Record<string, unknown> = { ...TRACE_DEFAULTS };
  for (const key of Object.keys(TRACE_DEFAULTS)) {
    const value = source[key];
    if (value === undefined || value === null) continue;
    if (key in TRACE_RANGES) {
      const number = Number(value);
      const [least, most] = TRACE_RANGES[key];
      const steps = key === 'strokeWidth' ? 10 : 1;
      if (Number.isFinite(number))
        options[key] = Math.min(most, Math.max(least, Math.round(number * steps) / steps));
    } else if (key in TRACE_ENUMS) {
      if (TRACE_ENUMS[key].includes(value as string)) options[key] = value;
    } else options[key] = !!value;
  }
  if (!options.fills && !options.strokes) options.fills = true;
  return options as unknown as TraceOptions;
}

/** The longer side of the images that are traced, by the detail. */
const LONGER_SIDES = [700, 1200, 1700];

/** Returns the size at which an image is traced. Enlarges small images by up to four times. */
export function traceWorkingSize(
  width: number,
  height: number,
  detail = 2,
): { w: number; h: number; scale: number } {
  const scale = Math.min(4, LONGER_SIDES[clamp(detail, 1, 3) - 1] / Math.max(width, height));
  return { w: Math.max(1, Math.round(width * scale)), h: Math.max(1, Math.round(height * scale)), scale };
}

/**
 * Returns the scale for all lengths along borders in a resized image. It grows more slowly than the image:
 * enlarged images have smoother borders, and small letters would lose their shape with a larger tolerance.
 */
export function borderScale(scale: number): number {
  return scale > 1 ? scale ** 0.75 : scale;
}
