import type { App } from '../shell/app/app';
import './canvas-drop.css';
import { type FileKind, fileKindOf } from './file-kinds';
import { placeHandlers } from './importers';
import { placeFile } from './place-file';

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
    void placeAll(app, files, app.eventToDoc(event));
  });
}

async function placeAll(app: App, files: readonly File[], { x, y }: { x: number; y: number }): Promise<void> {
  const editor = app.editor!;
  const placed: string[] = [];
  let moved = 0;
  for (const file of files) {
    if (fileKindOf(file) === 'document') {
      await app.openFileBlob?.(file);
      continue;
    }
    const id = await placeFile(app, editor, file, { point: { x: x + moved, y: y + moved }, select: false });
    if (id) placed.push(id);
    moved += STEP;
  }
  if (placed.length && app.editor === editor) editor.select(placed);
}

function isPlaceable(file: File): boolean {
  const kind: FileKind | null = fileKindOf(file);
  return !!kind && !!placeHandlers[kind];
}
