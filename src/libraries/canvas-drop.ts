import { loadOnce } from '../base/load-once';
import { isRecord, isText } from '../files/format/check-values';
import type { App } from '../shell/app/app';

/** What a dragged item says about itself: the ids of its library and its own. */
export const LIBRARY_ITEM_MIME = 'application/x-tessary-library-item';

const applying = loadOnce(() => import('./apply-item'));

/** Uses items of libraries where they are dropped on the drawing. */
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

/** What is dragged may come from another program. */
function draggedItem({ libraries }: App, data: string) {
  try {
    const named: unknown = JSON.parse(data);
    if (!isRecord(named) || !isText(named.lib)) return undefined;
    return libraries?.get(named.lib)?.items.find(({ id }) => id === named.item);
  } catch {
    return undefined;
  }
}
