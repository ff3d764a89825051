/** All that drawing, measuring and expanding instances takes: it comes with the first document that has any. */
export { drawInstance } from './draw-instance';
export { expandInstance, expandInstanceForGood } from './expand-instance';
export { instanceBounds } from './shared-artwork';
export { dependenciesOfInstance } from './symbol-dependencies';
