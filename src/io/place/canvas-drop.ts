import type { Point } from '../../core/geometry/types';
import { DOCUMENT, formatOf, formatOfFile } from '../../files/file-formats';
import type { App } from '../../shell/app/app';
import './canvas-drop.css';
import { placeFiles } from './place-file';

/** Distance in points between files of one drop. */
const STEP = 10;

/**
 * Places files that are dropped on the canvas of an open document. The start screen leaves them to the
 * window.
 */
export function installDropTargets(app: App): void {
  const { canvasHost, home } = app;
  highlightDrops(home, () => !app.editor);
  highlightDrops(canvasHost, () => !!app.editor);
  canvasHost.addEventListener('drop', event => {
    const files = [...(event.dataTransfer?.files ?? [])];
    // If all files are documents, the window opens them, which allows saving them again.
    if (!app.editor || files.every(file => formatOf(file) === DOCUMENT)) return;
    event.preventDefault();
    const point = app.eventToDoc(event);
    app.whenComplete(() => takeAll(app, files, point));
  });
}

/** Highlights an element while files are dragged over it. */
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

/** Opens documents separately and places all other files. */
async function takeAll(app: App, files: readonly File[], point: Point): Promise<void> {
  const { editor } = app;
  const formats = await Promise.all(files.map(formatOfFile));
  const artwork = files.filter((_, i) => formats[i] !== DOCUMENT);
  if (editor) await placeFiles(app, editor, artwork, point, STEP);
  for (const file of files) if (!artwork.includes(file)) await app.openFileBlob?.(file);
}
