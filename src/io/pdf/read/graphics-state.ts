import type { BlendMode } from '../../../core/document/node';
import type { Matrix } from '../../../core/geometry/types';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import { DEVICE_SPACES, type PdfColorSpace } from '../../../engines/pdf/objects/color-spaces';
import type { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import type { WrapEntry } from '../../import-tree/wrap-entries';

/** A pattern that was chosen for painting. */
export interface PatternColor {
  pattern: PdfDict | PdfStream;
  /** The color for an uncolored pattern. */
  comps: readonly number[];
  space: PdfColorSpace | null;
  /** The space to which the pattern's matrix is relative. */
  base: Matrix;
}

/** A fill or stroke color. States share these records, so they are replaced and never changed. */
export interface StateColor {
  readonly space: PdfColorSpace;
  readonly comps: readonly number[];
  readonly pattern: PatternColor | null;
}

const BLACK: StateColor = { space: DEVICE_SPACES.gray, comps: [0], pattern: null };

/** The PDF graphics state. Copies share its lists and records, so these are replaced and never changed. */
export class PdfGraphicsState {
  /** Maps user space to document points. */
  ctm: Matrix;
  fill = BLACK;
  stroke = BLACK;
  lw = 1;
  cap = 0;
  join = 0;
  miter = 10;
  dash: readonly number[] = [];
  dashPhase = 0;
  /** Fill opacity. */
  ca = 1;
  /** Stroke opacity. */
  CA = 1;
  bm: BlendMode = 'normal';
  overprintFill = false;
  overprintStroke = false;
  /** The active clips and soft masks, outermost first. */
  wraps: readonly WrapEntry[] = [];
  font: PdfFont | null = null;
  size = 1;
  /** Character spacing and word spacing. */
  tc = 0;
  tw = 0;
  /** Horizontal scale; 1 is normal. */
  th = 1;
  /** Leading. */
  tl = 0;
  rise = 0;
  /** Text rendering mode. */
  tr = 0;
  smaskEntry: WrapEntry | null = null;
  /** True inside an alpha mask, where only shapes count and everything is painted white. */
  forceWhite = false;

  constructor(ctm: Matrix) {
    this.ctm = ctm;
  }

  clone(): PdfGraphicsState {
    return Object.assign(new PdfGraphicsState(this.ctm), this);
  }
}
