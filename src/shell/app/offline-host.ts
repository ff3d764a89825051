import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/**
 * Commands that need a server, in addition to all generative ones. Expanding photos also works without one.
 */
const OFFLINE_DISABLED_COMMANDS: ReadonlySet<string> = new Set(['type.matchFont']);

/** Commands that need other people to be reachable. */
const SHARING_COMMANDS: ReadonlySet<string> = new Set(['file.invite', 'file.shareReview']);

declare global {
  interface WindowEventMap {
    /** Messages from the native app around the page. `detail` is a string. */
    'tessary-native-error': CustomEvent<string>;
    'tessary-native-command': CustomEvent<string>;
  }
}

/** Disables commands that need a server, and runs the commands of the native app. */
export function adaptToOfflineHost(app: App): void {
  app.on('complete', () => {
    for (const { id, label } of [...app.commands.commands.values()]) {
      const needsServer = id.startsWith('generative.') || OFFLINE_DISABLED_COMMANDS.has(id);
      if (!needsServer && (app.cirrane?.rooms || !SHARING_COMMANDS.has(id))) continue;
      const name = typeof label === 'function' ? label(app) : label;
      app.commands.wrap(id, () => ({ enabled: () => false, label: `${name} (not available offline)` }));
    }
  });
  const report = (message: string): void => app.notify(message, { error: true });
  const untilEnd = { signal: app.ended };
  window.addEventListener('tessary-native-error', ({ detail }) => report(detail), untilEnd);
  window.addEventListener(
    'tessary-native-command',
    ({ detail }) => follow(app, detail).catch((error: Error) => report(error.message)),
    untilEnd,
  );
}

async function follow(app: App, command: string): Promise<void> {
  switch (command) {
    case 'file.open':
      await app.commands.run('file.openLocal');
      break;
    case 'file.save':
      await app.commands.run('file.save');
      break;
    case 'app.pause':
      (app.getTool('type') as { endEditing?(options: { select: boolean }): void } | null)?.endEditing?.({
        select: false,
      });
      await app.files?.autosaver.flush();
      break;
    case 'app.back':
      await goBack(app);
      break;
  }
}

const closing = new WeakSet<App>();

/** Closes the topmost dialog. Without a dialog, closes all documents and then the app. */
async function goBack(app: App): Promise<void> {
  const dialog = topDialog();
  if (dialog) {
    dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
    return;
  }
  if (closing.has(app)) return;
  closing.add(app);
  try {
    for (const editor of [...app.editors]) {
      app.activate(editor);
      if (!(await app.closeDocument(editor))) return;
    }
    (globalThis as { TessaryNative?: { closeApp?(): void } }).TessaryNative?.closeApp?.();
  } finally {
    closing.delete(app);
  }
}
