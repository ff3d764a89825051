export { hitLetters, hitTestText } from '../../engines/type/layout/caret';
export { letterBox, textInkReach } from '../../engines/type/layout/ink-reach';
export { layoutText, textBounds } from '../../engines/type/layout/layout';
export { drawTextNode } from './draw-text';
export { drawTextOutline } from './text-outline';
