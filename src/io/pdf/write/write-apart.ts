import { clippingPath, sharedBounds } from '../../../core/bounds/node-bounds';
import { isPathOrCompound } from '../../../core/document/appearance';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Effect, Node, StyleFields } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { blendOperation, isBlendMode } from '../../../core/render/blend-modes';
import { DRAWN_AT_ONCE, isLaidApart } from '../../../core/render/laid-apart';
import { lightsWithin, needsPaper } from '../../../core/render/paper-matters';
import { activeRasterEffects, innerEffects, liesBeneath } from '../../../core/render/raster-effects';
import { drawEffects } from './effect-pictures';
import { type Overprints, PRINTS_OPAQUE } from './graphics-states';
import { fadeOf, writeInnerGlows } from './inner-effects';
import { holdsOverprints } from './lets-through';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { blended, opacityMaskEntry } from './write-masks';

/** Whether a node is composited with what lies beneath, or by itself, in a mode that only suits light. */
export const blendsAsLight = (doc: DocumentView, node: Node): boolean =>
  isOrHolds(doc, node, needsPaper, isLaidApart(node));

/**
 * Whether something is true of a node, or of anything in one that is put together apart. A picture of all that is seen in
 * that place would be changed twice by what is around it, so that this becomes the picture.
 */
export function isOrHolds(
  doc: DocumentView,
  node: Node,
  test: (node: Node) => boolean,
  isApart: boolean,
): boolean {
  const holds = (each: Node): boolean =>
    childRecords(doc, each).some(child => !child.hidden && (test(child) || holds(child)));
  return test(node) || (isApart && holds(node));
}

/**
 * Whether the picture that a node becomes would cut out inks beneath it which it leaves on its plates: it is then written as
 * a picture of all that is seen there.
 */
export function cutsOut(doc: DocumentView, node: Node): boolean {
  const fades = (node.opacity ?? 1) < 1 || blends(node) || isMasked(node);
  return isOrHolds(doc, node, each => cutsOutItself(doc, each), fades);
}

function cutsOutItself(doc: DocumentView, node: Node): boolean {
  if (blends(node) || !(isLaidApart(node) || isClippedByPicture(doc, node))) return false;
  const overprints = holdsOverprints(doc, node);
  const effects = activeRasterEffects(node)?.filter(effect => !liesBeneath(effect)) ?? [];
  // A shade within an object darkens what is seen through that, and covers none of it.
  const isShaded = effects.some(({ type, mode }) => type === 'innerGlow' && mode === 'multiply');
  if (isShaded) return overprints || isMasked(node);
  if (!overprints) return false;
  // Light covers the inks beneath, and in a colour it brings some that the object itself doesn't have.
  const isLit = ({ type, color = '#ffffff' }: Effect) => type === 'innerGlow' && color !== '#ffffff';
  if (effects.some(effect => lightsWithin(effect) || isLit(effect))) return true;
  // With effects of its own, or where its members blend, a group is put together apart from the page.
  if (node.type === 'group' || node.type === 'layer') return effects.length > 0 || blendsWithin(doc, node);
  // An object that only fades stays a shape. In one picture, fill and stroke would take away what only one of them leaves.
  return effects.length > 0 && !!node.fill && !!node.stroke && innerEffects(effects) !== 'feather';
}

/** Whether a group is cut out by a picture: texts and groups clip so on the canvas, and nothing blends through that. */
export function isClippedByPicture(doc: DocumentView, node: Node): boolean {
  const clip = node.type === 'group' && node.clip ? clippingPath(doc, node) : undefined;
  return !!clip && !isPathOrCompound(clip);
}

/** Writes a node as a piece of artwork of its own, with its effects, under its mask. */
export async function writeApart(painter: PdfFilePainter, context: PaintContext, node: Node): Promise<void> {
  const { opacity = 1, blendMode = 'normal' } = node;
  const effects = activeRasterEffects(node);
  const masked = isMasked(node);
  const isFlat = !!painter.flattening || painter.options.pdfx === 'x1a';
  const kept = effects && !isFlat ? innerEffects(effects) : null;
  // Laid over an object that overprints, light would take the place of the inks beneath it; it comes from the edges of masks, too.
  const hasLight = kept === 'innerGlow' && (masked || holdsOverprints(painter.doc, node));
  const within = hasLight ? null : kept;
  if (effects) {
    const isDrawn = await drawEffects(painter, context, node, within ? effects.filter(liesBeneath) : effects);
    if (isDrawn) return;
  }
  if (painter.options.pdfx === 'x1a' && (masked || opacity < 1 || blends(node)))
    painter.warnings.add(PRINTS_OPAQUE);
  // What blends inside an object with a shadow knows nothing of the shadow. All else is written as it is, since a piece of
  // artwork that is put together first overprints nothing. Without anything transparent in them, groups need no care for
  // what their members do to each other.
  const isMixedFirst = !!effects && (!!within || blendsWithin(painter.doc, node));
  const isIsolated = (!!node.isolate || !!node.knockout || isMixedFirst) && !painter.flattening;
  const isPlain = opacity === 1 && !blends(node) && !masked && !isIsolated;
  if (isPlain || painter.options.pdfx === 'x1a') {
    await painter.content(context, node, PLAIN_LOOK);
    return;
  }
  const bounds = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const inner = painter.context(context);
  await painter.content(inner, node, PLAIN_LOOK);
  if (within === 'innerGlow') await writeInnerGlows(painter, inner, node);
  const form = painter.form(inner, bounds, groupEntries(painter, node));
  if (form === null) return;
  const fade = within === 'feather' ? await fadeOf(painter, context, node) : null;
  const mask = masked || fade ? await opacityMaskEntry(painter, node, bounds, fade) : '';
  // What a group holds overprints by itself. All else in it would take that over from the group.
  const inks = DRAWN_AT_ONCE.has(node.type) ? printedOver(node) : null;
  if (!mask) painter.show(context, form, painter.extGState(opacity, opacity, blendMode, inks));
  else
    blended(painter, context, bounds, blendMode, target =>
      painter.show(target, form, painter.states.state(1, 1, 'normal', null, mask)),
    );
}

/** What of a node overprints. A fill or stroke that isn't there doesn't: Ghostscript would leave out the other one. */
function printedOver(node: Node): Overprints {
  const parts: Partial<StyleFields>[] = [node, ...(node.type === 'text' ? (node.runs ?? []) : [])];
  return {
    overprintFill: node.overprintFill && (node.type === 'image' || parts.some(({ fill }) => fill)),
    overprintStroke: node.overprintStroke && parts.some(({ stroke }) => stroke),
    effects: node.effects,
  };
}

/** The entries of the group in which a node is put together before it is laid over the page. */
export const groupEntries = ({ doc, colors, options }: PdfFilePainter, node: Node): string =>
  isIsolated(doc, node, colors.isCmyk && !!options.plainBlack) ? '/I true' : '';

/**
 * Whether a node is put together with nothing beneath it. Ink which overprints, or a shadow in black ink, then cuts out what it
 * should leave; but only there does what blends keep to the group.
 */
export function isIsolated(doc: DocumentView, node: Node, plainBlack: boolean): boolean {
  const isInk = plainBlack ? isBlackShadow : () => false;
  const leavesInks = holdsOverprints(doc, node) || castsWithin(doc, node, isInk);
  return !leavesInks || blends(node) || blendsWithin(doc, node, isInk);
}

/** Whether anything that a node holds, or its shadow, is mixed with what lies beneath; some shadows may not count. */
function blendsWithin(doc: DocumentView, node: Node, isInk = (_: Effect) => false): boolean {
  const isMixed = (effect: Effect) => isBlendMode(effect.mode) && effect.mode !== 'normal' && !isInk(effect);
  return childRecords(doc, node).some(
    child =>
      !child.hidden &&
      ((blends(child) && !isOverInk(child)) ||
        activeRasterEffects(child)?.some(isMixed) ||
        blendsWithin(doc, child, isInk)),
  );
}

/** Whether all that an object is painted with comes on top of the same inks beneath, and leaves the others: as a varnish does. */
const isOverInk = ({ blendMode, fill, stroke, overprintFill, overprintStroke }: Node): boolean =>
  blendMode === 'multiply' &&
  (!fill || !!overprintFill) &&
  (!stroke || !!overprintStroke) &&
  !!(fill || stroke);

function castsWithin(doc: DocumentView, node: Node, isCast: (effect: Effect) => boolean): boolean {
  return childRecords(doc, node).some(
    child => !child.hidden && (activeRasterEffects(child)?.some(isCast) || castsWithin(doc, child, isCast)),
  );
}

/** Whether a shadow takes nothing away of other inks than black, of which it has all. */
const isBlackShadow = (effect: Effect): boolean =>
  liesBeneath(effect) &&
  effect.mode === 'multiply' &&
  effect.color === '#000000' &&
  effect.shadowFrom !== 'darkness';

function blends({ blendMode }: Node): boolean {
  return blendOperation(blendMode) !== 'source-over';
}
