/**
 * Options for scribbles. Lengths are in points. Fields that end in `Var` are the random variation between
 * lines.
 */
export interface ScribbleValues {
  /** In degrees, counterclockwise on screen. */
  angle: number;
  /** How far the strokes extend beyond the outline. Negative values keep them inside. */
  overlap: number;
  overlapVar: number;
  lineWidth: number;
  /** From 0 for sharp turns to 1 for loops. */
  curviness: number;
  curvinessVar: number;
  /** Distance between the lines. */
  spacing: number;
  spacingVar: number;
}

export interface ScribblePreset extends Readonly<ScribbleValues> {
  readonly id: string;
  readonly label: string;
}

/** The order of the values in the table below. */
const VALUES = [
  'angle',
  'overlap',
  'overlapVar',
  'lineWidth',
  'curviness',
  'curvinessVar',
  'spacing',
  'spacingVar',
] as const satisfies (keyof ScribbleValues)[];

/** The available presets. The first one is the default. */
export const SCRIBBLE_PRESETS: readonly ScribblePreset[] = Object.freeze([
  preset('default', 'Default', [30, 0, 5, 3, 0.05, 0.01, 5, 0.5]),
  preset('fineHatch', 'Fine Hatch', [45, -1, 1, 0.75, 0, 0, 3, 0]),
  preset('pencil', 'Pencil Shading', [60, 0, 2, 1, 0.02, 0.02, 2, 0.5]),
  preset('crayon', 'Crayon', [35, 3, 4, 4, 0.08, 0.06, 3.5, 1.5]),
  preset('marker', 'Loose Marker', [20, 4, 6, 6, 0.15, 0.05, 8, 2]),
  preset('wide', 'Wide Strokes', [15, 2, 3, 10, 0.1, 0.05, 12, 3]),
  preset('zigzag', 'Tight Zigzag', [90, 0, 0, 1.5, 0, 0, 2.5, 0]),
  preset('swirl', 'Swirl', [0, 8, 8, 2, 0.45, 0.15, 6, 1.5]),
]);

function preset(id: string, label: string, values: readonly number[]): ScribblePreset {
  const named = Object.fromEntries(VALUES.map((key, i) => [key, values[i]])) as unknown as ScribbleValues;
  return Object.freeze({ id, label, ...named });
}
