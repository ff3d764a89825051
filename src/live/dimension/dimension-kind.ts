export { dimensionDependencies, generateDimension } from './dimension-artwork';
export { drawDimension, paintedBounds } from './draw-dimension';
export { transformDimension } from './transform-dimension';
