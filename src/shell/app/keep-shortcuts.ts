import { IS_MAC } from '../../base/platform';
import { isFunctionKey, keyFromEvent } from '../commands/shortcuts';
import { isEditable } from '../ui/is-editable';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/** What browsers do with these, with Mod: save the page, open a file, search, list downloads, show the source, reload. */
const BROWSER_KEYS = 'sogdfjur';
/** What edits the text of a field. */
const TEXT_KEYS = 'acvxyz';

/**
 * Fields, dialogs and menus keep their keys to themselves. Without this the browser would answer the shortcuts that
 * nobody else takes there, and offer to save the page where the drawing was meant.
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

/** Saves with what was typed last, which a field hands over when it loses the focus. */
function save(app: App, field: HTMLElement, command: string): void {
  field.blur();
  (field.isConnected ? field : app.canvasHost).focus({ preventScroll: true });
  void app.commands.run(command);
}
