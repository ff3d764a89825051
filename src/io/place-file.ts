import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { fileKindOf } from './file-kinds';
import { type PlaceOptions, placeHandlers } from './importers';

/**
 * Places a file into a document and answers the id of the new object. What goes wrong is shown to the user, and the
 * answer is null.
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
    const formats = 'Use SVG, PDF, EPS, DXF, PNG, JPEG, WebP, GIF, TIFF, BMP or PSD.';
    const name = file.name || 'This file';
    app.notify(`${name} is not a format that can be placed. ${formats}`, { error: true });
    return null;
  }
  try {
    return await place(app, editor, file, options);
  } catch (error) {
    const { message } = error as Partial<Error>;
    app.notify(message || `Could not place ${file.name || 'the file'}.`, { error: true });
    return null;
  }
}
