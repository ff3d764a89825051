import { downloadBlob, safeFileName } from '../deliver-files';
import { pickWithInput } from '../pick-files';

/** Lets the user choose a text file. Returns null if the user cancels or the file can't be read. */
export async function pickTextFile(accept: string): Promise<{ name: string; text: string } | null> {
  const [file] = await pickWithInput(accept, { multiple: false });
  const text = await file?.text().catch(() => null);
  return file && text != null ? { name: file.name, text } : null;
}

/** Downloads the items of a library as a file that can be loaded in other documents. */
export function downloadLibraryFile(
  format: string,
  name: string,
  items: readonly unknown[],
  member = 'items',
): Promise<void> {
  const text = JSON.stringify({ format, version: 1, name, [member]: items }, null, 2);
  return downloadBlob(
    new Blob([text], { type: 'application/json' }),
    `${safeFileName(name, 'Library')}.json`,
  );
}
