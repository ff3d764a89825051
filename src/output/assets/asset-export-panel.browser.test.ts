/*
 * Drives the asset export panel in a browser with clicks and keys and checks the document, the
 * tiles and the caught downloads. Each test starts with a fresh app and two rectangles, Sun and
 * Moon, that are selected and collected as separate assets.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import { installIO } from '../../io/install';
import type { App } from '../../shell/app/app';
import { exportAssetsOf } from './assets';
import { installAssetExport } from './install';

let app: App;
let editor: Editor;
let files: Map<string, Blob>;

beforeEach(async () => {
  app = await openApp(each => {
    installIO(each);
    installAssetExport(each);
  });
  files = catchDownloads();
  const red = { type: 'solid', color: '#ff0000' } as const;
  editor = app.addDocument(
    drawing(
      rectPath('a', 10, 10, 20, 10, { name: 'Sun', fill: red }),
      rectPath('b', 50, 10, 20, 10, { name: 'Moon' }),
    ),
  );
  editor.select(['a', 'b']);
  await app.commands.run('assetExport.multiple');
});
afterEach(() => {
  vi.restoreAllMocks();
  app.destroy();
});

const tile = (name: string) => page.getByRole('option', { name, exact: true });
const names = () => exportAssetsOf(editor.doc).map(({ name }) => name);
const picture = (name: string) => tile(name).element().querySelector('img')!;

test('tiles are selected, renamed and removed, by mouse and keyboard', async () => {
  await userEvent.click(tile('Sun'));
  await expect.element(page.getByRole('button', { name: 'Export 1 Selected...' })).toBeEnabled();
  await userEvent.keyboard('{F2}Star{Enter}');
  expect(names()).toEqual(['Star', 'Moon']);
  await expect.element(tile('Star')).toBeVisible();
  // The arrow moves on to Moon and Shift+Enter adds it to the selection. Delete then removes only
  // the focused tile although two are selected, and the object b stays in the document.
  await userEvent.keyboard('{ArrowRight}{Shift>}{Enter}{/Shift}');
  await expect.element(page.getByRole('button', { name: 'Export 2 Selected...' })).toBeVisible();
  await userEvent.keyboard('{Delete}');
  expect([names(), editor.doc.has('b')]).toEqual([['Star'], true]);
  await userEvent.click(tile('Star'));
  expect(tile('Star')).toHaveAttribute('aria-selected', 'true');
  await userEvent.click(tile('Star'));
  expect(tile('Star')).toHaveAttribute('aria-selected', 'false');
  // Deleting the object leaves its asset in the list, marked by the name of the tile.
  editor.doc.transact('Delete', () => editor.doc.remove('a'));
  await expect.element(tile('Star (artwork deleted)')).toBeVisible();
});

test('pictures follow their own artwork only', async () => {
  await vi.waitFor(() =>
    expect([picture('Sun').src, picture('Moon').src]).toEqual([
      expect.stringContaining('blob:'),
      expect.stringContaining('blob:'),
    ]),
  );
  // The blob URLs stand for the rendered previews: a new src for Sun means a new picture, the same
  // src for Moon that its picture was left alone.
  const [sun, moon] = [picture('Sun').src, picture('Moon').src];
  editor.doc.transact('Paint', () => editor.doc.update('a', { opacity: 0.5 }));
  await vi.waitFor(() => expect(picture('Sun').src).not.toBe(sun));
  expect(picture('Moon').src).toBe(moon);
});

test('every asset is written in every scale, alone and named safely', async () => {
  await userEvent.click(page.getByRole('button', { name: 'Add Scale' }));
  expect(editor.doc.root.assetExportSettings?.[1]).toEqual({ scale: 1.5, suffix: '@1.5x', format: 'png' });
  // The slashes would make a path out of the file name. Each becomes a hyphen, so Sun/../../x
  // turns into Sun-..-..-x.
  await userEvent.fill(page.getByLabelText('Suffix 2'), '/../../x');
  await userEvent.selectOptions(page.getByLabelText('Format 2'), 'JPEG');
  await userEvent.click(page.getByLabelText('Zip several files'));
  await userEvent.click(page.getByRole('button', { name: 'Export All...' }));
  // Two assets in two scales give four files, which arrive singly because zipping was switched
  // off.
  await vi.waitFor(() => expect(files.size).toBe(4));
  expect([...files.keys()]).toEqual(['Sun.png', 'Sun-..-..-x.jpg', 'Moon.png', 'Moon-..-..-x.jpg']);
  const { width, height } = await createImageBitmap(files.get('Sun-..-..-x.jpg')!);
  // Sun is 20 by 10, so scale 1.5 gives 30 by 15. The picture covers Sun's own bounds and not the
  // space up to Moon.
  expect([width, height]).toEqual([30, 15]);
});
