/** The handles of repeats on the canvas. */
export { paintRepeatOverlay } from './draw-repeat-handles';
export { repeatHandleAt } from './repeat-handles';
