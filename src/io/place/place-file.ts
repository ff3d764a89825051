import { isCancelled, type OnProgress } from '../../base/long-work';
import { newId } from '../../core/document/ids';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { type FileFormat, fileFormats, formatOfFile } from '../../files/file-formats';
import { stemOf } from '../../files/format/file-names';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import type { PlaceOptions } from '../importers';
import { placeTargetLayer } from './place-target';

/**
 * Places a file into a document and answers the id of the new object, which is called after the file unless the options
 * name it. What goes wrong is shown to the user, and the answer is null; only cancelling by the signal fails.
 */
export async function placeFile(
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions = {},
): Promise<string | null> {
  const format = await formatOfFile(file);
  if (!format?.place) {
    const name = file.name || 'This file';
    const { instead = `Use ${placeableNames()}.` } = format ?? {};
    app.notify(`${name} is not a format that can be placed. ${instead}`, { error: true });
    return null;
  }
  try {
    return await format.place(app, editor, file, { name: stemOf(file.name), ...options });
  } catch (error) {
    if (isCancelled(error)) throw error;
    const { message = 'It could not be placed.' } = error as Partial<Error>;
    app.notify(file.name ? `${file.name}: ${message}` : message, { error: true });
    return null;
  }
}

export const placeableFormats = (): FileFormat[] => fileFormats.filter(({ place }) => place);

/** The names of all formats that can be placed, in words. */
function placeableNames(): string {
  const names = placeableFormats().map(({ name }) => name);
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} or ${names.at(-1)}` : names.join();
}

/** Those of the files that can be placed. */
export async function placeableOf(files: readonly File[]): Promise<File[]> {
  const formats = await Promise.all(files.map(formatOfFile));
  return files.filter((_, i) => formats[i]?.place);
}

/**
 * Places files one after the other as one undo step, each `distance` points further right and down, and answers their
 * ids. They may take a while, in which people go on working: what the hand does is only ended at the beginning, and they
 * are selected together unless something else was selected meanwhile. Those that were placed before somebody cancels stay.
 */
export async function placeFiles(
  app: App,
  editor: Editor,
  files: readonly File[],
  { x, y }: Point,
  distance: number,
  options: PlaceOptions = {},
): Promise<string[]> {
  // Where all layers are locked, people hear it once and not for each file.
  const formats = await Promise.all(files.map(formatOfFile));
  if (formats.some(format => format?.place) && !placeTargetLayer(app, editor)) return [];
  if (app.editor === editor) app.tool?.commit();
  const { selectionChanges } = editor;
  const step = newId('placing');
  const placed: string[] = [];
  const placeAll = async (onProgress?: OnProgress, signal?: AbortSignal) => {
    for (const [i, file] of files.entries()) {
      if (!app.editors.includes(editor)) break;
      const point = { x: x + i * distance, y: y + i * distance };
      const id = await placeFile(app, editor, file, { ...options, point, step, select: false, signal });
      if (id) placed.push(id);
      onProgress?.((i + 1) / files.length);
    }
  };
  // Drawings show by themselves how far each is, and may ask something first.
  if (formats.every(format => format?.group === 'Images'))
    await runWithProgress(app, files.length > 1 ? 'Placing images' : 'Placing image', placeAll);
  else await placeAll();
  if (placed.length && editor.selectionChanges === selectionChanges) {
    editor.select(placed);
    editor.doc.continueStep(step);
  }
  return placed;
}
