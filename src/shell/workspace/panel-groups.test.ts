/*
 * Checks how strip panels are sorted into groups and which groups fold at a given height, using
 * plain ids and numbers without any DOM.
 */
import { expect, test } from 'vitest';
import { collapseStripGroups, groupStripPanels, PANEL_GROUPS } from './panel-groups';

const SIZES = { paint: 10, arrange: 7, type: 7, assets: 5, document: 8, output: 5 };
const groups = Object.entries(SIZES).map(([id, count]) => ({
  id,
  label: id,
  panels: Array.from({ length: count }, (_, i) => `${id}${i}`),
}));

test('panels are sorted into groups, keep their order there, and unknown ones come last', () => {
  const sorted = groupStripPanels(['stroke', 'mine', 'align', 'color']);
  expect(sorted.map(({ id, panels }) => [id, ...panels])).toEqual([
    ['paint', 'stroke', 'color'],
    ['arrange', 'align'],
    ['more', 'mine'],
  ]);
});

// The 42 buttons need 12 + 42 × 32 + 5 × 11 = 1411, so 1410 is one short. At 700, folding three
// groups still leaves 707, so `type` folds too. Groups of equal size fold in their listed order.
test.each([
  ['all fit', 1500, []],
  ['one button too many', 1410, ['paint']],
  ['half the height', 700, ['paint', 'document', 'arrange', 'type']],
  ['no room at all', 40, ['paint', 'document', 'arrange', 'type', 'assets', 'output']],
  ['not laid out yet', 0, []],
])('the largest groups fold first: %s', (_case, available, folded) => {
  expect([...collapseStripGroups(groups, available, 32)]).toEqual(folded);
});

test('a group of one never folds', () => {
  const single = PANEL_GROUPS.map(({ panels }) => panels[0]);
  expect(collapseStripGroups(groupStripPanels(single), 10, 32).size).toBe(0);
});
