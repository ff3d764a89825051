/*
 * Turns the single-line and paragraph texts of a DXF drawing into text nodes. Both converters read
 * group codes from a record, split its string into stretches of one look, and return null if no
 * text is left. `textPlace` supplies a matrix without its scale, and the scale separately; font
 * sizes, widths and offsets are multiplied by the latter, so it has to be computed before them.
 * Paragraphs whose lines fit become point text. Others become a wrapping frame, which is laid out
 * once to find its last baseline.
 */
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { Paint } from '../../../core/document/paint-types';
import type { CharAttrs, RunOverrides, TextAlign, TextRun } from '../../../core/document/text-types';
import { matrixScaleFactor, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { layoutText } from '../../../engines/type/layout/layout';
import { measureTextWidth } from '../../../engines/type/layout/measure-text';
import { dxfFont } from '../fonts';
import { type DxfRecord, dxfName, dxfNumber, dxfValue, hasDxfCode } from '../read/records';
import { lineStretches, mtextStretches, type StretchLook } from './paragraph-text';

/** Height of capitals as a share of the font size. DXF text heights are those of capitals. */
export const CAPITALS = 0.7;
/** Flag for text that is mirrored at its baseline. */
export const UPSIDE_DOWN = 4;
/** Line spacing as a multiple of the capital height. */
const LINE = 1.66;
/** Substituted fonts are up to this factor wider. Lines that exceed the width by more were meant to wrap. */
const WIDER = 1.15;

const round = (value: number) => Math.round(value * 1000) / 1000;

interface Look {
  families: readonly string[];
  fill: Paint;
}

/** Converts a TEXT or ATTRIB; null if it is empty. */
export function textNodeOf(entity: DxfRecord, matrix: Matrix, { families, fill }: Look): TextNode | null {
  const stretches = lineStretches(dxfValue(entity, 1, ''));
  const text = stretches.map(stretch => stretch.text).join('');
  if (!text) return null;
  // A height of 0 also becomes 1, since later steps need a font size above zero.
  const height = dxfNumber(entity, 40, 1) || 1;
  // In attributes, code 73 is the length of the field.
  const vertical = dxfNumber(entity, entity.type === 'ATTRIB' ? 74 : 73);
  const justified = dxfNumber(entity, 72);
  const [x, y, endX, endY] = [10, 20, 11, 21].map(code => dxfNumber(entity, code));
  const hasEnd = hasDxfCode(entity, 11);
  // Fitted text extends from its position to the second point. For any other alignment, the second point is
  // the position.
  const isFitted = hasEnd && (justified === 3 || justified === 5);
  // A second point counts only if code 72 or 73/74 asks for an alignment; otherwise the text stays
  // at its first point.
  const isAligned = hasEnd && !isFitted && (justified !== 0 || vertical !== 0);
  // The line between both points sets the direction of fitted text, and code 50 is ignored.
  // Otherwise, code 50 is in degrees.
  const angle = isFitted ? Math.atan2(endY - y, endX - x) : (dxfNumber(entity, 50) * Math.PI) / 180;
  // The bits combine: 2 is backward, 4 is upside down, and 6 is both.
  const flips = dxfNumber(entity, 71);
  const place = textPlace(matrix, isAligned ? [endX, endY] : [x, y], angle, {
    backward: (flips & 2) !== 0,
    upsideDown: (flips & UPSIDE_DOWN) !== 0,
  });
  const char: CharAttrs = {
    ...CHAR_DEFAULTS,
    ...dxfFont(dxfName(entity, 7), families),
    fontSize: round((height / CAPITALS) * place.scale),
    horizontalScale: round((dxfNumber(entity, 41, 1) || 1) * 100),
  };
  if (isFitted) {
    // Compares the distance between the points with the natural width. `widthOf` uses a font size
    // that already includes the scale, so the distance needs it too. For a distance of 50 and a
    // width of 40, the share is 1.25: code 72 = 3 enlarges a font size of 10 to 12.5, while 5 only
    // stretches the horizontal scale from 100 to 125. The check below skips points that coincide
    // and text without width.
    const share = (Math.hypot(endX - x, endY - y) * place.scale) / widthOf(text, char);
    if (share > 0 && Number.isFinite(share)) {
      if (justified === 3) char.fontSize = round(char.fontSize * share);
      else char.horizontalScale = round(char.horizontalScale * share);
    }
  }
  const runs = stretches.map(({ text: { length: len }, look: { underline, strike } }) => {
    return { len, ...(underline && { underline }), ...(strike && { strike }) };
  });
  const align = justified === 1 || justified === 4 ? 'center' : justified === 2 ? 'right' : 'left';
  // The node is placed by its baseline, and its y points down. Text attached at its top therefore
  // moves down by the height of its capitals, and centered text by half of it: 1.25 for a height
  // of 2.5 at scale 1.
  const below = vertical === 3 ? height : vertical === 2 || justified === 4 ? height / 2 : 0;
  return createText(text, 0, below * place.scale, {
    transform: place.transform,
    char,
    para: { ...PARA_DEFAULTS, align },
    fill,
    ...(stretches.some(({ look }) => look.underline || look.strike) && { runs }),
  });
}

/** Converts an MTEXT; null if it is empty. */
export function mtextNodeOf(entity: DxfRecord, matrix: Matrix, { families, fill }: Look): TextNode | null {
  const height = dxfNumber(entity, 40, 1) || 1;
  const stretches = mtextStretches(longText(entity), height);
  const text = stretches.map(stretch => stretch.text).join('');
  if (!text) return null;
  // The direction vector in codes 11 and 21 counts only if there is no angle in code 50.
  const isTurned = !hasDxfCode(entity, 50) && hasDxfCode(entity, 11);
  const angle = isTurned
    ? Math.atan2(dxfNumber(entity, 21), dxfNumber(entity, 11))
    : (dxfNumber(entity, 50) * Math.PI) / 180;
  const { transform, scale } = textPlace(matrix, [dxfNumber(entity, 10), dxfNumber(entity, 20)], angle);
  // Attachments 1 to 9 run row by row from the top left. Values outside are clamped. For example,
  // 8 becomes 7, which is column 1 and row 2: centered at the bottom.
  const attachment = Math.min(Math.max(Math.round(dxfNumber(entity, 71, 1)), 1), 9) - 1;
  const [column, row] = [attachment % 3, Math.floor(attachment / 3)];
  const align: TextAlign = (['left', 'center', 'right'] as const)[column];
  const char: CharAttrs = {
    ...CHAR_DEFAULTS,
    ...dxfFont(dxfName(entity, 7), families),
    fontSize: round((height / CAPITALS) * scale),
    leading: round(height * LINE * scale),
  };
  const runs = stretches.map(({ text: { length: len }, look }) => ({
    len,
    ...runLook(look, { scale, height, families }),
  }));
  // Each run has at least `len`, so a second key means that it overrides something.
  const hasLooks = runs.some(run => Object.keys(run).length > 1);
  const look = { transform, char, para: { ...PARA_DEFAULTS, align }, fill, ...(hasLooks && { runs }) };
  const capitals = height * scale;
  const width = dxfNumber(entity, 41) * scale;
  // Lines only wrap between words.
  const fits = (line: string, i: number) => !/\S\s+\S/.test(line) || widths[i] <= width * WIDER;
  // Has one entry per line of `text.split('\n')`, so that `fits` can look it up by index. `fits`
  // reads it only when called below, and never if the width is missing or zero.
  const widths = width > 0 ? lineWidths(text, runs, char) : [];
  if (!(width > 0) || text.split('\n').every(fits)) {
    // The distance from the first baseline to the last. With a height of 2, a scale of 1 and three
    // lines it is 6.64, so the first baseline is at 2 for the top row, -2.32 for the middle and
    // -6.64 for the bottom.
    const lines = (text.split('\n').length - 1) * height * LINE * scale;
    return createText(text, 0, [capitals, (capitals - lines) / 2, -lines][row], look);
  }
  // The frame starts at its left edge, so it moves left by half its width if centered and by all
  // of it if right-aligned.
  const frame = createText(text, 0 - (column * width) / 2, 0, {
    ...look,
    kind: 'area',
    width,
    height: capitals,
    areaOptions: { autoSize: true, firstBaseline: 'fixed', minBaseline: capitals },
  });
  // The height and vertical offset depend on where the lines wrap, which only the layout tells.
  // Bottom attachment puts the last baseline at the insertion point, not the descenders below it.
  const { y: baseline, desc } = layoutText(frame).lines.at(-1)!;
  return { ...frame, height: baseline + desc, y: 0 - (row * baseline) / 2 };
}

function runLook(
  { color, height, font, isBold, isItalic, underline, strike, position }: StretchLook,
  { scale, height: usual, families }: { scale: number; height: number; families: readonly string[] },
): RunOverrides {
  // Text that already has a smaller height only needs a baseline shift.
  const isSmall = height !== undefined && height < usual;
  // With a usual height of 10 and a smaller one of 6, superscript rises by 4, so that its capitals
  // end level with the others. Subscript drops by 3.
  const shift = position === 'super' ? usual - (height ?? usual) : -0.3 * usual;
  return {
    ...(color && { fill: { type: 'solid', color } }),
    ...(height && { fontSize: round((height / CAPITALS) * scale), leading: round(height * LINE * scale) }),
    ...(font && dxfFont(font, families)),
    ...(isBold && { fontWeight: 700 }),
    ...(isItalic && { fontStyle: 'italic' }),
    ...(underline && { underline }),
    ...(strike && { strike }),
    ...(position && (isSmall ? { baselineShift: round(shift * scale) } : { position })),
  };
}

/**
 * Returns the width of each line before wrapping. Runs and lines may overlap: for the runs "ab\nc"
 * and "d", the widths are those of "ab" and of "c" plus "d". The lengths of the runs must add up
 * to that of the text.
 */
function lineWidths(text: string, runs: readonly TextRun[], char: CharAttrs): number[] {
  const widths = [0];
  let at = 0;
  for (const { len, ...own } of runs) {
    for (const [i, part] of text
      .slice(at, at + len)
      .split('\n')
      .entries()) {
      // Only parts after a line break start a new line; the first continues the line of the
      // previous run.
      if (i) widths.push(0);
      widths[widths.length - 1] += widthOf(part, { ...char, ...own } as CharAttrs);
    }
    at += len;
  }
  return widths;
}

/** Returns the whole text. Long texts are split into parts with code 3, followed by one with code 1. */
function longText({ pairs, from, to }: DxfRecord): string {
  let [pieces, last] = ['', ''];
  for (let at = from; at < to; at++)
    if (pairs.codes[at] === 3) pieces += pairs.raw(at);
    else if (pairs.codes[at] === 1) last ||= pairs.raw(at);
  // The parts with code 3 come first wherever the code 1 part is in the record.
  return pieces + last;
}

/** Returns the matrix for a text, whose own space is in document points with y pointing down. */
function textPlace(
  matrix: Matrix,
  [x, y]: [number, number],
  angle: number,
  { backward = false, upsideDown = false } = {},
): { transform: Matrix; scale: number } {
  const [along, up] = [backward ? -1 : 1, upsideDown ? -1 : 1];
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // Turns y around, since drawings have it pointing up: without angle and flips, the matrix is [1,
  // 0, 0, -1, x, y].
  const own: Matrix = [cos * along, sin * along, sin * up, -cos * up, x, y];
  const [a, b, c, d, e, f] = multiplyMatrix(matrix, own);
  // The translation doesn't matter for the scale. A result of 0 becomes 1, so that the divisions
  // below stay finite.
  const scale = matrixScaleFactor([a, b, c, d, 0, 0]) || 1;
  return { transform: [a / scale, b / scale, c / scale, d / scale, e, f], scale };
}

const widthOf = (text: string, char: CharAttrs): number =>
  measureTextWidth(text, { ...char, fill: null, stroke: null, strokeWidth: 0 });
