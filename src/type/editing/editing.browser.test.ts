/*
 * Opens one text in a running app in the browser, edits it with real keys and dispatched events,
 * and compares the result. `edit` builds a drawing with a single text whose id is 't' and leaves
 * the app and the editing session in `hand` and `session`, which the other helpers read. The tests
 * then look at `shown()` for the letters and the range, at the runs for styles, and at
 * `hand.steps()` for the names of the undo steps. `edit` has to run before anything else in a
 * test, and the cleanup after each test relies on it, too.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { commonEnds } from '../../base/common-ends';
import { createText } from '../../core/document/create-node';
import { Typist } from '../../core/document/letter-names';
import { noteWritten } from '../../core/document/letter-places';
import type { Node, TextNode } from '../../core/document/node';
import { PARA_DEFAULTS } from '../../core/document/node-defaults';
import { applyStyleToSelection, commonStyleValue } from '../../editing/operations/apply-paint';
import { clipboardStore } from '../../editing/operations/clipboard-hooks';
import { caretGeometry } from '../../engines/type/layout/caret';
import { styleAt } from '../../engines/type/layout/styled-ranges';
import { getCharAttrs, setCharAttrs } from '../attributes/type-attributes';
import { installType } from '../install';
import type { TypeTool } from '../tools/type-tool';
import type { TypeSession } from './type-session';

const RED = { type: 'solid', color: '#ff0000' } as const;

/**
 * Each call of `edit` replaces both variables, and the cleanup closes only the last hand. A second
 * `edit` in the same test would leave the first app open.
 */
let hand: Hand;
let session: TypeSession;

// Steps merge by the clock, which a busy machine must not run past.
beforeEach(() => void vi.spyOn(Date, 'now').mockReturnValue(1e12));

/**
 * The tool has to be set before `editText`, since `hand.app.tool` is a type tool only from then
 * on. The caret starts behind the last letter, which many tests rely on.
 */
async function edit(text: string, extra: Partial<TextNode> = {}): Promise<void> {
  hand = await startHand(drawing(createText(text, 50, 100, { id: 't', ...extra })), installType);
  hand.app.setTool('type');
  session = (hand.app.tool as TypeTool).editText('t')!;
}
/**
 * Looks the text up anew on each call, so the answer is current after a change. Despite the cast,
 * it is undefined once the text has been removed.
 */
const node = () => hand.editor.doc.get('t') as TextNode;
/** The text with the caret as | and the other end of the range as [ or ]. */
function shown(): string {
  const { caret, anchor } = session;
  const { text } = node();
  // The caret may lie before the anchor. In "one two", caret 5 and anchor 7 give "one t|wo]",
  // while anchor 5 and caret 7 give "one t[wo|".
  const [first, last] = [Math.min(caret, anchor), Math.max(caret, anchor)];
  if (first === last) return `${text.slice(0, caret)}|${text.slice(caret)}`;
  const ends = caret === last ? ['[', '|'] : ['|', ']'];
  return text.slice(0, first) + ends[0] + text.slice(first, last) + ends[1] + text.slice(last);
}

/** What a browser does for an input method: its text takes the place of the selection, then of what it has composed. */
function compose(...texts: string[]): void {
  const { input } = session;
  // Starts a composition only if none is going on, so a second call without `endComposing` goes on
  // replacing what the first one composed.
  if (!session.composing) input.dispatchEvent(new CompositionEvent('compositionstart'));
  for (const data of texts) {
    // Read again for each text, since every input event moves the end of what is composed.
    const { start, end } = session.composing!;
    // The composed range counts from the start of the text, but the field may hold only some
    // paragraphs of it. So only the length is used, counted back from the caret of the field.
    if (end > start) input.setSelectionRange(input.selectionEnd - (end - start), input.selectionEnd);
    // 'end' puts the field's caret behind the new letters, where a change in the field is taken to
    // end.
    input.setRangeText(data, input.selectionStart, input.selectionEnd, 'end');
    input.dispatchEvent(new InputEvent('input', { data, isComposing: true }));
  }
}
const endComposing = () => session.input.dispatchEvent(new CompositionEvent('compositionend'));

// A test may have switched to another tool, which has no `endEditing`, hence the optional call.
// Editing ends while the app is still open, and the mocked clock is set up again before the next
// test.
afterEach(() => {
  (hand.app.tool as TypeTool).endEditing?.();
  hand.close();
  vi.restoreAllMocks();
});

/** Has two people type in the text, as in a shared drawing. Answers what brings the text as the other one has made it. */
function listen(): (text: string) => void {
  const { doc } = hand.editor;
  const [mine, theirs] = [new Typist(), new Typist()];
  // Names the letters of this user's own changes. Both sides are read without a check, so 't' has
  // to exist before and after every transaction while this listens.
  doc.on('transaction', ({ before, after }) => mine.nameLetters(before.get('t')!, after.get('t')!));
  return text => {
    const [old, now] = [node(), { ...node(), text }];
    // Narrows the change to what differs. From "abcd" to "1abcd", no letters agree at the start
    // and four at the end, so the replaced range of the old text is 0 to 0, a mere insertion.
    const [start, behind] = commonEnds(old.text, text);
    noteWritten(old, now, { start, end: old.text.length - behind });
    theirs.nameLetters(old, now);
    doc.applyRemote(new Map([['t', now]]));
  };
}

describe('typing', () => {
  beforeEach(() => edit('ab'));

  test('a burst is one step; moving the caret or deleting begins another', async () => {
    await userEvent.keyboard(' "d"');
    // The straight quotes have become curly ones. The x goes between d and the closing quote, and
    // the two Backspaces then delete x and d as a single step, which the first undo brings back as
    // a selected range.
    await userEvent.keyboard('{ArrowLeft}x{Backspace}{Backspace}');
    expect([shown(), hand.steps()]).toEqual(['ab “|”', ['Typing', 'Typing', 'Clear']]);
    session.undo();
    expect(shown()).toBe('ab “[dx|”');
    session.undo();
    session.undo();
    expect(shown()).toBe('ab|');
    // With `true`, `undo` goes forward again and selects the letters that it brings back.
    session.undo(true);
    expect(shown()).toBe('ab[ “d”|');
  });

  test('once somebody else has deleted the text, the rest of the sentence does nothing until the next click', async () => {
    const { app, editor } = hand;
    const { keyboard } = userEvent;
    const tell = vi.spyOn(app, 'notify');
    const layer = editor.doc.layers[0];
    await keyboard('c');
    // An undefined entry deletes a node. The layer comes along without children, so that it
    // doesn't list a text that is gone.
    editor.doc.applyRemote(
      new Map<string, Node | undefined>([
        ['t', undefined],
        [layer.id, { ...layer, children: [] } as Node],
      ]),
    );
    expect([app.typeSession, tell.mock.calls.map(([text]) => text)]).toEqual([
      null,
      [expect.stringContaining('somebody else')],
    ]);
    // Outside of a text, v chooses the selection tool, as the end of this test shows. Here the
    // user is still typing a sentence, so neither the letters nor the undo may reach the app.
    await keyboard('vm{Control>}z{/Control}');
    expect([app.tool!.id, editor.doc.has('t')]).toEqual(['type', false]);
    await userEvent.click(app.canvasHost);
    await keyboard('{Escape}v');
    expect(app.tool!.id).toBe('selection');
  });

  test('a burst stays one step while somebody else types in the same text', async () => {
    const hear = listen();
    await userEvent.keyboard('cd');
    // Puts a letter before everything typed so far, so the places of the burst shift between its
    // parts. Undoing has to take out c to h and leave 1 and 2, which are not its own.
    hear(`1${node().text}`);
    await userEvent.keyboard('ef');
    hear(`2${node().text}`);
    await userEvent.keyboard('gh');
    expect([shown(), hand.steps()]).toEqual(['21abcdefgh|', ['Typing']]);
    session.undo();
    expect(node().text).toBe('21ab');
    session.undo(true);
    expect(node().text).toBe('21abcdefgh');
  });

  test('the caret stays at its word while somebody else writes before and behind it', async () => {
    const hear = listen();
    hear('one two three');
    // Place 7 is right behind "two". The s added to "one" moves it to 8, and losing " three"
    // behind it changes nothing.
    session.setSelection(7, 7);
    for (const text of ['ones two three', 'ones two']) hear(text);
    await userEvent.keyboard('!');
    expect(shown()).toBe('ones two!|');
    // The first argument is the anchor and the second the caret. The range 5 to 8 holds "two" and
    // becomes 0 to 3 when "ones " goes.
    session.setSelection(5, 8);
    for (const text of ['two!', 'two! four']) hear(text);
    expect(shown()).toBe('[two|! four');
  });

  test('goes on in the next frame when somebody else deletes the first ones', async () => {
    // Read before the frames replace the text, since they need the same parent and 't' is deleted
    // later on.
    const { parent } = node();
    const frame = (id: string, extra: Partial<TextNode>) => ({
      ...createText('', 50, 100, { id, kind: 'area', width: 90, height: 20, ...extra }),
      parent,
    });
    const { doc } = hand.editor;
    // The first frame of a thread holds the whole story, and the others have empty text. When 't'
    // and 'u' go, 'v' arrives with the story, and the caret keeps its place 1 in it.
    doc.applyRemote(
      new Map([
        ['t', frame('t', { text: 'ab', threadNext: 'u' })],
        ['u', frame('u', { threadPrev: 't', threadNext: 'v' })],
        ['v', frame('v', { threadPrev: 'u' })],
      ]),
    );
    session.setSelection(1, 1);
    doc.applyRemote(
      new Map([
        ['t', undefined],
        ['u', undefined],
        ['v', frame('v', { text: 'ab' })],
      ]),
    );
    await userEvent.keyboard('x');
    expect([session.ended, (doc.get('v') as TextNode).text]).toEqual([false, 'axb']);
    // They are brought back, with the story.
    doc.applyRemote(
      new Map([
        ['t', frame('t', { text: 'axb', threadNext: 'v' })],
        ['v', frame('v', { threadPrev: 't' })],
      ]),
    );
    await userEvent.keyboard('y');
    expect([session.ended, (doc.get('t') as TextNode).text]).toEqual([false, 'axyb']);
  });

  test('a caret at either end deletes nothing', async () => {
    await userEvent.keyboard('{Delete}{Home}{Backspace}');
    expect([shown(), hand.steps()]).toEqual(['|ab', []]);
  });

  test('an input method composes in place of the range, as one step', () => {
    session.selectAll();
    compose('k', 'か', '漢');
    expect([shown(), session.composing?.end]).toEqual(['漢|', 1]);
    // While composing, Enter belongs to the input method, which uses it to accept its text. False
    // means that the session leaves the key alone and makes no new paragraph.
    expect(session.handleKey(new KeyboardEvent('keydown', { key: 'Enter' }), null!)).toBe(false);
    compose('漢字');
    endComposing();
    expect([shown(), hand.steps(), session.composing]).toEqual(['漢字|', ['Typing'], null]);
    session.undo();
    expect(shown()).toBe('[ab|');
  });

  test('the field holds the paragraphs of the range, and what a keyboard changes in it reaches the text', async () => {
    const { input } = session;
    const field = () => [input.value, input.selectionStart, input.selectionEnd];
    // The caret ends up at place 8 of the text, but the field holds only the paragraph around it,
    // so there it is at 5.
    await userEvent.keyboard('{Enter}hello{Enter}c{ArrowUp}{End}');
    expect([field(), shown()]).toEqual([['hello', 5, 5], 'ab\nhello|\nc']);
    // As keyboards on screens do, which compose on in the word at the caret.
    input.dispatchEvent(new CompositionEvent('compositionstart'));
    // The keyboard itself selects the word in the field after the composition has started. The
    // composed range then has to begin at the word, 3 in the text, and not at the caret, 8.
    input.setSelectionRange(0, 5);
    compose('helloy');
    expect([shown(), session.composing]).toMatchObject(['ab\nhelloy|\nc', { start: 3, end: 9 }]);
    endComposing();
    // A change without a composition, such as a correction. The old and new words share no first
    // letter and the caret is at the end, so all of 3 to 9 is replaced.
    input.setRangeText('Hello', 0, 6, 'end');
    input.dispatchEvent(new InputEvent('input'));
    expect(shown()).toBe('ab\nHello|\nc');
    session.selectAll();
    expect(field()).toEqual(['ab\nHello\nc', 0, 10]);
  });

  test('attributes chosen at the caret are those of what is typed next', async () => {
    // With only a caret there are no letters to change. The values wait for the next typing and
    // make no undo step of their own.
    setCharAttrs(hand.app, { fontSize: 20 });
    applyStyleToSelection(hand.editor, { fill: RED }, 'Fill');
    expect([getCharAttrs(hand.app)?.fontSize, commonStyleValue(hand.editor, 'fill')]).toEqual([20, RED]);
    expect(hand.steps()).toEqual([]);
    await userEvent.keyboard('cd');
    expect(node().runs).toEqual([{ len: 2 }, { len: 2, fontSize: 20, fill: RED }]);
    session.selectAll();
    expect([getCharAttrs(hand.app)?.fontSize, commonStyleValue(hand.editor, 'fill')]).toEqual([
      'mixed',
      'mixed',
    ]);
  });

  test('a document that may only be viewed says so and stays as it is', async () => {
    const notify = vi.spyOn(hand.app, 'notify');
    hand.editor.doc.readOnly = true;
    await userEvent.keyboard('c');
    expect([shown(), notify.mock.lastCall?.[0]]).toEqual(['ab|', 'This document is view only.']);
  });

  test('when the text goes, so does its editing', () => {
    hand.editor.doc.transact('Clear', () => hand.editor.doc.remove('t'));
    expect([session.ended, hand.editor.textEdit, hand.app.typeSession]).toEqual([true, null, null]);
  });

  test('what is typed stays in the story when undoing brings back the frame before', () => {
    const { doc } = hand.editor;
    const frame = { kind: 'area', width: 100, height: 100 } as const;
    (hand.app.tool as TypeTool).endEditing?.();
    // Makes 't' the second frame of a thread whose story is in 'head'. Removing 'head' then hands
    // "ab" to 't', where a new session opens.
    doc.transact('Thread Text', () => {
      doc.update('t', { ...frame, text: '', threadPrev: 'head' });
      doc.insert(createText('ab', 200, 100, { ...frame, id: 'head', threadNext: 't' }), node().parent!);
    });
    doc.transact('Clear', () => doc.remove('head'));
    session = (hand.app.tool as TypeTool).editText('t')!;
    // Brings 'head' back as the first frame, and the story with it. The session opened on 't' has
    // to write there, or c would land in a frame whose own text should be empty.
    session.undo();
    session.insert('c');
    expect([doc.get('head'), node()]).toMatchObject([{ text: 'abc' }, { text: '' }]);
  });
});

test('a last line that was emptied goes on as it was', async () => {
  // The second run covers exactly "Sign". Once its letters are gone, no letter carries the size
  // 42, yet the X typed on the empty line must get it.
  await edit('Body\nSign', { runs: [{ len: 5 }, { len: 4, fontSize: 42 }] });
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Backspace}X');
  expect(node()).toMatchObject({ text: 'Body\nX', runs: [{ len: 5 }, { len: 1, fontSize: 42 }] });
});

test('the view follows the caret, and pages are the frames of a thread', async () => {
  const frame = { kind: 'area', width: 60, height: 20 } as const;
  await edit('one\ntwo\nthree', { ...frame, threadNext: 'u' });
  const { doc, view } = hand.editor;
  doc.transact('Frame', () =>
    doc.insert(
      createText('', 3000, 2000, { ...frame, height: 80, id: 'u', threadPrev: 't' }),
      node().parent!,
    ),
  );
  session.setSelection(0, 0);
  await userEvent.keyboard('{PageDown}');
  expect(shown()).toBe('one\n|two\nthree');
  // A point in the second frame, which lies far from the first. It can be on the screen only if
  // the view has moved along with the caret.
  const { x, y } = view.toScreen(3000, 2010);
  expect([x >= 0 && x <= view.width, y >= 0 && y <= view.height]).toEqual([true, true]);
  await userEvent.keyboard('{PageDown}{PageUp}{PageUp}');
  expect(shown()).toBe('|one\ntwo\nthree');
  const { x: left, y: top } = view.toScreen(50, 110);
  expect(left).toBeGreaterThanOrEqual(0);
  // What is in view already stays where it is, also at the edge.
  view.set({ panX: view.panX - left + 5, panY: view.panY - top + 40 });
  const { panX, panY } = view;
  await userEvent.keyboard('X');
  expect([view.panX, view.panY]).toEqual([panX, panY]);
});

describe('keys', () => {
  /** Lines of 100 points: "aaaa bbbb cccc " and "dddd". */
  const area = { kind: 'area', width: 100, height: 100, para: PARA_DEFAULTS } as const;

  // The rows hold keys, the text before, and the text after. Backspace removes a joined emoji or a
  // u with its combining dots whole, but from the Thai syllable only its last mark.
  test.each([
    ['{ArrowLeft}', 'one two|', 'one tw|o'],
    ['{Control>}{ArrowLeft}{/Control}', 'one two|', 'one |two'],
    ['{Control>}{Backspace}{/Control}', 'one two|', 'one |'],
    ['{Alt>}{Backspace}{/Alt}', 'one two|', 'one |'],
    ['{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}', 'one two|', 'one t|wo]'],
    ['{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}{ArrowLeft}', 'one two|', 'one t|wo'],
    ['{Backspace}', 'x👩‍👧|', 'x|'],
    ['{ArrowLeft}', 'x👩‍👧|', 'x|👩‍👧'],
    ['{Backspace}', 'ที่|', 'ที|'],
    ['{Backspace}', 'xu\u0308|', 'x|'],
    ['{Enter}{Tab}', 'x|', 'x\n\t|'],
    ['{Control>}{ArrowUp}{/Control}', 'one\ntwo|', 'one\n|two'],
    ['{Control>}{ArrowUp}{ArrowUp}{ArrowDown}{ArrowDown}{/Control}', 'one\ntwo|', 'one\ntwo|'],
    ['{PageUp}{Control>}a{/Control}', 'one\ntwo|', '[one\ntwo|'],
  ])('%s', async (keys, before, after) => {
    // Only removes the mark and doesn't place the caret, so the | in the second column has to
    // stand at the end.
    await edit(before.replace('|', ''));
    await userEvent.keyboard(keys);
    expect(shown()).toBe(after);
  });

  test('up and down keep to their column, Home and End to their line', async () => {
    await edit('aaaa bbbb cccc dd eeee ffff gggg hhhh', area);
    // These are the lines of the first layout. They are kept to compare with, also after the text
    // has changed below.
    const [first, second, third] = session.layout!.lines;
    session.move(first.end - 3);
    await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}{ArrowUp}');
    expect(session.caret).toBe(first.end - 3);
    await userEvent.keyboard('{End}');
    // End stops before the space at which the line breaks, one place before the line's own end.
    expect(session.caret).toBe(first.end - 1);
    await userEvent.keyboard('{ArrowDown}{Home}');
    expect(session.caret).toBe(second.start);
    await userEvent.keyboard('{Control>}{Backspace}{/Control}');
    // The caret was at the start of the second line, so the word before it, "cccc" with its space,
    // is deleted across the line break: 37 letters less 5.
    expect(node().text).toHaveLength(32);
    expect(third.start).toBeGreaterThan(second.start);
  });

  test('where a word breaks, End and a click beyond the line stay on it', async () => {
    await edit('w'.repeat(60), area);
    const { lines } = session.layout!;
    // Without spaces, the end of one line and the start of the next are the same place in the
    // text. `endsLine` tells which of the two lines shows the caret.
    const caretLine = () => caretGeometry(session.layout!, session.caret, session.endsLine).line;
    session.move(lines[1].start + 1);
    await userEvent.keyboard('{End}');
    expect([session.caret, caretLine()]).toEqual([lines[1].end, 1]);
    await userEvent.keyboard('{ArrowUp}');
    expect([session.caret, caretLine()]).toEqual([lines[0].end, 0]);
    await userEvent.keyboard('{Home}');
    expect(session.caret).toBe(0);
    session.moveToPoint({ x: 5000, y: lines[0].y });
    expect(caretLine()).toBe(0);
    await userEvent.keyboard('{ArrowRight}');
    expect(caretLine()).toBe(1);
  });

  test('in a paragraph that runs from right to left, the arrows do so, too', async () => {
    await edit('שלום ab עולם');
    session.move(0);
    // The text begins at the right, so the left arrow goes forward: two steps to place 2, then a
    // range up to 4. The right arrow then collapses the range to its right edge, which is its
    // start.
    await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}');
    expect(shown()).toBe('של[ום| ab עולם');
    await userEvent.keyboard('{ArrowRight}');
    expect(shown()).toBe('של|ום ab עולם');
    await userEvent.keyboard('{Control>}{ArrowLeft}{ArrowLeft}{/Control}x{Backspace}{End}!');
    expect(shown()).toBe('שלום ab עולם!|');
  });

  test('in vertical text, the arrows go where they point', async () => {
    await edit('ab\ncd', { vertical: true });
    // Letters run downwards, so up goes one letter back. The first line is the rightmost one, so
    // right leads to the line before, at the same height.
    await userEvent.keyboard('{ArrowUp}');
    expect(shown()).toBe('ab\nc|d');
    await userEvent.keyboard('{ArrowRight}');
    expect(shown()).toBe('a|b\ncd');
  });

  test('colors the selected letters once, however often it is asked', async () => {
    await edit('abcd');
    session.setSelection(1, 3);
    // The second color is an equal copy and not the same object. It must be recognized by its
    // value, or there would be two steps.
    for (const fill of [RED, { ...RED }]) applyStyleToSelection(hand.editor, { fill }, 'Fill');
    expect([node().runs, hand.steps()]).toEqual([[{ len: 1 }, { len: 2, fill: RED }, { len: 1 }], ['Fill']]);
    expect(hand.editor.style.fill).toEqual(RED);
    hand.editor.doc.undo();
    expect(hand.editor.style.fill).not.toEqual(RED);
  });

  test('attributes change in steps, and a pair of letters is kerned at the caret', async () => {
    await edit('abcd');
    // The first Alt+Right does nothing, since no pair lies around the start of the text. The two
    // after the a add up to 40, stored on the letter behind the caret, as one step.
    await userEvent.keyboard(
      '{Home}{Alt>}{ArrowRight}{/Alt}{ArrowRight}{Alt>}{ArrowRight}{ArrowRight}{/Alt}',
    );
    expect(node().runs).toEqual([{ len: 1 }, { len: 1, kerning: 40 }, { len: 2 }]);
    expect([shown(), hand.steps()]).toEqual(['a|bcd', ['Kerning']]);
    session.selectAll();
    await userEvent.keyboard('{Control>}{Shift>}b.u{/Shift}{/Control}{Alt>}{ArrowDown}{/Alt}');
    expect(getCharAttrs(hand.app)).toMatchObject({
      fontWeight: 700,
      fontSize: 14,
      underline: true,
      leading: expect.closeTo(18.8),
    });
  });

  test('AltGr types the third level of a key, whatever else Ctrl and Alt do', async () => {
    await edit('a');
    const press = new KeyboardEvent('keydown', {
      key: '@',
      code: 'KeyQ',
      ctrlKey: true,
      altKey: true,
      modifierAltGraph: true,
      bubbles: true,
      cancelable: true,
    });
    // A dispatched event types no letter by itself, so the test checks that the session left the
    // key to the browser and changed nothing.
    session.input.dispatchEvent(press);
    expect([press.defaultPrevented, hand.steps()]).toEqual([false, []]);
  });

  test('Escape leaves the text selected, and empty point text behind no more', async () => {
    await edit('ab');
    await userEvent.keyboard('{Escape}');
    expect([hand.app.toolId, [...hand.editor.selection]]).toEqual(['selection', ['t']]);
    hand.app.setTool('type');
    // No text is open at this point, so Enter opens the selected one and types no paragraph. That
    // is why the steps show no typing.
    const emptying = '{Enter}{Control>}a{/Control}{Delete}{Escape}';
    // A bound text is kept when empty, as its content comes from elsewhere. Without the binding,
    // leaving it empty deletes it, which is the second "Clear".
    hand.editor.doc.amendWithoutHistory('t', { bindings: { text: 'name' } });
    await userEvent.keyboard(emptying);
    expect(node().text).toBe('');
    hand.editor.doc.amendWithoutHistory('t', { bindings: undefined });
    hand.app.setTool('type');
    await userEvent.keyboard(emptying);
    expect([node(), hand.steps()]).toEqual([undefined, ['Clear', 'Clear']]);
  });
});

describe('the clipboard', () => {
  const styled = { runs: [{ len: 2 }, { len: 2, fontWeight: 700, fill: RED }] };
  /** What the browser's own copying and pasting does. */
  const clip = (type: 'copy' | 'cut' | 'paste', text = '', html = '') => {
    // The handlers read from and write to this object, so the system's clipboard isn't involved.
    // For copying and cutting, the answer is the plain text they have put there.
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    if (html) clipboardData.setData('text/html', html);
    session.input.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  };

  test('text copied here keeps its look, text from elsewhere takes that of its place', async () => {
    await edit('abcd', styled);
    session.setSelection(1, 3);
    expect(clip('cut')).toBe('bc');
    expect(shown()).toBe('a|d');
    // Only plain text arrives, but it equals what was just cut, so b and c get back their
    // different styles.
    clip('paste', 'bc');
    expect([node().text, node().runs]).toEqual(['abcd', styled.runs]);
    // Line ends become "\n", the null character is dropped, and a vertical tab becomes a line
    // separator. The new letters take the bold red of the c before them: c, five pasted ones, and
    // d make 6.
    clip('paste', 'x\r\n\0y\v');
    expect([node().text, node().runs?.at(-1)?.len]).toEqual(['abcx\ny\u2028d', 6]);
    expect(hand.steps()).toEqual(['Cut', 'Paste', 'Paste']);
  });

  test('exponents and indices of other programs stay what they are', async () => {
    await edit('ab', styled);
    session.setSelection(1, 1);
    const list = '<style>p { margin: 0 }</style><ul><li>10<sup>6</sup>\n cells, <b>Ca<sup>2+</sup></b></li>';
    const googles = '<li>CO<span style="font-size: 8pt; vertical-align: sub">2</span></li></ul>';
    // The plain text has bullets and line ends that the HTML lacks. The letters come from the
    // plain text, and the HTML only tells which of them are raised or lowered.
    clip('paste', '·\t106 cells, Ca2+\r\n·\tCO2', list + googles);
    let at = 0;
    // Lists each raised or lowered run with its letters and the place where it ends. The 6 of
    // "106" is at place 5, behind the a, the bullet, the tab, and "10", so it ends at 6.
    const raised = node().runs?.flatMap(({ len, position }) => {
      at += len;
      return position && position !== 'normal' ? [[node().text.slice(at - len, at), at, position]] : [];
    });
    expect(raised).toEqual([
      ['6', 6, 'super'],
      ['2+', 18, 'super'],
      ['2', 24, 'sub'],
    ]);
    expect(hand.steps()).toEqual(['Paste']);

    // Typed right behind the lowered 2, but it must not be lowered as well. Place 25 below is the
    // i.
    session.insert(' is');
    clip('paste', 'x2', 'x<sup>2</sup>');
    expect(node().text).toBe('a·\t106 cells, Ca2+\n·\tCO2 isx2b');
    expect(styleAt(node(), 25).position).toBe('normal');
    expect(styleAt(node(), 27).position).toBe('normal');
    expect(styleAt(node(), 28).position).toBe('super');
  });

  test('cells of several lines lose the quotes that spreadsheets put around them, others keep theirs', async () => {
    await edit('');
    // Only the cell with a line break loses its outer quotes, and its doubled quotes become
    // single. Its break turns into a line separator, so that the row stays one paragraph, and the
    // last line end is dropped.
    const cells = '1\t"Goes ""both"" ways\r\nbackwards too"\t5"\r\n"so"\t2\r\n';
    clip('paste', cells, '<table><tr><td>1</td></tr></table>');
    expect(node().text).toBe('1\tGoes "both" ways\u2028backwards too\t5"\n"so"\t2');
    session.selectAll();
    // An opening quote without a closing one is no quoted cell, so the text has to stay as it is.
    const unfinished = `"${'To be '.repeat(20)}\t1`;
    clip('paste', unfinished, '<table>');
    expect(node().text).toBe(unfinished);
    session.selectAll();
    clip('paste', '"To be\nor not"', '<p>"To be<br>or not"</p>');
    expect(node().text).toBe('"To be\nor not"');
  });

  test('copied objects leave the words of their texts', async () => {
    await edit('');
    const texts = ['one', '', 'two'].map(text => createText(text, 0, 0));
    const items = texts.map(text => ({ root: text.id, nodes: [text] }));
    clipboardStore.data = { items, bounds: null, artboard: null, assets: {}, stamp: 7 };
    // The number matches the stamp of the stored objects, so their texts are used, without the
    // empty one. Below, 8 doesn't match, so the words come from the SVG itself, or there are none
    // if it is incomplete.
    clip('paste', 'tessary-clip:7 <svg></svg>');
    expect(node().text).toBe('one\ntwo');
    clip('paste', '<!-- tessary-clip:8 --><svg xmlns="http://www.w3.org/2000/svg"><text>three</text></svg>');
    clip('paste', 'tessary-clip:8 <svg');
    expect(node().text).toBe('one\ntwothree');
    expect(hand.app.toastHost.textContent).toContain('The clipboard holds no words.');
    // The store is shared by the whole module and would carry these objects into the next test.
    clipboardStore.data = null;
  });

  test('a late answer of the clipboard cuts only the text that was copied', async () => {
    await edit('abcd');
    let answer = () => {};
    const write = vi.spyOn(navigator.clipboard, 'writeText');
    // Keeps the promise open until `answer` is called, so that a letter can be typed in between.
    write.mockImplementation(() => new Promise(resolve => (answer = resolve)));
    for (const [typed, left] of [
      ['', 'ad'],
      ['x', 'axd'],
    ]) {
      session.doc.transact('Reset', () => session.doc.update('t', { text: 'abcd' }));
      session.setSelection(1, 3);
      // Not awaited yet, since the answer comes below. The command has to call `writeText` before
      // `run` returns, or `answer` would not yet settle this promise.
      const cut = hand.app.commands.run('edit.cut');
      // Typing replaces the copied "bc" at once and gives "axd". The late answer then finds other
      // text there and must not cut anything more.
      if (typed) session.insert(typed);
      answer();
      await cut;
      expect(node().text).toBe(left);
    }
  });
});
