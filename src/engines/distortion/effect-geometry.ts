/** The geometry of all distortion effects, loaded as one chunk. */
export { convertShapeSubpaths } from './convert-shape';
export { cropMarkPaths } from './crop-marks';
export { freeDistortSubpaths } from './free-distort';
export { roughenSubpaths, zigZagSubpaths } from './jagged-outlines';
export { puckerBloatSubpaths, tweakSubpaths } from './move-handles';
export { scribbleSubpaths } from './scribble';
export { transformEffectSubpaths } from './transform-copies';
export { twistSubpaths } from './twist';
export { warpSubpaths } from './warp';
