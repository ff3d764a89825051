/** Everything that is displayed during pattern editing, loaded as one chunk. */
export { refreshEditingBar } from './editing-bar';
export { drawPatternCopies, withoutEditedPattern } from './pattern-copies';
export { paintTileEdgeOverlay } from './tile-overlay';
