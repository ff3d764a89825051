import type { App } from '../../shell/app/app';
import { shortcutDisplay } from '../../shell/commands/shortcuts';

/**
 * Says that the browser shows the system's clipboard only to those who press the keys for pasting; `isPasted` when the
 * program's own copy was pasted instead.
 */
export function tellHiddenClipboard(app: App, isPasted: boolean): void {
  const keys = app.commands.shortcutLabel('edit.paste') || shortcutDisplay('Mod+V');
  app.notify(
    isPasted
      ? `Pasted what was copied here. Press ${keys} to paste what was copied elsewhere.`
      : `The browser hides the clipboard from menus. Press ${keys} to paste.`,
  );
}
