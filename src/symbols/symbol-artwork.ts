/**
 * Everything that draws, measures and edits instances, loaded as one chunk with the first document that needs
 * it.
 */
export { makeSymbolsAfter, makeSymbolsOnOpening } from './make-symbols';
export { artworkLikeInstance, drawInstance, drawInstanceAsOne } from './model/draw-instance';
export { expandInstance, expandInstanceForGood } from './model/expand-instance';
export { instanceBounds } from './model/shared-artwork';
export { dependenciesOfInstance, refuseInItself } from './model/symbol-dependencies';
export { commonPartValue } from './parts/instance-parts';
export { pickPart, recolorParts } from './parts/part-recoloring';
export { paintSymbolOverlay } from './symbol-overlay';
