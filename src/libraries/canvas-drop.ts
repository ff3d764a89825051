import { loadOnce } from '../base/load-once';
import { isRecord, isText } from '../files/format/check-values';
import type { App } from '../shell/app/app';

/** The data type of a dragged item: a JSON object with the ids of the library and the item. */
export const LIBRARY_ITEM_MIME = 'application/x-tessary-library-item';

const applying = loadOnce(() => import('./apply-item'));

/** Applies library items that are dropped on the canvas. */
export function takeDroppedItems(app: App): void {
  const { canvasHost } = app;
  canvasHost.addEventListener('dragover', event => {
    if (!event.dataTransfer?.types.includes(LIBRARY_ITEM_MIME)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  });
  canvasHost.addEventListener('drop', event => {
    const data = event.dataTransfer?.getData(LIBRARY_ITEM_MIME);
    if (!data || !app.editor) return;
    event.preventDefault();
    const item = draggedItem(app, data);
    const point = app.eventToDoc(event);
    if (item)
      void app.commands.attempt(async () => (await applying()).applyLibraryItem(app, item, { point }));
  });
}

/** Finds the dragged item. The data may come from another program, so it is validated. */
function draggedItem({ libraries }: App, data: string) {
  try {
    const named: unknown = JSON.parse(data);
    if (!isRecord(named) || !isText(named.lib)) return undefined;
    return libraries?.get(named.lib)?.items.find(({ id }) => id === named.item);
  } catch {
    return undefined;
  }
}
