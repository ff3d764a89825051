export { envelopeDirectSelection, envelopeMeshTool } from './envelope-mesh-tool';
export { drawEnvelopeOverlay } from './envelope-overlay';
