import { beforeEach, describe, expect, it, vi } from 'vitest';
import { type MemoryCloud, memoryCloud } from '../../test/fixtures/memory-cloud';
import { drawLine, openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { createImage } from '../core/document/create-node';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import { parseDocument } from './format/read-document';
import { installFiles } from './install';

const PLAN = '/ann/Documents/Tessary/Plan.tessary';
let cloud: MemoryCloud;
let app: App;
let editor: Editor;

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  cloud = memoryCloud();
  app = await openApp(installFiles, { sdk: cloud });
  editor = app.newDocument({ name: 'Plan' });
  editor.file = { kind: 'cirrane', path: PLAN, name: 'Plan.tessary' };
  drawLine(editor);
});

const stored = async (path = PLAN) => (await parseDocument(cloud.files.get(path)!)).doc;
const save = () => app.commands.run('file.save');

describe('saving', () => {
  it('asks for a name once and then writes to the same file', async () => {
    editor.file = null;
    const saved = save();
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Documents/Tessary'));
    const name = topDialog()!.querySelector('input')!;
    expect(name.value).toBe('Plan');
    name.value = ' ';
    await pressInDialog('Save');
    expect(topDialog()!.textContent).toContain('Enter a file name.');
    name.value = 'Poster.svg';
    await pressInDialog('Save');
    expect(await saved).toBe(true);
    const path = '/ann/Documents/Tessary/Poster.tessary';
    expect([editor.doc.dirty, editor.name, app.files!.recent.list()[0].path]).toEqual([
      false,
      'Poster.tessary',
      path,
    ]);
    drawLine(editor);
    expect(await save()).toBe(true);
    expect((await stored(path)).leaves()).toHaveLength(2);
  });

  it('says that a document is too large for a file, and leaves it unsaved', async () => {
    editor.doc.assets.set('photo', { data: `data:image/png;base64,${'x'.repeat(128 * 2 ** 20)}` });
    editor.doc.transact('Place', () => editor.insertDrawn(createImage('photo', 10, 10)));
    const saved = save();
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Document exceeds 128 MiB'));
    await pressInDialog('OK');
    expect([await saved, editor.doc.dirty]).toEqual([false, true]);
  });

  it('asks before it replaces another file', async () => {
    cloud.files.set(PLAN, new Blob(['old']));
    editor.file = null;
    const saved = save();
    await pressInDialog('Save');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('"Plan.tessary" already exists.'));
    await pressInDialog('Cancel');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('File name'));
    await pressInDialog('Save');
    await pressInDialog('Replace');
    expect(await saved).toBe(true);
  });

  it('asks as well when another window took the free name meanwhile', async () => {
    editor.file = null;
    const saved = save();
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('File name'));
    const { stat } = cloud.fs;
    vi.spyOn(cloud.fs, 'stat').mockImplementationOnce(async path => {
      const found = stat(path);
      cloud.files.set(PLAN, new Blob(['theirs']));
      return found;
    });
    await pressInDialog('Save');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('"Plan.tessary" already exists.'));
    expect(await cloud.files.get(PLAN)!.text()).toBe('theirs');
    await pressInDialog('Replace');
    expect([await saved, (await stored()).leaves().length]).toEqual([true, 1]);
  });

  it('writes once for two quick calls, and again for work that came in between', async () => {
    expect(await Promise.all([save(), save()])).toEqual([true, true]);
    expect(cloud.writes).toBe(1);
    const first = save();
    drawLine(editor);
    await first;
    expect(editor.doc.dirty).toBe(true);
    const second = save();
    drawLine(editor);
    expect(await Promise.all([second, save()])).toEqual([true, true]);
    expect([editor.doc.dirty, (await stored()).leaves().length]).toEqual([false, 3]);
  });

  it('leaves out what a drag has done so far, so that Escape keeps document and file the same', async () => {
    const drag = editor.doc.begin('Move');
    editor.doc.updateRoot({ name: 'half way' });
    await save();
    drag.cancel();
    expect([editor.doc.dirty, (await stored()).name]).toEqual([false, 'Plan']);
  });

  it('counts as saved when a copy takes the place of its own file', async () => {
    await save();
    drawLine(editor);
    const copied = app.commands.run('file.saveCopy');
    await vi.waitFor(() => {
      topDialog()!.querySelector('input')!.value = 'Plan';
    });
    await pressInDialog('Save');
    await pressInDialog('Replace');
    expect([await copied, editor.doc.dirty]).toEqual([true, false]);
  });

  it('leaves file and unsaved changes alone when a copy is saved', async () => {
    const saved = app.commands.run('file.saveCopy');
    await vi.waitFor(() => expect(topDialog()?.querySelector('input')?.value).toBe('Plan copy'));
    await pressInDialog('Save');
    expect(await saved).toBe(true);
    expect([editor.doc.dirty, editor.file?.path]).toEqual([true, PLAN]);
    expect((await stored('/ann/Documents/Tessary/Plan copy.tessary')).leaves()).toHaveLength(1);
  });
});

it('asks before it replaces what another window wrote', async () => {
  await save();
  cloud.clock += 60_000;
  cloud.files.set(PLAN, new Blob(['theirs']));
  drawLine(editor);
  const first = save();
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('"Plan.tessary" was changed in another'));
  await pressInDialog('Cancel');
  expect([await first, await cloud.files.get(PLAN)!.text()]).toEqual([false, 'theirs']);
  const second = save();
  await pressInDialog('Replace');
  expect([await second, editor.doc.dirty]).toEqual([true, false]);
  drawLine(editor);
  expect(await save()).toBe(true);
});

it('asks as well when the other window saves at the same moment', async () => {
  await save();
  const { write } = cloud.fs;
  vi.spyOn(cloud.fs, 'write').mockImplementationOnce((...file) => {
    cloud.clock += 60_000;
    cloud.files.set(PLAN, new Blob(['theirs']));
    return write(...file);
  });
  drawLine(editor);
  const saved = save();
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('"Plan.tessary" was changed in another'));
  await pressInDialog('Cancel');
  expect([await saved, editor.doc.dirty, await cloud.files.get(PLAN)!.text()]).toEqual([
    false,
    true,
    'theirs',
  ]);
});

it('stays with the new file when Save As overtakes a slow save', async () => {
  const { write } = cloud.fs;
  let arrive = () => {};
  const slow = new Promise<void>(resolve => {
    arrive = resolve;
  });
  vi.spyOn(cloud.fs, 'write').mockImplementationOnce((...file) => slow.then(() => write(...file)));
  const saved = save();
  const moved = app.commands.run('file.saveAs');
  await vi.waitFor(() => {
    topDialog()!.querySelector('input')!.value = 'Second';
  });
  await vi.waitFor(() => expect(cloud.fs.write).toHaveBeenCalled());
  await pressInDialog('Save');
  expect(await moved).toBe(true);
  arrive();
  expect([await saved, editor.name, (await stored()).leaves().length]).toEqual([true, 'Second.tessary', 1]);
});

it('closing asks again about what was drawn while the document was saved', async () => {
  const { write } = cloud.fs;
  vi.spyOn(cloud.fs, 'write').mockImplementationOnce((...file) => {
    drawLine(editor);
    return write(...file);
  });
  const closing = app.closeDocument(editor);
  await pressInDialog('Save');
  await vi.waitFor(() => expect(cloud.writes).toBe(1));
  await pressInDialog('Save');
  expect([await closing, (await stored()).leaves().length]).toEqual([true, 2]);
});

describe('a failure to write', () => {
  const offline = () => new TypeError('Failed to fetch');

  it('is tried again once by itself', async () => {
    cloud.failures = [offline()];
    const start = performance.now();
    expect(await save()).toBe(true);
    expect(performance.now() - start).toBeGreaterThan(850);
    expect(topDialog()).toBe(undefined);
  });

  it('is shown when it comes again, and the user retries', async () => {
    cloud.failures = [offline(), offline()];
    const saved = save();
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('You appear to be offline'));
    expect(topDialog()!.textContent).toContain('Cancel');
    await pressInDialog('Retry');
    expect(await saved).toBe(true);
  });

  it('offers another place when this one is forbidden', async () => {
    cloud.failures = [{ status: 403, message: 'Forbidden' }];
    const saved = save();
    await pressInDialog('Save As...');
    await vi.waitFor(() => expect(topDialog()?.querySelector('input')).toBeTruthy());
    await pressInDialog('Cancel');
    expect([await saved, editor.doc.dirty]).toEqual([false, true]);
  });

  it('offers a copy on this computer under a new name, too, and replaces nothing once the cloud is back', async () => {
    cloud.files.set(PLAN, new Blob(['older']));
    editor.file = null;
    const { stat } = cloud.fs;
    cloud.fs.stat = async () => {
      throw offline();
    };
    cloud.failures = [offline(), offline()];
    const saved = save();
    await vi.waitFor(() => expect(topDialog()?.querySelector('input')).toBeTruthy());
    await pressInDialog('Save');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Save a Copy to This Computer'));
    cloud.fs.stat = stat;
    await pressInDialog('Retry');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('already exists'));
    expect(await cloud.files.get(PLAN)!.text()).toBe('older');
    await pressInDialog('Replace');
    expect([await saved, editor.doc.dirty]).toEqual([true, false]);
  });

  it('leaves the document unsaved when only a copy was downloaded', async () => {
    const names: string[] = [];
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
      names.push(this.download);
    });
    cloud.failures = [{ message: 'Quota exceeded' }];
    const saved = save();
    await pressInDialog('Save a Copy to This Computer');
    expect([await saved, editor.doc.dirty, editor.file?.path, names]).toEqual([
      true,
      true,
      PLAN,
      ['Plan.tessary'],
    ]);
  });
});
