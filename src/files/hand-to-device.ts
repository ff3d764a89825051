import { buildElement } from '../shell/ui/build-element';

/**
 * Gives a finished file to the user's device: through the Android host, whose answer is awaited, else as a
 * download of the browser.
 */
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
  // The browser may still be reading when the click returns.
  setTimeout(() => URL.revokeObjectURL(href), releaseAfter);
}
