/*
 * Tests saved versions and user templates in an app whose files are stored in an in-memory cloud,
 * made anew for each test. Files get there through the app's save command or by a direct write, as
 * from another person or program. Versions are read back from the store and compared by their
 * number of objects, so 3, 0 tells which contents were kept and in what order.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { type MemoryCloud, memoryCloud } from '../../../test/fixtures/memory-cloud';
import { drawLine, openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { deleteSelection } from '../../editing/operations/delete-selection';
import type { App } from '../../shell/app/app';
import { documentBytesWithThumbnail } from '../document-bytes';
import { serializeDocument } from '../format/write-document';
import { installFiles } from '../install';
import { newFromTemplate } from '../new-document/template-dialog';
import { makeMemoryBackend } from '../store/storage-backend';
import { installVersions } from './install';
import { versionKey } from './version-key';
import { VersionStore } from './version-store';

const PLAN = '/ann/Documents/Plan.tessary';
/**
 * The key depends on the kind and path alone, not on the name, so these two have to match the
 * opened file's binding.
 */
const KEY = versionKey({ kind: 'cirrane', path: PLAN, name: 'Plan.tessary' });
let cloud: MemoryCloud;
let app: App;

beforeEach(async () => {
  cloud = memoryCloud();
  app = await openApp(
    each => {
      installFiles(each);
      installVersions(each);
    },
    { sdk: cloud },
  );
});

async function openPlan(lines: number): Promise<Editor> {
  const doc = Document.create({ name: 'Plan' });
  const draft = app.addDocument(doc);
  for (let i = 0; i < lines; i++) drawLine(draft);
  // A direct write bypasses the save command, so this content isn't a version yet when the file is
  // opened.
  cloud.files.set(PLAN, new Blob([await serializeDocument(doc)]));
  await app.closeDocument(draft, { force: true });
  return (await app.files!.service.openPath(PLAN))!;
}

/** How many objects each version has, oldest first, once there are so many. */
const versions = (count: number) =>
  vi.waitFor(async () => {
    // A wrong count throws, and waitFor tries again. Parsing every entry also proves that its
    // stored content can be read.
    const entries = await app.versions!.list(KEY);
    expect(entries).toHaveLength(count);
    const docs = await Promise.all(entries.map(({ id }) => app.versions!.read(KEY, id)));
    return docs.map(doc => doc.leaves().length);
  });

describe('versions', () => {
  it('keep what a colleague sent, though it was spoilt and saved', async () => {
    const editor = await openPlan(3);
    editor.select(editor.doc.leaves().map(({ id }) => id));
    deleteSelection(editor);
    await app.commands.run('file.save');
    // The first save keeps two versions: the three lines it replaces, and the empty drawing it
    // writes.
    expect(await versions(2)).toEqual([3, 0]);
    // The same work again is no version, nor is what this page has written itself.
    await app.commands.run('file.save');
    for (let i = 0; i < 3; i++) {
      drawLine(editor);
      await app.commands.run('file.save');
    }
    // The repeated save adds nothing, and each later one adds its new content but not the one it
    // replaces, which is already kept.
    expect(await versions(5)).toEqual([3, 0, 1, 2, 3]);
  });

  it('keep what another person wrote meanwhile, and what is replaced under its name', async () => {
    const editor = await openPlan(1);
    drawLine(editor);
    await app.commands.run('file.save');
    await versions(2);
    const theirs = app.newDocument();
    // The clock moves on by a minute, so the file has a later time than the last save here. The
    // save then waits for an answer, so its promise is awaited only after the dialog.
    const saveOverTheirs = async (lines: number) => {
      while (theirs.doc.leaves().length < lines) drawLine(theirs);
      cloud.clock += 60_000;
      cloud.files.set(PLAN, new Blob([await serializeDocument(theirs.doc)]));
      app.activate(editor);
      const saving = app.commands.run('file.save');
      await pressInDialog('Replace');
      await saving;
    };
    drawLine(editor);
    await saveOverTheirs(5);
    // Their 5 lines and the editor's 3 join the first two versions. Sorting makes the check
    // independent of the list's order, which follows the times given to the versions.
    expect((await versions(4)).sort()).toEqual([1, 2, 3, 5]);
    // What is saved without an edit replaces theirs all the same.
    await saveOverTheirs(7);
    // The editor still has 3 lines, so 3 appears twice, next to their 7.
    expect((await versions(6)).sort()).toEqual([1, 2, 3, 3, 5, 7]);
  });

  it('come back as one step under the document’s present name', async () => {
    const editor = await openPlan(2);
    editor.doc.transact('Rename', () => editor.doc.updateRoot({ name: 'Today' }));
    drawLine(editor);
    await app.commands.run('file.save');
    await versions(2);
    const open = app.commands.run('file.versionHistory');
    const list = await vi.waitFor(() => topDialog()!.querySelector<HTMLElement>('[role=listbox]')!);
    await vi.waitFor(() => expect(list.children).toHaveLength(2));
    expect(list.textContent).toMatch(/^Latest save.*Saved version/);
    // Rows are newest first, so End goes to the oldest version, the one with two lines.
    list.dispatchEvent(new KeyboardEvent('keydown', { key: 'End', bubbles: true }));
    [...topDialog()!.querySelectorAll('button')].find(each => each.textContent === 'Restore')!.click();
    await open;
    expect([editor.doc.leaves().length, editor.doc.name, editor.doc.undoLabel]).toEqual([
      2,
      'Today',
      'Restore Version',
    ]);
    editor.doc.undo();
    expect(editor.doc.leaves()).toHaveLength(3);
  });

  it('are limited to the last ones, also when several are added at once', async () => {
    const backend = makeMemoryBackend();
    const store = new VersionStore(() => [backend], 3);
    const content = await documentBytesWithThumbnail(Document.create());
    const added = await Promise.all([1, 2, 3, 4, 5].map(time => store.add('key', content, { time })));
    // Times 1 to 5 with a limit of 3 leave 3, 4 and 5.
    expect((await store.list('key')).map(({ time }) => time)).toEqual([3, 4, 5]);
    // The contents of dropped versions have to go as well, or the backend would hold more than
    // these four entries.
    expect(await backend.list('versions/key')).toHaveLength(4);
    await expect(store.read('key', added[0].id)).rejects.toThrow('This version is no longer available.');
  });
});

describe('templates', () => {
  it('are saved under one name, and begin without what was said about the drawing', async () => {
    const editor = app.newDocument({ name: 'Letter.tessary' });
    drawLine(editor);
    editor.doc.setComments({ threads: ['secret'] });
    const info = { title: 'Letter' };
    editor.doc.transact('File Info', () => editor.doc.updateRoot({ info } as object));
    const save = async (...answers: string[]) => {
      const saving = app.commands.run('file.saveAsTemplate');
      for (const answer of answers) await pressInDialog(answer);
      await saving;
    };
    await save('Save');
    // The name is taken now, so a second question has to be answered.
    await save('Save', 'Replace');
    expect((await app.userTemplates!.list()).map(({ name }) => name)).toEqual(['Letter']);
    expect([...cloud.files.keys()].filter(path => path.startsWith('templates/'))).toHaveLength(2);
    const creating = newFromTemplate(app);
    const card = await vi.waitFor(() => {
      const cards = [...topDialog()!.querySelectorAll<HTMLElement>('[role=option], [role=radio], button')];
      return cards.find(each => each.textContent?.includes('Letter'))!;
    });
    card.click();
    await pressInDialog('New');
    const doc = (await creating)!.doc;
    // The drawn line comes along, but comments and file info don't. The last check wants the key
    // itself to be absent, not just undefined.
    expect([doc.leaves().length, doc.comments, 'info' in doc.root]).toEqual([1, null, false]);
  });
});
