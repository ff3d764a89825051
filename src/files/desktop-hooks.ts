import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { closeOpenDialogs } from '../shell/ui/dialogs';
import type { AppFiles } from './app-files';
import { baseName } from './format/file-names';
import { isFolder } from './store/cloud-backend';

/** Follows the cloud desktop, when the program is a window of it: files to open, the title, closing. */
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

/** Asks about every unsaved document; the window stays when the user keeps one of them. */
async function closeWindow(app: App): Promise<void> {
  await closeOpenDialogs();
  // Looked for anew each time: another document may have been edited while one was saved.
  for (;;) {
    const unsaved = app.editors.find(editor => editor.doc.dirty);
    if (!unsaved) break;
    app.activate(unsaved);
    if (!(await app.closeDocument(unsaved))) return;
  }
  app.cirrane?.exit?.();
}
