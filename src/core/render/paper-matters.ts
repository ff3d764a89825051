import { type DocumentView, walkArtwork } from '../document/document-view';
import type { Node } from '../document/node';
import { actOf, isLight, isLightMode, liesBeneath } from './effect-table';
import { activeRasterEffects } from './raster-effects';

/** Whether a node or its shadow looks different on white paper than on a transparent background. */
export function needsPaper(node: Node): boolean {
  return isLightMode(node.blendMode) || castsLight(node);
}

/** Whether any shadow or glow of a node is blended as light with what is below. */
const castsLight = (node: Node): boolean =>
  !!activeRasterEffects(node)?.some(effect => liesBeneath(effect) && isLight(effect));

/** Whether an effect creates new pixels of a node. */
export const isRepainted = (node: Node): boolean =>
  !!activeRasterEffects(node)?.some(effect => actOf(effect) === 'repaints');

/** Whether anything in a document looks different on white paper than on a transparent background. */
export function paperMatters(doc: DocumentView): boolean {
  let matters = false;
  walkArtwork(doc, node => {
    matters ||= !node.hidden && needsPaper(node);
    return !matters && !node.hidden;
  });
  return matters;
}
