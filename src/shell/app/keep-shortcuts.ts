import { IS_MAC } from '../../base/platform';
import { isFunctionKey, keyFromEvent } from '../commands/shortcuts';
import { isEditable } from '../ui/is-editable';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/** Keys that browsers use with Mod: save, open, search, downloads, source, reload. */
const BROWSER_KEYS = 'sogdfjur';
/** Keys that edit text, with Mod. */
const TEXT_KEYS = 'acvxyz';

/**
 * Prevents browser shortcuts in fields, dialogs and menus, which don't pass their keys on. Otherwise Mod+S
 * would save the web page and not the document.
 */
export function keepShortcutsFromBrowser(app: App): void {
  const onKeyDown = (event: KeyboardEvent): void => {
    const { target } = event;
    const key = keyFromEvent(event);
    const hasMod = IS_MAC ? event.metaKey : event.ctrlKey;
    if (!isFunctionKey(event) && (!hasMod || TEXT_KEYS.includes(key))) return;
    if (!(target instanceof HTMLElement) || app.canvasHost.contains(target)) return;
    const command = app.commands.match(event);
    const isKept = hasMod ? command || BROWSER_KEYS.includes(key) : command?.startsWith('panel.');
    if (!isKept) return;
    const keepsKeys = topDialog() || target.closest('[role="menu"]');
    if (!keepsKeys && !isEditable(target)) return;
    event.preventDefault();
    if (keepsKeys || event.repeat) return;
    if (command?.startsWith('file.save')) save(app, target, command);
    else if (command?.startsWith('panel.')) void app.commands.run(command);
  };
  document.addEventListener('keydown', onKeyDown, { capture: true, signal: app.ended });
}

/** Saves the document. Moves the focus away from the field first, so that its value is applied. */
function save(app: App, field: HTMLElement, command: string): void {
  field.blur();
  (field.isConnected ? field : app.canvasHost).focus({ preventScroll: true });
  void app.commands.run(command);
}
