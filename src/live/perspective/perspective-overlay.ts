export { drawAttachmentOutlines } from './attachment-outlines';
export { drawPerspectiveGrid } from './grid-overlay';
