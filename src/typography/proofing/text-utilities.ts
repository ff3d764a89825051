/** The implementation of the text commands, loaded together on first use. */
export { pastePlain } from '../commands/paste-plain';
export { openFindReplace } from './find/find-replace-dialog';
export { findNext, lastFind, matchElsewhere } from './find/find-text';
export { announceMissingFonts } from './fonts/announce-missing-fonts';
export { findFontDialog } from './fonts/find-font-dialog';
export { missingFonts } from './fonts/font-usage';
export { resolveMissingFontsDialog } from './fonts/resolve-fonts-dialog';
export { smartPunctuationDialog } from './punctuation/smart-punctuation-dialog';
