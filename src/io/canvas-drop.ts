import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import './canvas-drop.css';
import { type FileKind, fileKindOf } from './file-kinds';
import { placeHandlers } from './importers';
import { placeFiles } from './place-file';

/** How far the files of one drop lie apart, in points. */
const STEP = 10;

/** Places files where they are dropped on the canvas of an open document. */
export function installCanvasDrop(app: App): void {
  const { canvasHost } = app;
  const isOver = (over: boolean) => canvasHost.classList.toggle('io-drop-target', over);
  canvasHost.addEventListener('dragover', event => {
    const canPlace = app.editor && Object.keys(placeHandlers).length > 0;
    if (!canPlace || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    isOver(true);
  });
  canvasHost.addEventListener('dragleave', event => {
    if (!canvasHost.contains(event.relatedTarget as Element | null)) isOver(false);
  });
  canvasHost.addEventListener('drop', event => {
    isOver(false);
    const files = [...(event.dataTransfer?.files ?? [])];
    // What can only be opened is left to the window.
    if (!app.editor || !files.some(isPlaceable)) return;
    event.preventDefault();
    void takeAll(app, files, app.eventToDoc(event));
  });
}

/** Documents open beside the one that the other files were dropped on. */
async function takeAll(app: App, files: readonly File[], point: Point): Promise<void> {
  const isDocument = (file: File) => fileKindOf(file) === 'document';
  const artwork = files.filter(file => !isDocument(file));
  await placeFiles(app, app.editor!, artwork, point, STEP);
  for (const file of files.filter(isDocument)) await app.openFileBlob?.(file);
}

function isPlaceable(file: File): boolean {
  const kind: FileKind | null = fileKindOf(file);
  return !!kind && !!placeHandlers[kind];
}
