import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { matrixScaleFactor, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import type { PdfGraphicsState } from './graphics-state';
import { type Paints, strokeStyle } from './paint-styles';

/** The text of a glyph, and its start and end along the line in text space. */
export interface Letter {
  text: string;
  from: number;
  to: number;
}

/** Text with one look on one line. */
export interface TextChunk extends Paints {
  font: PdfFont;
  /** The family for the imported text. */
  family: string;
  /** Maps text space, with its origin at the first glyph, to the document. */
  matrix: Matrix;
  letters: readonly Letter[];
  gs: PdfGraphicsState;
}

const round = (value: number) => Math.round(value * 1000) / 1000;

/** Returns the letters without trailing white space; none for blank text. */
export function shownLetters(letters: readonly Letter[]): Letter[] {
  const last = letters.findLastIndex(({ text }) => text.trim() !== '');
  return letters.slice(0, last + 1);
}

/**
 * Converts a chunk to an editable text. `scale` is the number of points in the text's own space per unit of
 * text space.
 */
export function textNodeOf(chunk: TextChunk): { node: TextNode; scale: number } {
  const { font, family, gs, fill, stroke, opacity } = chunk;
  const matrix = multiplyMatrix(chunk.matrix, [1, 0, 0, -1, 0, 0]);
  const scale = matrixScaleFactor(matrix) || 1;
  const [a, b, c, d, e, f] = matrix;
  const turn = gs.size < 0 ? -scale : scale;
  const size = Math.abs(gs.size) || 1;
  const node = createText(
    shownLetters(chunk.letters)
      .map(({ text }) => text)
      .join(''),
    0,
    0,
    {
      transform: [a / turn, b / turn, c / turn, d / turn, e, f],
      char: {
        ...CHAR_DEFAULTS,
        fontFamily: family,
        fontWeight: font.info.weight,
        fontStyle: font.info.style,
        fontSize: round(size * scale),
        horizontalScale: round(gs.th * 100),
        tracking: round(((gs.tc * (font.vertical ? -1 : gs.th)) / size) * 1000),
        baselineShift: round(gs.rise * scale),
      },
      fill,
      stroke,
      opacity,
      blendMode: gs.bm,
      ...(stroke ? { ...strokeStyle(gs), dash: [], dashOffset: 0 } : { strokeWidth: 1 }),
      ...(font.vertical && { vertical: true }),
      ...(gs.overprintFill && fill && { overprintFill: true }),
      ...(gs.overprintStroke && stroke && { overprintStroke: true }),
    },
  );
  return { node, scale: turn };
}
