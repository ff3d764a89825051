import { buildElement } from '../shell/ui/build-element';

/** Saves a file on the user's device: in the Android app, or as a browser download. */
export async function handToDevice(data: Blob, name: string, releaseAfter = 30_000): Promise<void> {
  if (globalThis.FabrioHost) {
    await TessaryNative?.exportBlob(data, name);
    return;
  }
  const href = URL.createObjectURL(data);
  const link = buildElement('a', { href, download: name, rel: 'noopener', hidden: true });
  document.body.append(link);
  link.click();
  link.remove();
  // The browser may still be reading the file when `click` returns.
  setTimeout(() => URL.revokeObjectURL(href), releaseAfter);
}
