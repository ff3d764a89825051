import type { Matrix } from '../../../core/geometry/types';
import type { PdfDict, PdfStream } from '../objects/values';

/** What the name and the descriptor of a font tell about its look. */
export interface FontStyle {
  family: string;
  weight: number;
  style: 'normal' | 'italic';
  width: 'condensed' | 'normal' | 'expanded';
  category: 'sans' | 'serif' | 'mono' | 'symbol';
  standard: boolean;
}

/** One character code of a shown string. */
export interface PdfGlyph {
  code: number;
  /** What it stands for; perhaps several characters, perhaps none. */
  unicode: string;
  /** Its advance for a font size of 1. */
  width: number;
  /** Whether word spacing applies. */
  space: boolean;
  /** In vertical fonts: where the glyph stands from its origin, and how far the next one is. */
  vx?: number;
  vy?: number;
  advance?: number;
}

/** The outline of a glyph at a font size of 1, in absolute coordinates. */
export type GlyphCommand =
  ['M' | 'L', number, number] | ['C', number, number, number, number, number, number] | ['Z'];

/** What the interpreter asks a font of a file. */
export interface PdfFont {
  readonly baseFont: string;
  readonly info: FontStyle;
  readonly type3: boolean;
  readonly vertical: boolean;
  /** From glyph space to text space, of a font whose glyphs are drawings. */
  readonly matrix: Matrix;
  readonly resources: PdfDict | null;
  readonly hasOutlines: boolean;
  decode(text: string): PdfGlyph[];
  glyphOutline(glyph: PdfGlyph): GlyphCommand[] | null;
  charProc(code: number): PdfStream | null;
}
