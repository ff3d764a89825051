export { drawAttachmentOutlines } from './attachment-outlines';
export { drawPerspectiveGrid } from './grid-overlay';
export { planeDirectSelection, selectWholeGroups } from './plane-anchors';
