/** The implementations of the text commands, loaded on first use. */
export { fitTextToFrame } from './fit-text';
export { generateTextDialog } from './generate-text-dialog';
export { proofreadText } from './proofread';
export { rewriteDialog } from './rewrite-dialog';
export { translateText } from './translate';
