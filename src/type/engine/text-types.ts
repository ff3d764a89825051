import type { TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Anchor, Matrix, Point, Rect } from '../../core/geometry/types';

/** The character attributes of a text object or of a stretch of it. */
export interface CharAttrs {
  fontFamily: string;
  fontWeight: number;
  fontStyle: 'normal' | 'italic';
  /** Points. */
  fontSize: number;
  /** Line spacing in points; null is automatic. */
  leading: number | null;
  /** Thousandths of an em added after every character. */
  tracking: number;
  /** Points; positive raises. */
  baselineShift: number;
  /** Percent. */
  horizontalScale: number;
  /** Percent. */
  verticalScale: number;
  underline: boolean;
  strike: boolean;
  underlineStyle: DecorationStyle | null;
  strikeStyle: DecorationStyle | null;
  caps: 'normal' | 'all' | 'small';
  /** Thousandths of an em in front of each character. */
  kerning: number;
  kernMode: 'metrics' | 'optical' | 'none';
  /** False rounds each advance to whole points. */
  fractionalWidths: boolean;
  noBreak: boolean;
  /** Degrees, counter-clockwise. */
  rotation: number;
  position: 'normal' | 'super' | 'sub';
  ligatures: boolean;
  contextual: boolean;
  discretionary: boolean;
  swash: boolean;
  stylistic: boolean;
  stylisticSets: number[] | null;
  titling: boolean;
  ordinals: boolean;
  fractions: boolean;
  figures:
    | 'default'
    | 'tabular-lining'
    | 'proportional-lining'
    | 'proportional-oldstyle'
    | 'tabular-oldstyle';
  otPosition: 'default' | 'sups' | 'subs' | 'numr' | 'dnom';
  /** The glyph of the font chosen for this character, or null. */
  altGlyph: number | null;
  language: string;
  /** In vertical text, set characters outside the East Asian ranges sideways. */
  verticalRoman: boolean;
  /** Tate-chu-yoko: in vertical text, set a run of such characters across one em. */
  tcy: boolean;
  /** Percent of the side bearings removed. */
  tsume: number;
  /** Em before the character. */
  akiBefore: number;
  /** Em after the character. */
  akiAfter: number;
  charStyle: string | null;
}

/** The paragraph attributes; lengths are in points. */
export interface ParaAttrs {
  align: TextAlign;
  indentLeft: number;
  indentRight: number;
  /** Added to the left indent on the first line; may be negative. */
  indentFirst: number;
  spaceBefore: number;
  spaceAfter: number;
  /** Null means default stops only. */
  tabs: TabStop[] | null;
  list: ListSpec | null;
  opticalMargin: boolean;
  hangingPunctuation: boolean;
  hyphenate: boolean;
  hyphenation: Partial<HyphenationSettings> | null;
  justification: Partial<JustificationSettings> | null;
  /** Breaks lines one by one, or all lines of a paragraph together. */
  composer: 'single' | 'every';
  kinsoku: 'none' | 'soft' | 'hard';
  mojikumi: 'none' | 'basic';
  burasagari: 'none' | 'standard' | 'forced';
  paraStyle: string | null;
}

/** `justify` sets the last line left, the others say where it goes. */
export type TextAlign =
  'left' | 'center' | 'right' | 'justify' | 'justify-center' | 'justify-right' | 'justify-all';

export interface DecorationStyle {
  /** Thickness in points; automatic when absent, null or not above 0. */
  weight?: number | null;
  /** Points; automatic when absent or null. */
  offset?: number | null;
  /** Null takes the text's fill. */
  color?: Paint | null;
  /** Dash length and gap length in points; null is a solid rule. */
  dash?: number[] | null;
}

export interface TabStop {
  pos: number;
  align?: 'left' | 'center' | 'right' | 'decimal';
  /** Repeated across the tab's space. */
  leader?: string;
  /** The character that a decimal stop aligns; a period when absent. */
  decimal?: string;
}

export interface ListSpec {
  kind: 'bullet' | 'number';
  bullet?: string;
  format?: '1' | '01' | 'a' | 'A' | 'i' | 'I';
  suffix?: string;
  start?: number;
  /** Start again although the paragraph before is numbered too. */
  restart?: boolean;
}

export interface HyphenationSettings {
  /** Letters of the shortest word that is hyphenated. */
  minWord: number;
  minBefore: number;
  minAfter: number;
  /** Most consecutive lines that end in a hyphen; 0 is no limit. */
  limit: number;
  /** Points that a ragged line may stay short before a word is hyphenated. */
  zone: number;
  capitalized: boolean;
}

/** Percentages: of the word space, of the word space a letter gap, of the glyph width, of the font size. */
export interface JustificationSettings {
  wordMin: number;
  wordDesired: number;
  wordMax: number;
  letterMin: number;
  letterDesired: number;
  letterMax: number;
  glyphMin: number;
  glyphDesired: number;
  glyphMax: number;
  autoLeading: number;
  singleWord: 'justify' | 'left' | 'center' | 'right';
}

/** The paints that a stretch of text may have of its own. */
export interface TextPaints {
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
}

/** Everything that a character looks like: defaults, the object's attributes and its run's overrides. */
export interface ResolvedStyle extends CharAttrs, TextPaints {}

/** What a stretch of text says differently from its object. */
export type RunOverrides = Partial<ResolvedStyle>;

/** `len` UTF-16 units with the attributes in which they differ from the object's own. */
export interface TextRun extends RunOverrides {
  len: number;
}

/** One entry a paragraph: what it says differently from the object's `para`, or null. */
export type ParagraphOverrides = (Partial<ParaAttrs> | null)[];

/** Units [start, end) that share one style record. */
export interface StyledRange {
  start: number;
  end: number;
  style: ResolvedStyle;
}

export interface AreaOptions {
  inset?: number;
  rows?: number;
  columns?: number;
  rowGutter?: number;
  columnGutter?: number;
  flow?: 'rows' | 'columns';
  firstBaseline?: 'ascent' | 'capHeight' | 'leading' | 'xHeight' | 'fixed';
  minBaseline?: number;
  verticalAlign?: 'top' | 'center' | 'bottom' | 'justify';
  /** The frame's height follows its text. */
  autoSize?: boolean;
}

export interface PathOptions {
  effect?: 'rainbow' | 'skew' | 'ribbon' | 'stair' | 'gravity';
  flip?: boolean;
  align?: 'baseline' | 'ascender' | 'descender' | 'center';
  spacing?: number;
  start?: number;
}

/** The fields that only a text node has, beside those of every node and its paints. */
export interface TextNodeFields {
  /** `area` text flows in a frame, `path` text along `pathAnchors`, `point` text from its anchor. */
  kind: 'point' | 'area' | 'path';
  text: string;
  /** The anchor of point text or the frame's upper left corner, in the node's own space. */
  x: number;
  y: number;
  width: number;
  height: number;
  transform: Matrix;
  char: CharAttrs;
  para: ParaAttrs;
  runs?: TextRun[];
  paras?: ParagraphOverrides;
  vertical?: boolean;
  /** The outline of a frame that is no rectangle. */
  areaPath?: Anchor[];
  areaOptions?: AreaOptions;
  pathAnchors?: Anchor[];
  pathClosed?: boolean;
  pathOptions?: PathOptions;
  /** Ids of the frames before and after this one in its thread. */
  threadPrev?: string;
  threadNext?: string;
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
  x: number;
  width: number;
  y: number;
  asc: number;
  desc: number;
  lead: number;
  /** Paragraph index. */
  para: number;
  justified: boolean;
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
