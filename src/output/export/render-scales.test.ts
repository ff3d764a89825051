import { afterEach, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { parseRange } from '../../base/page-range';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { exportFormats, type FormatOptions } from '../../io/exporters';
import type { App } from '../../shell/app/app';
import { renderScales } from './render-scales';
import { DEVICE_SCALES, type ExportScale } from './scales';

afterEach(() => exportFormats.clear());

test('ranges name pages', () => {
  expect(parseRange('1-3, 5', 6)).toEqual([0, 1, 2, 4]);
  expect(parseRange('3-1', 6)).toEqual([0, 1, 2]);
  expect(parseRange(' 2;2 6 ', 6)).toEqual([1, 5]);
  for (const text of ['', ' ', '0', '7', '5-7', '1 - 3', 'a', '1,a', '1-'])
    expect(parseRange(text, 6), text).toBe(null);
});

test('files are named after the thing, its scale and their folder', async () => {
  const asked: FormatOptions[] = [];
  for (const format of ['png', 'jpeg'])
    exportFormats.set(format, {
      label: format,
      ext: format === 'png' ? 'png' : 'jpg',
      mime: '',
      render: async (_, __, region, options) => {
        asked.push({ format, ...region, ...options });
        return new Blob();
      },
    });
  const prefs = new Preferences(null);
  prefs.set('io.opts.svg', { minify: true });
  const svg = vi.fn(async () => '<svg/>');
  const app = { exporters: { svg }, prefs } as unknown as App;
  const editor = new Editor(drawing(), prefs);
  const icon = { name: 'Icon/1', region: { artboard: 0 }, rect: editor.doc.artboards[0] };
  const names = async (scales: readonly ExportScale[], options?: Parameters<typeof renderScales>[4]) =>
    (await renderScales(app, editor, [icon], scales, options)).map(({ name }) => name);
  expect(await names(DEVICE_SCALES.ios, { prefix: 'app-' })).toEqual([
    'app-Icon-1.png',
    'app-Icon-1@2x.png',
    'app-Icon-1@3x.png',
  ]);
  const mixed = [
    { scale: 1.5, suffix: '/../x', format: 'jpg50' },
    { scale: 2, suffix: '', format: 'svg' },
  ];
  expect(await names(mixed, { subfolders: true })).toEqual(['1.5x/Icon-1-..-x.jpg', 'SVG/Icon-1.svg']);
  expect(svg).toHaveBeenLastCalledWith(editor, expect.objectContaining({ minify: true, unit: undefined }));
  // Windows and macOS ignore case in file names.
  const alike = ['-a', '-A'].map(suffix => ({ scale: 2, suffix, format: 'svg' }));
  expect(await names(alike)).toEqual(['Icon-1-a.svg', 'Icon-1-A-2.svg']);
  expect(svg).toHaveBeenLastCalledWith(editor, expect.objectContaining({ fileName: 'Icon-1-A-2' }));
  expect(asked.slice(2)).toEqual([
    { format: 'png', artboard: 0, scale: 3, background: 'transparent', title: 'Icon/1' },
    { format: 'jpeg', artboard: 0, scale: 1.5, quality: 0.5, background: 'transparent', title: 'Icon/1' },
  ]);
  // Images of artwork start at whole pixels.
  const rect = { x: 0.5, y: 10, w: 23.2, h: 24 };
  await renderScales(app, editor, [{ name: 'Bell', region: { rect, ids: ['a'] }, rect }], DEVICE_SCALES.ios);
  expect(asked.at(-1)).toMatchObject({ rect: { x: 0, y: 10, w: 24, h: 24 }, ids: ['a'] });
});
