export { dimensionDependencies, generateDimension } from './dimension-artwork';
export { transformDimension } from './transform-dimension';
