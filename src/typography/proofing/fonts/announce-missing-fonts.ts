import type { App } from '../../../shell/app/app';
import { missingFonts } from './font-usage';

/** Names the fonts that a document lacks to those who hear the page; others see them in the dialogs. */
export function announceMissingFonts(app: App): void {
  const families = [...new Set(app.editor ? missingFonts(app.editor.doc).map(({ family }) => family) : [])];
  if (!families.length) return;
  const others = families.length > 3 ? ` and ${families.length - 3} more` : '';
  const names = families.slice(0, 3).join(', ') + others;
  app.notify(`Missing fonts: ${names}. Use Type > Resolve Missing Fonts to replace them.`, { polite: true });
}
