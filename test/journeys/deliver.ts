import { buffer } from 'node:stream/consumers';
import { inflateRawSync } from 'node:zlib';
import type { Page } from 'playwright';
import type { Person } from './person';

/** Exports the artwork in a format, with one of its options set by label and value, and answers the file. */
export async function exportAs(
  { page, choose, answer }: Person,
  format: string,
  name: string,
  option?: readonly [label: string, value: string],
): Promise<Buffer> {
  const dialog = page.getByRole('dialog').last();
  await choose('File', 'Export', 'Export As...');
  await dialog.getByLabel('File name').fill(name);
  await dialog.getByLabel('Format').selectOption(format);
  await answer('Export');
  if (option) await dialog.getByLabel(option[0], { exact: true }).selectOption(option[1]);
  const download = page.waitForEvent('download');
  await answer('OK');
  return buffer(await (await download).createReadStream());
}

/** The files of the archive that is downloaded after an action, by their paths in it. */
export async function archiveAfter(page: Page, act: () => Promise<unknown>): Promise<Map<string, Buffer>> {
  const download = page.waitForEvent('download');
  await act();
  return unpacked(await buffer(await (await download).createReadStream()));
}

/** The files of an archive, by their paths in it. */
export function unpacked(archive: Buffer): Map<string, Buffer> {
  const files = new Map<string, Buffer>();
  for (let at = 0; archive.readUInt32LE(at) === 0x04034b50; ) {
    const start = at + 30 + archive.readUInt16LE(at + 26);
    const end = start + archive.readUInt32LE(at + 18);
    const stored = archive.subarray(start, end);
    const name = archive.toString('utf8', at + 30, start);
    files.set(name, archive.readUInt16LE(at + 8) ? inflateRawSync(stored) : stored);
    at = end;
  }
  return files;
}

export interface Likeness {
  /** The share of the pixels that differ. */
  unlike: number;
  /** The share that isn't paper. */
  painted: number;
}

/** Compares two pictures as the browser shows them. */
export function likeness(page: Page, a: [type: string, file: Buffer], b: typeof a): Promise<Likeness> {
  return page.evaluate(
    compare,
    [a, b].map(([type, file]) => `data:image/${type};base64,${file.toString('base64')}`),
  );
}

/** Runs in the page. */
async function compare(addresses: string[]): Promise<Likeness> {
  const images = await Promise.all(
    addresses.map(async src => {
      const image = Object.assign(new Image(), { src });
      await image.decode();
      return image;
    }),
  );
  // A picture without a size of its own is as large as the other one.
  const [{ naturalWidth: width, naturalHeight: height }] = images;
  const [a, b] = images.map(image => {
    const context = new OffscreenCanvas(width, height).getContext('2d')!;
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
    context.drawImage(image, 0, 0, width, height);
    return context.getImageData(0, 0, width, height).data;
  });
  const share = (test: (i: number) => boolean) =>
    a.filter((_, i) => i % 4 === 0 && test(i)).length / (a.length / 4);
  return { unlike: share(i => Math.abs(a[i] - b[i]) > 64), painted: share(i => a[i] < 128) };
}
