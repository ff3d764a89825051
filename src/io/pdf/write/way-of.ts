import { clippingPath } from '../../../core/bounds/node-bounds';
import { isPathOrCompound } from '../../../core/document/appearance';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Effect, Node } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { actOf, liesBeneath } from '../../../core/render/effect-table';
import { isLaidApart } from '../../../core/render/laid-apart';
import { needsPaper } from '../../../core/render/paper-matters';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { nodePaints } from '../../../engines/paint/node-paints';
import { blends, holdsOverprints, isTransparent, letsThrough } from './lets-through';
import type { PdfFilePainter } from './pdf-file-painter';
import { blendsWithin, castsWithin } from './write-apart';

/**
 * How an object gets into a file:
 * - `shape`: as it is. Shadows and glows are pictures beneath it, light within it is one above, and soft edges are a mask.
 * - `picture`: as a picture of it in the inks that it has, where effects leave no shape.
 * - `scene`: as a picture of all that is seen in its place, where no file can mix it so with the inks that lie there.
 */
export type Way = 'shape' | 'picture' | 'scene';

type FileOfInks = Pick<PdfFilePainter, 'doc' | 'options' | 'colors'>;

/** Decides about an object. Only on the page is it known what lies beneath, and not in masks and tiles. */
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
 * Whether something is true of a node, or of anything in one that is put together apart. A picture of all that is seen in
 * that place would be changed twice by what is around it, so that this becomes the picture.
 */
function isOrHolds(doc: DocumentView, node: Node, test: (node: Node) => boolean, isApart: boolean): boolean {
  const holds = (each: Node): boolean =>
    childRecords(doc, each).some(child => !child.hidden && (test(child) || holds(child)));
  return test(node) || (isApart && holds(node));
}

/** Whether shades in a node, seen through its mask or beside its objects, leave inks beneath that a picture of it would cover. */
function coversShaded(file: FileOfInks, node: Node): boolean {
  const shades = ({ mode }: Effect) => mode === 'multiply';
  const isShaded = activeRasterEffects(node)?.some(each => actOf(each) === 'lights' && shades(each));
  if (isShaded && isMasked(node) && !blends(node)) return true;
  return leavesNoShape(file, node) && castsWithin(file.doc, node, each => liesBeneath(each) && shades(each));
}

/** Whether a picture of a node, or of its shadow, would cut out inks beneath it which it leaves on their plates. */
function cutsOut(doc: DocumentView, node: Node): boolean {
  if (blends(node) || !(isLaidApart(node) || isClippedByPicture(doc, node))) return false;
  const effects = activeRasterEffects(node) ?? [];
  const overprints = holdsOverprints(doc, node);
  // Such a shadow isn't the same on each plate.
  const covers = ({ mode, shadowFrom }: Effect) =>
    mode !== 'multiply' && (overprints || shadowFrom === 'darkness');
  if (effects.some(effect => liesBeneath(effect) && covers(effect))) return true;
  if (!overprints) return false;
  const acts = effects.map(actOf).filter(act => act !== 'casts');
  // With effects of its own, or where its members blend, a group is put together apart from the page.
  if (node.type === 'group' || node.type === 'layer') return acts.length > 0 || blendsWithin(doc, node);
  // Light has inks of its own. In one picture, fill and stroke would take away what only one of them leaves.
  return acts.includes('lights') || (!!node.fill && !!node.stroke && acts.some(act => act !== 'fades'));
}

/** Whether a group is cut out by a picture: texts and groups clip so on the canvas, and nothing blends through that. */
export function isClippedByPicture(doc: DocumentView, node: Node): boolean {
  const clip = node.type === 'group' && node.clip ? clippingPath(doc, node) : undefined;
  return !!clip && !isPathOrCompound(clip);
}

/** Whether masks in a knockout group would take away inks that a member above leaves: they hide all inks alike. */
function hidesOverprinted(file: Pick<PdfFilePainter, 'doc' | 'options'>, node: Node): boolean {
  if (!node.knockout) return false;
  const [, ...above] = childRecords(file.doc, node);
  return above.some(member => holdsOverprints(file.doc, member) && letsThrough(file, member));
}

/** Whether an object is more than its paints, with light above them or soft edges. */
function leavesNoShape({ doc, options, colors }: FileOfInks, node: Node): boolean {
  const effects = activeRasterEffects(node)?.filter(effect => !liesBeneath(effect)) ?? [];
  const [act, ...others] = new Set(effects.map(actOf));
  // Beside its mask, or what it overprints, light would cover the inks that lie there.
  const isLit = act === 'lights' && !isMasked(node) && !holdsOverprints(doc, node);
  const isFlat = !!options.flatten || options.pdfx === 'x1a';
  if (act) return isFlat || others.length > 0 || !(act === 'fades' || isLit);
  // Files have no gradients of this kind but pictures, each in one space of colours.
  const isSpot = ({ swatchId }: { swatchId?: string }) => !!swatchId && !!options.spots?.has(swatchId);
  return (
    colors.isCmyk && nodePaints(node).some(paint => paint.type === 'freeform' && paint.points.some(isSpot))
  );
}
