import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { BlendMode, Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { isMasked } from '../../../core/live/mask-art';
import { blendOperation } from '../../../core/render/blend-modes';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { blendsSeveralPaints } from '../../../core/render/several-paints';
import { drawEffects } from './effect-pictures';
import { PRINTS_OPAQUE } from './graphics-states';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { opacityMaskEntry } from './write-masks';

/** What the painter writes itself, with its opacity and blend mode. */
const DRAWN_AT_ONCE = new Set<Node['type']>(['path', 'compound', 'text', 'image']);

/**
 * Whether a node is composited as a whole: opacity and blend mode take all that a group holds, or that an object paints,
 * as one, and so do masks and effects.
 */
export function isLaidApart(node: Node): boolean {
  if (isMasked(node) || activeRasterEffects(node)) return true;
  const isTransparent = (node.opacity ?? 1) < 1 || blends(node);
  if (DRAWN_AT_ONCE.has(node.type)) return blendsSeveralPaints(node) || (isTransparent && isTiled(node));
  return isTransparent || !!node.isolate || !!node.knockout;
}

/** Tiles overlap a little, so that no gap is seen between them, and only look right as one opaque area. */
function isTiled({ fill, stroke }: Node): boolean {
  return fill?.type === 'pattern' || stroke?.type === 'pattern';
}

/** Writes a node as a piece of artwork of its own, with its effects, under its mask. */
export async function writeApart(painter: PdfFilePainter, context: PaintContext, node: Node): Promise<void> {
  const { opacity = 1, blendMode = 'normal' } = node;
  const effects = activeRasterEffects(node);
  if (effects) {
    const isDrawn = await drawEffects(painter, context, node, effects);
    if (isDrawn) return;
  }
  const masked = isMasked(node);
  if (painter.options.pdfx === 'x1a' && (masked || opacity < 1 || blends(node)))
    painter.warnings.add(PRINTS_OPAQUE);
  // What blends inside an object with a shadow knows nothing of the shadow. Without anything transparent in them, groups
  // need no care for what their members do to each other.
  const isIsolated = (!!node.isolate || !!node.knockout || !!effects) && !painter.flattening;
  const isPlain = opacity === 1 && !blends(node) && !masked && !isIsolated;
  if (isPlain || painter.options.pdfx === 'x1a') {
    await painter.content(context, node, PLAIN_LOOK);
    return;
  }
  const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const inner = painter.context(context);
  await painter.content(inner, node, PLAIN_LOOK);
  const form = painter.form(inner, bounds);
  if (form === null) return;
  const mask = masked ? await opacityMaskEntry(painter, node, bounds) : '';
  if (!mask) painter.show(context, form, painter.extGState(opacity, opacity, blendMode, node));
  else
    blended(painter, context, bounds, blendMode, target =>
      painter.show(target, form, painter.states.state(1, 1, 'normal', null, mask)),
    );
}

/**
 * Writes something that is masked so that it blends with what lies beneath. Some viewers know only one of both at a
 * time, so that each has a level of its own.
 */
export function blended(
  painter: PdfFilePainter,
  context: PaintContext,
  bounds: Rect,
  blendMode: BlendMode,
  write: (context: PaintContext) => void,
): void {
  const isBlended = blendOperation(blendMode) !== 'source-over';
  if (!isBlended || painter.options.pdfx === 'x1a') {
    if (isBlended) painter.warnings.add(PRINTS_OPAQUE);
    write(context);
    return;
  }
  const inner = painter.context(context);
  write(inner);
  const form = painter.form(inner, bounds);
  if (form !== null) painter.show(context, form, painter.extGState(1, 1, blendMode));
}

function blends({ blendMode }: Node): boolean {
  return blendOperation(blendMode) !== 'source-over';
}
