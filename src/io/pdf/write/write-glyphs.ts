import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { TextShapeItem } from '../../../core/text/text-outlines';
import { formatPdfNumber } from '../../../engines/pdf/objects/pdf-syntax';
import { styleInFont } from '../../../engines/type/fonts/synthetic-italic';
import { type GlyphRun, glyphRuns } from './glyph-runs';
import type { Look, PaintContext } from './paint-context';
import { matrixText } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { letterlike } from './pictured-letters';
import { showPicture } from './pictures-of-nodes';
import { EM } from './shape-fonts';
import { writeStencil } from './write-stencil';

/** Returns operators that draw glyphs as forms. Each form is in the file only once. */
export function shapeOps(painter: PdfFilePainter, { res }: PaintContext, runs: readonly GlyphRun[]): string {
  let ops = '';
  for (const { m, glyphs } of runs) {
    ops += `q\n${matrixText(m)} cm\n`;
    let pen = 0;
    for (const { shape, x } of glyphs) {
      const form = painter.shapes.form(shape);
      if (form === null) continue;
      const step = painter.f(x - pen);
      if (step !== '0') ops += `1 0 0 1 ${step} 0 cm\n`;
      pen += Number(step);
      ops += `/${res.name(res.xobject, 'Fm', form)} Do\n`;
    }
    ops += 'Q\n';
  }
  return ops;
}

/** Smaller shifts of a letter are invisible, in points. */
const LEAST_STEP = 0.01;

/** Returns operators that show glyphs as text. */
export function textOps(painter: PdfFilePainter, { res }: PaintContext, runs: readonly GlyphRun[]): string {
  let ops = 'BT\n';
  let chosen = '';
  let codeBytes = 1;
  for (const { m, style, glyphs } of runs) {
    const size = Number(painter.f(Math.hypot(m[2], m[3]))) || 1;
    const place = matrixText(multiplyMatrix(m, [1 / size, 0, 0, -1 / size, 0, 0]));
    ops += `${place} Tm\n`;
    let pen = 0;
    let [text, parts] = ['', ''];
    const string = () => (codeBytes === 2 ? `<${text}>` : `(${text})`);
    const show = () => {
      if (text) ops += parts ? `[${parts}${string()}] TJ\n` : `${string()} Tj\n`;
      [text, parts] = ['', ''];
    };
    for (const glyph of glyphs) {
      const { font, code, width, bytes } = painter.fonts.code(style, glyph.shape, glyph.text);
      const choice = `/${res.name(res.font, 'F', font)} ${painter.f(size)} Tf\n`;
      if (choice !== chosen) {
        show();
        ops += chosen = choice;
        codeBytes = bytes;
      }
      const off = pen - glyph.x * EM;
      if (Math.abs(off) * size > LEAST_STEP * EM) {
        const step = Number(formatPdfNumber(off, size > 40 ? 2 : 0));
        parts += text ? `${string()}${step}` : step;
        text = '';
        pen -= step;
      }
      text += codeBytes === 2 ? code.toString(16).padStart(4, '0') : escapedCode(code);
      pen += width;
    }
    show();
  }
  return `${ops}ET\n`;
}

function escapedCode(code: number): string {
  if (code > 126) return `\\${code.toString(8)}`;
  const character = String.fromCharCode(code);
  return '()\\'.includes(character) ? `\\${character}` : character;
}

/**
 * Draws characters without outlines like the canvas: as a stencil if they have a single color, otherwise as a
 * picture.
 */
export async function showCharacters(
  painter: PdfFilePainter,
  context: PaintContext,
  { overprintFill }: TextNode,
  { opacity, blendMode }: Look,
  { text, rtl, style, m, fill, stroke, strokeWidth }: TextShapeItem,
): Promise<void> {
  for (const letter of letterlike(text)) painter.picturedLetters.add(letter);
  const size = Math.hypot(m[2], m[3]) || 1;
  const transform = multiplyMatrix(m, [1 / size, 0, 0, 1 / size, 0, 0]);
  const { fontFamily, fontWeight, tracking } = style;
  const char = {
    ...CHAR_DEFAULTS,
    fontFamily,
    fontWeight,
    fontStyle: styleInFont(style),
    tracking,
    fontSize: size,
  };
  // In right-to-left text, brackets are mirrored.
  const node = createText(rtl ? `${RIGHT_TO_LEFT_MARK}${text}` : text, 0, 0, {
    char,
    transform,
    overprintFill,
  });
  if (fill?.type === 'solid' && !(stroke && strokeWidth > 0)) {
    if (await writeStencil(painter, context, { ...node, fill }, { opacity, blendMode })) return;
  }
  const look = { fill, stroke, strokeWidth, opacity, blendMode };
  await showPicture(painter, context, { ...node, ...look }, CHARACTER_PPI);
}

/** Writes a whole text as a picture. */
export async function showWhole(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode,
  items: readonly TextShapeItem[],
): Promise<void> {
  for (const { shape, text } of items)
    if (!shape) for (const letter of letterlike(text)) painter.picturedLetters.add(letter);
  await showPicture(painter, context, node, CHARACTER_PPI);
  if (painter.options.textMode === 'outlines') return;
  writeUnseen(
    painter,
    context,
    items.filter(({ text }) => text),
  );
}

const RIGHT_TO_LEFT_MARK = '\u200f';

const CHARACTER_PPI = 600;

/** Adds invisible text, so that text drawn in another way can be found and copied. */
export function writeUnseen(
  painter: PdfFilePainter,
  context: PaintContext,
  items: readonly TextShapeItem[],
): void {
  context.ops.push('q\n3 Tr\n', textOps(painter, context, glyphRuns(unseen(items))), 'Q\n');
}

/** Whether a glyph is painted by its font. Others are outlines or pictures with invisible text. */
export const isShownAsText = ({ shape, text, fill, stroke, strokeWidth }: TextShapeItem): boolean =>
  !!shape && !!text && fill?.type === 'solid' && !(stroke && strokeWidth > 0);

/** Returns glyphs without outlines, since drawn glyphs would show even in invisible text. */
export const unseen = (items: readonly TextShapeItem[]): TextShapeItem[] =>
  items.map(item => ({ ...item, shape: { advance: item.advance, ...item.shape, contours: [] } }));
