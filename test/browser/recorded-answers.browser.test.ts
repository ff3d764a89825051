/*
 * Runs the program's commands with dialogs answered by code and checks that changed answers change
 * the outcome. Each command is played once with an empty answer and then with altered fields, on
 * one selection after another, until a difference appears in the drawing or the preferences. Every
 * play ends by undoing its edits and restoring the preferences, so that the next one starts from
 * the same state. Titles are collected as answered or deaf, and compared with fixed lists at the
 * end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../src/base/random';
import { createPath, createText } from '../../src/core/document/create-node';
import { makeAnchor } from '../../src/core/geometry/curves';
import { setSliceSelection } from '../../src/output/web/slices/slice-selection';
import { docSlices } from '../../src/output/web/slices/slices';
import {
  type AnswerField,
  type DialogOptions,
  dialogHooks,
  type FormValues,
} from '../../src/shell/ui/dialog-types';
import { recordedAnswer } from '../../src/shell/ui/recorded-answer';
import { drawing, rectPath } from '../fixtures/drawing';
import { type Hand, startHand } from '../fixtures/hand';
import { installFeatures } from '../fixtures/whole-program';

/** What is worked in and not answered, and lists of the user's own. */
const WORKPLACES = [
  'Preferences',
  'Check Spelling',
  'Custom Dictionary',
  'Find and Replace',
  'Find/Replace Font',
  'Color Settings',
  'Hyphenation Exceptions',
  'Edit Views',
  'Manage Workspaces',
  'Manage Toolbars',
  'Transparency Flattener Presets',
  'Print Presets',
  'PDF Presets',
  'Graph Design',
  'Dimension Options (New Dimensions)',
  'Dimension Tool Options',
  'Perspective Grid Presets',
];
/** What has only choices that the dialog itself knows. */
const CHOICES_ALONE = ['Apply SVG Filter', 'Assign Profile', 'De-Interlace'];
/**
 * The first part leaves out whole families by their prefix, the others single commands by the
 * start of their id.
 */
const NEVER_RECORDED =
  /^(panel|window|theme|help|view|actions|file|script|generative)\.|^edit\.(undo|redo|preferences|keyboard|exportSettings|importSettings)|^effect\.svgFilter\.import$/;

let hand: Hand;
/** Each selects something else. */
let selections: (() => void)[];

beforeEach(async () => {
  const solid = (color: string) => ({ type: 'solid' as const, color });
  // A wave of 24 anchors, from x 250 to 480, that swings by 8 around y 60.
  const wave = Array.from({ length: 24 }, (_, i) => makeAnchor(250 + 10 * i, 60 + 8 * Math.sin(i / 2)));
  hand = await startHand(
    drawing(
      rectPath('a', 50, 50, 80, 60, { fill: solid('#cc3311'), stroke: solid('#000000'), strokeWidth: 4 }),
      rectPath('b', 100, 80, 80, 60, { fill: solid('#2255aa'), opacity: 0.5 }),
      createPath(wave, false, { fill: null, stroke: solid('#000000') }, { id: 'line' }),
      createText('Hello -- "world" 1/2...', 50, 250, { id: 'text' }),
      createPath([makeAnchor(20, 300)], false, {}, { id: 'stray' }),
      ...['c', 'd', 'e', 'f', 'g'].map((id, i) => rectPath(id, 300 + 40 * i, 200, 20, 20)),
    ),
    installFeatures,
  );
  const { app, editor } = hand;
  // Returns what is selected after the command, which stands for the object it made. The ids are
  // copied, since the selection changes with the next call.
  const made = async (command: string, ...ids: string[]) => {
    editor.select(ids);
    await app.commands.run(command);
    return [...editor.selection];
  };
  await made('slice.make', 'g');
  const slices = docSlices(editor.doc).map(({ id }) => id);
  // The commands run here once, in this order. The selections below reuse the ids they gave, so a
  // test can select the same objects again and again.
  const objects = [
    ['text'],
    await made('repeat.radial', 'c'),
    await made('blend.make', 'd', 'e'),
    await made('paintRegions.make', 'f'),
    ['a', 'b'],
    ['line'],
    [],
  ];
  selections = [...objects.map(ids => () => editor.select(ids)), () => setSliceSelection(editor, slices)];
  await app.commands.run('artboards.new');
  // play undoes until nothing is left to undo. With the history kept, it would take apart the
  // objects made above as well.
  editor.doc.clearHistory();
});
afterEach(() => {
  vi.restoreAllMocks();
  dialogHooks.open = undefined;
  hand.close();
});

/** Something else of the same make, as a person could have entered it. */
function changed(field: AnswerField): unknown {
  const { type, value, options = [], min = -1000, max = type === 'range' ? 100 : 1000, accepts } = field;
  // Checked before the type, because such a field holds a value of its own shape, which is altered
  // member by member.
  if (accepts) return changedMembers(value);
  if (type === 'checkbox') return !value;
  if (type === 'refpoint') return { x: 0, y: 0 };
  if (type === 'color') return '#123456';
  // The first option other than the present one, or undefined where there is none. Values are
  // compared as strings, so 1 and "1" count as the same.
  if (options.length) return options.find(option => String(option.value) !== String(value))?.value;
  if (!type || type === 'text' || type === 'textarea') return `${value ?? ''}x`;
  const now = Number(value ?? 0);
  // Goes up by 7, or down where that would pass the maximum. With a maximum of 100, 20 becomes 27,
  // while 95 becomes 88 because 102 is too much. The result never falls below the minimum.
  return now + 7 <= max ? now + 7 : Math.max(min, now - 7);
}

/**
 * Numbers and booleans change at any depth, and arrays and objects keep their shape. Strings and
 * null stay as they are.
 */
function changedMembers(value: unknown): unknown {
  if (typeof value === 'number') return value + 1;
  if (typeof value === 'boolean') return !value;
  if (Array.isArray(value)) return value.map(changedMembers);
  if (!value || typeof value !== 'object') return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, changedMembers(member)]));
}

interface Played {
  titles: string[];
  /** The drawing and the preferences afterwards, with the same names for what is new. */
  drawing: string;
  preferences: string;
}

/** Runs a command whose dialogs are answered unseen, and takes back what it did. */
async function play(
  id: string,
  select: () => void,
  answer: (dialog: DialogOptions) => FormValues,
): Promise<Played> {
  const { app, editor } = hand;
  const { doc } = editor;
  // A deep copy, since a command may alter nested preferences in place.
  const before = structuredClone(app.prefs.values);
  const titles: string[] = [];
  // The same seed for every play, so that commands which use chance differ by their answers alone.
  vi.spyOn(Math, 'random').mockImplementation(seededRandom(1));
  select();
  // A transform remembered from an earlier play could otherwise influence this one.
  editor.lastTransform = null;
  dialogHooks.open = async dialog => {
    titles.push(dialog.title);
    if (dialog.fields) return recordedAnswer(dialog, answer(dialog));
    // Messages are confirmed.
    return WORKPLACES.includes(dialog.title) ? undefined : true;
  };
  await app.commands.run(id);
  const names = new Map<string, string>();
  const nameOf = (text: string) => names.get(text) ?? names.set(text, `new-${names.size}`).get(text)!;
  // Ids made during a play differ from run to run. Quoted words with a hyphen and at least six
  // characters after it are replaced in order of appearance, so "path-k3x9q2" may become new-0
  // wherever it occurs. The text is only compared, never parsed again.
  const drawing = JSON.stringify([...doc.nodes.values()]).replace(/"[a-z]+-[a-z0-9-]{6,}"/gi, nameOf);
  const preferences = JSON.stringify(app.prefs.values);
  // The drawing and the preferences were turned into strings above, so taking everything back
  // doesn't touch the result.
  while (doc.undo());
  Object.assign(app.prefs.values, before);
  return { titles, drawing, preferences };
}

test('commands go by the values that their dialogs answer, and remember none that a recording gave', async () => {
  const { app, editor } = hand;
  const untouched = JSON.stringify([...editor.doc.nodes.values()]);
  const deaf = new Set<string>();
  const remembering: string[] = [];
  const answered = new Set<string>();
  // Tried in turn until one makes a difference. Changing everything at once can hide an effect,
  // for example when a flipped checkbox switches off the option that another field belongs to.
  const kinds: ((field: AnswerField) => boolean)[] = [
    ({ type }) => type !== 'checkbox',
    () => true,
    ({ type }) => type === 'checkbox',
    ({ type }) => !['checkbox', 'select', 'radio'].includes(type!),
  ];
  for (const id of app.commands.commands.keys()) {
    if (NEVER_RECORDED.test(id)) continue;
    for (const select of selections) {
      select();
      if (!app.commands.isEnabled(id)) continue;
      const plain = await play(id, select, () => ({}));
      const [title] = plain.titles;
      // No dialog, or one that isn't answered, ends the search for this command, and its other
      // selections are not tried.
      if (!title || WORKPLACES.includes(title)) break;
      // play has restored the preferences by now, so a difference means that the run itself wrote
      // to them.
      if (plain.drawing !== untouched && plain.preferences !== JSON.stringify(app.prefs.values))
        remembering.push(id);
      let hears = false;
      for (const isMeant of kinds) {
        const other = await play(id, select, ({ fields }) =>
          Object.fromEntries(
            fields!.filter(field => field.key && isMeant(field)).map(field => [field.key, changed(field)]),
          ),
        );
        hears = other.drawing !== plain.drawing || other.preferences !== plain.preferences;
        if (hears) break;
      }
      if (hears) answered.add(title);
      else deaf.add(title);
      if (hears) break;
    }
  }
  // A title is deaf only if no command and no selection ever made it matter, since one dialog may
  // serve several commands and ignore a field on some objects.
  expect([...deaf].filter(title => !answered.has(title)).sort()).toEqual(CHOICES_ALONE);
  expect(remembering).toEqual([]);
  // These dialogs must have been reached and heard, so the test can't pass because they were no
  // longer opened.
  expect([...answered]).toEqual(
    expect.arrayContaining([
      'Smooth',
      'New Symbol',
      'Slice Options',
      'Attach Objects to Path',
      'Objects on Path Options',
      'Split Into Grid',
      'Recolor',
      'New Brush',
      'Smart Punctuation',
      'Repeat Options',
      'Gap Options',
    ]),
  );
});
