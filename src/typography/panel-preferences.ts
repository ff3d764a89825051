import { declarePreferences } from '../core/document/preferences';

/** Optional controls of the Character and Paragraph panels. */
export interface TypePanelSwitches {
  showFontHeightOptions: boolean;
  showEastAsianOptions: boolean;
}
export type TypePanelSwitch = keyof TypePanelSwitches;

declare module '../core/document/preferences' {
  interface PreferenceValues extends TypePanelSwitches {
    /** The measure for font sizes. */
    fontSizeReference: 'em' | 'cap' | 'x' | 'icf';
    /** Whether the panels show all of their controls. */
    characterOptions: boolean;
    paragraphOptions: boolean;
  }
}

declarePreferences({
  showFontHeightOptions: false,
  showEastAsianOptions: false,
  fontSizeReference: 'em',
  characterOptions: true,
  paragraphOptions: true,
});
