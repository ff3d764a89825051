import { newId } from '../core/document/ids';
import type { Editor } from '../core/editor/editor';
import type { Point } from '../core/geometry/types';
import { stemOf } from '../files/format/file-names';
import { otherWayIn } from '../files/format/other-way-in';
import type { App } from '../shell/app/app';
import { fileKindOf } from './file-kinds';
import { placeTargetLayer } from './foreign/place-target';
import { type PlaceOptions, placeHandlers } from './importers';
import { placeableNames } from './placeable-formats';

/**
 * Places a file into a document and answers the id of the new object, which is called after the file unless the options
 * name it. What goes wrong is shown to the user, and the answer is null.
 */
export async function placeFile(
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions = {},
): Promise<string | null> {
  const kind = fileKindOf(file);
  const place = kind && placeHandlers[kind];
  if (!place) {
    const name = file.name || 'This file';
    const way = otherWayIn(file.name) || ` Use ${placeableNames()}.`;
    app.notify(`${name} is not a format that can be placed.${way}`, { error: true });
    return null;
  }
  try {
    return await place(app, editor, file, { name: stemOf(file.name), ...options });
  } catch (error) {
    const { message = 'It could not be placed.' } = error as Partial<Error>;
    app.notify(file.name ? `${file.name}: ${message}` : message, { error: true });
    return null;
  }
}

/** Whether the program can place a file, by its name and type. */
export function isPlaceable(file: File): boolean {
  const kind = fileKindOf(file);
  return !!kind && !!placeHandlers[kind];
}

/**
 * Places files one after the other as one undo step, each `distance` points further right and down, and answers their
 * ids. They may take a while, in which people go on working: what the hand does is only ended at the beginning, and they
 * are selected together unless something else was selected meanwhile.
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
  if (files.some(isPlaceable) && !placeTargetLayer(app, editor)) return [];
  if (app.editor === editor) app.tool?.commit();
  const { selectionChanges } = editor;
  const step = newId('placing');
  const placed: string[] = [];
  for (const [i, file] of files.entries()) {
    if (!app.editors.includes(editor)) break;
    const point = { x: x + i * distance, y: y + i * distance };
    const id = await placeFile(app, editor, file, { ...options, point, step, select: false });
    if (id) placed.push(id);
  }
  if (placed.length && editor.selectionChanges === selectionChanges) {
    editor.select(placed);
    editor.doc.continueStep(step);
  }
  return placed;
}
