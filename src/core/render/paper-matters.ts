import { type DocumentView, walkArtwork } from '../document/document-view';
import type { Node } from '../document/node';
import { actOf, isLight, isLightMode, liesBeneath } from './effect-table';
import { activeRasterEffects } from './raster-effects';

/** Whether a node, or its shadow, looks otherwise on white paper than where nothing lies beneath it. */
export function needsPaper(node: Node): boolean {
  return isLightMode(node.blendMode) || castsLight(node);
}

/** Whether a node's shadows and glows, or some of them, are mixed as light with what lies beneath. */
export const castsLight = (node: Node): boolean =>
  !!activeRasterEffects(node)?.some(effect => liesBeneath(effect) && isLight(effect));

/** Whether an effect makes new pixels of a node. */
export const isRepainted = (node: Node): boolean =>
  !!activeRasterEffects(node)?.some(effect => actOf(effect) === 'repaints');

/** Whether anything that a document shows looks otherwise on paper than by itself. */
export function paperMatters(doc: DocumentView): boolean {
  let matters = false;
  walkArtwork(doc, node => {
    matters ||= !node.hidden && needsPaper(node);
    return !matters && !node.hidden;
  });
  return matters;
}
