/*
 * Tests how documents are opened, reverted and listed, using a real app on top of a cloud held in
 * memory. Before each test a new cloud receives one serialized document at PLAN and a new app is
 * opened on it, so no test sees the editors or recent files of another. The tests call the file
 * service or run commands, answer the dialogs that appear, and then compare the editors, messages
 * and recent entries.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type MemoryCloud, memoryCloud } from '../../test/fixtures/memory-cloud';
import { drawLine, openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { plug } from '../base/plug';
import { Document } from '../core/document/document';
import type { App } from '../shell/app/app';
import { installHome } from '../shell/app/install';
import { openNewWindow } from '../shell/workspace/document-windows';
import { type FileFormat, fileFormats } from './file-formats';
import type { FileService } from './file-service';
import { serializeDocument } from './format/write-document';
import { installFiles } from './install';

/**
 * The start screen test relies on the parent folder in this path, which appears in a menu label.
 */
const PLAN = '/ann/Documents/Tessary/Plan.tessary';
let cloud: MemoryCloud;
let app: App;
let service: FileService;

beforeEach(async () => {
  cloud = memoryCloud();
  cloud.files.set(PLAN, new Blob([await serializeDocument(Document.create({ name: 'Plan' }))]));
  const install = (opened: App) => {
    installHome(opened);
    installFiles(opened);
  };
  app = await openApp(install, { sdk: cloud });
  service = app.files!.service;
});

afterEach(() => app.destroy());

const open = (name: string, text: string) => service.openFileBlob(new File([text], name));
/** Waits for a message, takes note of it and closes it. */
async function message(work: Promise<unknown>): Promise<string> {
  await vi.waitFor(() => expect(topDialog()).toBeTruthy());
  const text = topDialog()!.querySelector('.dialog-body')!.textContent;
  await pressInDialog('OK');
  expect(await work).toBeFalsy();
  return text;
}

describe('opening', () => {
  it('shows a file that is open already', async () => {
    const first = await service.openPath(PLAN);
    const second = app.newDocument();
    expect(app.editor).toBe(second);
    // The same editor object must come back and become active. The count stays at 2, and the
    // recent list holds one entry although the path was opened twice.
    expect(await service.openPath(PLAN)).toBe(first);
    expect([app.editor === first, app.editors.length]).toEqual([true, 2]);
    expect(app.files!.recent.list()).toMatchObject([{ path: PLAN }]);
  });

  it('asks for files at once, also while the program is still loading: browsers forget a press', async () => {
    let arrive = () => {};
    // Stays pending until arrive is called, which keeps the app in its loading state for as long
    // as the test needs.
    const rest = new Promise<void>(resolve => {
      arrive = resolve;
    });
    Object.assign(app, { isComplete: false, later: () => rest });
    const pick = vi.fn(async () => [{ path: PLAN, name: 'Plan.tessary' }]);
    cloud.ui = { ...cloud.ui, showOpenFilePicker: pick } as unknown as MemoryCloud['ui'];
    const opened = service.open();
    // Nothing is awaited between open() and this check, so the picker must have been called
    // synchronously. Waiting for the rest of the program first would fail here.
    expect(pick).toHaveBeenCalledOnce();
    arrive();
    expect((await opened)?.file?.name).toBe('Plan.tessary');
  });

  it('opens a file once for a double click', async () => {
    // Both calls start before either has finished, so the second can't simply find an open editor;
    // it has to end up with the result of the first.
    const [first, second] = await Promise.all([service.openPath(PLAN), service.openPath(PLAN)]);
    expect([first === second, app.editors.length]).toEqual([true, 1]);
  });

  it('forgets a recent file that is gone', async () => {
    await service.openPath(PLAN);
    // The document is closed first, since opening a path that is still open just shows its editor
    // and wouldn't notice the missing file.
    await app.closeDocument(app.editor);
    cloud.files.clear();
    const [entry] = app.files!.recent.list();
    expect(await message(service.openRecent(entry))).toBe(
      '"Plan.tessary" could not be found. It may have been moved, renamed or deleted.',
    );
    expect(app.files!.recent.list()).toEqual([]);
  });

  it('says why a file does not open', async () => {
    // Three different refusals: an unknown extension, a name without extension whose content fails
    // to parse as a document, and a CSV file, for which the message names the command to use
    // instead.
    expect(await message(open('notes.txt', 'Hello'))).toMatch(/^"notes.txt" is not a file Tessary can open/);
    expect(await message(open('notes', 'Hello'))).toMatch(/This file is not a Tessary document\.$/);
    expect(await message(open('a.csv', 'a,b'))).toMatch(/choose "Import Data Sets \(CSV\)\.\.\."/);
  });

  it('tells how much of a damaged file is missing', async () => {
    // The layer lists the children x and y, but neither has a node, which makes the 2 damaged
    // items of the message.
    const nodes = { root: { children: ['l'] }, l: { type: 'layer', children: ['x', 'y'] } };
    const editor = await open('old.tessary', JSON.stringify({ nodes }));
    expect(editor!.file).toMatchObject({ kind: 'import', format: 'native' });
    expect(app.toastHost.textContent).toBe('"old.tessary" had 2 damaged items, which were removed.');
  });

  it('imports what holds SVG under any name', async () => {
    const texts: string[] = [];
    const svg: FileFormat = {
      name: 'SVG',
      group: 'SVG',
      types: { 'image/svg+xml': ['.svg'] },
      open: async (_, bytes) => {
        texts.push(new TextDecoder().decode(bytes));
        return Document.create();
      },
    };
    app.own(plug(fileFormats, svg));
    // The name claims the native format while the content is SVG. The content decides: the plugged
    // format gets the bytes once, and the file keeps its name but counts as an import.
    const editor = await open('drawing.tessary', '<svg/>');
    expect([texts, editor!.file]).toEqual([
      ['<svg/>'],
      { kind: 'import', format: 'svg', name: 'drawing.tessary', path: null },
    ]);
  });
});

it('reverting brings the saved version back to the same tab and view', async () => {
  const editor = (await service.openPath(PLAN))!;
  // A second tab makes the position meaningful: the reverted document must return to index 0 of 2,
  // not to the end.
  app.newDocument();
  app.activate(editor);
  expect(service.canRevert(editor)).toBe(false);
  drawLine(editor);
  editor.view.set({ zoom: 3, panX: 7, panY: 9 });
  const reverting = app.commands.run('file.revert');
  await pressInDialog('Revert');
  const replacement = await reverting;
  expect([app.editors.indexOf(replacement as never), app.editors.length]).toEqual([0, 2]);
  expect(app.editor!.view).toMatchObject({ zoom: 3, panX: 7, panY: 9 });
  // The saved document has no leaves, so a count of 0 proves that the drawn line is gone.
  expect([app.editor!.doc.leaves().length, app.editor!.doc.dirty]).toEqual([0, false]);
});

it('reverting shows the saved version in all windows of a document', async () => {
  const editor = (await service.openPath(PLAN))!;
  editor.view.set({ zoom: 2 });
  // The second window has its own view but shares the document, so a line drawn in it makes both
  // dirty.
  const second = openNewWindow(app)!;
  second.view.set({ zoom: 5 });
  drawLine(second);
  const reverting = service.revert(second);
  await pressInDialog('Revert');
  expect(await reverting).toBe(app.editor);
  expect(app.editors.map(({ title, doc, view }) => [title, doc.dirty, view.zoom])).toEqual([
    ['Plan.tessary', false, 2],
    ['Plan.tessary:2', false, 5],
  ]);
  // Both windows must share one reverted document. Two equal copies would pass the check above,
  // but later edits would drift apart.
  expect(app.editors[0].doc).toBe(app.editors[1].doc);
});

it('the start screen lists stored documents and recent ones', async () => {
  await service.openPath(PLAN);
  app.showHome();
  await vi.waitFor(() =>
    expect(app.home.querySelector('[aria-label="Your files"] .file-name')?.textContent).toBe('Plan.tessary'),
  );
  // Opens the same bytes as a file of the same name in another folder. The menu then adds the
  // parent folder to both labels, newest first; the undefined label belongs to the item between
  // the files and the clear command.
  await service.openBytes(new Uint8Array(await cloud.files.get(PLAN)!.arrayBuffer()), {
    name: 'Plan.tessary',
    file: { kind: 'cirrane', path: '/ann/Work/Plan.tessary', name: 'Plan.tessary' },
  });
  expect(app.recentMenuItems!().map(item => item.label)).toEqual([
    'Plan.tessary (Work)',
    'Plan.tessary (Tessary)',
    undefined,
    'Clear Recent Files',
  ]);
});
