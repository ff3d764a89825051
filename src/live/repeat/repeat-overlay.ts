/** What the canvas shows of a selected repeat beside its artwork. */
export { paintRepeatOverlay } from './draw-repeat-handles';
export { repeatHandleAt } from './repeat-handles';
