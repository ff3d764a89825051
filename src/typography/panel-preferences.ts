import { declarePreferences } from '../core/document/preferences';

/** What the Character and Paragraph panels show beside the usual controls. */
export interface TypePanelSwitches {
  showFontHeightOptions: boolean;
  showEastAsianOptions: boolean;
}
export type TypePanelSwitch = keyof TypePanelSwitches;

declare module '../core/document/preferences' {
  interface PreferenceValues extends TypePanelSwitches {
    /** What font sizes are measured by. */
    fontSizeReference: 'em' | 'cap' | 'x' | 'icf';
    /** Whether the panels show more than their first rows. */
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
