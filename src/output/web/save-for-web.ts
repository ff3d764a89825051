/** Entry point of the code that is loaded when slices are first saved for the web. */
export { saveForWebDialog } from './save-for-web-dialog';
export { saveSelectedSlices } from './save-slices';
