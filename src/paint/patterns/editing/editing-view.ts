/** All that is shown while a pattern is edited, which loads together. */
export { refreshEditingBar } from './editing-bar';
export { drawPatternCopies, withoutEditedPattern } from './pattern-copies';
export { paintTileEdgeOverlay } from './tile-overlay';
