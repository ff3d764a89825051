export { hitTestText } from '../../type/engine/caret';
export { textInkReach } from '../../type/engine/ink-reach';
export { layoutText } from '../../type/engine/layout';
export { drawTextNode } from './draw-text';
export { drawTextOutline } from './text-outline';
