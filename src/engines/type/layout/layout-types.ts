import type { TextNode } from '../../../core/document/node';
import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Matrix, Point, Rect } from '../../../core/geometry/types';

/** UTF-16 units [start, end) with the same style record. */
export interface StyledRange {
  start: number;
  end: number;
  style: ResolvedStyle;
}

/** Sizes and positions of small caps, superscript, and subscript, as fractions of the font size. */
export interface TypeMetrics {
  superSize: number;
  superPos: number;
  subSize: number;
  subPos: number;
  smallCaps: number;
}

/** An object that text wraps around, in the text's own coordinates. */
export interface WrapShape {
  polys: Point[][];
  offset?: number;
  /** Text is set inside the object instead of around it. */
  invert?: boolean;
}

/** Wrap objects. They are valid as long as every element of `deps` is the same object. */
export interface TextWraps {
  deps: readonly unknown[];
  list: WrapShape[];
}

/**
 * Measurements of a text: parallel arrays with one entry per UTF-16 unit, with lengths in points. If several
 * units are drawn as one character, such as an emoji, the first one has all of its width.
 */
export interface CharMetrics {
  tm: TypeMetrics;
  text: string;
  vertical: boolean;
  /** The text to draw, after case changes. Empty for units that aren't drawn separately. */
  disp: string[];
  sty: ResolvedStyle[];
  /** Font size, reduced for small caps, superscript, and subscript. */
  size: Float64Array;
  /** Advance width including tracking. */
  adv: Float64Array;
  /** The part of `adv` that is due to ligatures and other joined forms. Letter spacing removes it. */
  ligature: Float64Array | null;
  /** Width of the glyph without tracking. */
  gw: Float64Array;
  /** Automatic kerning before the unit. Ignored at the start of a line. */
  kern: Float64Array;
  /** Manual kerning before the unit. Ignored at the start of a line. */
  manual: Float64Array;
  asc: Float64Array;
  desc: Float64Array;
  lead: Float64Array;
  /**
   * Glyph ids from shaping. `COVERED` means that the unit belongs to the previous glyph, `UNSHAPED` that it
   * has none.
   */
  glyph: Int32Array | null;
  /** Scale factors from the desired glyph scaling. */
  gs: Float64Array | null;
  /** The bidi level of each unit, odd for right to left. Null if all text runs from left to right. */
  levels: Uint8Array | null;
  /** 1 for a unit inside a cluster. Lines and carets can't be before it. */
  joined: Uint8Array | null;
  /** 1 for a character that is rotated in vertical text. */
  rot: Uint8Array | null;
  tcy: (TateChuYoko | null)[] | null;
  /** The kinsoku set for each break position from 0 to n: 0 none, 1 soft, 2 hard. */
  kin: Uint8Array | null;
  shaped: boolean;
  /** 1 for a unit that must be drawn separately, since a string with its neighbors would look different. */
  perGlyph: Uint8Array | null;
}

/** In `CharMetrics.glyph`: the unit belongs to the previous glyph. */
export const COVERED = -1;
/** In `CharMetrics.glyph`: the unit is drawn as text. */
export const UNSHAPED = -2;

/** A group of characters set horizontally within one em of a vertical line. */
export interface TateChuYoko {
  /** First unit of the group. */
  s: number;
  /** Width of the whole group. */
  w: number;
  /** Position of this unit's glyph in the group. */
  off: number;
}

export interface LineMetrics {
  asc: number;
  desc: number;
  lead: number;
  cap: number;
  xh: number;
}

/** Something drawn with a line that isn't part of the text: a list marker, tab leader, or hyphen. */
export interface LineExtra {
  str: string;
  /** Position along the line. */
  u: number;
  style: ResolvedStyle;
  size: number;
  w: number;
  /** The number of units of the line that are read before it. */
  after: number;
}

/** A laid-out line. Positions are along the writing direction; `y` is the baseline. */
export interface TextLine {
  start: number;
  end: number;
  /** `end` without white space at the end of the line. */
  contentEnd: number;
  /** The caret position of every boundary from `start` to `end`. */
  xs: Float64Array;
  /**
   * The left edge of each unit, if the line contains right-to-left text. `xs` is in text order, as if
   * everything ran from left to right. Units have the same width in both, and the space between two belongs
   * to the later one.
   */
  lefts?: Float64Array;
  /** Whether the paragraph runs from right to left. */
  rtl?: boolean;
  x: number;
  width: number;
  y: number;
  asc: number;
  desc: number;
  lead: number;
  /** Paragraph index. */
  para: number;
  justified: boolean;
  /** The first character that justification moves. Text before a tab keeps its position. */
  stretched: number;
  /** Justification has changed letter gaps or glyph widths, so each glyph is drawn separately. */
  spread: boolean;
  /** Width that justification has added to each word space. */
  widening: number;
  gscale: number;
  hyphen: boolean;
  text: string;
  extras?: LineExtra[];
  /** Index in the cells of the layout or thread. */
  cell?: number;
  /** Index of the frame in its thread. */
  frame?: number;
  /** For type on a path: the first character beyond the path's end. */
  visibleEnd?: number;
  /** In the edit layout of a thread, each line has its own mapping to the coordinates of the first frame. */
  toLocal?: LineToNode;
  fromLocal?: NodeToLine;
}

export type LineToNode = (u: number, v: number) => Point;
export type NodeToLine = (x: number, y: number) => { u: number; v: number };

/** A cell of an area frame, in the frame's line coordinates. */
export interface AreaCell extends Rect {
  /** The flattened outline of a frame that isn't rectangular. */
  poly: Point[] | null;
  frame: number;
  inset: number;
  node: TextNode;
  wraps: WrapShape[] | null;
}

/** The path of type on a path, flattened and measured. */
export interface PathMeasure {
  pts: Point[];
  length: number;
  closed: boolean;
  center: Point | null;
  /**
   * Returns the point and unit tangent at a distance along the path. Beyond its ends, the path continues
   * straight.
   */
  at(distance: number): { x: number; y: number; tx: number; ty: number };
  /** Returns the nearest place: its distance along the path, the distance to it, and the signed distance. */
  project(x: number, y: number): { u: number; d: number; v: number };
}

/** The position of a frame in its thread. */
export interface StoryPlace {
  frames: TextNode[];
  index: number;
  /** Whether the text is too long for all frames together. */
  overflow: boolean;
  /** Offset of the frame's first character. */
  start: number;
}

/** The layout of a text node. Shared by all callers, so it must not be changed. Get it with `layoutText`. */
export interface TextLayout {
  kind: 'point' | 'area' | 'path';
  vertical: boolean;
  /** The text. For a frame of a thread, this is the whole story. */
  text: string;
  lines: TextLine[];
  chars: CharMetrics;
  overflow: boolean;
  visibleEnd: number;
  ascent: number;
  descent: number;
  leading: number;
  /** Maps positions along and across the lines to the node's own coordinates, before its transform. */
  toLocal: LineToNode;
  fromLocal: NodeToLine;
  path?: PathMeasure;
  cells?: AreaCell[];
  inset: number;
  node: TextNode;
  /** The node whose text and attributes are used: the first frame of a thread, or the node itself. */
  source: TextNode;
  /** In the node's own coordinates, before its transform. */
  bounds: Rect;
  wrapDeps: readonly unknown[] | null;
  story?: StoryPlace;
  /**
   * Only in the edit layout of a thread, which has the lines of all frames in the coordinates of the first
   * one.
   */
  composite?: boolean;
  frameLayouts?: TextLayout[];
  frames?: TextNode[];
}

/** A glyph with its position. Used for drawing, outlines, and export. */
export interface PlacedGlyph {
  /** Offset of its character. */
  i: number;
  ch: string;
  style: ResolvedStyle;
  size: number;
  adv: number;
  w: number;
  /**
   * Maps glyph coordinates to the node's own. The origin is the glyph's start on the baseline, and y points
   * down.
   */
  m: Matrix;
  /** The glyph id in the font, or null if the character is drawn as text. */
  glyph: number | null;
  /** Whether this is a list marker, tab leader, or hyphen. */
  extra?: boolean;
  /** Whether it runs from right to left, which mirrors brackets. */
  rtl?: boolean;
}

/** Callbacks from the text engine to other features, which set them at startup. Null ones are skipped. */
export interface TextEngineCallbacks {
  /** Requests the font for a style, and additional files for characters beyond Western European ones. */
  ensureFont: ((style: ResolvedStyle, character?: string) => unknown) | null;
  /** Replaces glyphs, widths, and kerning of the units [start, end). Returns whether it did. */
  shape:
    | ((
        style: ResolvedStyle,
        text: string,
        start: number,
        end: number,
        chars: CharMetrics,
        font: string,
      ) => boolean)
    | null;
  /** Returns the outline of a glyph. Its origin is on the baseline. */
  glyphPath: ((style: ResolvedStyle, glyph: number, size: number) => Path2D | null) | null;
  /** Returns the vertical form of a character or glyph, or null if the font has none. */
  verticalGlyph: ((style: ResolvedStyle, character: string, glyph: number) => number | null) | null;
  /** Returns heights from the font for an em of 100. They are 0 if the font is missing or has none. */
  letterHeights: ((style: ResolvedStyle) => { capHeight: number; xHeight: number }) | null;
  /** Returns the frames of the node's thread in order. Uses the given record instead of the stored one. */
  story: ((node: TextNode) => TextNode[] | null) | null;
  /**
   * Returns the objects that an area text wraps around. Must not request the layout of another area text,
   * since that could be circular. The outline of an area text is its frame.
   */
  wraps: ((node: TextNode) => TextWraps | null) | null;
  /** Returns the optical kerning of two characters in hundredths of an em, or null. */
  opticalKern: ((style: ResolvedStyle, before: string, character: string) => number | null) | null;
  /**
   * Returns the type options of the document, or null for the defaults. Returns the same record until they
   * change.
   */
  typeMetrics: ((node: TextNode) => TypeMetrics | null) | null;
}
