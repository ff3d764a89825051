import { beforeEach, describe, expect, it, vi } from 'vitest';
import { type MemoryCloud, memoryCloud } from '../../test/fixtures/memory-cloud';
import { drawLine, openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { sharedDocuments } from '../core/document/shared-documents';
import type { App } from '../shell/app/app';
import { Autosaver } from './autosaver';
import { FileService } from './file-service';
import { parseDocument } from './format/read-document';
import { RecentFiles } from './recent-files';
import { RecoveryStore } from './recovery-store';
import { makeMemoryBackend, type StorageBackend } from './store/storage-backend';

let backend: StorageBackend;
let cloud: MemoryCloud;

beforeEach(() => {
  document.body.innerHTML = '';
  vi.spyOn(console, 'error').mockImplementation(() => {});
  backend = makeMemoryBackend();
  cloud = memoryCloud();
});

/** A page of the program; each run of it has a session of its own. */
async function page(session: string): Promise<{ app: App; autosaver: Autosaver; service: FileService }> {
  const app = await openApp(() => {}, { sdk: cloud });
  // An autosaver can still be running during the next test, which has a backend of its own.
  const backends = [backend];
  const autosaver = new Autosaver(app, { store: new RecoveryStore(() => backends), session });
  const recent = new RecentFiles(app.prefs, makeMemoryBackend());
  return { app, autosaver, service: new FileService(app, recent, autosaver) };
}

/** A page with one unsaved document, that has just been killed. */
async function crashedPage(): Promise<void> {
  const { app, autosaver } = await page('s1');
  const editor = app.newDocument({ name: 'Plan' });
  editor.file = { kind: 'cirrane', path: '/ann/Documents/Plan.tessary', name: 'Plan.tessary' };
  drawLine(editor);
  expect(await autosaver.flush()).toBe(1);
}

it('keeps no copy of what is shared: it is sent at the next start, and would be there twice', async () => {
  const { app, autosaver } = await page('s1');
  const editor = app.newDocument({ name: 'Plan' });
  drawLine(editor);
  expect(await autosaver.flush()).toBe(1);
  sharedDocuments.add(editor.doc);
  await autosaver.flush();
  expect(await autosaver.store.list()).toEqual([]);
});

describe('after a crash', () => {
  it('restores a document with its file and its unsaved changes', async () => {
    await crashedPage();
    const { app, autosaver, service } = await page('s2');
    const recovering = autosaver.offerRecovery();
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Plan.tessary Documents/Plan.tessary'));
    await pressInDialog('Recover');
    const [editor] = await recovering;
    expect([editor.doc.leaves().length, editor.doc.dirty, editor.file?.path]).toEqual([
      1,
      true,
      '/ann/Documents/Plan.tessary',
    ]);
    expect(app.toastHost.textContent).toBe('Recovered 1 document. Save to keep the changes.');
    await service.save(editor);
    await vi.waitFor(async () => expect(await autosaver.store.list()).toEqual([]));
  });

  it('asks once no other dialog is open', async () => {
    await crashedPage();
    const { app, autosaver } = await page('s2');
    const closed = app.dialogs.alert({ title: 'New Document', message: '' });
    const recovering = autosaver.offerRecovery();
    await new Promise(resolve => setTimeout(resolve, 100));
    expect(topDialog()!.textContent).toContain('New Document');
    await pressInDialog('OK');
    await closed;
    await pressInDialog('Recover');
    expect(await recovering).toHaveLength(1);
  });

  it('says once that a document was recovered, also after the next crash', async () => {
    const before = await page('s1');
    const lost = before.app.newDocument({ name: 'Plan' });
    lost.file = { kind: 'import', format: 'native', name: 'Plan [Recovered]' };
    drawLine(lost);
    await before.autosaver.flush();
    const { autosaver } = await page('s2');
    const recovering = autosaver.offerRecovery();
    await pressInDialog('Recover');
    expect((await recovering)[0].name).toBe('Plan [Recovered]');
  });

  it('drops the copies for "Discard" alone', async () => {
    await crashedPage();
    const { autosaver } = await page('s2');
    const leftAfter = async (answer: string) => {
      const recovering = autosaver.offerRecovery();
      await vi.waitFor(() => expect(topDialog()).toBeTruthy());
      if (answer === 'Recover') topDialog()!.querySelector<HTMLInputElement>('input[type=checkbox]')!.click();
      await pressInDialog(answer);
      expect(await recovering).toEqual([]);
      return (await autosaver.store.list()).length;
    };
    expect(await leftAfter('Not Now')).toBe(1);
    expect(await leftAfter('Recover')).toBe(1);
    expect(await leftAfter('Discard')).toBe(0);
  });

  it('asks in one page at a time', async () => {
    await crashedPage();
    const pages = [await page('s2'), await page('s3')];
    for (const { autosaver } of pages) autosaver.start();
    const offers = pages.map(({ autosaver }) => autosaver.offerRecovery());
    await pressInDialog('Recover');
    expect((await Promise.all(offers)).map(editors => editors.length).sort()).toEqual([0, 1]);
  });

  it('keeps a copy that can not be read and names it', async () => {
    await crashedPage();
    const { autosaver } = await page('s2');
    const [{ id }] = await autosaver.store.list();
    await backend.writeBlob(`recovery/${id}.tessary`, new Blob(['damaged']));
    const recovering = autosaver.offerRecovery();
    await pressInDialog('Recover');
    await vi.waitFor(() =>
      expect(topDialog()?.textContent).toContain('"Plan.tessary" could not be restored'),
    );
    await pressInDialog('OK');
    expect([(await recovering).length, (await autosaver.store.list()).length]).toEqual([0, 1]);
  });

  it('offers nothing that was undone, but what came after it', async () => {
    const { app, autosaver } = await page('s1');
    const editor = app.newDocument({ name: 'Plan' });
    editor.doc.markSaved();
    drawLine(editor);
    await autosaver.flush();
    editor.doc.undo();
    await autosaver.flush();
    expect(await autosaver.store.list()).toEqual([]);
    drawLine(editor);
    await autosaver.flush();
    expect(await autosaver.store.list()).toHaveLength(1);
  });

  it.each(['before', 'during'])('offers no copy that was made %s the last save', async time => {
    const { app, autosaver, service } = await page('s1');
    const editor = app.newDocument({ name: 'Plan' });
    editor.file = { kind: 'cirrane', path: '/ann/Documents/Plan.tessary', name: 'Plan.tessary' };
    drawLine(editor);
    if (time === 'before') await autosaver.flush();
    const { write } = cloud.fs;
    vi.spyOn(cloud.fs, 'write').mockImplementationOnce(async (...file) => {
      await autosaver.flush();
      return write(...file);
    });
    // The page is left before the copy is gone.
    const removing = vi.spyOn(autosaver.store, 'remove').mockReturnValue(new Promise(() => {}));
    await service.save(editor);
    await vi.waitFor(() => expect(removing).toHaveBeenCalled());
    const next = (await page('s2')).autosaver;
    expect(await next.offerRecovery()).toEqual([]);
    expect([topDialog(), await next.store.list()]).toEqual([undefined, []]);
  });

  it('finds copies that the index lost', async () => {
    await crashedPage();
    await backend.writeJSON('recovery/index.json', []);
    const [entry] = await new RecoveryStore(() => [backend]).list();
    expect(entry).toMatchObject({ name: 'Plan.tessary', session: 's1', file: { kind: 'cirrane' } });
  });
});

it('the copies of a page that is still running are not offered', async () => {
  const { app, autosaver } = await page('s1');
  autosaver.start();
  drawLine(app.newDocument());
  await autosaver.flush();
  expect(await (await page('s2')).autosaver.offerRecovery()).toEqual([]);
  expect(topDialog()).toBe(undefined);
});

it('the copies of a page in another browser are not offered, and come back when somebody drops them', async () => {
  const running: string[] = [];
  cloud.pages = { announce: session => void running.push(session), running: async () => running };
  const { app, autosaver } = await page('s1');
  drawLine(app.newDocument());
  await autosaver.flush();
  cloud.pages.announce('s1');
  expect(await (await page('s2')).autosaver.offerRecovery()).toEqual([]);
  expect(topDialog()).toBe(undefined);

  const [{ id }] = await autosaver.store.list();
  await autosaver.store.remove(id);
  expect(await autosaver.flush()).toBe(1);
  expect(await autosaver.store.list()).toMatchObject([{ id }]);
});

describe('autosave', () => {
  it('writes unsaved work once, and not in the middle of a gesture', async () => {
    const { app, autosaver } = await page('s1');
    const editor = app.newDocument();
    expect(await autosaver.flush()).toBe(0);
    drawLine(editor);
    const drag = editor.doc.begin('Move');
    expect(await autosaver.flush()).toBe(0);
    drag.cancel();
    expect(await Promise.all([autosaver.flush(), autosaver.flush()])).toEqual([1, 1]);
    expect(await autosaver.flush()).toBe(0);
    // The same revision again, with other artwork.
    editor.doc.undo();
    drawLine(editor, 200);
    expect(await autosaver.flush()).toBe(1);
    app.prefs.set('autosaveEnabled', false);
    drawLine(editor);
    expect(await autosaver.flush()).toBe(0);
  });

  it('keeps what was drawn before a dialog shows its preview, and then what the dialog did', async () => {
    const { app, autosaver } = await page('s1');
    const { doc } = app.newDocument();
    const editor = app.editor!;
    drawLine(editor);
    void app.dialogs.alert({ title: 'Move', message: '' });
    const preview = doc.begin('Move');
    drawLine(editor);
    expect(await autosaver.flush()).toBe(1);
    const leaves = async () => {
      const [entry] = await autosaver.store.list();
      return (await parseDocument((await autosaver.store.read(entry))!)).doc.leaves().length;
    };
    expect(await leaves()).toBe(1);
    preview.commit();
    await pressInDialog('OK');
    expect([await autosaver.flush(), await leaves()]).toEqual([1, 2]);
  });

  it('keeps a copy of work that is newer than the file, also while the last copy is still being removed', async () => {
    const { remove } = backend;
    backend.remove = path => new Promise(resolve => setTimeout(resolve, 10)).then(() => remove(path));
    const { app, autosaver, service } = await page('s1');
    const editor = app.newDocument();
    editor.file = { kind: 'cirrane', path: '/ann/a.tessary', name: 'a.tessary' };
    drawLine(editor);
    await autosaver.flush();
    const saving = service.save(editor);
    drawLine(editor);
    await autosaver.flush();
    await saving;
    await new Promise(resolve => setTimeout(resolve, 20));
    const [entry] = await autosaver.store.list();
    expect(entry?.revision).toBe(editor.doc.revision);
    await service.save(editor);
    drawLine(editor);
    await autosaver.flush();
    await new Promise(resolve => setTimeout(resolve, 20));
    expect(await autosaver.store.list()).toMatchObject([{ revision: editor.doc.revision }]);
  });

  it('comes soon after the hand rests', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      const { app, autosaver } = await page('s1');
      autosaver.start();
      const flush = vi.spyOn(autosaver, 'flush').mockResolvedValue(0);
      const editor = app.newDocument();
      for (let i = 0; i < 3; i++) {
        drawLine(editor);
        vi.advanceTimersByTime(700);
      }
      expect(flush).not.toHaveBeenCalled();
      vi.advanceTimersByTime(500);
      expect(flush).toHaveBeenCalledOnce();
      flush.mockRestore();
    } finally {
      vi.useRealTimers();
    }
  });

  it('falls back to the next storage', async () => {
    const { app } = await page('s1');
    const full: StorageBackend = {
      ...makeMemoryBackend(),
      writeBlob: () => Promise.reject(new Error('Quota exceeded')),
    };
    const autosaver = new Autosaver(app, { store: new RecoveryStore(() => [full, backend]) });
    drawLine(app.newDocument());
    expect(await autosaver.flush()).toBe(1);
    expect((await backend.list('recovery')).map(entry => entry.name)).toHaveLength(2);
  });

  it.each([
    [5, 300_000],
    [0.2, 120_000],
    [90, 3_600_000],
  ])('every %d minutes means %d ms', async (minutes, interval) => {
    const { app, autosaver } = await page('s1');
    app.prefs.set('autosaveMinutes', minutes);
    expect(autosaver.intervalMs).toBe(interval);
  });
});
