export { customDictionaryDialog } from './custom-dictionary-dialog';
export { checkSpellingDialog } from './spelling-dialog';
