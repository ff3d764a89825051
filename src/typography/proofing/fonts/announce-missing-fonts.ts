import { canListLocalFonts, localFontFamilies } from '../../../engines/type/fonts/catalog';
import { findInstalledFonts } from '../../../engines/type/fonts/load-fonts';
import type { App } from '../../../shell/app/app';
import { missingFonts } from './font-usage';

/** Notifies the user of missing fonts and offers to replace them. */
export async function announceMissingFonts(app: App): Promise<void> {
  const { editor } = app;
  if (!editor || !missingFonts(editor.doc).length) return;
  await findInstalledFonts({ quietly: true });
  const families = [...new Set(missingFonts(editor.doc).map(({ family }) => family))];
  if (!families.length || app.editor !== editor) return;
  /** The notification stays when another document is activated or this one is closed. */
  const inDocument = (run: () => Promise<unknown>) => {
    if (!app.editors.includes(editor)) return;
    app.activate(editor);
    void app.commands.attempt(run);
  };
  const resolve = () => app.commands.run('type.resolveFonts');
  const others = families.length > 3 ? ` and ${families.length - 3} more` : '';
  const names = families.slice(0, 3).join(', ') + others;
  if (canListLocalFonts() && !localFontFamilies().length) {
    const lookFor = async () => {
      await findInstalledFonts();
      // Without access, it is unknown which fonts are installed.
      if (localFontFamilies().length) await announceMissingFonts(app);
      else await resolve();
    };
    app.notify(`Fonts not loaded yet: ${names}. They may be installed on this computer.`, {
      action: { label: 'Show Local Fonts', run: () => inDocument(lookFor) },
    });
    return;
  }
  app.notify(`Missing fonts: ${names}. Their text is shown in another font.`, {
    action: { label: 'Resolve Missing Fonts', run: () => inDocument(resolve) },
  });
}
