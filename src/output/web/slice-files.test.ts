/*
 * Checks how slices become files and a page, along with the helpers around that: boxes, links,
 * settings, sizes and the validation of loaded slices. The tests of files and pages call finished,
 * which puts slices on a small artboard, asks exportRows for the rows and pairs them with made-up
 * image results. So sliceFiles and slicesHtml run for real, while no slice is rendered or encoded.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { validateData } from '../../files/format/validate-data';
import { settingsFor } from './optimize-settings';
import { type SliceResult, sliceBox } from './optimize-slice';
import { exactSize } from './preview-panes';
import { exportRows, type FinishedSlices, sliceFiles } from './slice-files';
import { addSlices, type NewSlice } from './slices/slices';
import { isSafeLink } from './slices-html';

const image = (): SliceResult => ({
  blob: new Blob(['x']),
  extension: 'png',
  preview: null,
  palette: null,
});

/** The slices of a 100 × 50 point artboard, prepared for writing files. */
function finished(...slices: NewSlice[]): FinishedSlices {
  const doc = drawing();
  doc.transact('Set up', () => {
    doc.updateRoot({ artboards: [{ id: 'a', name: '', x: 0, y: 0, w: 100, h: 50 }], name: 'Poster' });
    addSlices(doc, slices);
  });
  const { area, rows } = exportRows(doc, 0)!;
  // A noImage slice gets a null blob, which makes sliceFiles skip its file and the page show its
  // text instead. For other rows the spread of false adds nothing.
  const results = new Map(
    rows.map(({ id, slice }) => [id, { ...image(), ...(slice?.type === 'noImage' && { blob: null }) }]),
  );
  return { doc, area, rows, results, scale: 1, base: 'Poster' };
}

const names = (slices: FinishedSlices) => sliceFiles(slices).map(({ name }) => name);
const pageOf = async (slices: FinishedSlices) => sliceFiles(slices).at(-1)!.blob.text();

test('a drawing without slices is one image; others come with their page', () => {
  expect(names(finished())).toEqual(['Poster.png']);
  const half = { y: 0, w: 50, h: 50, name: 'Logo' };
  expect(names(finished({ ...half, x: 0 }, { ...half, x: 50 }))).toEqual([
    'images/Logo.png',
    'images/Logo-2.png',
    'Poster.html',
  ]);
  // A single slice covers the artboard here, and its link alone is enough to need a page.
  expect(names(finished({ ...half, x: 0, w: 100, url: 'https://example.org' }))).toContain('Poster.html');
});

test('the page has the name of the files and the language of the texts', async () => {
  const slices = finished({ x: 0, y: 0, w: 50, h: 50, url: '#' });
  const { doc } = slices;
  expect(await pageOf(slices)).toMatch(/<html lang="en">[\s\S]*<title>Poster<\/title>/);
  // FinishedSlices holds only a view of the document, hence the cast for writing. The page is then
  // built again from the same object and sees the new text.
  (doc as Document).transact('Write', () => {
    const text = createText('Öffnungszeiten', 0, 0);
    (doc as Document).insert({ ...text, char: { ...text.char, language: 'de-CH' } }, 'layer');
  });
  expect(await pageOf(slices)).toMatch(/<html lang="de">/);
});

test('the page shows each slice in its place, with its link and texts', async () => {
  const page = await pageOf(
    finished(
      {
        x: 0,
        y: 0,
        w: 60,
        h: 50,
        name: '50% #1',
        url: 'https://example.org/?a&b',
        target: '_blank',
        alt: '"Sale"',
        message: '<b>',
      },
      { x: 60, y: 0, w: 40, h: 50, type: 'noImage', html: 'Salt & pepper', align: 'center', bg: 'red' },
    ),
  );
  // The percent sign, space and number sign of the name are encoded in the address: 50% #1 turns
  // into 50%25%20%231.
  expect(page).toContain(
    '<a class="cell" href="https://example.org/?a&amp;b" target="_blank" style="left:0px;top:0px;width:60px;height:50px">' +
      '<img src="images/50%25%20%231.png" width="60" height="50" alt="&quot;Sale&quot;" title="&lt;b&gt;"></a>',
  );
  expect(page).toContain(
    'style="left:60px;top:0px;width:40px;height:50px;background:#ff0000;' +
      'display:flex;justify-content:center;align-items:flex-start">Salt &amp; pepper</div>',
  );
});

test('documents from elsewhere bring neither scripts nor styles onto the page', async () => {
  const page = await pageOf(
    finished({
      x: 0,
      y: 0,
      w: 60,
      h: 50,
      url: ' java\nscript:alert(1)',
      bg: 'red;position:fixed',
    }),
  );
  // URL parsing drops the leading space and the line break, so the address counts as javascript:
  // and no link is written.
  expect(page).not.toMatch(/href|script|fixed/);
  const links = [
    'page.html',
    '//example.org',
    'mailto:a@b.c',
    'tel:123',
    'data:text/html,x',
    'file:///a',
    '',
  ];
  expect(links.map(isSafeLink)).toEqual([true, true, true, true, false, false, false]);

  const root = { id: 'root', type: 'root', children: [] };
  const good = { id: 's1', kind: 'user', name: 'A', type: 'image', x: 0, y: 0, w: 9, h: 9 };
  const slices = [good, { ...good, w: 'x' }, { id: 's2', kind: 'object', node: 'n', type: 7, url: {} }, null];
  const { data } = validateData({ format: 'tessary', version: 1, nodes: { root: { ...root, slices } } });
  // toMatchObject wants arrays of equal length, so the entry with a text as its width and the null
  // entry must be gone, while s2 stays with its type replaced by image.
  expect(data.nodes.get('root')).toMatchObject({
    slices: [good, { id: 's2', kind: 'object', node: 'n', name: '', type: 'image' }],
  });
});

test('neighbors meet at any scale', () => {
  const area = { x: 5, y: 0, w: 100, h: 50 };
  for (const scale of [1.5, 0.33, 0.1]) {
    // The shared edge lies 42 - 5 = 37 points into the area, at 55.5, 12.21 and 3.7 pixels for the
    // three scales. Both boxes must round it alike, or a gap or an overlap would show.
    const left = sliceBox(area, { x: 5, y: 0, w: 37, h: 50 }, scale);
    expect(left.x + left.w).toBe(sliceBox(area, { x: 42, y: 0, w: 63, h: 50 }, scale).x);
  }
});

test('settings are those of the slice, else the defaults, and always make sense', () => {
  const slice = { export: { format: 'gif', colors: 1000, matte: null } } as never;
  // 1000 colors are cut to 256 rather than replaced by the default of 64, and a null matte counts
  // as a choice. Quality is given by neither side and falls back to 80.
  expect(settingsFor({ slice }, { dither: 50, colors: 64 })).toMatchObject({
    format: 'gif',
    colors: 256,
    matte: null,
    dither: 50,
    quality: 80,
  });
  expect(settingsFor({ slice: null }, { format: 'exe', matte: 'url(x)' } as never)).toMatchObject({
    format: 'png24',
    matte: '#ffffff',
  });
});

test('sizes are told as exactly as limits are set', () => {
  expect([1023, 1024, 10_240, 1_048_576].map(exactSize)).toEqual([
    '1023 bytes',
    '1.0 KB',
    '10 KB',
    '1.00 MB',
  ]);
});
