import type { App } from '../../shell/app/app';
import { shortcutDisplay } from '../../shell/commands/shortcuts';

/**
 * Tells the user that the browser only gives access to the system clipboard when the paste shortcut is
 * pressed. `isPasted` means that the program's own copy was pasted instead.
 */
export function tellHiddenClipboard(app: App, isPasted: boolean): void {
  const keys = app.commands.shortcutLabel('edit.paste') || shortcutDisplay('Mod+V');
  app.notify(
    isPasted
      ? `Pasted what was copied here. Press ${keys} to paste what was copied elsewhere.`
      : `The browser hides the clipboard from menus. Press ${keys} to paste.`,
  );
}
