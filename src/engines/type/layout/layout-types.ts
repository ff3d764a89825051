import type { TextNode } from '../../../core/document/node';
import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Matrix, Point, Rect } from '../../../core/geometry/types';

/** Units [start, end) that share one style record. */
export interface StyledRange {
  start: number;
  end: number;
  style: ResolvedStyle;
}

/** Sizes and positions of small capitals, superiors and inferiors, as fractions of the font size. */
export interface TypeMetrics {
  superSize: number;
  superPos: number;
  subSize: number;
  subPos: number;
  smallCaps: number;
}

/** One object that text flows around, in the text's own space. */
export interface WrapShape {
  polys: Point[][];
  offset?: number;
  /** Text flows inside the object instead. */
  invert?: boolean;
}

/** The answer stands as long as every element of `deps` is the same object. */
export interface TextWraps {
  deps: readonly unknown[];
  list: WrapShape[];
}

/**
 * What the engine measured once a text: parallel arrays with one entry a UTF-16 unit, lengths in points.
 * The first unit of a cluster that is drawn as one (an emoji of several units) carries all of it.
 */
export interface CharMetrics {
  tm: TypeMetrics;
  text: string;
  vertical: boolean;
  /** What is drawn, after case changes; empty for units that show nothing of their own. */
  disp: string[];
  sty: ResolvedStyle[];
  /** Font size after small capitals, superiors and inferiors. */
  size: Float64Array;
  /** How far the pen goes on, tracking included. */
  adv: Float64Array;
  /** The part of `adv` that comes from letters joining when they are drawn as one string; spread letters lose it. */
  ligature: Float64Array | null;
  /** Width of the glyph alone. */
  gw: Float64Array;
  /** Automatic kerning in front of the unit; ignored at a line start. */
  kern: Float64Array;
  /** Manual kerning in front of the unit; ignored at a line start. */
  manual: Float64Array;
  asc: Float64Array;
  desc: Float64Array;
  lead: Float64Array;
  /** Glyph ids that shaping chose; `COVERED` for a unit of the glyph before, `UNSHAPED` for none. */
  glyph: Int32Array | null;
  /** Glyph scale of desired glyph scaling. */
  gs: Float64Array | null;
  /** The level of each unit: odd for those that run from right to left; null where all run from left to right. */
  levels: Uint8Array | null;
  /** 1 for a unit inside a cluster, in front of which neither a line nor a caret may stand. */
  joined: Uint8Array | null;
  /** 1 for a character set sideways in vertical text. */
  rot: Uint8Array | null;
  tcy: (TateChuYoko | null)[] | null;
  /** For each break position 0 to n the kinsoku set in force: 0 none, 1 soft, 2 hard. */
  kin: Uint8Array | null;
  shaped: boolean;
  /** 1 for a unit that has to be drawn by itself, since no string with its neighbours would come out as it is set. */
  perGlyph: Uint8Array | null;
}

/** In `CharMetrics.glyph`: the unit is part of the glyph before. */
export const COVERED = -1;
/** In `CharMetrics.glyph`: the unit is drawn as text. */
export const UNSHAPED = -2;

/** A group of characters set across one em of a vertical line. */
export interface TateChuYoko {
  /** First unit of the group. */
  s: number;
  /** Glyph width of the whole group. */
  w: number;
  /** Where this unit's glyph starts inside the group. */
  off: number;
}

export interface LineMetrics {
  asc: number;
  desc: number;
  lead: number;
  cap: number;
  xh: number;
}

/** Something drawn with a line that is no character of the text: a list marker, a tab leader, a hyphen. */
export interface LineExtra {
  str: string;
  /** Start along the line. */
  u: number;
  style: ResolvedStyle;
  size: number;
  w: number;
}

/** One composed line. Positions run along the writing direction, `y` is the baseline across it. */
export interface TextLine {
  start: number;
  end: number;
  /** `end` without the white space at the line's end. */
  contentEnd: number;
  /** The caret offset of every boundary from `start` to `end`. */
  xs: Float64Array;
  /**
   * The left edge of each unit, in lines where not all run from left to right: `xs` count as if they did. A unit is as wide
   * as in `xs`, and what parts it from the next one lies on that one's side.
   */
  lefts?: Float64Array;
  /** The paragraph runs from right to left. */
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
  /** The first character that justification moves: the text in front of a tab keeps its place. */
  stretched: number;
  /** Justification changed letter gaps or glyph widths: draw glyph by glyph. */
  spread: boolean;
  /** What justification added to each word space. */
  widening: number;
  gscale: number;
  hyphen: boolean;
  text: string;
  extras?: LineExtra[];
  /** Index into the layout's (or the thread's) cells. */
  cell?: number;
  /** Index of the frame in its thread. */
  frame?: number;
  /** Path text: the first character beyond the path's end. */
  visibleEnd?: number;
  /** Lines of a thread's edit layout map into the head frame's space by themselves. */
  toLocal?: LineToNode;
  fromLocal?: NodeToLine;
}

export type LineToNode = (u: number, v: number) => Point;
export type NodeToLine = (x: number, y: number) => { u: number; v: number };

/** One cell of an area frame, in the frame's line space. */
export interface AreaCell extends Rect {
  /** The flattened outline of a frame that is no rectangle. */
  poly: Point[] | null;
  frame: number;
  inset: number;
  node: TextNode;
  wraps: WrapShape[] | null;
}

/** The path of path text, flattened and measured. */
export interface PathMeasure {
  pts: Point[];
  length: number;
  closed: boolean;
  center: Point | null;
  /** Point and unit tangent at a distance; beyond the ends the path goes on straight. */
  at(distance: number): { x: number; y: number; tx: number; ty: number };
  /** Nearest place: its distance along the path, the distance to it, and that distance with its side. */
  project(x: number, y: number): { u: number; d: number; v: number };
}

/** Where a frame of a thread stands in its story. */
export interface StoryPlace {
  head: TextNode;
  frames: TextNode[];
  index: number;
  overflow: boolean;
  visibleEnd: number;
  /** Offset of the frame's first character. */
  start: number;
}

/**
 * How one version of a text node is set. Shared by everybody who asks, so nobody changes it.
 * `layoutText` in `layout.ts` is the one way to get it.
 */
export interface TextLayout {
  kind: 'point' | 'area' | 'path';
  vertical: boolean;
  /** For a frame of a thread, the whole story. */
  text: string;
  lines: TextLine[];
  chars: CharMetrics;
  overflow: boolean;
  visibleEnd: number;
  ascent: number;
  descent: number;
  leading: number;
  /** From line space (along and across the lines) to the node's own space, before its transform. */
  toLocal: LineToNode;
  fromLocal: NodeToLine;
  path?: PathMeasure;
  cells?: AreaCell[];
  inset: number;
  node: TextNode;
  /** The node whose text and attributes are set: the head frame of a thread, else the node itself. */
  source: TextNode;
  /** In the node's own space, before its transform. */
  bounds: Rect;
  wrapDeps: readonly unknown[] | null;
  story?: StoryPlace;
  /** Only on the edit layout of a thread: the lines of all frames in the head's space. */
  composite?: boolean;
  frameLayouts?: TextLayout[];
  frames?: TextNode[];
}

/** One glyph with its place; drawing, outlines and exporters go by these. */
export interface PlacedGlyph {
  /** Offset of its character. */
  i: number;
  ch: string;
  style: ResolvedStyle;
  size: number;
  adv: number;
  w: number;
  /** From glyph space (origin at the glyph's start on the baseline, y down) to the node's own space. */
  m: Matrix;
  /** The font's glyph id, or null when the character is drawn as text. */
  glyph: number | null;
  /** A list marker, tab leader or hyphen. */
  extra?: boolean;
  /** It runs from right to left, which turns brackets around. */
  rtl?: boolean;
}

/**
 * The engine's only way out: features assign these callbacks at start-up, and text is set without
 * those that are null.
 */
export interface TextEngineCallbacks {
  /** Asks for the face of a style to be loaded, and for what it may lack of characters beyond Western Europe. */
  ensureFont: ((style: ResolvedStyle, character?: string) => unknown) | null;
  /** Replaces glyphs, widths and kerning of the units [start, end) and tells whether it did. */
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
  /** The outline of a shaped glyph at a size, its origin on the baseline. */
  glyphPath: ((style: ResolvedStyle, glyph: number, size: number) => Path2D | null) | null;
  /** The glyph that the font has for a character, or for another glyph of it, in a column; null where it has none. */
  verticalGlyph: ((style: ResolvedStyle, character: string, glyph: number) => number | null) | null;
  /** The heights that a font states, for an em of 100; 0 where it says nothing or isn't read yet. */
  letterHeights: ((style: ResolvedStyle) => { capHeight: number; xHeight: number }) | null;
  /** The frames of the node's thread in order; the given record stands in for its stored version. */
  story: ((node: TextNode) => TextNode[] | null) | null;
  /**
   * What an area text flows around. Layout asks for it, so it must not ask for the layout of area text in
   * turn: the outline of an area text is its frame.
   */
  wraps: ((node: TextNode) => TextWraps | null) | null;
  /** Hundredths of an em between two characters, or null. */
  opticalKern: ((style: ResolvedStyle, before: string, character: string) => number | null) | null;
  /** The same record as long as the document's options are the same; null for the defaults. */
  typeMetrics: ((node: TextNode) => TypeMetrics | null) | null;
}
