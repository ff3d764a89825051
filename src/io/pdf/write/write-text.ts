import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { GroupNode, TextNode } from '../../../core/document/node';
import type { SolidPaint } from '../../../core/document/paint-types';
import { isBlended } from '../../../core/render/blend-modes';
import { placedContours } from '../../../core/text/glyph-shapes';
import { outlineStyle } from '../../../core/text/outlines-by-paint';
import type { TextShapeItem } from '../../../core/text/text-outlines';
import { layoutText } from '../../../engines/type/layout/layout';
import { valuesEqual } from '../../../engines/type/layout/styled-ranges';
import { unbaked } from '../../baked-document';
import { glyphRuns } from './glyph-runs';
import { beginText } from './note-text';
import { type Look, type PaintContext, PLAIN_LOOK } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { isPicturedWhole } from './pictured-letters';
import { groupEntries } from './write-apart';
import { isShownAsText, shapeOps, showCharacters, showWhole, textOps, writeUnseen } from './write-glyphs';
import { writeGroup } from './write-groups';
import { paintAlpha, paintGeometry } from './write-paths';
import { lettersOfRuns, writeInStandardFont } from './write-standard-text';

/** Writes a text with its glyph shapes, or in a standard font if these aren't known. */
export async function writeText(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode,
  look: Look,
): Promise<void> {
  const items = painter.texts?.get(node.id);
  if (isPicturedWhole(node, items)) {
    // The caller applies effects and masks.
    const alone = { ...node, ...look, effects: [], opacityMask: undefined };
    await showWhole(painter, context, alone, items ?? lettersOfRuns(node));
    return;
  }
  if (!items) {
    await writeInStandardFont(painter, context, node, look);
    return;
  }
  const isNoted = painter.isTextNoted || painter.options.textMode === 'outlines';
  const note = isNoted ? '' : beginText(node, look, items);
  context.ops.push(note);
  const isParted = items.some(({ stretch }) => !valuesEqual(stretch, items[0].stretch));
  if (isParted && isBlended(look) && painter.options.pdfx !== 'x1a') {
    // Composite the letters as one object, since their strokes may overlap.
    const inner = painter.context(context);
    await writeParts(painter, inner, node, PLAIN_LOOK, items);
    const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
    const form = painter.form(inner, bounds, groupEntries(painter, node));
    const state = painter.extGState(look.opacity, look.opacity, look.blendMode);
    if (form !== null) painter.show(context, form, state);
  } else await writeParts(painter, context, node, look, items);
  if (note) context.ops.push('EMC\n');
}

async function writeParts(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode,
  look: Look,
  items: readonly TextShapeItem[],
): Promise<void> {
  for (let start = 0, end = 0; start < items.length; start = end) {
    while (end < items.length && isPaintedLike(items[start], items[end])) end++;
    await writePart(painter, context, node, look, items.slice(start, end));
  }
}

/**
 * Writes a text with several fills and strokes, with a note that lets the importer restore it. Returns
 * undefined if the group isn't such a text.
 */
export function writeTextStack(
  painter: PdfFilePainter,
  context: PaintContext,
  group: GroupNode,
): Promise<void> | undefined {
  const text = unbaked(group);
  if (text.type !== 'text' || painter.isTextNoted || painter.options.textMode === 'outlines')
    return undefined;
  // Effects may have moved the letters.
  if ([text, ...(text.appearance ?? [])].some(({ effects }) => effects?.length)) return undefined;
  const items = group.children.flatMap(id => painter.texts?.get(id) ?? []);
  const note = items.length ? beginText(text, PLAIN_LOOK, items) : '';
  if (!note) return undefined;
  context.ops.push(note);
  painter.isTextNoted = true;
  return writeGroup(painter, context, group).finally(() => {
    painter.isTextNoted = false;
    context.ops.push('EMC\n');
  });
}

/** Whether two glyphs can be written together. */
function isPaintedLike(a: TextShapeItem, b: TextShapeItem): boolean {
  return (
    (a === b || a.shape !== null) &&
    !a.shape === !b.shape &&
    !a.text === !b.text &&
    a.strokeWidth === b.strokeWidth &&
    valuesEqual(a.fill, b.fill) &&
    valuesEqual(a.stroke, b.stroke) &&
    valuesEqual(a.stretch, b.stretch)
  );
}

async function writePart(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode,
  look: Look,
  items: readonly TextShapeItem[],
): Promise<void> {
  const [{ shape, text, fill, stroke, strokeWidth, stretch }] = items;
  const isStroked = !!stroke && strokeWidth > 0;
  const isText = painter.options.textMode !== 'outlines' && !!text;
  if (!fill && !isStroked) return;
  if (fill?.type === 'solid' && isShownAsText(items[0])) {
    writeShapes(painter, context, node, look, { items, fill, isText });
    return;
  }
  if (shape) {
    const style = outlineStyle(node, { fill, stroke, strokeWidth });
    await paintGeometry(painter, context, { ...node, ...style } as TextNode, look, {
      subpaths: items.flatMap(placedContours),
      fill: style.fill,
      stroke: isStroked ? style.stroke : null,
      stretch,
    });
  } else await showCharacters(painter, context, node, look, items[0]);
  if (isText) writeUnseen(painter, context, items);
}

/** Writes glyphs in one color. Transparent ones are composited as one object, since letters may overlap. */
function writeShapes(
  painter: PdfFilePainter,
  context: PaintContext,
  node: TextNode,
  { opacity, blendMode }: Look,
  { items, fill, isText }: { items: readonly TextShapeItem[]; fill: SolidPaint; isText: boolean },
): void {
  const runs = glyphRuns(items, layoutText(node).text);
  const alpha = opacity * paintAlpha(fill);
  const write = (target: PaintContext, state: number | null) => {
    target.ops.push('q\n');
    painter.use(target, state);
    target.ops.push(painter.colors.colorOps(target.res, fill));
    target.ops.push(isText ? textOps(painter, target, runs) : shapeOps(painter, target, runs), 'Q\n');
  };
  const inks = { overprintFill: node.overprintFill };
  const state = painter.extGState(alpha, alpha, blendMode, inks);
  const isWhole = !isBlended({ opacity: alpha, blendMode });
  if (isWhole || painter.options.pdfx === 'x1a') {
    write(context, state);
    return;
  }
  const inner = painter.context(context);
  write(inner, painter.extGState(1, 1, 'normal', inks));
  const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const form = painter.form(inner, bounds, groupEntries(painter, node));
  if (form !== null) painter.show(context, form, state);
}
