/*
 * Checks that action sets read from files and preferences keep only valid content, and that valid
 * sets survive being saved and loaded. The helpers wrap loose steps in a minimal file and return
 * what the parser leaves of them.
 */
import { expect, test } from 'vitest';
import { Preferences } from '../../core/document/preferences';
import { actionStep, commandStep, isPlainJson } from './action-records';
import { actionsFile, loadActionSets, parseActionsFile } from './sound-actions';

const anchor = { x: 0, y: 0, ix: 0, iy: 0, ox: 0, oy: 0 };
/**
 * The smallest path the tests need; single fields are overridden to make it invalid.
 */
const path = { id: 'p', type: 'path', anchors: [anchor], closed: false, fill: null, stroke: null };
const fileOf = (...steps: unknown[]) => ({
  format: 'tessary-actions',
  sets: [{ name: 'Set', actions: [{ name: 'A', shortcut: 'F2', steps }] }],
});
/**
 * Goes through the whole file parser, so the filter for imported commands applies as well.
 */
const stepsOf = (...steps: unknown[]) => parseActionsFile(fileOf(...steps))[0].actions[0].steps;

test('a file brings what could have been recorded, and nothing else', () => {
  const steps = stepsOf(
    { kind: 'command', cmd: 'object.group', label: 'Group', on: false },
    { kind: 'command', cmd: 'file.save', label: 'Save' },
    { kind: 'command', cmd: 'edit.importSettings' },
    { kind: 'command', cmd: 'generative.vectors' },
    { kind: 'sing' },
    { kind: '__proto__' },
    { kind: 'transform', m: [1, 0, 0, 'x'], d: [0, 0] },
    {
      kind: 'style',
      patch: { opacity: 0.5, fill: { type: 'solid', color: 'url(x)' }, id: 'root', children: [] },
    },
    {
      kind: 'path',
      subs: [
        { root: 'p', nodes: [{ ...path, strokeWidth: 'wide' }] },
        { root: 'root', nodes: [{ id: 'root', type: 'root' }] },
      ],
    },
  );
  // Three of the nine steps remain, since an array must match in length too. In those kept, bad
  // values are repaired rather than refused: the fill with an invalid color becomes null, and the
  // stroke width 'wide' becomes 1. The subtree whose root is the document's root is left out.
  expect(steps).toMatchObject([
    { cmd: 'object.group', on: false, modal: false, dialogs: [] },
    { patch: { opacity: 0.5, fill: null } },
    { subs: [{ root: 'p', nodes: [{ strokeWidth: 1 }] }] },
  ]);
  // `toMatchObject` ignores extra keys, so this proves that `id` and `children` are gone from the
  // patch.
  expect(Object.keys((steps[1] as { patch: object }).patch)).toEqual(['fill', 'opacity']);
  // None of the given steps had an id; each must get its own.
  expect(new Set(steps.map(({ id }) => id)).size).toBe(3);
});

// The last case has the right format, but its `sets` isn't a list.
test.each([null, [], { format: 'tessary' }, { format: 'tessary-actions', sets: {} }])(
  '%j holds no actions',
  value => {
    expect(() => parseActionsFile(value)).toThrow('This file does not contain Tessary actions.');
  },
);

test('what is saved comes back, from a file under new ids and without its shortcut', () => {
  const steps = [
    commandStep('object.transform.scale', 'Scale', { dialogs: [{ title: 'Scale', value: { sx: 50 } }] }),
    actionStep('transform', { m: [2, 0, 0, 2], d: [5, 5], copy: false, opts: null }),
    actionStep('stop', { message: 'Look', canContinue: false }),
  ];
  const sets = [
    { id: 's', name: 'Mine', actions: [{ id: 'a', name: 'A', shortcut: 'F5', color: 'red', steps }] },
  ];
  const prefs = new Preferences(null);
  // Nothing is stored yet, so these are the default sets.
  expect(loadActionSets(prefs)[0].actions).toHaveLength(12);
  prefs.set('actionSets', sets);
  expect(loadActionSets(prefs)).toEqual(sets);
  // The trip through JSON text does what writing and reading a real file would do.
  const [{ id, actions }] = parseActionsFile(JSON.parse(JSON.stringify(actionsFile(sets))));
  expect([id === 's', actions[0].id === 'a', 'shortcut' in actions[0]]).toEqual([false, false, false]);
  expect(actions[0]).toMatchObject({
    name: 'A',
    color: 'red',
    steps: steps.map(({ id: _, ...step }) => step),
  });
  // An empty list is a stored choice and must not bring the defaults back.
  prefs.set('actionSets', []);
  expect(loadActionSets(prefs)).toEqual([]);
});

test('only data is plain', () => {
  // `deep(n)` nests a value in n arrays: 20 levels are still accepted, 21 are not.
  const deep = (levels: number): unknown => (levels ? [deep(levels - 1)] : 1);
  expect([{ a: [1, 'b', null], b: undefined }, deep(20)].every(value => isPlainJson(value))).toBe(true);
  // `some` must be false, so each of these values has to be refused by itself.
  expect([Number.NaN, () => 1, new Date(), new Map(), deep(21)].some(value => isPlainJson(value))).toBe(
    false,
  );
});
