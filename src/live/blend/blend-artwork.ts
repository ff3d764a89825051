/** What documents with blends are drawn and expanded with. */
export { expandBlendGroup, repaintLoneSpines, repaintSpines } from './blend-operations';
export { generateBlend } from './blend-steps';
