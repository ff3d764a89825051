import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parseDocument } from '../../src/files/format/read-document';
import { installFeatures } from '../../src/install';
import { type Hand, startHand } from '../fixtures/hand';
import { runCommand } from '../fixtures/run-command';

let hand: Hand;
/** What the program complained about, apart from what it told the user. */
let faults: unknown[];

beforeEach(async () => {
  const piece = await fetch(new URL('../journeys/pieces/Lantern Coast.tessary', import.meta.url));
  const { doc } = await parseDocument(await piece.arrayBuffer());
  hand = await startHand(doc, installFeatures);
  await hand.app.commands.run('object.unlockAll');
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
      !/^edit\.(undo|redo|preferences|keyboardShortcuts)/.test(id),
  );

const selectAll = () => hand.editor.select(hand.editor.doc.layers.flatMap(({ children }) => children ?? []));

test('whatever a command does to a drawing is undone whole', async () => {
  const { doc } = hand.editor;
  const before = new Map(doc.nodes);
  const changed: string[] = [];
  for (const id of editing()) {
    selectAll();
    await runCommand(hand.app, id);
    if (doc.undoStack.length) changed.push(id);
    while (doc.undo());
    expect(new Map(doc.nodes), id).toEqual(before);
  }
  expect(changed.length).toBeGreaterThan(60);
  expect(faults).toEqual([]);
});

test('a view-only drawing stays as it is, whatever command or tool is tried on it', async () => {
  const { app, editor, drag, click, doubleClick, key } = hand;
  const { doc } = editor;
  doc.readOnly = true;
  const { version } = doc.nodes;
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
  expect([doc.nodes.version, doc.undoStack, doc.tx]).toEqual([version, [], null]);
  expect(faults).toEqual([]);
});
