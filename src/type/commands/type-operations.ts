/** What the commands of the Type menu do; it comes when the first of them is run. */
export { stepFontSize } from '../editing/key-actions';
export { changeCase } from './change-case';
export { convertToAreaType, convertToPointType } from './convert-type';
export { createOutlines } from './create-outlines';
export { fitHeadline } from './fit-headline';
export { fillWithPlaceholderText } from './placeholder-text';
