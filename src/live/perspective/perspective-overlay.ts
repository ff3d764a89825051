export { drawAttachmentOutlines } from './attachment-outlines';
export { drawPerspectiveGrid } from './grid-overlay';
export { planeDirectSelection, pointsOnPlane, selectWholeGroups } from './plane-anchors';
