import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import './canvas-drop.css';
import { fileKindOf } from './file-kinds';
import { placeHandlers } from './importers';
import { isPlaceable, placeFiles } from './place-file';

/** How far the files of one drop lie apart, in points. */
const STEP = 10;

/** Places files where they are dropped on the canvas of an open document; the start screen leads them to the window. */
export function installCanvasDrop(app: App): void {
  const { canvasHost, home } = app;
  highlightDrops(home, () => !app.editor);
  highlightDrops(canvasHost, () => !!app.editor && Object.keys(placeHandlers).length > 0);
  canvasHost.addEventListener('drop', event => {
    const files = [...(event.dataTransfer?.files ?? [])];
    // What can only be opened is left to the window.
    if (!app.editor || !files.some(isPlaceable)) return;
    event.preventDefault();
    void takeAll(app, files, app.eventToDoc(event));
  });
}

/** Shows that an element takes files while they hover over it. */
function highlightDrops(element: HTMLElement, takesFiles: () => boolean): void {
  const isOver = (over: boolean) => element.classList.toggle('io-drop-target', over);
  element.addEventListener('dragover', event => {
    if (!takesFiles() || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    isOver(true);
  });
  element.addEventListener('dragleave', event => {
    if (!element.contains(event.relatedTarget as Element | null)) isOver(false);
  });
  element.addEventListener('drop', () => isOver(false));
}

/** Documents open beside the one that the other files were dropped on. */
async function takeAll(app: App, files: readonly File[], point: Point): Promise<void> {
  const isDocument = (file: File) => fileKindOf(file) === 'document';
  const artwork = files.filter(file => !isDocument(file));
  await placeFiles(app, app.editor!, artwork, point, STEP);
  for (const file of files.filter(isDocument)) await app.openFileBlob?.(file);
}
