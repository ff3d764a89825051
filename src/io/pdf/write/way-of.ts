import { clippingPath } from '../../../core/bounds/node-bounds';
import { isPathOrCompound } from '../../../core/document/appearance';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Effect, Node } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { hasBlendMode, isBlendMode } from '../../../core/render/blend-modes';
import { actOf, liesBeneath } from '../../../core/render/effect-table';
import { isLaidApart } from '../../../core/render/laid-apart';
import { needsPaper } from '../../../core/render/paper-matters';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { nodePaints } from '../../../engines/paint/node-paints';
import { holdsOverprints, isTransparent, letsThrough } from './lets-through';
import type { PdfFilePainter } from './pdf-file-painter';

/**
 * How an object reaches a PDF or EPS file. The first that applies decides:
 * 1. `scene`: a picture of everything visible in its place, if the file can't blend the object with the inks
 *    beneath.
 * 2. `picture`: a picture with its own inks, if its effects leave no shape.
 * 3. `shape`: as it is, with pictures of its shadows and outer glows beneath. Soft edges are a mask.
 */
export type Way = 'shape' | 'picture' | 'scene';

type FileOfInks = Pick<PdfFilePainter, 'doc' | 'options' | 'colors'>;

/**
 * Decides how an object is written. `isOnPage` is false in masks and tiles, where it isn't known what lies
 * beneath.
 */
export function wayOf(file: FileOfInks, node: Node, isOnPage: boolean): Way {
  if (isOnPage && needsScene(file, node)) return 'scene';
  if (!leavesNoShape(file, node)) return 'shape';
  return isOnPage && file.options.flatten ? 'scene' : 'picture';
}

function needsScene(file: FileOfInks, node: Node): boolean {
  const { doc, options, colors } = file;
  if (options.flatten) return isTransparent({ doc, options }, node);
  if (!colors.isCmyk || options.pdfx === 'x1a') return false;
  const needs = (each: Node): boolean => needsPaper(each) || coversInks(file, each);
  // In a node that is composited as a whole, the picture can't show a single member, since the opacity and
  // mask of the node would be applied to it twice.
  const holds = (each: Node): boolean =>
    childRecords(doc, each).some(child => !child.hidden && (needs(child) || holds(child)));
  return needs(node) || (isLaidApart(node) && holds(node));
}

/** Whether a picture of a node or its shadow would cover inks that the node itself leaves on their plates. */
function coversInks(file: FileOfInks, node: Node): boolean {
  const { doc, options } = file;
  const effects = activeRasterEffects(node) ?? [];
  const shades = ({ mode }: Effect) => mode === 'multiply';
  // Where a mask is translucent, the shade within an object also darkens what lies beneath.
  const isShaded = () => (isMasked(node) && effects.some(shades)) || castsWithin(doc, node, shades);
  if (leavesNoShape(file, node) && isShaded()) return true;
  if ((options.overprint ?? 'preserve') !== 'preserve') return false;
  if (hidesOverprinted({ doc, options }, node)) return true;
  if (hasBlendMode(node) || !(isLaidApart(node) || isClippedByPicture(doc, node))) return false;
  const covering = effects.filter(effect => !(liesBeneath(effect) && shades(effect)));
  // Shadows in the colors of their object differ between plates.
  if (covering.some(({ shadowFrom }) => shadowFrom === 'darkness')) return true;
  return holdsOverprints(doc, node) && (covering.length > 0 || blendsWithin(doc, node));
}

/**
 * Whether a group is clipped by a picture, like those with a clipping text or group. Nothing in it blends
 * with what lies beneath.
 */
export function isClippedByPicture(doc: DocumentView, node: Node): boolean {
  const clip = node.type === 'group' && node.clip ? clippingPath(doc, node) : undefined;
  return !!clip && !isPathOrCompound(clip);
}

/**
 * Whether the masks in a knockout group would remove inks that a member above overprints. Masks hide all inks
 * alike.
 */
function hidesOverprinted(file: Pick<PdfFilePainter, 'doc' | 'options'>, node: Node): boolean {
  if (!node.knockout) return false;
  const [, ...above] = childRecords(file.doc, node);
  return above.some(member => holdsOverprints(file.doc, member) && letsThrough(file, member));
}

/** Whether an object has effects or paints that can't be written with its shape. */
function leavesNoShape({ options, colors }: FileOfInks, node: Node): boolean {
  const acts = new Set(activeRasterEffects(node)?.map(actOf));
  acts.delete('casts');
  // Soft edges alone are a mask, if the file may have one.
  const isFlat = !!options.flatten || options.pdfx === 'x1a';
  if (acts.size > 1 || (acts.size && (isFlat || !acts.has('fades')))) return true;
  // Freeform gradients are written as pictures in a single color space, without spot inks.
  const isSpot = ({ swatchId }: { swatchId?: string }) => !!swatchId && !!options.spots?.has(swatchId);
  return (
    colors.isCmyk && nodePaints(node).some(paint => paint.type === 'freeform' && paint.points.some(isSpot))
  );
}

/**
 * Whether a node is composited without the artwork beneath it. Only then do blend modes stay within the
 * group, but overprinting inks and black shadows knock out inks that they should leave.
 */
export function isIsolated(doc: DocumentView, node: Node, plainBlack: boolean): boolean {
  const isInk = plainBlack ? isBlackShadow : () => false;
  const leavesInks = holdsOverprints(doc, node) || castsWithin(doc, node, isInk);
  return !leavesInks || hasBlendMode(node) || blendsWithin(doc, node, isInk);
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
      ((hasBlendMode(child) && !isOverInk(child)) ||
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
function castsWithin(doc: DocumentView, node: Node, isCast: (effect: Effect) => boolean): boolean {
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
