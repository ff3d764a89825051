import { canListLocalFonts, localFontFamilies } from '../engines/type/fonts/catalog';
import { findInstalledFonts } from '../engines/type/fonts/load-fonts';
import type { WrittenPdf } from '../io/pdf/write/write-pdf-document';
import type { App } from '../shell/app/app';

/**
 * Tells what a file shows otherwise than the canvas. Where it lacks fonts that the browser may not read yet, it offers to
 * let it.
 */
export function announceWritten(app: App, { warnings, lacksFonts }: Omit<WrittenPdf, 'bytes'>): void {
  if (!warnings.length) return;
  const message = [...new Set(warnings)].join(' ');
  if (!lacksFonts || !canListLocalFonts()) {
    app.notify(message, { timeout: 6000 });
    return;
  }
  if (localFontFamilies().length) {
    // Only the font with which browsers draw most of what others lack is taken by itself.
    app.notify(`${message} To keep them as type, choose a font for them that is made for their script.`, {
      timeout: 10000,
    });
    return;
  }
  const show = async () => {
    await findInstalledFonts();
    const found = localFontFamilies().length;
    app.notify(
      found
        ? 'The fonts of this computer can be read now. Export again to have this text in them.'
        : 'The browser doesn’t show the fonts of this computer.',
    );
  };
  app.notify(`${message} A font of this computer may have them.`, {
    action: { label: 'Show Local Fonts', run: () => void app.commands.attempt(show) },
  });
}
