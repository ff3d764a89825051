export { drawFlareHandles } from './flare-overlay';
export { applyFlareColor, commonFlareFill } from './flare-style';
