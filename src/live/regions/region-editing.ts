/** What the program asks about Paint Regions groups outside of their tools and commands. */
export { drawRegionOverlay } from './draw-regions';
export { clearRegionPaint } from './region-actions';
export { resolveRegionSelection } from './region-selection';
export {
  applyRegionStyle,
  applyToRegions,
  changeEachRegion,
  eachRegionValue,
  editedRegionPaints,
  giveToRegion,
  lookOfRegions,
  regionCommonStyle,
  restyleRegions,
  sampleRegion,
  swapRegionPaints,
} from './region-style';
