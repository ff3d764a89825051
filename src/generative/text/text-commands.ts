/** What the commands for texts run, which comes with the first of them. */
export { fitTextToFrame } from './fit-text';
export { generateTextDialog } from './generate-text-dialog';
export { proofreadText } from './proofread';
export { rewriteDialog } from './rewrite-dialog';
export { translateText } from './translate';
