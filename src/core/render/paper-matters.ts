import { type DocumentView, walkArtwork } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import { isBlendMode } from './blend-modes';
import { activeRasterEffects, liesBeneath } from './raster-effects';

/** On white these look as on nothing at all. */
const LIKE_INK = new Set(['normal', 'multiply']);

/** Whether a node, or its shadow, looks otherwise on white paper than where nothing lies beneath it. */
export function needsPaper(node: Node): boolean {
  return isLightMode(node.blendMode) || !!activeRasterEffects(node)?.some(castsAsLight);
}

/** Whether colours are mixed in a mode that no ink follows. */
export function isLightMode(mode: unknown): boolean {
  return isBlendMode(mode) && !LIKE_INK.has(mode);
}

/** Whether a shadow or glow is mixed so with what lies beneath. */
export function castsAsLight(effect: Effect): boolean {
  return liesBeneath(effect) && isLightMode(effect.mode);
}

/** Whether light within an object is mixed so with the object itself. */
export function lightsWithin({ type, mode, hidden }: Effect): boolean {
  return type === 'innerGlow' && !hidden && isLightMode(isBlendMode(mode) ? mode : 'screen');
}

/** Whether anything that a document shows looks otherwise on paper than by itself. */
export function paperMatters(doc: DocumentView): boolean {
  let matters = false;
  walkArtwork(doc, node => {
    matters ||= !node.hidden && needsPaper(node);
    return !matters && !node.hidden;
  });
  return matters;
}
