/** Everything that draws and exports patterns, loaded as one chunk. */
export { bakePatternFill } from './bake-pattern';
export { patternArtDocument } from './pattern-art';
export { patternCanvasPaint, patternCssBackground, rememberPatterns } from './pattern-paint';
export { writePatternCopies, writePatternPdf } from './pattern-pdf';
export { writePatternSvg } from './pattern-svg';
