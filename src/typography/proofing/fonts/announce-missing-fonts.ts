import type { App } from '../../../shell/app/app';
import { missingFonts } from './font-usage';

/** Names the fonts that a document lacks, since its text is set anew without them, and offers to replace them. */
export function announceMissingFonts(app: App): void {
  const families = [...new Set(app.editor ? missingFonts(app.editor.doc).map(({ family }) => family) : [])];
  if (!families.length) return;
  const others = families.length > 3 ? ` and ${families.length - 3} more` : '';
  const names = families.slice(0, 3).join(', ') + others;
  app.notify(`Missing fonts: ${names}. Their text is shown in another font.`, {
    action: { label: 'Resolve Missing Fonts', run: () => app.commands.run('type.resolveFonts') },
  });
}
