import type { StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Rect, Subpath } from '../../core/geometry/types';
import type { WidthProfile } from './width-profile';

/*
 * What documents say of brushes. A brush is a plain record in the document's list, or in a built-in library; a path names
 * the one that draws its stroke in its `brush`.
 */

/** What a setting follows: nothing, chance, the pressure of the pen, or the speed of the hand. */
export type VariationMode = 'fixed' | 'random' | 'pressure' | 'velocity';

/** A setting that runs from `value - variation` to `value + variation`; `fixed`, it is `value`. */
export interface BrushVariation {
  mode: VariationMode;
  value: number;
  variation: number;
}

/** A setting that runs from `min` to `max`; `fixed`, it is `min`. */
export interface BrushRange {
  mode: VariationMode;
  min: number;
  max: number;
}

/** Outlines with one look of their own: a piece of the artwork that a brush holds, or of what it paints. */
export interface StyledItem
  extends Partial<Pick<StyleFields, 'strokeWidth' | 'strokeCap' | 'strokeJoin' | 'miterLimit' | 'opacity'>> {
  subpaths: Subpath[];
  fill: Paint | null;
  stroke: Paint | null;
  fillRule?: 'nonzero' | 'evenodd';
}

/** Artwork that a brush paints with, in the coordinates in which it was drawn. */
export interface BrushArt {
  items: StyledItem[];
  /** With the strokes of the items. */
  bounds: Rect;
}

export type ColorizeMethod = 'none' | 'tints' | 'tintsShades' | 'hueShift';

/** How the artwork of a brush takes on the colour of the stroke. */
export interface Colorize {
  method: ColorizeMethod;
  /** The colour of the artwork that becomes the stroke's under `hueShift`. */
  key: string;
}

interface NamedBrush {
  id: string;
  name: string;
}

/** An elliptical pen nib. */
export interface CalligraphicBrush extends NamedBrush {
  type: 'calligraphic';
  /** Degrees, counter-clockwise on screen. */
  angle: BrushVariation;
  /** The nib's width across in percent of its length. */
  roundness: BrushVariation;
  /** In points, for a stroke weight of 1. */
  size: BrushVariation;
}

/** Copies of artwork strewn along the path. */
export interface ScatterBrush extends NamedBrush {
  type: 'scatter';
  art: BrushArt | null;
  /** Percent, for a stroke weight of 1. */
  size: BrushRange;
  /** From copy to copy, in percent of the larger side of a copy; `scatter` is the same sideways. */
  spacing: BrushRange;
  scatter: BrushRange;
  /** Degrees, counter-clockwise on screen. */
  rotation: BrushRange;
  rotateRelative: 'page' | 'path';
  colorize: Colorize;
}

/** One piece of artwork stretched along the whole path. */
export interface ArtBrush extends NamedBrush {
  type: 'art';
  art: BrushArt | null;
  /** Which way of the artwork runs along the path. */
  direction: 'right' | 'left' | 'down' | 'up';
  /** Thickness in percent, for a stroke weight of 1. */
  width: BrushVariation;
  scaling: 'stretch' | 'proportional' | 'guides';
  /** The part that stretches under `guides`, in fractions of the artwork's length. */
  guides: { start: number; end: number };
  flipAlong: boolean;
  flipAcross: boolean;
  /** `adjust` keeps the artwork from folding over itself in tight bends. */
  overlap: 'none' | 'adjust';
  colorize: Colorize;
}

/** `auto`: the side tiles run round the corner. Null leaves a gap there. */
export type CornerTile = BrushArt | 'auto' | null;

export interface PatternTiles {
  side: BrushArt | null;
  outer: CornerTile;
  inner: CornerTile;
  start: BrushArt | null;
  end: BrushArt | null;
}

/** Tiles repeated along the path, with others at its corners and ends. */
export interface PatternBrush extends NamedBrush {
  type: 'pattern';
  tiles: PatternTiles;
  /** Percent, for a stroke weight of 1. */
  scale: BrushVariation;
  /** Between side tiles, in percent of their length. */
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

/** A bundle of thin hairs that carry paint. */
export interface BristleBrush extends NamedBrush {
  type: 'bristle';
  shape: BristleShape;
  /** In points, for a stroke weight of 1. */
  size: number;
  /** These are percentages. */
  length: number;
  density: number;
  thickness: number;
  opacity: number;
  stiffness: number;
}

export type Brush = CalligraphicBrush | ScatterBrush | ArtBrush | PatternBrush | BristleBrush;
export type BrushType = Brush['type'];

/** What a pen or a hand did along a stroke: places from 0 to 1 in rising order, each with a value from 0 to 1. */
export type StrokeSamples = readonly (readonly [place: number, value: number])[];

/** The fields of a brush that a single stroke can't have its own way. */
export type FixedBrushField = 'id' | 'type' | 'name' | 'art' | 'tiles';

type KeyOfAny<T> = T extends T ? keyof T : never;
type FieldOfAny<T, K extends PropertyKey> = T extends T ? (K extends keyof T ? T[K] : never) : never;

/** Settings of a single stroke that differ from those of its brush. */
export type BrushOverrides = { [K in Exclude<KeyOfAny<Brush>, FixedBrushField>]?: FieldOfAny<Brush, K> };

/** Names the brush that draws a stroke. */
export interface BrushRef extends BrushOverrides {
  id: string;
  /** Fixes what is left to chance; absent means that the node's id does. */
  seed?: number;
  /** How fast the stroke was drawn. */
  velocity?: StrokeSamples;
}

/** A brush with the settings of one stroke. */
export type ResolvedBrush = Brush & Pick<BrushRef, 'seed' | 'velocity'>;

/** What paths and the strokes in a stack have beside their plain stroke attributes. */
interface BrushedStroke {
  brush?: BrushRef | null;
  brushPressure?: StrokeSamples;
  /** Absent while the stroke is equally wide all along. */
  widthProfile?: WidthProfile;
}

declare module '../../core/document/node' {
  interface NodeBase extends BrushedStroke {}
  interface AppearanceItem extends BrushedStroke {}
  interface RootRecord {
    /** Absent until the default brushes are changed. */
    brushes?: readonly Brush[];
  }
}
