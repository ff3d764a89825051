export { selectedDimensions } from './dimension-choices';
export { detachDimensions, flipDimensionLabels } from './dimension-commands';
export { applyDimensionStyle, commonDimensionStyle } from './dimension-style';
export { DIMENSION_DIRECT_SELECT_PLUGIN } from './direct-selection';
export { dimensionHandlesPainter } from './draw-handles';
export { isDimensionAttached } from './held-points';
export { keepHolds, settleMovedDimensions } from './keep-holds';
