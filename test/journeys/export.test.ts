import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { home, type Person, sitDown } from './person';

let person: Person;

beforeEach(async () => {
  person = await sitDown();
});
afterEach(() => person.leave());

it('a drawing leaves the program as files that look the same elsewhere', async () => {
  const { page, choose, press, answer } = person;
  const dialog = page.getByRole('dialog').last();
  await page.getByRole('button', { name: /^Letter/ }).click();
  // Fill and stroke change places: the ellipse is black.
  await press('Shift+X', 'l');
  await person.drag(420, 150, 620, 300);
  await press('t');
  await person.click(450, 450);
  await page.keyboard.type('Low tide');
  await press('Escape');

  const exportAs = async (format: string, name: string, option: [label: string, value: string]) => {
    await choose('File', 'Export', 'Export As...');
    await dialog.getByLabel('File name').fill(name);
    await dialog.getByLabel('Format').selectOption(format);
    await answer('Export');
    await dialog.getByLabel(option[0], { exact: true }).selectOption(option[1]);
    const download = page.waitForEvent('download');
    await answer('OK');
    return buffer(await (await download).createReadStream());
  };
  const png = await exportAs('png', 'Tide', ['Background', '#ffffff']);
  const svg = await exportAs('svg', 'Tide', ['Font', 'outlines']);
  expect(svg.toString()).not.toContain('<text');
  const difference = await page.evaluate(unlikeness, [
    `data:image/png;base64,${png.toString('base64')}`,
    `data:image/svg+xml;base64,${svg.toString('base64')}`,
  ]);
  expect(difference.unlike).toBeLessThan(0.001);
  expect(difference.painted).toBeGreaterThan(0.05);

  // Into the folder of the user's files, where one can be picked.
  await press('Control+a');
  await choose('File', 'Export Selection...');
  await dialog.getByRole('button', { name: 'iOS' }).click();
  await dialog.getByLabel('Save as one ZIP file').uncheck();
  await dialog.getByLabel('Your files').check();
  await answer('Export Asset');
  await answer('Choose');
  await page.getByText('Saved 3 files to').waitFor();
  const folders = await readdir(home.folder, { recursive: true });
  expect(folders.filter(name => name.endsWith('.png')).map(name => basename(name))).toEqual([
    ...['Asset 1.png', 'Asset 1@2x.png', 'Asset 1@3x.png'],
  ]);
});

/** Runs in the page: which share of the pixels differs between two pictures, and is painted at all. */
async function unlikeness(addresses: string[]): Promise<{ unlike: number; painted: number }> {
  const [a, b] = await Promise.all(
    addresses.map(async address => {
      const image = new Image();
      image.src = address;
      await image.decode();
      const context = new OffscreenCanvas(image.naturalWidth, image.naturalHeight).getContext('2d')!;
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, image.naturalWidth, image.naturalHeight);
      context.drawImage(image, 0, 0);
      return context.getImageData(0, 0, image.naturalWidth, image.naturalHeight).data;
    }),
  );
  const share = (test: (i: number) => boolean) =>
    a.filter((_, i) => i % 4 === 0 && test(i)).length / (a.length / 4);
  return { unlike: share(i => Math.abs(a[i] - b[i]) > 64), painted: share(i => a[i] < 128) };
}
