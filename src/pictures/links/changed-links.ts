import type { Editor } from '../../core/editor/editor';
import { toMilliseconds } from '../../files/store/storage-backend';
import { isNotFoundError } from '../../files/store/storage-errors';
import type { App } from '../../shell/app/app';
import { type FoundLinks, imageNodes } from './image-links';
import { atLinkedPath, linkSourceOf } from './linked-file';

/** Tolerance in milliseconds, since clocks and file systems differ slightly. */
const SLACK = 1000;

/** Finds the images whose files have changed since they were read, and those whose files are missing. */
export async function findChangedLinks(app: App, editor: Editor): Promise<FoundLinks> {
  const source = linkSourceOf(app, editor);
  const found = new Map<string, 'modified' | 'missing'>();
  const written = new Map<string, Promise<number | 'missing'>>();
  const writtenAt = (path: string) =>
    atLinkedPath(source, path, async place => {
      const item = await app.cirrane!.fs.stat(place);
      return toMilliseconds(Number(item.modified ?? (item as { mtime?: number }).mtime ?? 0));
    }).catch(error => (isNotFoundError(error) ? 'missing' : 0));
  await Promise.all(
    imageNodes(editor.doc).map(async ({ id, link }) => {
      if (!link?.path) return;
      if (!written.has(link.path)) written.set(link.path, writtenAt(link.path));
      const time = await written.get(link.path)!;
      if (time === 'missing') found.set(id, 'missing');
      else if (link.modified && time > link.modified + SLACK) found.set(id, 'modified');
    }),
  );
  return found;
}
