import { sharedBounds } from '../../../core/bounds/node-bounds';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Effect, Node, StyleFields } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { isBlendMode } from '../../../core/render/blend-modes';
import { actOf, liesBeneath } from '../../../core/render/effect-table';
import { DRAWN_AT_ONCE } from '../../../core/render/laid-apart';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { writeShadows } from './effect-pictures';
import { type Overprints, PRINTS_OPAQUE } from './graphics-states';
import { fadeOf, writeInnerGlows } from './inner-effects';
import { blends, holdsOverprints } from './lets-through';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { blended, opacityMaskEntry } from './write-masks';

/** Writes a node as separately composited artwork, with its effects and mask. */
export async function writeApart(painter: PdfFilePainter, context: PaintContext, node: Node): Promise<void> {
  const { opacity = 1, blendMode = 'normal' } = node;
  const masked = isMasked(node);
  const acts = new Set(activeRasterEffects(node)?.map(actOf));
  if (acts.has('casts')) await writeShadows(painter, context, node);
  if (painter.options.pdfx === 'x1a' && (masked || opacity < 1 || blends(node)))
    painter.warnings.add(PRINTS_OPAQUE);
  // Isolate artwork only if necessary, since isolated artwork can't overprint what lies beneath. It is
  // necessary if content blends, which must not include the object's own shadow. Files without transparency
  // don't need it.
  const isMixedFirst =
    acts.has('lights') || acts.has('fades') || (acts.size > 0 && blendsWithin(painter.doc, node));
  const isIsolated = (!!node.isolate || !!node.knockout || isMixedFirst) && !painter.isFlat;
  const isPlain = opacity === 1 && !blends(node) && !masked && !isIsolated;
  if (isPlain || painter.options.pdfx === 'x1a') {
    await painter.content(context, node, PLAIN_LOOK);
    return;
  }
  const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const inner = painter.context(context);
  await painter.content(inner, node, PLAIN_LOOK);
  if (acts.has('lights')) await writeInnerGlows(painter, inner, node);
  const form = painter.form(inner, bounds, groupEntries(painter, node));
  if (form === null) return;
  const fade = acts.has('fades') ? await fadeOf(painter, context, node) : null;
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

/**
 * Whether a node is composited without the artwork beneath it. Only then do blend modes stay within the
 * group, but overprinting inks and black shadows knock out inks that they should leave.
 */
export function isIsolated(doc: DocumentView, node: Node, plainBlack: boolean): boolean {
  const isInk = plainBlack ? isBlackShadow : () => false;
  const leavesInks = holdsOverprints(doc, node) || castsWithin(doc, node, isInk);
  return !leavesInks || blends(node) || blendsWithin(doc, node, isInk);
}

/**
 * Whether anything in a node, or the shadow of anything in it, blends with what lies beneath. Effects for
 * which `isInk` is true don't count.
 */
export function blendsWithin(doc: DocumentView, node: Node, isInk = (_: Effect) => false): boolean {
  const isMixed = (effect: Effect) => isBlendMode(effect.mode) && effect.mode !== 'normal' && !isInk(effect);
  return childRecords(doc, node).some(
    child =>
      !child.hidden &&
      ((blends(child) && !isOverInk(child)) ||
        activeRasterEffects(child)?.some(isMixed) ||
        blendsWithin(doc, child, isInk)),
  );
}

/** Whether all paints of an object are printed over the inks beneath, like a varnish. */
const isOverInk = ({ blendMode, fill, stroke, overprintFill, overprintStroke }: Node): boolean =>
  blendMode === 'multiply' &&
  (!fill || !!overprintFill) &&
  (!stroke || !!overprintStroke) &&
  !!(fill || stroke);

/** Whether anything in a node has an effect for which `isCast` is true. */
export function castsWithin(doc: DocumentView, node: Node, isCast: (effect: Effect) => boolean): boolean {
  return childRecords(doc, node).some(
    child => !child.hidden && (activeRasterEffects(child)?.some(isCast) || castsWithin(doc, child, isCast)),
  );
}

/** Whether a shadow is pure black ink, which leaves all other inks. */
const isBlackShadow = (effect: Effect): boolean =>
  liesBeneath(effect) &&
  effect.mode === 'multiply' &&
  effect.color === '#000000' &&
  effect.shadowFrom !== 'darkness';
