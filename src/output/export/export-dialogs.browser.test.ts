import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Document } from '../../core/document/document';
import { renewals } from '../../core/document/documents-at-rest';
import type { Artboard } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { exportFormats } from '../../io/exporters';
import { installIO } from '../../io/install';
import { exportTiff, tiffOptions } from '../../io/pictures/tiff-export';
import type { App } from '../../shell/app/app';
import { closeOpenDialogs } from '../../shell/ui/dialogs';
import { formKit } from '../../shell/ui/form-kit';
import { epsOptions } from '../eps/eps-options';
import { installOutputCommands } from '../output-commands';
import { deliverExport } from './deliver-export';

let app: App;
let files: Map<string, Blob>;

beforeEach(async () => {
  app = await openApp(each => {
    installIO(each);
    installOutputCommands(each);
  });
  files = catchDownloads();
});
afterEach(async () => {
  await closeOpenDialogs();
  exportFormats.clear();
  vi.restoreAllMocks();
  app.destroy();
});

const board = (name: string, x: number): Artboard => ({ id: name, name, x, y: 0, w: 100, h: 50 });

/** Three adjacent artboards with a square on the first one. */
function threeBoards(): Document {
  const doc = drawing(rectPath('a', 10, 10, 20, 20, { name: 'Sun' }));
  doc.transact('Name', () => doc.updateRoot({ name: 'Cards.svg' }));
  doc.artboards.splice(0, 1, board('Front', 0), board('Back/Inside', 150), board('', 300));
  return doc;
}

const field = (label: string) => page.elementLocator(topDialog()!).getByLabelText(label, { exact: true });
const button = (name: string) => page.elementLocator(topDialog()!).getByRole('button', { name });
const errorText = () => topDialog()?.querySelector('[role=alert]')?.textContent;
const widthOf = async (name: string) => (await createImageBitmap(files.get(name)!)).width;

describe('Export As', () => {
  test('writes the chosen artboards, and remembers how', async () => {
    app.addDocument(threeBoards());
    const run = app.commands.run('file.exportAs');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('3 artboards in this document.'));
    await userEvent.fill(field('File name'), ' ');
    await pressInDialog('Export');
    expect(errorText()).toBe('Enter a file name.');
    await userEvent.fill(field('File name'), 'Card');
    await userEvent.selectOptions(field('Format'), 'PNG (png)');
    await userEvent.fill(field('Artboard range'), '1-4');
    await pressInDialog('Export');
    expect(errorText()).toBe('Enter artboard numbers between 1 and 3, like 1-3, 5.');
    await userEvent.fill(field('Artboard range'), '3, 2');
    await pressInDialog('Export');

    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('PNG Options'));
    await userEvent.selectOptions(field('Resolution'), 'Other');
    await userEvent.fill(field('Resolution in pixels per inch'), '5');
    await pressInDialog('OK');
    expect(errorText()).toBe('Enter a resolution between 10 and 2400 ppi.');
    await userEvent.fill(field('Resolution in pixels per inch'), '144');
    await pressInDialog('OK');
    await run;
    expect([...files.keys()]).toEqual(['Card-Artboard 3.png', 'Card-Back-Inside.png']);
    expect(await widthOf('Card-Back-Inside.png')).toBe(200);
    expect(app.prefs.get('io.exportAs')).toMatchObject({ format: 'png', useArtboards: true, range: 'range' });
    expect(app.prefs.get('io.opts.png')).toMatchObject({ ppi: 144, background: 'transparent' });
  });

  test('writes all artwork in one piece; nothing is left of an export that fails', async () => {
    const editor = app.addDocument(threeBoards());
    app.prefs.set('io.exportAs', { format: 'svg', useArtboards: false, range: 'all', dest: 'device' });
    const exportIt = async () => {
      const run = app.commands.run('file.exportAs');
      await pressInDialog('Export');
      await pressInDialog('OK');
      await run;
    };
    await exportIt();
    expect(await files.get('Cards.svg')!.text()).toContain('width="20pt" height="20pt" viewBox="0 0 20 20"');
    files.clear();
    editor.doc.transact('Hide', () => editor.doc.update('layer', { hidden: true }));
    const notify = vi.spyOn(app, 'notify');
    await exportIt();
    expect(notify).toHaveBeenLastCalledWith('There is no artwork to export.', { error: true });
    expect(files.size).toBe(0);
  });

  test('EPS and TIFF files have the inks of a document for the press, whatever was chosen for another', () => {
    const { doc } = app.addDocument(threeBoards());
    const colorMode = (chosen: string) => epsOptions(app, { colorMode: chosen }, formKit).read().colorMode;
    const tiffMode = (chosen: string) => tiffOptions(app, { mode: chosen }, formKit).read().mode;
    expect([colorMode('cmyk'), tiffMode('cmyk')]).toEqual(['rgb', 'rgb']);
    doc.transact('Mode', () => doc.updateRoot({ colorMode: 'CMYK' }));
    expect([colorMode('rgb'), tiffMode('rgb'), tiffMode('gray')]).toEqual(['cmyk', 'cmyk', 'gray']);
  });

  test('TIFF files show how far they are, and leave out what is not to be printed', async () => {
    const { doc } = app.addDocument(threeBoards());
    doc.transact('Guide', () => doc.update('layer', { print: false }));
    const shares: number[] = [];
    const options = { antialias: false, onProgress: (share: number) => shares.push(share) };
    const { size } = await exportTiff(app, app.editor!, { artboard: 0 }, options);
    expect(shares.at(-1)).toBe(1);
    doc.transact('Hide', () => doc.update('layer', { hidden: true }));
    expect((await exportTiff(app, app.editor!, { artboard: 0 }, { antialias: false })).size).toBe(size);
  });

  test('a format that has pages gets all artboards, one without options asks nothing', async () => {
    app.addDocument(threeBoards());
    const render = vi.fn(async () => Object.assign(new Blob(['x']), { fileExt: 'zip' }));
    exportFormats.set('book', { label: 'Book (book)', ext: 'book', mime: '', hasPages: true, render });
    app.prefs.set('io.exportAs', { format: 'book', useArtboards: true, range: 'all', dest: 'device' });
    const run = app.commands.run('file.exportAs');
    await pressInDialog('Export');
    await run;
    const { artboards } = app.editor!.doc;
    expect((render.mock.calls[0] as unknown[]).slice(2)).toEqual([
      { rects: artboards },
      expect.objectContaining({ title: 'Cards' }),
    ]);
    expect([...files.keys()]).toEqual(['Cards.zip']);
  });
});

describe('Export for Screens', () => {
  test('writes each chosen artboard in every scale', async () => {
    const { doc } = app.addDocument(threeBoards());
    const run = app.commands.run('file.exportScreens');
    await vi.waitFor(() => expect(topDialog()?.querySelectorAll('canvas')).toHaveLength(3));
    await userEvent.fill(field('Artboard range'), '2-3');
    await userEvent.fill(field('File name for Artboard 3'), 'Spine');
    await userEvent.click(button('Add Scale'));
    expect(document.activeElement).toBe(field('Scale 2').element());
    await userEvent.selectOptions(field('Scale 2'), '3x');
    expect(field('Suffix 2')).toHaveValue('@3x');
    await userEvent.fill(field('Suffix 1'), '-small');
    await userEvent.selectOptions(field('Scale 1'), '0.5x');
    expect(field('Suffix 1')).toHaveValue('-small');
    await userEvent.selectOptions(field('Format 2'), 'SVG');
    expect(field('Scale 2')).toHaveValue('1');
    expect(field('Suffix 2')).toHaveValue('');
    await userEvent.selectOptions(field('Format 2'), 'PNG');
    await userEvent.selectOptions(field('Scale 2'), '3x');
    await userEvent.click(field('Save as one ZIP file'));
    await pressInDialog('Export Artboard');
    await run;
    expect([...files.keys()]).toEqual([
      'Back-Inside-small.png',
      'Back-Inside@3x.png',
      'Spine-small.png',
      'Spine@3x.png',
    ]);
    expect([doc.artboards.map(({ name }) => name).at(-1), doc.undoLabel]).toEqual([
      'Spine',
      'Rename Artboards',
    ]);
    expect([await widthOf('Spine-small.png'), await widthOf('Spine@3x.png')]).toEqual([50, 300]);
  });

  test('files of a drawing that can only be looked at have other names, too', async () => {
    const { doc } = app.addDocument(threeBoards());
    doc.readOnly = true;
    const run = app.commands.run('file.exportScreens');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Include Bleed'));
    await userEvent.fill(field('Artboard range'), '1');
    await userEvent.fill(field('File name for Front'), 'Cover');
    await pressInDialog('Export Artboard');
    await run;
    expect([...files.keys(), doc.artboards[0].name]).toEqual(['Cover.png', 'Front']);
  });

  test('writes the selection under its name, or everything with its bleed', async () => {
    const editor = app.addDocument(threeBoards());
    expect(app.commands.isEnabled('file.exportSelection')).toBe(false);
    editor.select(['a']);
    let run = app.commands.run('file.exportSelection');
    await pressInDialog('Export Asset');
    await run;
    expect(await widthOf('Sun.png')).toBe(20);

    editor.doc.transact('Bleed', () =>
      editor.doc.updateRoot({ bleed: { top: 9, right: 9, bottom: 9, left: 9 } }),
    );
    run = app.commands.run('file.exportScreens');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Include Bleed'));
    await userEvent.click(button('None'));
    await pressInDialog('Export Artboard');
    expect(errorText()).toBe('Select at least one artboard.');
    await userEvent.click(field('Front'));
    await userEvent.click(field('Include Bleed'));
    await pressInDialog('Export Artboard');
    await run;
    expect(await widthOf('Front.png')).toBe(118);
  });
});

test('an export goes by what was selected when it began', async () => {
  const editor = app.addDocument(threeBoards());
  editor.select(['a']);
  const renew = async () => editor.select([]);
  renewals.add(renew);
  let selected: string[] = [];
  const make = async (still: Editor) => {
    selected = [...still.selection];
    return [];
  };
  await deliverExport(app, editor, make, { dest: 'device' }).finally(() => renewals.delete(renew));
  expect(selected).toEqual(['a']);
});
