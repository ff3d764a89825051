import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { Paint } from '../../../core/document/paint-types';
import type { ResolvedStyle, TextRun } from '../../../core/document/text-types';
import { matrixScaleFactor, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { measureTextWidth } from '../../../type/engine/measure-text';
import type { PdfFont } from '../fonts/pdf-font';
import type { PdfGraphicsState } from './graphics-state';
import { strokeStyle } from './paint-styles';

/** What a glyph stands for, and from where to where it reaches along its line, in text space. */
export interface Letter {
  text: string;
  from: number;
  to: number;
}

/** Text of one look on one line. */
export interface TextChunk {
  font: PdfFont;
  /** The family that it is set in. */
  family: string;
  /** From text space, where its first glyph stands, to the document. */
  matrix: Matrix;
  letters: Letter[];
  gs: PdfGraphicsState;
  fill: Paint | null;
  stroke: Paint | null;
}

const round = (value: number) => Math.round(value * 1000) / 1000;

/** The letters without the white space at their end; none for a blank text. */
export function shownLetters(letters: readonly Letter[]): Letter[] {
  const last = letters.findLastIndex(({ text }) => text.trim() !== '');
  return letters.slice(0, last + 1);
}

/**
 * A chunk as a text that can be edited, with how many points a unit of text space has in the
 * text's own space.
 */
export function textNodeOf(chunk: TextChunk): { node: TextNode; scale: number } {
  const { font, family, gs, fill, stroke } = chunk;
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
        ...{ fontFamily: family, fontWeight: font.info.weight, fontStyle: font.info.style },
        fontSize: round(size * scale),
        horizontalScale: round(gs.th * 100),
        tracking: round(((gs.tc * (font.vertical ? -1 : gs.th)) / size) * 1000),
        baselineShift: round(gs.rise * scale),
      },
      ...{ fill, stroke, blendMode: gs.bm },
      ...(stroke ? { ...strokeStyle(gs), dash: [], dashOffset: 0 } : { strokeWidth: 1 }),
      ...(font.vertical && { vertical: true }),
    },
  );
  return { node, scale: turn };
}

/** Words may end this share of the type size beside their place. */
const NEAR = 0.015;
/** Where this share of a word's width is missing, its letters become narrower or wider. */
const TRACKED = 0.08;

/**
 * The runs that make each word as wide as it is in the file and put the next one in its place: stand-in fonts have other
 * widths, and justified lines wider spaces. Nothing where the text comes out right by itself.
 */
export function fittingRuns(node: TextNode, given: readonly Letter[], scale: number): TextRun[] | undefined {
  const { char } = node;
  const size = char.fontSize;
  const style: ResolvedStyle = { ...char, fill: null, stroke: null, strokeWidth: 0, tracking: 0 };
  const runs: TextRun[] = [];
  const add = (len: number, tracking: number, horizontalScale = char.horizontalScale) => {
    const run: TextRun = {
      len,
      ...(tracking !== char.tracking && { tracking }),
      ...(horizontalScale !== char.horizontalScale && { horizontalScale }),
    };
    const last = runs.at(-1);
    if (last && last.tracking === run.tracking && last.horizontalScale === run.horizontalScale)
      last.len += len;
    else runs.push(run);
  };
  const letters = shownLetters(given);
  const start = letters[0].from;
  // Where the program puts the next letter.
  let pen = 0;
  for (let i = 0, end = 0; i < letters.length; i = end) {
    const isSpace = letters[i].text.trim() === '';
    while (end < letters.length && (letters[end].text.trim() === '') === isSpace) end++;
    const text = letters
      .slice(i, end)
      .map(each => each.text)
      .join('');
    const place = (isSpace ? (letters[end]?.from ?? letters[end - 1].to) : letters[end - 1].to) - start;
    const wanted = place * scale - pen;
    const natural = measureTextWidth(text, style);
    // The space behind the last letter of a word belongs to the one that follows.
    const gaps = isSpace ? text.length : text.length - 1;
    const missing = wanted - natural - (gaps * char.tracking * size) / 1000;
    let tracking = char.tracking;
    let horizontalScale = char.horizontalScale;
    if (Math.abs(missing) > NEAR * size) {
      const isWide = !isSpace && natural > 0 && wanted > 0 && Math.abs(missing) > TRACKED * natural;
      if (isWide || !gaps) {
        const shown = wanted - (gaps * char.tracking * size) / 1000;
        if (natural > 0 && shown > 0) horizontalScale = round((char.horizontalScale * shown) / natural);
      } else tracking = round(char.tracking + ((missing / gaps) * 1000) / size);
    }
    add(text.length, tracking, horizontalScale);
    const width = (natural * horizontalScale) / char.horizontalScale;
    pen += width + (text.length * tracking * size) / 1000;
  }
  return runs.length > 1 || Object.keys(runs[0]).length > 1 ? runs : undefined;
}
