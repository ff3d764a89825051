/*
 * Runs the opening and placing of PDF files through a running app, with its dialogs answered as a
 * user would. The files are either written by the program's own writer or put together from raw
 * PDF syntax, and the results are read from the imported document, the editor or the dialog. A
 * call that asks something is started without awaiting it, the dialogs are answered, and only then
 * is its promise awaited. A fresh app and document are made before each test and the app is
 * destroyed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createText } from '../../core/document/create-node';
import { textNodes } from '../../core/document/document-view';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { Editor } from '../../core/editor/editor';
import { textShapes } from '../../core/text/text-outlines';
import type { App } from '../../shell/app/app';
import { installIO } from '../install';
import { shapesOfTexts } from '../text-outlines';
import { openPdf, placePdf } from './open-pdf';
import { importPdfPages } from './read/import-pages';
import { pdfFile, pdfStream } from './read/test-file';
import { writePdfDocument } from './write/write-pdf-document';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(installIO);
  editor = app.newDocument({ width: 800, height: 600 });
});
afterEach(() => app.destroy());

/**
 * Three pages side by side, starting at x 0, 100 and 200. They are the areas of a drawing that the
 * writer turns into pages.
 */
const pages = [0, 1, 2].map(i => ({ x: 100 * i, y: 0, w: 100, h: 50 }));

const dialogText = () => topDialog()?.textContent ?? '';
const field = <E extends HTMLElement>(selector: string) => topDialog()!.querySelector<E>(selector)!;
/**
 * Setting a value by script fires no event, so the change event is sent by hand. It bubbles so
 * that listeners on elements around the input get it as well.
 */
function enter(selector: string, value: string): void {
  const input = field<HTMLInputElement | HTMLSelectElement>(selector);
  input.focus();
  input.value = value;
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

test('a file asks for its password, then for its pages', async () => {
  const doc = drawing(rectPath('a', 110, 10, 20, 20));
  const { bytes } = await writePdfDocument(doc, pages, { security: { userPassword: 'open' } });
  // Awaiting here would block the test, because the promise settles only after the dialogs below
  // are answered.
  const opening = openPdf(app, bytes, 'Plans.pdf');
  await vi.waitFor(() => expect(dialogText()).toContain('This PDF is protected.'));
  enter('input[type=password]', 'wrong');
  await pressInDialog('Open');
  // A wrong password keeps the dialog open, so the next one goes into the same field.
  expect(dialogText()).toContain('That password is not correct. Try again.');
  enter('input[type=password]', 'open');
  await pressInDialog('Open');

  await vi.waitFor(() => expect(dialogText()).toContain('Page 1 of 3'));
  // Page 4 lies just past the end of the file, so the dialog must stay and explain the range.
  enter('.pdf-range', '4');
  await pressInDialog('Open');
  expect(dialogText()).toContain('Enter page numbers between 1 and 3, like 1-3, 5.');
  enter('.pdf-range', '3, 2');
  await pressInDialog('Open');
  const opened = (await opening)!;
  // The range was entered as 3, 2, yet the pages arrive in the order of the file. The second
  // artboard starts at 136, which is the width of 100 plus a gap of 36.
  expect(opened.artboards).toMatchObject([
    { name: 'Page 2', x: 0, w: 100 },
    { name: 'Page 3', x: 136, w: 100 },
  ]);
});

test('a page is placed as it is cut, which the preview shows on turned pages, too', async () => {
  // The second kid makes this a file of two pages, without which the placed name would carry no
  // page number.
  const file = pdfFile('0 0 200 100 re f', {
    page: '/Rotate 90 /TrimBox [0 0 100 100]',
    objects: { 2: '<< /Kids [3 0 R 10 0 R] >>', 10: '<< /Type /Page >>' },
  });
  const placing = placePdf(app, editor, new File([file], 'Scan.pdf'), { name: 'Scan' });
  await vi.waitFor(() => expect(topDialog()?.querySelector('.pdf-sheet canvas')).toBeTruthy());
  enter('select', 'trim');
  expect(dialogText()).toContain('Placed area 100 pt x 100 pt.');
  // On a page that is rotated clockwise, the left half becomes the upper half.
  const { left, top, width, height } = field('.pdf-crop').style;
  // The trim box takes half of the page's long side and all of its short one. Once turned, the
  // long side is the height, so the crop is 100% wide and 50% high.
  expect([left, top, width, height]).toEqual(['0%', '0%', '100%', '50%']);
  await pressInDialog('Place');
  const id = (await placing)!;
  // The given name equals the file's base name, so the page number is added to it.
  expect(editor.doc.get(id)).toMatchObject({ type: 'group', clip: true, name: 'Scan (page 1)' });
  expect(app.prefs.get('interop.pdfPlace').crop).toBe('trim');
  // A single undo has to take away the whole placed group.
  await app.commands.run('edit.undo');
  expect(editor.doc.get(id)).toBeUndefined();
});

test('a single page opens without a question; other files are refused', async () => {
  expect((await openPdf(app, pdfFile('0 0 9 9 re f'), 'Logo.pdf'))?.name).toBe('Logo');
  // 99 zero bytes don't begin like a PDF file, whatever the name says.
  await expect(openPdf(app, new Uint8Array(99), 'Old.ai')).rejects.toThrow('"Old.ai" is not a PDF file.');
});

test('words keep their widths though a mask or a tile is drawn after them', async () => {
  // Each -200 in the array widens a gap by 200 / 1000 of the font size, so 4 units at size 20 and
  // 12 over the three gaps. The soft mask and the rectangle follow the text to show that they
  // don't disturb its measured width.
  const file = pdfFile('BT /H 20 Tf 10 50 Td [(w) -200 (i) -200 (d) -200 (e)] TJ ET /M gs 0 0 9 9 re f', {
    resources:
      '/Font << /H << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> ' +
      '/ExtGState << /M << /SMask << /S /Luminosity /G 10 0 R >> >> >>',
    objects: { 10: pdfStream('/Subtype /Form /BBox [0 0 9 9]', '1 g 0 0 5 5 re f') },
  });
  const [text] = textNodes(await importPdfPages(file, { families: ['Roboto'], textMode: 'text' }));
  // If the node were no text, the expression would be false and the comparison would fail.
  expect(text.type === 'text' && text.runs?.[0].horizontalScale).toBeGreaterThan(110);
});

test('a text of its own file opens with its ligatures, which letters lose that are spaced', async () => {
  const char = { ...CHAR_DEFAULTS, fontFamily: 'Source Serif 4' };
  const doc = drawing(createText('Office staff fjord', 10, 30, { char }));
  const texts = await shapesOfTexts(doc, textShapes, { ids: ['layer'] });
  const { bytes } = await writePdfDocument(doc, pages, { texts });
  const [text] = textNodes(await importPdfPages(bytes, { families: ['Source Serif 4'] }));
  expect(text).toMatchObject({ text: 'Office staff fjord', char });
  // No runs means that no letters needed formatting of their own, so the text came back in one
  // style.
  expect(text.runs).toBeUndefined();
});
