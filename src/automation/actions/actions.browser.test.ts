/*
 * Runs the whole program in a browser and checks the actions engine from end to end. A typical
 * test records edits made to one object, plays the steps on another and compares the outcome in
 * numbers, so a step that merely stored the first object's result would fail. The tests share one
 * drawing, one engine and one action with the id "test", all rebuilt before each test. Recording
 * writes into that action and playing reads from it, so a test that records twice empties the
 * steps in between. Some tests also pass the action through the file format or play it in a second
 * document.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { installFeatures } from '../../../test/fixtures/whole-program';
import { createGroup, createText } from '../../core/document/create-node';
import { applyStyleToSelection } from '../../editing/operations/apply-paint';
import { changeEach } from '../../editing/operations/change-each';
import { moveSelectionBy } from '../../editing/operations/move-selection';
import { applyGraphicStyle } from '../../effects/styles/apply-graphic-style';
import { graphicStylesOf, setGraphicStyles } from '../../effects/styles/graphic-styles';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';
import { setCharAttrs } from '../../type/attributes/type-attributes';
import { type Action, type ActionStep, actionStep, commandStep } from './action-records';
import type { ActionsEngine } from './actions-engine';
import { actionsFile, parseActionsFile } from './sound-actions';

let hand: Hand;
let engine: ActionsEngine;
let action: Action;

beforeEach(async () => {
  hand = await startHand(
    drawing(
      rectPath('a', 50, 50, 40, 20, { fill: { type: 'solid', color: '#cc3311' } }),
      rectPath('b', 200, 100, 80, 80, { fill: { type: 'solid', color: '#2255aa' } }),
      createText('Hello', 50, 250, { id: 'text' }),
    ),
    installFeatures,
  );
  // The features have to be installed by now, as the engine is read from the app just once here.
  engine = hand.app.actions!;
  action = { id: 'test', name: 'Test', steps: [] };
  // The engine gets this very object, so tests can read recorded steps from `action` and change
  // them there before playing.
  engine.sets = [{ id: 'set', name: 'Set', actions: [action] }];
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
});

/**
 * A timeout without a delay resolves in a later task, after the promise callbacks that are already
 * waiting.
 */
const settled = () => new Promise(resolve => setTimeout(resolve));
/**
 * Rounds to hundredths, so that tiny floating-point errors don't break exact comparisons.
 */
const box = (id: string) => {
  const { x, y, w, h } = hand.editor.nodeBounds(id)!;
  return [x, y, w, h].map(value => Math.round(value * 100) / 100);
};
const run = (id: string, argument?: unknown) => hand.app.commands.run(id, argument);

/** Records edits of some objects and returns the steps. */
async function record(ids: string[], ...edits: (() => unknown)[]): Promise<ActionStep[]> {
  // The selection is made before recording starts, so it is not among the edits to be recorded.
  hand.editor.select(ids);
  engine.startRecording('test');
  for (const edit of edits) {
    await edit();
    // Gives work that an edit has queued a chance to run before the next edit, or before recording
    // stops.
    await settled();
  }
  engine.stopRecording();
  // This is the action's own array, not a copy: later changes to its steps show up in the result,
  // too.
  return action.steps;
}
/**
 * Resolves to a result such as `{ ok: true, done: 1 }`. After a failure it also holds `stoppedAt`
 * and `message`.
 */
async function play(ids: string[]) {
  hand.editor.select(ids);
  return engine.play('test');
}

/** Waits for a dialog, fills in fields by their labels and clicks a button. */
async function answer(button: string, values: Record<string, string | boolean> = {}): Promise<void> {
  // A command opens its dialog some time after it was started, so this tries again until one is
  // there.
  await vi.waitFor(() => expect(topDialog()).toBeTruthy());
  for (const [caption, value] of Object.entries(values)) {
    // A field is found by the text of its label or by its tooltip. If neither fits, the test fails
    // on the next access.
    const label = [...topDialog()!.querySelectorAll('label')].find(
      each => each.textContent === caption || each.dataset.tip === caption,
    )!;
    const input = label.control as HTMLInputElement;
    if (typeof value === 'boolean') input.checked = value;
    else input.value = value;
    // Setting a value from a script fires no events, so the form would not notice the change
    // without these two.
    for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
  }
  await pressInDialog(button);
}
/**
 * The command is already running when it is passed in. It can't finish until its dialog is
 * answered, so awaiting it first would wait forever.
 */
const during = async (command: Promise<unknown>, ...given: Parameters<typeof answer>) => {
  await answer(...given);
  await command;
};

test('commands are recorded with their answers, and played without a dialog on whatever is selected', async () => {
  const { editor } = hand;
  await record(['a'], () =>
    during(run('object.transform.move'), 'OK', { Horizontal: '12 pt', Vertical: '12 pt' }),
  );
  // The recorded answer is a distance, not a position: "a" goes from 50 to 62 and "b" from 200 to
  // 212.
  expect(await play(['b'])).toEqual({ ok: true, done: 1 });
  expect([box('a'), box('b'), editor.doc.undoLabel]).toEqual([[62, 62, 40, 20], [212, 112, 80, 80], 'Move']);

  // With `modal` on, the dialog is shown filled in. Cancel skips only this command.
  action.steps[0].modal = true;
  // Not awaited yet, because playing now waits for the dialog that is canceled below.
  const playing = play(['b']);
  await vi.waitFor(() => expect(topDialog()!.querySelector('input')!.value).toBe('12 pt'));
  await pressInDialog('Cancel');
  // The canceled step still counts as done, and "b" stays where the first playing left it.
  expect([await playing, box('b')]).toEqual([{ ok: true, done: 1 }, [212, 112, 80, 80]]);
});

test('what was dismissed isn’t played, and a file that is being saved hides nothing', async () => {
  // A command that never finishes stands for a slow save. The edit below discards its promise,
  // since `record` would otherwise wait for it without end.
  hand.app.commands.register({ id: 'file.slow', label: 'Slow', run: () => new Promise(() => {}) });
  const steps = await record(
    ['a'],
    () => void run('file.slow'),
    () => during(run('object.transform.rotate'), 'Cancel'),
    () => run('object.rotate90cw'),
    () => run('select.all'),
  );
  // Neither the unfinished command nor the canceled rotation left a step, and the two commands
  // after them were recorded all the same.
  expect(steps.map(({ label }) => label)).toEqual(['Rotate 90° Clockwise', 'All']);
});

// Each row has an edit of "a" and the box expected for "b". In the second, "a" doubles from 40 ×
// 20 to 80 × 40 and its center moves from (70, 60) to (90, 70), by (20, 10). So "b" doubles to 160
// × 160 and its center goes from (240, 140) to (260, 150), which puts its corner at (180, 70).
test.each<[what: string, edit: () => unknown, expected: number[]]>([
  ['a move by keys', () => moveSelectionBy(hand.editor, 3, 0, { coalesce: 'key' }), [203, 100, 80, 80]],
  // The center moves by the same distance as that of the first object.
  [
    'a scaling by a corner',
    () =>
      hand.drag([
        [90, 70],
        [110, 80],
        [130, 90],
      ]),
    [180, 70, 160, 160],
  ],
])('%s does the same to another object', async (_, edit, expected) => {
  const steps = await record(['a'], edit);
  // A drag through several points must end up as a single step.
  expect(steps).toHaveLength(1);
  await play(['b']);
  expect(box('b')).toEqual(expected);
});

test('a held arrow is played the whole way, also where thousands of objects follow it as a picture', async () => {
  const { app, editor } = hand;
  const squares = Array.from({ length: 500 }, (_, i) => rectPath(`r${i}`, i, 0, 8, 8));
  editor.doc.transact('Squares', () =>
    editor.doc.insertAll(
      squares.map(node => ({ node, descendants: [] })),
      'layer',
    ),
  );
  await settled();
  // The keys go to the canvas as real events, so the key handling of the program takes part.
  // `repeat` marks those that a held key sends.
  const arrow = (type: string, repeat: boolean) =>
    app.canvasHost.dispatchEvent(new KeyboardEvent(type, { key: 'ArrowRight', repeat, bubbles: true }));
  const steps = await record(
    squares.map(({ id }) => id),
    () => arrow('keydown', false),
    () => [1, 2, 3].map(() => arrow('keydown', true)),
    () => arrow('keyup', false),
  );
  // The three repeats are sent in one go and make one step of 3. A step without `d` gives false
  // here and fails the comparison.
  expect(steps.map(step => 'd' in step && step.d)).toEqual([
    [1, 0],
    [3, 0],
  ]);
  await play(['b']);
  // Both steps are played: 200 + 1 + 3 = 204.
  expect(box('b')).toEqual([204, 100, 80, 80]);
});

test('colors and the looks of words are steps, and a color that is dragged is one', async () => {
  const { editor, app } = hand;
  // The first two edits set the same property in a row, as dragging in a color picker does, and
  // the second replaces the first. The text attributes then start a step of their own.
  const steps = await record(
    ['text'],
    () => applyStyleToSelection(editor, { fill: { type: 'solid', color: '#111111' } }, 'Fill'),
    () => applyStyleToSelection(editor, { fill: { type: 'solid', color: '#00aa00' } }, 'Fill'),
    () => setCharAttrs(app, { fontSize: 14, fontWeight: 700 }),
  );
  expect(steps.map(step => 'patch' in step && step.patch)).toEqual([
    { fill: { type: 'solid', color: '#00aa00' } },
    { fontSize: 14, fontWeight: 700 },
  ]);
  editor.doc.transact('Text', () =>
    editor.doc.insert(createText('Other', 50, 300, { id: 'other' }), 'layer'),
  );
  await play(['other']);
  expect(editor.doc.get('other')).toMatchObject({
    fill: { color: '#00aa00' },
    char: { fontSize: 14, fontWeight: 700 },
  });
});

test('a paint that was taken away goes from others, too, whichever paint is in front there', async () => {
  const { editor } = hand;
  // Which paint the command removes depends on this setting: here it is the stroke of "a".
  editor.focusPaint = 'stroke';
  await record(['a'], () => run('paint.none'));
  // Switched before playing. If the step just ran the command again, "b" would lose its fill
  // instead of its stroke.
  editor.focusPaint = 'fill';
  await play(['b']);
  expect(editor.doc.get('b')).toMatchObject({ fill: { color: '#2255aa' }, stroke: null });
});

test('what changes objects that differ each by itself does so again on others', async () => {
  const { editor } = hand;
  // `fillOf` is declared further down, which works because test bodies run after the whole module
  // has been evaluated.
  const stroke = fillOf('#000000');
  const weights = (...ids: string[]) => ids.map(id => editor.doc.get(id)!.strokeWidth);
  editor.doc.transact('Strokes', () => {
    editor.doc.update('a', { stroke, strokeWidth: 1, fill: { ...DEFAULT_GRADIENT, angle: 30 } });
    editor.doc.update('b', { stroke, strokeWidth: 5, fill: DEFAULT_GRADIENT });
  });
  // `by` is relative, so objects of different weights keep their difference: 1 and 5 become 2 and
  // 6.
  const heavier = () => changeEach(editor, 'strokeWeight', { by: 1 }, 'Stroke Weight');
  const reverse = () =>
    changeEach(editor, 'gradient', { of: 'fill', edit: 'reverse' }, 'Reverse Gradient', 'reverse');
  // Two increases take "a" from 1 to 3 and "b" from 5 to 7. Three reversals leave both gradients
  // reversed.
  const steps = await record(['a', 'b'], heavier, heavier, reverse, reverse, reverse);
  // The increases are joined into one step, while each reversal stays a step of its own.
  expect(steps.map(({ label }) => label)).toEqual(['Stroke Weight', ...Array(3).fill('Reverse Gradient')]);
  // Sends the set through the file format and back. `structuredClone` throws on functions, so this
  // also shows that the file holds plain data.
  const [set] = parseActionsFile(structuredClone(actionsFile(engine.sets)));
  // The ids of steps are left out of the comparison.
  expect(set.actions[0].steps).toMatchObject(steps.map(({ id, ...step }) => step));
  // Only "a" is selected: its weight grows by the joined 2, from 3 to 5, and "b" keeps 7. Three
  // more reversals make six in all, so the stops are in their first order again, and the angle of
  // 30 is kept.
  await play(['a']);
  expect([weights('a', 'b'), editor.doc.get('a')!.fill]).toMatchObject([
    [5, 7],
    { angle: 30, stops: [{ color: '#ffffff' }, { color: '#000000' }] },
  ]);
  // An amount that is text and a key named like a built-in object method must not make reading the
  // file fail. It still gives a step with a patch.
  action.steps = [actionStep('style', { patch: { strokeWeight: { by: 'x' }, toString: {} }, of: 'each' })];
  expect(parseActionsFile(actionsFile(engine.sets))[0].actions[0].steps).toMatchObject([{ patch: {} }]);
});

/**
 * `as const` keeps the type at the literal "solid", which paints require. `more` adds properties
 * such as a swatch id.
 */
const fillOf = (color: string, more = {}) => ({ type: 'solid' as const, color, ...more });

test('an action ends where a step fails, with the reason, and does nothing to the wrong objects', async () => {
  const { app, editor } = hand;
  const notify = vi.spyOn(app, 'notify');
  // Three ways to fail: a command that doesn't suit the selection, one that isn't available to
  // actions, and a name that no object has.
  const reasons: [ActionStep, string][] = [
    [commandStep('object.ungroup', 'Ungroup'), '"Ungroup" cannot be used with the current selection.'],
    [commandStep('file.save', 'Save'), '"Save" is not available.'],
    [actionStep('select', { name: 'Nobody' }), 'No object is named "Nobody".'],
  ];
  for (const [step, message] of reasons) {
    // The first step is turned off and the last would delete the selection if playing went on
    // after the failure.
    action.steps = [
      actionStep('select', { name: '', on: false }),
      step,
      commandStep('edit.delete', 'Delete'),
    ];
    // `stoppedAt` counts from 0 and includes the step that is off, while `done` leaves it out. The
    // notice counts from 1, hence "step 2".
    expect(await play(['a'])).toEqual({ ok: false, done: 0, stoppedAt: 1, message });
    expect(notify).toHaveBeenLastCalledWith(`Action "Test" stopped at step 2: ${message}`, expect.anything());
  }
  // Holds after all three rounds, so the Delete step was not reached in any of them.
  expect(editor.doc.has('a')).toBe(true);
});

test('inks come along to other documents', async () => {
  const { app, editor } = hand;
  const brand = {
    id: 'sw-brand',
    name: 'Brand',
    spot: true as const,
    global: true as const,
    paint: fillOf('#ff6600'),
  };
  // The ink exists in the first document only, and the recorded fill refers to it by id.
  editor.doc.transact('Ink', () => editor.doc.updateRoot({ swatches: [...editor.doc.root.swatches, brand] }));
  await record(['a'], () =>
    applyStyleToSelection(editor, { fill: fillOf('#ff6600', { swatchId: 'sw-brand' }) }, 'Fill'),
  );
  const other = app.addDocument(drawing(rectPath('z', 0, 0, 10, 10)));
  other.select(['z']);
  // Calls the engine directly, because the `play` helper would select through `hand.editor` and
  // not in the new document.
  expect(await engine.play('test')).toMatchObject({ ok: true });
  // The ink is looked up by the id that the fill has now, so it may have got a different one in
  // this document.
  const { swatchId } = other.doc.get('z')!.fill as { swatchId: string };
  expect(other.doc.root.swatches.find(({ id }) => id === swatchId)).toMatchObject({
    name: 'Brand',
    spot: true,
  });
});

test('graphic styles are played by what they are, also where the document has none of them', async () => {
  const { app, editor } = hand;
  const brand = { id: 'gs-brand', name: 'Brand', style: { fill: fillOf('#ff6600'), opacity: 0.5 } };
  editor.doc.transact('Style', () => setGraphicStyles(editor.doc, [brand]));
  await record(['a'], () => applyGraphicStyle(editor, brand.style, brand.id));
  const [stored] = parseActionsFile(actionsFile(engine.sets));
  // From here on the engine has just the set that was read back, so what is played has been
  // through the file format.
  engine.sets = [stored];
  const other = app.addDocument(drawing(rectPath('z', 0, 0, 10, 10)));
  other.select(['z']);
  // Played by the id that the action has after reading, which need not be "test".
  expect(await engine.play(stored.actions[0].id)).toEqual({ ok: true, done: 1 });
  // The link to the style is checked apart from the look: the object must have the fill and
  // opacity, and its link must lead to a style in this document.
  const { graphicStyle, ...look } = other.doc.get('z')!;
  expect(look).toMatchObject({ fill: { color: '#ff6600' }, opacity: 0.5 });
  expect(graphicStylesOf(other.doc).find(({ id }) => id === graphicStyle)).toMatchObject({ name: 'Brand' });
});

test('playing keeps to the document that it began in', async () => {
  const { app, editor } = hand;
  // Opened in the background, so that playing begins in the first document.
  const other = app.addDocument(drawing(rectPath('z', 0, 0, 10, 10)), { activate: false });
  other.select(['z']);
  // Playing step by step with a pause leaves time to switch documents before the three steps are
  // through.
  app.prefs.set('actionPlayback', { mode: 'step', pause: 1 });
  action.steps = [1, 2, 3].map(() => commandStep('object.rotate90cw', 'Rotate'));
  const playing = play(['a']);
  await settled();
  app.activate(other);
  expect(await playing).toEqual({ ok: true, done: 3 });
  // The first document is active again at the end, and the other has nothing to undo, so no step
  // reached it.
  expect([app.editor === editor, other.doc.undoStack.length, engine.playing]).toEqual([true, 0, false]);
  // There is one result for each of the two open documents, and the one that was active before is
  // active again.
  expect(await engine.playOnAll('test')).toEqual([1, 2].map(() => ({ ok: true, done: 3 })));
  expect(app.editor === editor).toBe(true);
});

test('the whole answer of a dialog is played', async () => {
  const { doc } = hand.editor;
  const frame = (id: string, width: number) =>
    createText('Hello', 50, 250, { id, kind: 'area', width, height: 50 });
  doc.transact('Objects', () => [frame('one', 90), frame('two', 120)].map(node => doc.insert(node, 'layer')));
  // Just the inset is typed in, but the answer holds the other fields of the form as well, among
  // them the width of 90.
  await record(['one'], () => during(run('type.areaOptions'), 'OK', { 'Inset Spacing': '5 pt' }));
  await play(['two']);
  // So "two" gets the width of "one", 90 instead of its own 120, along with the inset.
  expect(doc.get('two')).toMatchObject({ width: 90, areaOptions: { inset: 5 } });
});

test('a value from a dialog is played on all that is selected, also where the first one has it already', async () => {
  const { doc } = hand.editor;
  const frame = (id: string) => createText('Hello', 50, 250, { id, kind: 'area', width: 90, height: 50 });
  const repeat = (id: string, cols: number) => {
    doc.insert(createGroup([], { id, live: { kind: 'repeat', mode: 'grid', cols, rows: 2 } }), 'layer');
    // The group has to be inserted first, because it is the parent of this cell.
    doc.insert(rectPath(`${id} cell`, 20, 20, 10, 10), id);
  };
  doc.transact('Objects', () => {
    for (const id of ['one', 'two']) doc.insert(frame(id), 'layer');
    // The index gives the columns: "three" has 3 and "four" has 4.
    for (const [i, id] of ['three', 'four'].entries()) repeat(id, i + 3);
  });
  const setInset = () => during(run('type.areaOptions'), 'OK', { 'Inset Spacing': '5 pt' });
  await record(['one'], setInset);
  // Entered again, the value applies to every object.
  action.steps = [];
  // "one" has an inset of 5 by now, so this answer changes nothing in it. It has to be recorded
  // nonetheless, or "two" would not get the value below.
  await record(['one'], setInset);
  await play(['one', 'two']);
  expect(['one', 'two'].map(id => doc.get(id))).toMatchObject(
    [5, 5].map(inset => ({ areaOptions: { inset } })),
  );

  action.steps = [];
  // The same for a repeat: 3 is what "three" has already, and playing must still take "four" from
  // 4 columns to 3.
  await record(['three'], () => during(run('repeat.options'), 'OK', { Columns: '3' }));
  await play(['three', 'four']);
  expect(['three', 'four'].map(id => doc.get(id)!.live)).toMatchObject(
    [3, 3].map(cols => ({ cols, rows: 2 })),
  );
});
