/*
 * Exercises, in a real browser, how the installed file handling reacts to drops on the window and
 * to the hooks of a desktop host. Each test starts from an emptied page and an in-memory cloud
 * that openApp receives as its sdk. Dropped files go in as synthetic events, and results are read
 * back from the open editors, toasts, dialogs and window titles. Opening is asynchronous, so most
 * outcomes are polled with vi.waitFor, while whether a drop was taken is known at once.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type MemoryCloud, memoryCloud } from '../../test/fixtures/memory-cloud';
import { drawLine, openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { plug } from '../base/plug';
import { Document } from '../core/document/document';
import type { App } from '../shell/app/app';
import type { CloudItem } from '../shell/app/cloud-sdk';
import { fileFormats } from './file-formats';
import { serializeDocument } from './format/write-document';
import { installFiles } from './install';

let cloud: MemoryCloud;
let bytes: Uint8Array<ArrayBuffer>;

beforeEach(async () => {
  document.body.innerHTML = '';
  cloud = memoryCloud();
  bytes = await serializeDocument(Document.create({ name: 'Plan' }));
});

describe('files dropped on the window', () => {
  let app: App;
  /** Drops files and answers whether the program took them. */
  const drop = (...names: string[]) => {
    const dataTransfer = new DataTransfer();
    const content = (name: string) => (name.endsWith('.tessary') ? bytes : 'Words');
    for (const name of names) dataTransfer.items.add(new File([content(name)], name));
    // dispatchEvent returns false once a handler has called preventDefault, so the negation means
    // "taken". Without cancelable, preventDefault would have no effect and the answer would be
    // false for every drop.
    return !window.dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true }));
  };
  const opened = () => app.editors.map(editor => editor.name);

  beforeEach(async () => {
    app = await openApp(installFiles, { sdk: cloud });
    const types = { 'image/svg+xml': ['.svg'] };
    app.own(plug(fileFormats, { name: 'SVG', group: 'SVG', types, open: async () => Document.create() }));
  });
  afterEach(() => app.destroy());

  it('open one after another; pictures only where no document is in the way', async () => {
    expect(drop('a.tessary', 'b.svg')).toBe(true);
    await vi.waitFor(() => expect(opened()).toEqual(['a.tessary', 'b.svg']));
    // With documents open, the picture is still taken, which keeps the browser from loading it in
    // place of the page, but a toast reports it instead of a new editor.
    expect(drop('c.svg')).toBe(true);
    await vi.waitFor(() => expect(app.toastHost.textContent).toContain('"c.svg" was not opened.'));
  });

  it('never take the place of the program, and neither do links', async () => {
    expect(drop('photo.png')).toBe(true);
    const refusal = 'photo.png is not a file Tessary can open.';
    await vi.waitFor(() => expect(app.toastHost.textContent).toBe(refusal));
    const dataTransfer = new DataTransfer();
    dataTransfer.setData('text/uri-list', 'https://example.org/');
    const field = document.body.appendChild(document.createElement('input'));
    const isTaken = (place: HTMLElement) =>
      !place.dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true, bubbles: true }));
    // A text field keeps its own drop behavior, so a link can be inserted there. The events need
    // bubbles to travel from these elements up to the window.
    expect([isTaken(app.root), isTaken(field)]).toEqual([true, false]);
  });

  it('are swallowed while a dialog is open', async () => {
    // Not awaited yet, since the promise settles when the dialog closes and the drop must come
    // before that.
    const closed = app.dialogs.alert({ title: 'Wait', message: '' });
    expect(drop('a.tessary')).toBe(true);
    await pressInDialog('OK');
    await closed;
    expect(opened()).toEqual([]);
  });
});

it('the desktop hands over files, shows the title and closes only with the consent of the user', async () => {
  const titles: string[] = [];
  let openItems: (items: CloudItem[]) => void = () => {};
  let closeWindow = () => {};
  let exited = false;
  cloud.env = 'app';
  cloud.exit = () => {
    exited = true;
  };
  cloud.ui = {
    onItemsOpened: callback => {
      openItems = callback;
    },
    onWindowClose: callback => {
      closeWindow = callback;
    },
    setWindowTitle: text => void titles.push(text),
  };
  cloud.files.set('/ann/a.tessary', new Blob([bytes]));
  document.title = 'Tessary';
  const app = await openApp(installFiles, { sdk: cloud });
  // The folder must not become an editor: the counts below work only if a.tessary is the one
  // document opened here.
  openItems([
    { name: 'folder', path: '/ann', is_dir: true },
    { name: 'a.tessary', path: '/ann/a.tessary' },
  ]);
  await vi.waitFor(() => expect(titles.at(-1)).toBe('a.tessary - Tessary'));

  // Both documents get unsaved changes, so each of them asks before it closes.
  for (const editor of [app.editor!, app.newDocument()]) drawLine(editor);
  closeWindow();
  await pressInDialog("Don't Save");
  // One of two documents is gone and the next question is already showing. Cancel then stops the
  // exit but does not bring back the closed document.
  await vi.waitFor(() => expect([app.editors.length, topDialog()?.open]).toEqual([1, true]));
  await pressInDialog('Cancel');
  await vi.waitFor(() => expect(topDialog()).toBe(undefined));
  expect([app.editors.length, exited]).toEqual([1, false]);
  closeWindow();
  await pressInDialog("Don't Save");
  await vi.waitFor(() => expect(exited).toBe(true));
});
