/*
 * Registers a set of outline effects by name, each as a record of defaults, limits and functions.
 * An `apply` function takes subpaths and parameters, usually with the object's bounds, and passes
 * them to the separately loaded geometry module; only `outlineObject` needs no geometry. Until
 * that module is there, `now(geometry)?.` yields undefined rather than subpaths. The `normalize`
 * functions repair values that a numeric range can't describe, such as point lists and whole
 * numbers. The registrations run on import, so their effect names exist as soon as the import
 * finishes.
 */
import { artworkModule, now } from '../base/artwork-modules';
import { clamp, isFiniteNumber } from '../base/numbers';
import type { Point } from '../core/geometry/types';
import { registerVectorEffect } from '../core/live/vector-effect';
import {
  CONVERT_SHAPE_KINDS,
  type ConvertShapeOptions,
  DEFAULT_WARP,
  UNIT_SQUARE_CORNERS,
  WARP_STYLES,
} from '../engines/distortion/effect-options';
import { withEffectSeed } from '../engines/distortion/noise';
import { SCRIBBLE_PRESETS } from '../engines/distortion/scribble-presets';
import type { TransformEffectOptions } from '../engines/distortion/transform-copies';

/* Effects that change outlines without the geometry engine. Importing this module registers them. */

/**
 * Outlines are drawn unchanged until this module has loaded. It is loaded before the first document with
 * effects.
 */
const geometry = artworkModule(() => import('../engines/distortion/effect-geometry'));

/**
 * Shared by the four effects that have a seed. The upper limit is the largest signed 32-bit
 * integer, 2^31 - 1.
 */
const SEED = [0, 2147483647] as const;

registerVectorEffect('freeDistort', {
  label: 'Free Distort',
  command: 'effect.freeDistort',
  defaults: { corners: UNIT_SQUARE_CORNERS },
  // Corners are a list of points, which `ranges` has no entry for here, so they are checked and
  // clamped as a whole.
  normalize: effect => ({ ...effect, corners: soundCorners(effect.corners) }),
  apply: (subpaths, params, { bounds }) => now(geometry)?.freeDistortSubpaths(subpaths, params, bounds),
});

registerVectorEffect('puckerBloat', {
  label: 'Pucker & Bloat',
  command: 'effect.pucker',
  defaults: { amount: 0.3 },
  ranges: { amount: [-2, 2] },
  // The sign picks the word and the size becomes a whole percentage: -0.3 reads "Pucker 30%", 0.3
  // reads "Bloat 30%", and 0 counts as Bloat.
  describe: ({ amount }) =>
    `${Number(amount) < 0 ? 'Pucker' : 'Bloat'} ${Math.round(Math.abs(Number(amount)) * 100)}%`,
  apply: (subpaths, params, { bounds }) => now(geometry)?.puckerBloatSubpaths(subpaths, params, bounds),
});

registerVectorEffect('roughen', {
  label: 'Roughen',
  command: 'effect.roughen',
  defaults: { size: 0.05, relative: true, detail: 10, smooth: true, seed: 0 },
  ranges: { size: [0, 1000], detail: [0, 100], seed: SEED },
  init: withEffectSeed,
  lengths: ['size'],
  densities: ['detail'],
  // `first` is added to a copy, so the parameters themselves stay unchanged. It comes after the
  // spread and therefore wins over a parameter of the same name.
  apply: (subpaths, params, { bounds, claim, node }) =>
    now(geometry)?.roughenSubpaths(subpaths, { ...params, first: node.outlinesBefore }, bounds, claim),
});

registerVectorEffect<TransformEffectOptions>('transform', {
  label: 'Transform',
  command: 'effect.transform',
  defaults: {
    scaleH: 1,
    scaleV: 1,
    moveH: 0,
    moveV: 0,
    angle: 0,
    reflectX: false,
    reflectY: false,
    origin: [0.5, 0.5],
    copies: 0,
    random: false,
    seed: 0,
    scaleStrokes: false,
  },
  ranges: {
    scaleH: [-20, 20],
    scaleV: [-20, 20],
    moveH: [-100_000, 100_000],
    moveV: [-100_000, 100_000],
    angle: [-3600, 3600],
    copies: [0, 1000],
    seed: SEED,
  },
  init: withEffectSeed,
  // The origin is rebuilt with exactly two entries, whatever the length of the list: [1] becomes
  // [1, 0.5], and [0.25, 0, 1] becomes [0.5, 0]. Copies become a whole number, so 2.4 turns into
  // 2.
  normalize: effect => ({
    ...effect,
    origin: [0, 1].map(axis => soundShare((effect.origin as unknown[])[axis])),
    copies: Math.round(Number(effect.copies)),
  }),
  lengths: ['moveH', 'moveV'],
  // The stroke width counts only if the node has a stroke. A node with a width of 3 but no stroke
  // passes 0, and so does one with a stroke but no width.
  apply: (subpaths, params, { bounds, node, claim }) =>
    now(geometry)?.transformEffectSubpaths(
      subpaths,
      params,
      bounds,
      (node.stroke && node.strokeWidth) || 0,
      claim,
    ),
});

registerVectorEffect('tweak', {
  label: 'Tweak',
  command: 'effect.tweak',
  defaults: { h: 0.1, v: 0.1, relative: true, anchors: true, inHandles: true, outHandles: true, seed: 0 },
  ranges: { h: [0, 10_000], v: [0, 10_000], seed: SEED },
  init: withEffectSeed,
  lengths: ['h', 'v'],
  // Passes `node.outlinesBefore` along in the same way as Roughen, but without `claim`.
  apply: (subpaths, params, { bounds, node }) =>
    now(geometry)?.tweakSubpaths(subpaths, { ...params, first: node.outlinesBefore }, bounds),
});

registerVectorEffect('twist', {
  label: 'Twist',
  command: 'effect.twist',
  defaults: { angle: 30 },
  ranges: { angle: [-3600, 3600] },
  apply: (subpaths, params, { bounds }) => now(geometry)?.twistSubpaths(subpaths, params, bounds),
});

registerVectorEffect('zigzag', {
  label: 'Zig Zag',
  command: 'effect.zigzag',
  defaults: { size: 10, relative: false, ridges: 4, smooth: false },
  ranges: { size: [0, 10_000], ridges: [0, 100] },
  // Ridges are a count, so 3.6 becomes 4. Both limits of the range are whole numbers, so rounding
  // a value within it can't push it outside.
  normalize: effect => ({ ...effect, ridges: Math.round(Number(effect.ridges)) }),
  lengths: ['size'],
  apply: (subpaths, params, { bounds, claim }) =>
    now(geometry)?.zigZagSubpaths(subpaths, params, bounds, claim),
});

registerVectorEffect('outlineObject', {
  label: 'Outline Object',
  command: 'effect.outlineObject',
  defaults: {},
  noDialog: true,
  // Returns the very list it was given. The effect changes no outline itself and works even before
  // the geometry module has loaded.
  apply: subpaths => subpaths,
});

registerVectorEffect<ConvertShapeOptions>('convertShape', {
  label: 'Convert to Shape',
  command: 'effect.shape.rectangle',
  defaults: {
    shape: 'rectangle',
    sizeMode: 'relative',
    width: 72,
    height: 72,
    extraW: 18,
    extraH: 18,
    radius: 9,
  },
  ranges: {
    width: [0, 100_000],
    height: [0, 100_000],
    extraW: [-10_000, 10_000],
    extraH: [-10_000, 10_000],
    radius: [0, 10_000],
  },
  enums: { shape: CONVERT_SHAPE_KINDS.map(({ id }) => id), sizeMode: ['relative', 'absolute'] },
  // Shows the label of the chosen shape alone, so `roundedRectangle` reads "Rounded Rectangle". An
  // id that isn't in the list gives an empty description.
  describe: ({ shape }) => CONVERT_SHAPE_KINDS.find(({ id }) => id === shape)?.label ?? '',
  lengths: ['width', 'height', 'extraW', 'extraH', 'radius'],
  // The incoming outlines are ignored. Only the parameters and the bounds count, so a star and a
  // circle with equal bounds become the same shape.
  apply: (_subpaths, params, { bounds }) => now(geometry)?.convertShapeSubpaths(params, bounds),
});

registerVectorEffect('warp', {
  label: 'Warp',
  command: 'effect.warp.arc',
  defaults: DEFAULT_WARP,
  ranges: { bend: [-1, 1], distortH: [-1, 1], distortV: [-1, 1] },
  enums: { style: WARP_STYLES.map(({ id }) => id) },
  // An unknown style is described with the label of the first one, so the text never contains
  // "undefined".
  describe: ({ style }) => `Warp: ${(WARP_STYLES.find(({ id }) => id === style) ?? WARP_STYLES[0]).label}`,
  apply: (subpaths, params, { bounds }) => now(geometry)?.warpSubpaths(subpaths, params, bounds),
});

/**
 * Takes the first preset apart: its id becomes the default `preset`, its label is dropped, and the
 * remaining values become the default parameters. The default name and values therefore stay in
 * step when the first preset changes.
 */
const { id: preset, label: _, ...scribble } = SCRIBBLE_PRESETS[0];

registerVectorEffect('scribble', {
  label: 'Scribble',
  command: 'effect.scribble',
  defaults: { preset, ...scribble, seed: 0 },
  ranges: {
    angle: [-360, 360],
    overlap: [-1000, 1000],
    overlapVar: [0, 1000],
    lineWidth: [0.01, 1000],
    curviness: [0, 1],
    curvinessVar: [0, 1],
    spacing: [0.1, 1000],
    spacingVar: [0, 1000],
    seed: SEED,
  },
  enums: { preset: ['custom', ...SCRIBBLE_PRESETS.map(({ id }) => id)] },
  init: withEffectSeed,
  lengths: ['overlap', 'overlapVar', 'lineWidth', 'spacing', 'spacingVar'],
  joint: true,
  // The even-odd rule is passed on only for compound nodes. Any other type passes false, even if
  // its record has a `fillRule`.
  apply: (subpaths, params, { bounds, node, claim }) => {
    const evenOdd = node.type === 'compound' && node.fillRule === 'evenodd';
    return now(geometry)?.scribbleSubpaths(subpaths, params, bounds, evenOdd, claim);
  },
  // A stroke centered on its path reaches half its width to either side, so a line width of 4
  // needs a margin of 2.
  outset: ({ lineWidth }) => lineWidth / 2,
});

registerVectorEffect('cropMarks', {
  label: 'Crop Marks',
  command: 'effect.cropMarks',
  defaults: { gap: 9, length: 18 },
  ranges: { gap: [0, 1000], length: [0.1, 1000] },
  noDialog: true,
  lengths: ['gap', 'length'],
  apply: (subpaths, params, { bounds }) => now(geometry)?.cropMarkPaths(subpaths, params, bounds),
  // A fixed margin that depends on neither the gap nor the length.
  outset: () => 0.15,
});

/** Returns 0, 1, or 0.5 for any other value. */
function soundShare(value: unknown): number {
  return value === 0 || value === 1 ? value : 0.5;
}

/**
 * One bad corner, or a count other than four, discards the whole list in favor of the unit square.
 * Valid coordinates are limited to ten units beyond the range from 0 to 1, so x = 15 becomes 11
 * and x = -12 becomes -10. The zeros in the destructuring only satisfy the `Partial` type, as the
 * check has already ruled out missing values.
 */
function soundCorners(value: unknown): readonly Point[] {
  const corners = value as Partial<Point>[];
  if (corners.length !== 4 || !corners.every(corner => isFiniteNumber(corner?.x) && isFiniteNumber(corner.y)))
    return UNIT_SQUARE_CORNERS;
  return corners.map(({ x = 0, y = 0 }) => ({ x: clamp(x, -10, 11), y: clamp(y, -10, 11) }));
}
