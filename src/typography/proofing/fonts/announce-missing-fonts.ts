import { findInstalledFonts } from '../../../engines/type/fonts/load-fonts';
import type { App } from '../../../shell/app/app';
import { missingFonts } from './font-usage';

/** Names the missing fonts of the active document. */
export async function announceMissingFonts(app: App): Promise<void> {
  const { editor } = app;
  if (!editor || !missingFonts(editor.doc).length) return;
  await findInstalledFonts({ quietly: true });
  const families = [...new Set(missingFonts(editor.doc).map(({ family }) => family))];
  if (!families.length || app.editor !== editor) return;
  const others = families.length > 3 ? ` and ${families.length - 3} more` : '';
  const names = families.slice(0, 3).join(', ') + others;
  app.notify(`Missing fonts: ${names}. Use Type > Resolve Missing Fonts to replace them.`);
}
