import type { BlendMode } from '../../../core/document/node';
import type { Matrix } from '../../../core/geometry/types';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import { DEVICE_SPACES, type PdfColorSpace } from '../../../engines/pdf/objects/color-spaces';
import type { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import type { WrapEntry } from '../../import-tree/wrap-entries';

/** A pattern as it was chosen for painting. */
export interface PatternColor {
  pattern: PdfDict | PdfStream;
  /** The colour in which an uncoloured pattern is painted. */
  comps: readonly number[];
  space: PdfColorSpace | null;
  /** What the pattern's own matrix is relative to. */
  base: Matrix;
}

/** A fill or stroke colour. Records are shared: a change makes a new one. */
export interface StateColor {
  readonly space: PdfColorSpace;
  readonly comps: readonly number[];
  readonly pattern: PatternColor | null;
}

const BLACK: StateColor = { space: DEVICE_SPACES.gray, comps: [0], pattern: null };

/** All that holds for what is drawn next. Lists and records in it are replaced, never changed, so that copies share them. */
export class PdfGraphicsState {
  /** From user space to document points. */
  ctm: Matrix;
  fill = BLACK;
  stroke = BLACK;
  lw = 1;
  cap = 0;
  join = 0;
  miter = 10;
  dash: readonly number[] = [];
  dashPhase = 0;
  /** Opacity of fills. */
  ca = 1;
  /** Opacity of strokes. */
  CA = 1;
  bm: BlendMode = 'normal';
  overprintFill = false;
  overprintStroke = false;
  /** The clips and soft masks in force, outermost first. */
  wraps: readonly WrapEntry[] = [];
  font: PdfFont | null = null;
  size = 1;
  /** Space after each character and after each word. */
  tc = 0;
  tw = 0;
  /** Horizontal scale, 1 for none. */
  th = 1;
  /** Leading. */
  tl = 0;
  rise = 0;
  /** How text is painted, by its number. */
  tr = 0;
  smaskEntry: WrapEntry | null = null;
  /** Within a mask that goes by opacity, where only the shapes count. */
  forceWhite = false;

  constructor(ctm: Matrix) {
    this.ctm = ctm;
  }

  clone(): PdfGraphicsState {
    return Object.assign(new PdfGraphicsState(this.ctm), this);
  }
}
