import { clippingPath } from '../../../core/bounds/node-bounds';
import { isPathOrCompound } from '../../../core/document/appearance';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Effect, Node } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { isBlendMode } from '../../../core/render/blend-modes';
import { actOf, liesBeneath } from '../../../core/render/effect-table';
import { isLaidApart } from '../../../core/render/laid-apart';
import { needsPaper } from '../../../core/render/paper-matters';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { nodePaints } from '../../../engines/paint/node-paints';
import { blends, holdsOverprints, isTransparent, letsThrough } from './lets-through';
import type { PdfFilePainter } from './pdf-file-painter';

/**
 * How an object is written:
 * - `shape`: as it is. Its shadows and outer glows are pictures beneath it.
 * - `picture`: as a picture with its own inks, if effects leave no shape.
 * - `scene`: as a picture of everything visible in its place, if the file can't blend it with the inks
 *   beneath.
 */
export type Way = 'shape' | 'picture' | 'scene';

type FileOfInks = Pick<PdfFilePainter, 'doc' | 'options' | 'colors'>;

/**
 * Decides how an object is written. In masks and tiles, where it isn't `isOnPage`, nobody knows what lies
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
  const isApart = isLaidApart(node);
  const fades = (node.opacity ?? 1) < 1 || blends(node) || isMasked(node);
  if (
    isOrHolds(doc, node, needsPaper, isApart) ||
    isOrHolds(doc, node, each => coversShaded(file, each), fades)
  )
    return true;
  if ((options.overprint ?? 'preserve') !== 'preserve') return false;
  return (
    isOrHolds(doc, node, each => cutsOut(doc, each), fades) ||
    isOrHolds(doc, node, each => hidesOverprinted({ doc, options }, each), isApart)
  );
}

/**
 * Whether `test` is true for a node or, if it is composited separately (`isApart`), for anything in it. The
 * picture then has to show the whole node, since its opacity and mask would be applied twice to a picture of
 * a member.
 */
function isOrHolds(doc: DocumentView, node: Node, test: (node: Node) => boolean, isApart: boolean): boolean {
  const holds = (each: Node): boolean =>
    childRecords(doc, each).some(child => !child.hidden && (test(child) || holds(child)));
  return test(node) || (isApart && holds(node));
}

/**
 * Whether inner shading or shadows in a node leave inks beneath visible that a picture of the node would
 * cover.
 */
function coversShaded(file: FileOfInks, node: Node): boolean {
  const shades = ({ mode }: Effect) => mode === 'multiply';
  const isShaded = activeRasterEffects(node)?.some(each => actOf(each) === 'lights' && shades(each));
  if (isShaded && isMasked(node) && !blends(node)) return true;
  return leavesNoShape(file, node) && castsWithin(file.doc, node, each => liesBeneath(each) && shades(each));
}

/**
 * Whether a picture of a node or its shadow would knock out inks beneath that the node leaves on their
 * plates.
 */
function cutsOut(doc: DocumentView, node: Node): boolean {
  if (blends(node) || !(isLaidApart(node) || isClippedByPicture(doc, node))) return false;
  const effects = activeRasterEffects(node) ?? [];
  const overprints = holdsOverprints(doc, node);
  // Such a shadow differs between plates.
  const covers = ({ mode, shadowFrom }: Effect) =>
    mode !== 'multiply' && (overprints || shadowFrom === 'darkness');
  if (effects.some(effect => liesBeneath(effect) && covers(effect))) return true;
  if (!overprints) return false;
  const acts = effects.map(actOf).filter(act => act !== 'casts');
  // A group with its own effects or with members that blend is composited separately.
  if (node.type === 'group' || node.type === 'layer') return acts.length > 0 || blendsWithin(doc, node);
  // Glows have inks of their own. In a single picture, fill and stroke would knock out inks that only one of
  // them overprints.
  return acts.includes('lights') || (!!node.fill && !!node.stroke && acts.some(act => act !== 'fades'));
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
  if (activeRasterEffects(node)?.some(effect => !liesBeneath(effect))) return true;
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
