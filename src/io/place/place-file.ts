import { isCanceled, type OnProgress } from '../../base/long-work';
import { newId } from '../../core/document/ids';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { type FileFormat, fileFormats, formatOfFile } from '../../files/file-formats';
import { fileBaseName } from '../../files/format/file-names';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import type { PlaceOptions } from '../importers';
import { placeTargetLayer } from './place-target';

/**
 * Places a file into a document and returns the id of the new object, which is named after the file unless
 * the options name it. Errors are shown to the user and return null. Only throws if the signal aborts.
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
    return await format.place(app, editor, file, { name: fileBaseName(file.name), ...options });
  } catch (error) {
    if (isCanceled(error)) throw error;
    const { message = 'It could not be placed.' } = error as Partial<Error>;
    app.notify(file.name ? `${file.name}: ${message}` : message, { error: true });
    return null;
  }
}

export const placeableFormats = (): FileFormat[] => fileFormats.filter(({ place }) => place);

/** Returns a list of all formats that can be placed, for messages. */
function placeableNames(): string {
  const names = placeableFormats().map(({ name }) => name);
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} or ${names.at(-1)}` : names.join();
}

/** Returns the files that can be placed. */
export async function placeableOf(files: readonly File[]): Promise<File[]> {
  const formats = await Promise.all(files.map(formatOfFile));
  return files.filter((_, i) => formats[i]?.place);
}

/**
 * Places files as one undo step, each offset by `distance` points, and returns their ids. This may take a
 * while, in which the user can go on working: the current tool's action is only finished at the start, and
 * the new objects are only selected if the selection hasn't changed since. If the user cancels, files that
 * are already placed stay.
 */
export async function placeFiles(
  app: App,
  editor: Editor,
  files: readonly File[],
  { x, y }: Point,
  distance: number,
  options: PlaceOptions = {},
): Promise<string[]> {
  // Show the message about locked layers once and not for each file.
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
  // Drawings show their own progress, and may open a dialog first.
  if (formats.every(format => format?.group === 'Images'))
    await runWithProgress(app, files.length > 1 ? 'Placing images' : 'Placing image', placeAll);
  else await placeAll();
  if (placed.length && editor.selectionChanges === selectionChanges) {
    editor.select(placed);
    editor.doc.continueStep(step);
  }
  return placed;
}
