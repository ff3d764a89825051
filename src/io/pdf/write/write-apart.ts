import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { Node } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { blendOperation } from '../../../core/render/blend-modes';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { drawEffects } from './effect-pictures';
import { PRINTS_OPAQUE } from './graphics-states';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { opacityMaskEntry } from './write-masks';

/**
 * Whether a node is composited as a whole: opacity and blend mode take all that a group holds as one object, and masks
 * and effects all that any node paints.
 */
export function isLaidApart(node: Node): boolean {
  if (isMasked(node) || activeRasterEffects(node)) return true;
  if (node.type !== 'group' && node.type !== 'layer') return false;
  return (node.opacity ?? 1) < 1 || blends(node) || !!node.isolate || !!node.knockout;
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
  const isPlain = opacity === 1 && !blends(node) && !masked && !node.isolate && !node.knockout;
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
  const visible = mask ? 1 : opacity;
  painter.show(context, form, painter.states.state(visible, visible, blendMode, node, mask));
}

function blends({ blendMode }: Node): boolean {
  return blendOperation(blendMode) !== 'source-over';
}
