export { selectedDimensions } from './dimension-choices';
export { detachDimensions, flipDimensionLabels } from './dimension-commands';
export { applyDimensionStyle, commonDimensionStyle } from './dimension-style';
export { directDimensionPoints } from './direct-selection';
export { drawDimensionHandles } from './draw-handles';
export { isDimensionAttached } from './held-points';
export { keepHolds, settleMovedDimensions } from './keep-holds';
