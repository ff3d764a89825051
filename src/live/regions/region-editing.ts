/** The functions for Paint Regions groups that the rest of the program uses. */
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
  regionCommonStyle,
  regionValues,
  restyledRegions,
  sampleRegion,
} from './region-style';
