/*
 * Runs the spelling commands in an app with a point text, a text on a path and two threaded
 * frames. One test reads the underlines, the other works through the dialog and then undoes its
 * changes. Both use a small word list in place of the dictionary files, and setup loads it before
 * a test begins.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../../test/fixtures/open-app';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { lineAnchors } from '../../../core/geometry/shapes';
import { dictionarySource, loadSpellDictionary } from '../../../engines/type/spelling/dictionaries';
import { installType } from '../../../type/install';
import { installTypography } from '../../install';
import { underlinedTexts } from './spelling-overlay';
import { ignoreAllWords } from './spelling-preferences';

/**
 * "teh", "sta" and "amt" are left out on purpose, to be found as unknown.
 */
const WORDS = 'the\ncat\nsat\non\nmat\nand\nagain';
let hand: Hand;

beforeEach(async () => {
  vi.spyOn(dictionarySource, 'read').mockImplementation(async file => (file.endsWith('.dic') ? WORDS : ''));
  const onPath = { kind: 'path', pathAnchors: lineAnchors(50, 200, 350, 200) } as const;
  // The frame is too small for the whole sentence, so its end flows into the tail.
  const frame = { kind: 'area', width: 60, height: 20 } as const;
  hand = await startHand(
    drawing(
      createText('teh cat', 50, 100, { id: 'point' }),
      createText('cat sta', 50, 200, { id: 'path', ...onPath }),
      createText('the cat sat on the the amt', 50, 300, { id: 'head', ...frame, threadNext: 'tail' }),
      createText('', 200, 300, { id: 'tail', ...frame, height: 100, threadPrev: 'head' }),
    ),
    app => {
      installType(app);
      installTypography(app);
    },
  );
  await loadSpellDictionary('en-US');
});
// The ignored words live in a module-level set and would otherwise carry over into the next test.
afterEach(() => {
  hand.close();
  ignoreAllWords.clear();
  vi.restoreAllMocks();
});

const textOf = (id: string) => (hand.editor.doc.get(id) as TextNode).text;
/**
 * Keyed by the frame that shows the words, so the tail lists issues whose text is stored in the
 * head.
 */
const underlined = () =>
  Object.fromEntries(
    underlinedTexts(hand.editor).map(({ node, underlines }) => [
      node.id,
      underlines.map(({ issue }) => issue.word).join(' '),
    ]),
  );

test('unknown words are underlined in every kind of text', async () => {
  await hand.app.commands.run('type.spelling.auto');
  // The first check can continue while the page is idle.
  await vi.waitFor(() =>
    expect(underlined()).toEqual({ point: 'teh', path: 'sta', head: '', tail: 'the amt' }),
  );
});

test('the dialog goes from word to word, and its changes can be undone', async () => {
  const { app, editor } = hand;
  // Not awaited yet, since the promise is awaited only after "Done" has closed the dialog.
  const closed = app.commands.run('type.spelling.check');
  const says = (text: string) =>
    vi.waitFor(() => expect(topDialog()?.querySelector('[role="status"]')?.textContent).toBe(text));
  // Labels are compared in full, because "Change" is also the beginning of "Change All".
  const press = (label: string) =>
    [...topDialog()!.querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click();
  await says('Not in the dictionary: “teh”');
  expect(app.typeSession?.selectedText).toBe('teh');
  press('Change');
  await says('Not in the dictionary: “sta”');
  press('Ignore');
  await says('Repeated word: “the”');
  press('Change');
  await says('Not in the dictionary: “amt”');
  const field = topDialog()!.querySelector('input')!;
  expect(field.value).toBe('mat');
  // A replacement can be several words. Both are in the list, so the walk finds no further issue.
  field.value = 'mat again';
  press('Change All');
  // Counts "teh", the second "the" and "amt"; the ignored "sta" is left out.
  await says('Spelling check complete. 3 changes made.');
  // Typing after the check doesn't replace a word.
  expect(app.typeSession?.selectedText).toBe('');
  await pressInDialog('Done');
  await closed;
  expect([textOf('point'), textOf('path'), textOf('head')]).toEqual([
    'the cat',
    'cat sta',
    'the cat sat on the mat again',
  ]);
  // One undo for each of the three changes brings back the head's first text, including the
  // deleted word.
  for (let i = 0; i < 3; i++) editor.doc.undo();
  expect(textOf('head')).toBe('the cat sat on the the amt');
});
