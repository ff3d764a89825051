/*
 * Runs commands that put something else in place of an object and checks what is handed on: the
 * link, the notes and the text wrap. The tests share one document, which holds an object of each
 * kind that the commands need. Each test sets the attributes, selects the object, runs its command
 * and looks at what then stands there; undoing restores the document for the next one.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { createGroup, createImage, createText } from '../../src/core/document/create-node';
import { makeInstance, SYMBOLS_NODE_ID, type SymbolsNode } from '../../src/core/document/symbol-records';
import { galleryDocument } from '../documents/gallery';
import { rectPath } from '../fixtures/drawing';
import { type Hand, startHand } from '../fixtures/hand';
import { runCommand } from '../fixtures/run-command';
import { installFeatures } from '../fixtures/whole-program';

const LASTING = {
  url: 'https://example.com/',
  notes: 'Mind the fold',
  textWrap: { offset: 3, invert: false },
};
const [RED, BLACK] = ['#e03131', '#000000'].map(color => ({ type: 'solid', color }) as const);

let hand: Hand;
beforeAll(async () => {
  const art = rectPath('art', 0, 0, 9, 9, { fill: RED });
  const store: SymbolsNode = { id: SYMBOLS_NODE_ID, type: 'symbols', name: '', children: [], editing: [] };
  const symbolDef = { kind: 'dynamic', reg: { x: 0, y: 0 }, slice9: null, pixelAlign: false } as const;
  // A nested array is a parent followed by its children. The last one nests twice: the store holds
  // the symbol `sign`, which holds `art`, and `instance` refers to that symbol.
  const doc = await galleryDocument([
    rectPath('path', 5, 5, 20, 20, { fill: RED, stroke: BLACK, strokeWidth: 2 }),
    [createGroup([], { id: 'group' }), rectPath('only', 5, 60, 20, 20, { fill: RED })],
    createImage('photo', 20, 20, undefined, { id: 'photo' }),
    createText('Sale', 40, 30, { id: 'text', fill: RED }),
    { ...makeInstance('sign', [1, 0, 0, 1, 80, 10]), id: 'instance' },
    [store, [createGroup([], { id: 'sign', name: 'Sign', symbolDef }), art]],
  ]);
  hand = await startHand(doc, installFeatures);
});
afterAll(() => hand.close());
afterEach(() => {
  // A test leaves several steps behind, its own transaction and those of the command, so one undo
  // would not be enough.
  while (hand.editor.doc.undoStack.length) hand.editor.doc.undo();
});

test.each([
  ['text', 'type.createOutlines'],
  ['text', 'object.expand'],
  ['text', 'object.rasterize'],
  ['path', 'object.rasterize'],
  ['path', 'path.outlineStroke'],
  ['path', 'mesh.create'],
  ['photo', 'trace.makeExpand'],
  ['instance', 'symbol.breakLink'],
  ['group', 'object.ungroup'],
])('an object (%s) keeps its link, and the text that flows around it, through %s', async (id, command) => {
  const { app, editor } = hand;
  const { doc } = editor;
  doc.transact('Attributes', () => doc.update(id, LASTING));
  const before = doc.get(id);
  editor.select([id]);
  await runCommand(app, command);
  // A command may keep the id or replace the node by one with another id, which is then expected
  // to be selected.
  const made = doc.get(id) ?? editor.selectedNodes()[0];
  // Without this check a command that did nothing would pass, since the untouched node still has
  // its attributes.
  expect(made).not.toBe(before);
  const { url, notes, textWrap } = made;
  expect([url, notes, !!textWrap]).toEqual([LASTING.url, LASTING.notes, true]);
});

test.each(['symbol.new', 'envelope.makeWarp', 'repeat.grid'])(
  'text flows around all that %s shows in place of an object',
  async command => {
    const { app, editor } = hand;
    const { doc } = editor;
    const { textWrap } = LASTING;
    doc.transact('Wrap', () => doc.update('path', { textWrap }));
    editor.select(['path']);
    await runCommand(app, command);
    // The wrap has to move and not be copied: `path` is either gone or has none left.
    expect([editor.selectedNodes()[0], doc.get('path')].map(node => node?.textWrap)).toEqual([
      textWrap,
      undefined,
    ]);
  },
);
