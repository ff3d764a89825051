/** What the commands of the Type menu do; it comes when the first of them is run. */
export { stepFontSize } from '../editing/key-actions';
export { createOutlines } from '../outlines/create-outlines';
export { changeCase } from './change-case';
export { convertToAreaType, convertToPointType } from './convert-type';
export { editMeasured } from './edit-measured';
export { fitHeadline } from './fit-headline';
export { fillWithPlaceholderText } from './placeholder-text';
