/** Everything that is displayed during pattern editing, loaded as one chunk. */

export { drawPatternCopies, withoutEditedPattern } from './draw-edited-pattern';
export { refreshEditingBar } from './editing-bar';
export { paintTileEdgeOverlay } from './tile-overlay';
