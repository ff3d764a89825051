/** The operations of the Type menu, loaded on demand. */
export { stepFontSize } from '../editing/key-actions';
export { changeCase } from './change-case';
export { convertToAreaType, convertToPointType } from './convert-type';
export { createOutlines } from './create-outlines';
export { fitHeadline } from './fit-headline';
export { fillWithPlaceholderText } from './placeholder-text';
