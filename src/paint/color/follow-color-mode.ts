import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The model in which the Color panel mixes. */
    colorPanelMode: string;
  }
}
declarePreferences({ colorPanelMode: 'rgb' });

/** Lets the Color panel mix in ink for a document that is printed, and no longer for one that isn't. */
export function followColorMode({ editor, prefs }: App): void {
  const printed = editor?.doc.root.colorMode === 'CMYK';
  if (!editor || printed === (prefs.get('colorPanelMode') === 'cmyk')) return;
  prefs.set('colorPanelMode', printed ? 'cmyk' : 'rgb');
}
