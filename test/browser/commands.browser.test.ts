/*
 * Runs the commands of the whole program against a real drawing and looks at what they leave
 * behind. One test replays the changes on a second copy, as if they had been sent to someone, and
 * then undoes them; two others make the drawing read-only and try to change it anyway; the last
 * looks for keys with two owners. The tests share `hand`, opened anew with the same drawing before
 * each of them, and `faults`, where logged errors end up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deepEqual } from '../../src/base/equal';
import type { Document } from '../../src/core/document/document';
import { applyNodeOps } from '../../src/engines/sharing/apply-node-ops';
import { diffNodes } from '../../src/engines/sharing/diff-nodes';
import { checkRecord } from '../../src/files/format/check-records';
import { parseDocument } from '../../src/files/format/read-document';
import { normalizeShortcut } from '../../src/shell/commands/shortcuts';
import { type Hand, startHand } from '../fixtures/hand';
import { runCommand } from '../fixtures/run-command';
import { installFeatures } from '../fixtures/whole-program';

let hand: Hand;
/** What the program complained about, apart from what it told the user. */
let faults: unknown[];

beforeEach(async () => {
  const piece = await fetch(new URL('../journeys/pieces/Lantern Coast.tessary', import.meta.url));
  const { doc } = await parseDocument(await piece.arrayBuffer());
  hand = await startHand(doc, installFeatures);
  await hand.app.commands.run('object.unlockAll');
  // The unlocking, which lets the commands work on locked objects, must not stay on the undo
  // stack: the first test undoes until nothing is left and would lock them again.
  doc.clearHistory();
  faults = [];
  vi.spyOn(console, 'error').mockImplementation(fault => faults.push(fault));
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
});

/** The commands that may change artwork. */
const editing = () =>
  [...hand.app.commands.commands.keys()].filter(
    id =>
      /^(edit|object|path|pathfinder|shape|type|align|distribute|layers?)\./.test(id) &&
      !/^edit\.(undo|redo|preferences|keyboardShortcuts|importSettings)/.test(id),
  );

const selectAll = () => hand.editor.select(hand.editor.doc.layers.flatMap(({ children }) => children ?? []));

/** A copy of the document that gets its changes as others do, who take only what a file may hold. */
function watchedByOthers(doc: Document) {
  // A round trip through JSON does what sending would: it makes new objects and drops properties
  // that are `undefined`.
  const sent = <T>(value: T): T => JSON.parse(JSON.stringify(value));
  const copy = new Map(Object.entries(sent(Object.fromEntries(doc.nodes))));
  const touched = new Set<string>();
  const problems: string[] = [];
  doc.on('transaction', ({ before, after }) => {
    for (const id of applyNodeOps(copy, sent(diffNodes(before, after)))) touched.add(id);
  });
  const compare = (command: string) => {
    for (const id of touched) {
      const [shown, got] = [doc.get(id), copy.get(id)];
      // The shown record goes through `sent` too, or an `undefined` property could count as a
      // difference. JSON can't carry `undefined` itself: without `shown &&`, a deleted node would
      // make `sent` throw.
      if (!deepEqual(shown && sent(shown), got)) problems.push(`${command}: ${id} differs`);
      // `checkRecord` has to hand back the very same object; a corrected copy counts as refused,
      // too.
      if (got && checkRecord(id, got) !== got) problems.push(`${command}: ${id} is refused`);
    }
    touched.clear();
  };
  return { problems, compare };
}

test('whatever a command does to a drawing reaches others, and is undone whole', async () => {
  const { doc } = hand.editor;
  const before = new Map(doc.nodes);
  const changed: string[] = [];
  const { problems, compare } = watchedByOthers(doc);
  for (const id of editing()) {
    selectAll();
    await runCommand(hand.app, id);
    if (doc.undoStack.length) changed.push(id);
    compare(id);
    while (doc.undo());
    expect(new Map(doc.nodes), id).toEqual(before);
  }
  expect(problems).toEqual([]);
  // Keeps the test from passing because the commands did nothing, for example with an empty
  // selection.
  expect(changed.length).toBeGreaterThan(60);
  expect(faults).toEqual([]);
});

test('a view-only drawing stays as it is, whatever command or tool is tried on it', async () => {
  const { app, editor, drag, click, doubleClick, key } = hand;
  const { doc } = editor;
  doc.readOnly = true;
  const { version } = doc.nodes;
  // Without the gate that keeps all of them from viewers.
  Reflect.deleteProperty(app, 'setTool');
  // The gate consists of properties on the objects themselves. Deleting them lets the methods of
  // the classes show again, so that the calls below reach the code behind.
  Reflect.deleteProperty(app.commands, 'isEnabled');
  for (const id of editing()) {
    selectAll();
    await runCommand(hand.app, id);
  }
  for (const id of app.toolClasses.keys()) {
    selectAll();
    app.setTool(id);
    drag([
      [500, 500],
      [560, 540],
      [620, 600],
    ]);
    click([700, 700]);
    doubleClick([500, 500]);
    for (const name of ['Delete', 'ArrowUp', 'Escape']) key(name);
    for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  }
  // The last value is the open transaction: a refused gesture must not leave one behind.
  expect([doc.nodes.version, doc.undoStack, doc.tx]).toEqual([version, [], null]);
  expect(faults).toEqual([]);
});

test('what viewers can still reach doesn’t even try to change a drawing', async () => {
  const { app, editor } = hand;
  editor.doc.readOnly = true;
  const refused: string[] = [];
  const notify = vi.spyOn(app, 'notify');
  for (const id of app.commands.commands.keys()) {
    if (!/^(view|comments|collab|object|edit|type|path|effect|layers|select)\./.test(id)) continue;
    selectAll();
    // Cleared for each command, so that a message is charged to the one that caused it.
    notify.mockClear();
    await runCommand(app, id);
    if (notify.mock.calls.some(([message]) => message.includes('view only'))) refused.push(id);
  }
  expect(refused).toEqual([]);
  for (const id of ['edit.undo', 'edit.paste', 'view.clearGuides'])
    expect(app.commands.isEnabled(id)).toBe(false);
  app.setTool('pen');
  expect(app.toolId).toBe('hand');
  app.emit('chrome');
  const live: string[] = [];
  for (const id of app.dock.panels.keys()) {
    app.openPanel(id);
    const panel = await app.dock.panels.get(id)!.loaded();
    panel.update();
    // An inert panel takes no clicks or focus, so those collected here are the ones a viewer can
    // still use.
    if (!panel.el.inert) live.push(id);
  }
  expect(live.sort()).toEqual(['comments', 'documentInfo', 'info', 'navigator']);
});

test('each key has one owner, be it a command or a tool', () => {
  const { commands, toolClasses } = hand.app;
  const owners = new Map<string, string[]>();
  const own = (id: string, keys: readonly (string | undefined)[]) => {
    // The `Set` counts a key once per command, even if its shortcut and an alternative normalize
    // to the same one. Otherwise a command could seem to compete with itself.
    for (const key of new Set(keys.flatMap(each => (each ? normalizeShortcut(each) : []))))
      owners.set(key, [...(owners.get(key) ?? []), id]);
  };
  for (const { id, shortcut, altShortcuts = [] } of commands.commands.values())
    own(id, [shortcut, altShortcuts].flat());
  for (const { id, shortcut } of toolClasses.values()) own(`${id} tool`, [shortcut]);
  expect([...owners].filter(([, ids]) => ids.length > 1)).toEqual([]);
  // Whatever a single key does can be given another one.
  expect(['x', 'd', '/', 'tab', ',', '.'].filter(key => !owners.has(key))).toEqual([]);
});
