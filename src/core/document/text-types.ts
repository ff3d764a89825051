import type { Anchor, Matrix } from '../geometry/types';
import type { Paint } from './paint-types';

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
  /** Degrees, counterclockwise. */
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

/** `justify` aligns the last line left; the others name its alignment. */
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

/** The paints that a text run can set. */
export interface TextPaints {
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
}

/** Everything that a character looks like: defaults, the object's attributes and its run's overrides. */
export interface ResolvedStyle extends CharAttrs, TextPaints {}

/** Attributes of a text run that differ from its text object. */
export type RunOverrides = Partial<ResolvedStyle>;

/** A run of `len` UTF-16 units, with the attributes that differ from the text object. */
export interface TextRun extends RunOverrides {
  len: number;
}

/** Attributes that a named style can set. Paragraph styles can also set character attributes. */
export type StyleAttrs = Partial<
  Omit<ResolvedStyle, 'charStyle' | 'altGlyph'> & Omit<ParaAttrs, 'paraStyle'>
>;

/** A named character or paragraph style. Immutable. */
export interface TextStyle {
  /** `normal` for the style of all text without one. */
  id: string;
  name: string;
  /** Id of the style of the same kind that provides all missing attributes. */
  basedOn: string | null;
  attrs: StyleAttrs;
}

/** For each paragraph, the attributes that differ from the object's `para`, or null. */
export type ParagraphOverrides = (Partial<ParaAttrs> | null)[];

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

/** Fields that only text nodes have. */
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
  /** The outline of a frame that isn't a rectangle. */
  areaPath?: Anchor[];
  areaOptions?: AreaOptions;
  pathAnchors?: Anchor[];
  pathClosed?: boolean;
  pathOptions?: PathOptions;
  /** Ids of the frames before and after this one in its thread. */
  threadPrev?: string;
  threadNext?: string;
}
