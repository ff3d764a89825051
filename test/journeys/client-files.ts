import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { home } from './person';

/** Puts a file that a client has sent where the user's own ones lie. */
export async function receive(name: string, file: Buffer | string): Promise<void> {
  const folder = join(home.folder, 'Documents/Tessary');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, name), file);
}

/** Answers the program with one of the user's files, be it asked for at once or only after where it lies. */
export async function pick(page: Page, name: string): Promise<void> {
  const file = page.getByRole('dialog').last().getByRole('button', { name });
  const source = page.getByRole('button', { name: 'From Your Files...' });
  await file.or(source).waitFor();
  if (await source.isVisible()) await source.click();
  await file.dblclick();
}

/** A photo of flat shapes, each given by a color and its corners, "x,y x,y x,y". */
export async function photo(
  page: Page,
  [width, height]: readonly [number, number],
  shapes: Record<string, string>,
): Promise<Buffer> {
  const address = await page.evaluate(
    ({ width, height, shapes }) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const context = canvas.getContext('2d')!;
      for (const [color, corners] of Object.entries(shapes)) {
        context.fillStyle = color;
        context.fill(new Path2D(`M${corners}z`));
      }
      return canvas.toDataURL('image/jpeg', 0.95);
    },
    { width, height, shapes },
  );
  return Buffer.from(address.split(',')[1], 'base64');
}
