import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { closeOpenDialogs } from '../shell/ui/dialogs';
import type { AppFiles } from './app-files';
import { baseName } from './format/file-names';
import { isFolder } from './store/cloud-backend';

/**
 * Connects the program to the cloud desktop when it runs in a window there: files to open, title, and
 * closing.
 */
export function installDesktopHooks(app: App, files: AppFiles): void {
  const ui = app.cirrane?.ui;
  if (!ui || app.env !== 'app') return;

  const openItems = async (items: CloudItem[] | null | undefined) => {
    if (!items?.length) return;
    await closeOpenDialogs();
    for (const item of items) {
      if (isFolder(item) || !item.path) continue;
      await files.service.openPath(item.path, { name: item.name || baseName(item.path) });
    }
  };
  ui.onLaunchedWithItems?.(items => void openItems(items));
  ui.onItemsOpened?.(items => void openItems(items));

  const showTitle = async () => ui.setWindowTitle?.(document.title);
  const update = () => void showTitle().catch(() => {});
  new MutationObserver(update).observe(document.querySelector('title')!, { childList: true });
  update();

  ui.onWindowClose?.(() => void closeWindow(app));
}

/** Asks about every unsaved document, then closes the window. It stays open if the user cancels. */
async function closeWindow(app: App): Promise<void> {
  await closeOpenDialogs();
  // Searched again each time, since other documents may have been edited during a save.
  for (;;) {
    const unsaved = app.editors.find(editor => editor.doc.dirty);
    if (!unsaved) break;
    app.activate(unsaved);
    if (!(await app.closeDocument(unsaved))) return;
  }
  app.cirrane?.exit?.();
}
