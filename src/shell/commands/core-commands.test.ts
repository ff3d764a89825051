/*
 * Runs core and editing commands by id against a real editor and checks what they leave in the
 * document, the selection and the labels. Before each test a new 612 by 792 document, an app stub
 * and a command registry are built, so no state passes from one test to the next. Tests draw lines
 * through the editor, run commands as a menu would and then read the editor directly. The stub's
 * notify throws, so an unexpected message fails the test.
 */
import { beforeEach, expect, test } from 'vitest';
import { createPath } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { editingCommands } from '../../tools/commands/editing-commands';
import type { App } from '../app/app';
import { CommandRegistry } from './command-registry';
import { registerCoreCommands } from './core-commands';

/**
 * Both are replaced before each test, so helpers must read them when called and not keep a copy.
 */
let app: App;
let editor: Editor;
const run = (id: string) => app.commands.run(id);

beforeEach(() => {
  editor = new Editor(Document.create({ width: 612, height: 792 }), new Preferences(null));
  app = {
    editor,
    editors: [editor],
    input: { active: null },
    // Listeners are dropped, so commands that are registered on 'started' are absent from these
    // tests.
    on: () => {},
    notify: (message: string) => {
      throw new Error(message);
    },
  } as unknown as App;
  // The registry takes the app and the app holds the registry, so it's added once the stub exists.
  Object.assign(app, { commands: new CommandRegistry(app) });
  registerCoreCommands(app);
  app.commands.register(editingCommands());
});

/**
 * Gives the three coordinate pairs the same values: at(100, 50) has 100 in x, ix and ox, and 50 in
 * y, iy and oy.
 */
const at = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });

/** Draws a line as one undo step and answers its id. */
function draw(x0: number, y0: number, x1: number, y1: number): string {
  return editor.doc.transact('Line', () => editor.insertDrawn(createPath([at(x0, y0), at(x1, y1)], false)));
}

test('undo during a drag gives the drag up and undoes the step before it', async () => {
  const first = draw(0, 0, 10, 10);
  // The transaction stays open, as in the middle of a drag. The tool stub below is what cancels it
  // when undo runs.
  const tx = editor.doc.begin('Move');
  editor.doc.update(first, { name: 'dragged' });
  Object.assign(app, { tool: { cancel: () => tx.cancel() } });
  expect(app.commands.isEnabled('edit.undo')).toBe(true);
  await run('edit.undo');
  // One undo did both: the rename was cancelled and the 'Line' step was taken back. The history is
  // then empty, so undo is disabled and redo offers 'Line'.
  expect(editor.doc.has(first)).toBe(false);
  expect(app.commands.isEnabled('edit.undo')).toBe(false);
  expect(app.commands.label('edit.redo')).toBe('Redo Line');
});

test('reselect brings back what can still be seen', async () => {
  const [a, b, hidden] = [draw(0, 0, 1, 1), draw(0, 0, 2, 2), draw(0, 0, 3, 3)];
  expect(app.commands.isEnabled('select.reselect')).toBe(false);
  editor.select([a, b, hidden]);
  await run('select.none');
  // Of the three objects that were selected, one is removed and one hidden, so only b can come
  // back.
  editor.doc.transact('Clear', () => editor.doc.remove(a));
  editor.doc.transact('Hide', () => editor.doc.update(hidden, { hidden: true }));
  await run('select.reselect');
  expect(editor.topSelection()).toEqual([b]);
});

test('upright and level lines become guides, and guides lines across all artboards', async () => {
  // The first line has x = 100 at both ends, the second y = 200 at both ends. The third is
  // diagonal and must survive as an ordinary path.
  const lines = [draw(100, 0, 100, 50), draw(0, 200, 50, 200), draw(0, 0, 50, 50)];
  editor.select(lines);
  await run('view.makeGuides');
  expect(editor.doc.root.guides).toEqual([
    { axis: 'x', pos: 100 },
    { axis: 'y', pos: 200 },
  ]);
  expect(lines.map(id => editor.doc.has(id))).toEqual([false, false, true]);

  await run('view.releaseGuides');
  // Released lines extend 200 beyond the artboard at either end: 792 + 200 = 992 for the upright
  // one and 612 + 200 = 812 for the level one.
  const ends = editor.selectedNodes().map(node => (node as PathNode).anchors.map(({ x, y }) => [x, y]));
  expect(ends).toEqual([
    [
      [100, -200],
      [100, 992],
    ],
    [
      [-200, 200],
      [812, 200],
    ],
  ]);
  expect(app.commands.isEnabled('view.releaseGuides')).toBe(false);
});

test('units go round from points to picas', async () => {
  // Switching units shows a message, which the stub from the setup would turn into an error.
  Object.assign(app, { notify: () => {} });
  const seen = [];
  for (let i = 0; i < 6; i++) {
    await run('view.switchUnits');
    seen.push(editor.doc.root.units);
  }
  // The document starts in points, so the first switch wraps round to 'px' and the sixth returns
  // to 'pt'.
  expect(seen).toEqual(['px', 'in', 'mm', 'cm', 'pc', 'pt']);
});

test('isolating and leaving keeps hold of the object', async () => {
  const id = draw(0, 0, 10, 10);
  editor.select([id]);
  expect(app.commands.label('object.isolate')).toBe('Isolate Selected Object');
  await run('object.isolate');
  // Isolating an object deselects it. Leaving selects it again, so the user doesn't lose it.
  expect([editor.isolation, editor.topSelection()]).toEqual([id, []]);
  await run('object.exitIsolation');
  expect([editor.isolation, editor.topSelection()]).toEqual([null, [id]]);
});

test('two commands never claim one key by accident', () => {
  const claimed = new Map<string, string>();
  const clashes: string[] = [];
  // Flattening joins a single shortcut, a list of shortcuts and the alternatives into one list of
  // keys. A command without shortcuts adds nothing.
  for (const { id, shortcut, altShortcuts = [] } of app.commands.commands.values())
    for (const keys of [shortcut ?? [], altShortcuts].flat()) {
      const owner = claimed.get(keys);
      // Records both ids with the key, so a failure names the commands that collide.
      if (owner) clashes.push(`${keys}: ${owner}, ${id}`);
      claimed.set(keys, id);
    }
  expect(clashes).toEqual([]);
});
