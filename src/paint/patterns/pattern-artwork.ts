/** All that it takes to show and write patterns, which loads together. */
export { bakePattern } from './bake-pattern';
export { patternArtDocument } from './pattern-art';
export { patternCanvasPaint, patternCssBackground, rememberPatterns } from './pattern-paint';
export { writePatternCopies, writePatternPdf } from './pattern-pdf';
export { writePatternSvg } from './pattern-svg';
