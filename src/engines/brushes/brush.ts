import type { StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Rect, Subpath } from '../../core/geometry/types';
import type { WidthProfile } from './width-profile';

/*
 * The data model of brushes. Brushes are plain records in the document or in a built-in library. Paths refer
 * to them in their `brush` field.
 */

/** What a setting depends on: nothing, random numbers, pen pressure, or drawing speed. */
export type VariationMode = 'fixed' | 'random' | 'pressure' | 'velocity';

/** A setting from `value - variation` to `value + variation`, or `value` if the mode is `fixed`. */
export interface BrushVariation {
  mode: VariationMode;
  value: number;
  variation: number;
}

/** A setting from `min` to `max`, or `min` if the mode is `fixed`. */
export interface BrushRange {
  mode: VariationMode;
  min: number;
  max: number;
}

/** Outlines with a common style, either in a brush's artwork or in its result. */
export interface StyledItem
  extends Partial<Pick<StyleFields, 'strokeWidth' | 'strokeCap' | 'strokeJoin' | 'miterLimit' | 'opacity'>> {
  subpaths: Subpath[];
  fill: Paint | null;
  stroke: Paint | null;
  fillRule?: 'nonzero' | 'evenodd';
}

/** The artwork of a brush in its original coordinates. */
export interface BrushArt {
  items: StyledItem[];
  /** Including the strokes of the items. */
  bounds: Rect;
}

export type ColorizeMethod = 'none' | 'tints' | 'tintsShades' | 'hueShift';

/** How brush artwork is colored with the stroke color. */
export interface Colorize {
  method: ColorizeMethod;
  /** The artwork color that `hueShift` maps to the stroke color. */
  key: string;
}

interface NamedBrush {
  id: string;
  name: string;
}

/** Paints with an elliptical nib. */
export interface CalligraphicBrush extends NamedBrush {
  type: 'calligraphic';
  /** In degrees, counterclockwise on screen. */
  angle: BrushVariation;
  /** The height of the nib in percent of its width. */
  roundness: BrushVariation;
  /** In points, for a stroke weight of 1. */
  size: BrushVariation;
}

/** Scatters copies of artwork along the path. */
export interface ScatterBrush extends NamedBrush {
  type: 'scatter';
  art: BrushArt | null;
  /** In percent, for a stroke weight of 1. */
  size: BrushRange;
  /**
   * The distance between copies along the path, in percent of their larger side. `scatter` is the distance
   * from the path.
   */
  spacing: BrushRange;
  scatter: BrushRange;
  /** In degrees, counterclockwise on screen. */
  rotation: BrushRange;
  rotateRelative: 'page' | 'path';
  colorize: Colorize;
}

/** Stretches a single piece of artwork along the whole path. */
export interface ArtBrush extends NamedBrush {
  type: 'art';
  art: BrushArt | null;
  /** The direction of the artwork that runs along the path. */
  direction: 'right' | 'left' | 'down' | 'up';
  /** The thickness in percent, for a stroke weight of 1. */
  width: BrushVariation;
  scaling: 'stretch' | 'proportional' | 'guides';
  /** The part that is stretched if `scaling` is `guides`, as fractions of the artwork's length. */
  guides: { start: number; end: number };
  flipAlong: boolean;
  flipAcross: boolean;
  /** `adjust` prevents the artwork from folding in tight bends. */
  overlap: 'none' | 'adjust';
  colorize: Colorize;
}

/** `auto` continues the side tiles around the corner. Null leaves a gap. */
export type CornerTile = BrushArt | 'auto' | null;

export interface PatternTiles {
  side: BrushArt | null;
  outer: CornerTile;
  inner: CornerTile;
  start: BrushArt | null;
  end: BrushArt | null;
}

/** Repeats tiles along the path, with separate ones for corners and ends. */
export interface PatternBrush extends NamedBrush {
  type: 'pattern';
  tiles: PatternTiles;
  /** In percent, for a stroke weight of 1. */
  scale: BrushVariation;
  /** The gap between side tiles in percent of their length. */
  spacing: number;
  flipAlong: boolean;
  flipAcross: boolean;
  fit: 'stretch' | 'space' | 'approximate';
  colorize: Colorize;
}

export type BristleShape =
  | 'roundPoint'
  | 'roundBlunt'
  | 'roundCurve'
  | 'roundAngle'
  | 'flatPoint'
  | 'flatBlunt'
  | 'flatCurve'
  | 'flatAngle'
  | 'fan';

/** Paints with a bundle of thin bristles. */
export interface BristleBrush extends NamedBrush {
  type: 'bristle';
  shape: BristleShape;
  /** In points, for a stroke weight of 1. */
  size: number;
  /** The following values are in percent. */
  length: number;
  density: number;
  thickness: number;
  opacity: number;
  stiffness: number;
}

export type Brush = CalligraphicBrush | ScatterBrush | ArtBrush | PatternBrush | BristleBrush;
export type BrushType = Brush['type'];

/** Values recorded along a stroke. Positions are ascending. Both are from 0 to 1. */
export type StrokeSamples = readonly (readonly [place: number, value: number])[];

/** The fields of a brush that single strokes can't override. */
export type FixedBrushField = 'id' | 'type' | 'name' | 'art' | 'tiles';

type KeyOfAny<T> = T extends T ? keyof T : never;
type FieldOfAny<T, K extends PropertyKey> = T extends T ? (K extends keyof T ? T[K] : never) : never;

/** The settings that a stroke overrides. */
export type BrushOverrides = { [K in Exclude<KeyOfAny<Brush>, FixedBrushField>]?: FieldOfAny<Brush, K> };

/** A reference to the brush of a stroke. */
export interface BrushRef extends BrushOverrides {
  id: string;
  /** The random seed. Defaults to one derived from the node's id. */
  seed?: number;
  /** The recorded drawing speed. */
  velocity?: StrokeSamples;
}

/** A brush including the overrides of a stroke. */
export type ResolvedBrush = Brush & Pick<BrushRef, 'seed' | 'velocity'>;

/** The additional fields of paths and of strokes in the appearance stack. */
interface BrushedStroke {
  brush?: BrushRef | null;
  brushPressure?: StrokeSamples;
  /** Undefined for strokes with a uniform width. */
  widthProfile?: WidthProfile;
}

declare module '../../core/document/node' {
  interface NodeBase extends BrushedStroke {}
  interface AppearanceItem extends BrushedStroke {}
  interface RootRecord {
    /** Undefined until the default brushes are changed. */
    brushes?: readonly Brush[];
  }
}
