/** The functions needed to draw and expand blends. */
export { expandBlendGroup, repaintLoneSpines, repaintSpines } from './blend-operations';
export { generateBlend } from './blend-steps';
