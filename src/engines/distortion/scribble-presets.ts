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

/** The available presets. The first one is the default. */
export const SCRIBBLE_PRESETS: readonly ScribblePreset[] = [
  {
    id: 'default',
    label: 'Default',
    angle: 30,
    overlap: 0,
    overlapVar: 5,
    lineWidth: 3,
    curviness: 0.05,
    curvinessVar: 0.01,
    spacing: 5,
    spacingVar: 0.5,
  },
  {
    id: 'fineHatch',
    label: 'Fine Hatch',
    angle: 45,
    overlap: -1,
    overlapVar: 1,
    lineWidth: 0.75,
    curviness: 0,
    curvinessVar: 0,
    spacing: 3,
    spacingVar: 0,
  },
  {
    id: 'pencil',
    label: 'Pencil Shading',
    angle: 60,
    overlap: 0,
    overlapVar: 2,
    lineWidth: 1,
    curviness: 0.02,
    curvinessVar: 0.02,
    spacing: 2,
    spacingVar: 0.5,
  },
  {
    id: 'crayon',
    label: 'Crayon',
    angle: 35,
    overlap: 3,
    overlapVar: 4,
    lineWidth: 4,
    curviness: 0.08,
    curvinessVar: 0.06,
    spacing: 3.5,
    spacingVar: 1.5,
  },
  {
    id: 'marker',
    label: 'Loose Marker',
    angle: 20,
    overlap: 4,
    overlapVar: 6,
    lineWidth: 6,
    curviness: 0.15,
    curvinessVar: 0.05,
    spacing: 8,
    spacingVar: 2,
  },
  {
    id: 'wide',
    label: 'Wide Strokes',
    angle: 15,
    overlap: 2,
    overlapVar: 3,
    lineWidth: 10,
    curviness: 0.1,
    curvinessVar: 0.05,
    spacing: 12,
    spacingVar: 3,
  },
  {
    id: 'zigzag',
    label: 'Tight Zigzag',
    angle: 90,
    overlap: 0,
    overlapVar: 0,
    lineWidth: 1.5,
    curviness: 0,
    curvinessVar: 0,
    spacing: 2.5,
    spacingVar: 0,
  },
  {
    id: 'swirl',
    label: 'Swirl',
    angle: 0,
    overlap: 8,
    overlapVar: 8,
    lineWidth: 2,
    curviness: 0.45,
    curvinessVar: 0.15,
    spacing: 6,
    spacingVar: 1.5,
  },
];
