import type { Editor } from '../../core/editor/editor';
import { toMilliseconds } from '../../files/store/storage-backend';
import type { App } from '../../shell/app/app';
import { imageNodes } from './image-links';
import { atLinkedPath, linkSourceOf } from './linked-file';

/** Disks and clocks may differ by so much without anything having been changed. */
const SLACK = 1000;

/** The ids of the images whose files were written after they had been taken from them. */
export async function findChangedLinks(app: App, editor: Editor): Promise<Set<string>> {
  const source = linkSourceOf(app, editor);
  const changed = new Set<string>();
  const written = new Map<string, Promise<number>>();
  const writtenAt = (path: string) =>
    atLinkedPath(source, path, async place => {
      const item = await app.cirrane!.fs.stat(place);
      return toMilliseconds(Number(item.modified ?? (item as { mtime?: number }).mtime ?? 0));
    }).catch(() => 0);
  await Promise.all(
    imageNodes(editor.doc).map(async ({ id, link }) => {
      if (!link?.path || !link.modified) return;
      if (!written.has(link.path)) written.set(link.path, writtenAt(link.path));
      if ((await written.get(link.path)!) > link.modified + SLACK) changed.add(id);
    }),
  );
  return changed;
}
