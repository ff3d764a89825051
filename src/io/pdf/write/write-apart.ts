import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { Node, StyleFields } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { hasBlendMode, isBlended } from '../../../core/render/blend-modes';
import { actOf } from '../../../core/render/effect-table';
import { DRAWN_AT_ONCE } from '../../../core/render/laid-apart';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { writeShadows } from './effect-pictures';
import { type Overprints, PRINTS_OPAQUE } from './graphics-states';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { fadeOf } from './soft-edges';
import { blendsWithin, isIsolated } from './way-of';
import { blended, opacityMaskEntry } from './write-masks';

/** Writes a node as separately composited artwork, with its shadows, soft edges and mask. */
export async function writeApart(painter: PdfFilePainter, context: PaintContext, node: Node): Promise<void> {
  const { opacity = 1, blendMode = 'normal' } = node;
  const masked = isMasked(node);
  const effects = activeRasterEffects(node);
  const fades = !!effects?.some(effect => actOf(effect) === 'fades') && !painter.isFlat;
  if (effects) await writeShadows(painter, context, node);
  if (painter.options.pdfx === 'x1a' && (masked || isBlended(node))) painter.warnings.add(PRINTS_OPAQUE);
  // Blending content must be composited first. Otherwise it would also blend with the object's own shadow.
  const isMixedFirst = fades || (!!effects && blendsWithin(painter.doc, node));
  const isGroup = (!!node.isolate || !!node.knockout || isMixedFirst) && !painter.isFlat;
  const isPlain = opacity === 1 && !hasBlendMode(node) && !masked && !isGroup;
  if (isPlain || painter.options.pdfx === 'x1a') {
    await painter.content(context, node, PLAIN_LOOK);
    return;
  }
  const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const inner = painter.context(context);
  await painter.content(inner, node, PLAIN_LOOK);
  const form = painter.form(inner, bounds, groupEntries(painter, node));
  if (form === null) return;
  const fade = fades ? await fadeOf(painter, context, node) : null;
  const mask = masked || fade ? await opacityMaskEntry(painter, node, bounds, fade) : '';
  // Members of a group overprint on their own. A setting on the group would apply to all of them.
  const inks = DRAWN_AT_ONCE.has(node.type) ? printedOver(node) : null;
  if (!mask) painter.show(context, form, painter.extGState(opacity, opacity, blendMode, inks));
  else
    blended(painter, context, bounds, blendMode, target =>
      painter.show(target, form, painter.states.state(1, 1, 'normal', null, mask)),
    );
}

/**
 * Returns which parts of a node overprint. A missing fill or stroke must not, since Ghostscript would then
 * leave out the other one.
 */
function printedOver(node: Node): Overprints {
  const parts: Partial<StyleFields>[] = [node, ...(node.type === 'text' ? (node.runs ?? []) : [])];
  return {
    overprintFill: node.overprintFill && (node.type === 'image' || parts.some(({ fill }) => fill)),
    overprintStroke: node.overprintStroke && parts.some(({ stroke }) => stroke),
    effects: node.effects,
  };
}

/** Returns the entries for the transparency group in which a node is composited. */
export const groupEntries = ({ doc, colors, options }: PdfFilePainter, node: Node): string =>
  isIsolated(doc, node, colors.isCmyk && !!options.plainBlack) ? '/I true' : '';
