export { openAreaTypeOptions } from './area-type-options';
export { openDecorationOptions } from './decoration-options';
export { openHyphenationDialog } from './hyphenation-dialog';
export { openJustificationDialog } from './justification-dialog';
