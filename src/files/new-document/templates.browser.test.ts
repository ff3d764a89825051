import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { UserError } from '../../base/user-error';
import { Document } from '../../core/document/document';
import type { App } from '../../shell/app/app';
import { installFiles } from '../install';
import { TEMPLATES } from './templates';

let app: App;
beforeEach(async () => {
  app = await openApp(installFiles);
});
afterEach(() => app.destroy());

const cards = () => [...(topDialog()?.querySelectorAll('.card') ?? [])].map(card => card.textContent);
const open = () => app.commands.run('file.newFromTemplate');
/** Keys that come before the dialog would be lost. */
const shown = (count: number) => vi.waitFor(() => expect(cards().length).toBe(count));

it('opens a new document with an editable layout and nothing to undo', async () => {
  // The list fails on purpose: the five built-in templates must still appear.
  app.userTemplates = { list: () => Promise.reject(new Error('offline')), load: vi.fn() };
  // Cancels once first. The document opened later is still "Untitled-1", so canceling used no
  // name.
  const canceled = open();
  await pressInDialog('Cancel');
  await canceled;
  const done = open();
  await shown(5);
  // Right and then left returns to the first card, Business Card, which Enter confirms.
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}{Enter}');
  await done;
  const { doc } = app.editor!;
  // The 9 objects are 6 on the front of the card and 3 on the back, all on one layer.
  expect([doc.name, doc.dirty, doc.canUndo, doc.layers[0].children!.length]).toEqual([
    'Untitled-1',
    false,
    false,
    9,
  ]);
  // The back starts at 272, the width of 252 plus a gap of 20.
  expect(doc.artboards.map(({ x, w }) => [x, w])).toEqual([
    [0, 252],
    [272, 252],
  ]);
});

it('offers what the user has saved, and says when it is gone', async () => {
  const saved = { id: 'mine', name: 'Mine', width: 100.4, height: 50.6, artboards: 1 };
  const load = vi.fn(async (_id: string, name: string) => Document.create({ name }));
  app.userTemplates = {
    // Same name and size but three artboards, so the note shows the count instead of the size.
    list: async () => [saved, { ...saved, id: 'three', artboards: 3 }],
    load,
  };
  let done = open();
  await vi.waitFor(() =>
    expect(cards().slice(5)).toEqual(['MineMy template, 100 x 51 pt', 'MineMy template, 3 artboards']),
  );
  // End reaches the last card, the one with the id `three`.
  await userEvent.keyboard('{End}{Enter}');
  await done;
  expect([load.mock.lastCall, app.editors.length]).toEqual([['three', 'Untitled-1'], 1]);
  // From here loading fails. The message must reach the user, and the number of editors must stay
  // at 1.
  load.mockRejectedValue(new UserError('This template is no longer available.'));
  done = open();
  await shown(7);
  await userEvent.keyboard('{End}{Enter}');
  await done;
  expect([document.querySelector('.toast')?.textContent, app.editors.length]).toEqual([
    'This template is no longer available.',
    1,
  ]);
});

it('has locked keylines below an empty layer for icons', () => {
  const { layers, root } = TEMPLATES.at(-1)!.build('Icon');
  // Layers are listed from bottom to top, so the keylines come first.
  expect(layers).toMatchObject([
    { name: 'Keylines', locked: true, template: true },
    { name: 'Layer 1', children: [] },
  ]);
  // 14 grid lines, 2 diagonals and 5 outlines make 21 keylines; 3 positions on 2 axes make 6
  // guides.
  expect([layers[0].children!.length, root.guides.length]).toEqual([21, 6]);
});
