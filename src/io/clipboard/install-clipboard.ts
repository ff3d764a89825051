import { loadOnce } from '../../base/load-once';
import { clipboardStore, isNewestCopy } from '../../editing/operations/clipboard-hooks';
import type { App } from '../../shell/app/app';
import { isEditable } from '../../shell/ui/is-editable';
import { topDialog } from '../../shell/ui/top-dialog';
import { tellHiddenClipboard } from './hidden-clipboard';
import type { SystemClipboard } from './paste-foreign';
import { shareCopy } from './share-copy';

/** Milliseconds to wait for the browser's `paste` event after the shortcut was pressed. */
const PATIENCE = 250;

/**
 * Connects the program's clipboard with the system's, so that Paste inserts the latest copy of either. The
 * shortcut makes the browser send its clipboard; the menu command must request it.
 */
export function installClipboardBridge(app: App): void {
  app.clipboardToSystem = () => shareCopy(app);
  app.commands.wrap('edit.paste', ({ run }) => ({
    run: async (_, argument) => {
      if ((argument as { isOwn?: boolean } | undefined)?.isOwn || isNewestHere()) return run(app, argument);
      const system = await readSystem().catch(() => null);
      if (system) return (await paste(app, system)) || run(app, argument);
      // Something newer may have been copied elsewhere, which only the shortcut can paste.
      const { data, words } = clipboardStore;
      if (words) await (await foreign()).pasteWords(app, words);
      else if (data) await run(app, argument);
      tellHiddenClipboard(app, !!(words || data));
    },
  }));

  let pendingPaste = 0;
  const hear = (event: KeyboardEvent): void => {
    if (!isBrowsersPaste(event) || app.commands.match(event) !== 'edit.paste') return;
    if (!pastesOnCanvas(app, event.target)) return;
    // Doesn't call `preventDefault`, since the browser then wouldn't paste.
    event.stopPropagation();
    window.clearTimeout(pendingPaste);
    pendingPaste = window.setTimeout(() => void app.commands.run('edit.paste', { isOwn: true }), PATIENCE);
  };
  const take = (event: ClipboardEvent): void => {
    if (event.defaultPrevented || !pastesOnCanvas(app, event.target)) return;
    window.clearTimeout(pendingPaste);
    const { clipboardData } = event;
    if (!clipboardData) return;
    event.preventDefault();
    // The data is only available during the event.
    const system = { text: clipboardData.getData('text/plain'), html: clipboardData.getData('text/html') };
    // Browsers don't put drawings into the event, but answer the menu command.
    if (!system.text && clipboardData.types.includes(SVG)) return void app.commands.run('edit.paste');
    const files = [...clipboardData.files];
    app.input.afterPress(() => void app.commands.attempt(() => paste(app, { ...system, files })));
  };
  ignoreMiddleButton(app);
  window.addEventListener('keydown', hear, { capture: true, signal: app.ended });
  document.addEventListener('paste', take, { signal: app.ended });
  app.own(() => window.clearTimeout(pendingPaste));
}

/**
 * Ignores pasting with the middle mouse button, by which browsers on Linux insert the selected text. Here,
 * this button pans the canvas.
 */
function ignoreMiddleButton(app: App): void {
  const options = { capture: true, signal: app.ended };
  let isReleased = false;
  // The canvas handles the press, so there are no mouse events after it, only pointer events.
  window.addEventListener('pointerup', ({ button }) => (isReleased = button === 1), options);
  window.addEventListener('keydown', () => (isReleased = false), options);
  window.addEventListener(
    'paste',
    event => {
      if (!isReleased || (isEditable(event.target as HTMLElement) && !app.editor?.textEdit)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    options,
  );
}

const foreign = loadOnce(() => import('./paste-foreign'));

/**
 * Pastes the latest copy. Returns whether there was anything to paste. The program's own copy needs no
 * further module, so that it is there when the next key is pressed.
 */
async function paste(app: App, copied: SystemClipboard): Promise<boolean> {
  const { html, files } = copied;
  // Some systems add the name of a copied file as text.
  const text = files.some(({ name }) => name === copied.text.trim()) ? '' : copied.text;
  if (!isNewestCopy(text) && !isNewestCopy(html))
    return (await foreign()).pasteForeign(app, { text, html, files });
  await app.commands.run('edit.paste', { isOwn: true });
  return true;
}

function isNewestHere(): boolean {
  return !!clipboardStore.data && clipboardStore.isAhead;
}

/** Returns whether this is the shortcut with which browsers paste by themselves. */
function isBrowsersPaste({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  return key.toLowerCase() === 'v' && (ctrlKey || metaKey) && !shiftKey && !altKey;
}

/** Returns whether pasting should insert into the drawing. */
function pastesOnCanvas(app: App, target: EventTarget | null): boolean {
  if (!app.editor || app.editor.textEdit || topDialog()) return false;
  return !(target instanceof HTMLElement && isEditable(target));
}

const SVG = 'image/svg+xml';

/**
 * Reads the system clipboard, for which the browser may ask the user's permission. Of a drawing that also comes
 * as pixels, only the drawing.
 */
async function readSystem(): Promise<SystemClipboard | null> {
  if (!navigator.clipboard?.read) return null;
  const system: SystemClipboard = { text: '', html: '', files: [] };
  for (const item of await navigator.clipboard.read())
    for (const type of item.types) {
      const isPicture = type.startsWith('image/');
      if (isPicture && type !== SVG && item.types.includes(SVG)) continue;
      const blob = await item.getType(type);
      if (type === 'text/plain') system.text = await blob.text();
      else if (type === 'text/html') system.html = await blob.text();
      else if (isPicture) {
        const extension = type === SVG ? 'svg' : type.slice(6);
        system.files.push(new File([blob], `clipboard.${extension}`, { type }));
      }
    }
  return system;
}
