import { expect, test } from 'vitest';
import { collapseStripGroups, groupStripPanels, PANEL_GROUPS } from './panel-groups';

const everyPanel = PANEL_GROUPS.flatMap(({ panels }) => panels).filter(id => id !== 'layers');

test('panels are sorted into groups, keep their order there, and unknown ones come last', () => {
  const groups = groupStripPanels(['stroke', 'mine', 'align', 'color']);
  expect(groups.map(({ id, panels }) => [id, ...panels])).toEqual([
    ['paint', 'stroke', 'color'],
    ['arrange', 'align'],
    ['more', 'mine'],
  ]);
});

test.each([
  ['all fit', 1500, []],
  ['one button too many', 1410, ['paint']],
  ['half the height', 700, ['paint', 'document', 'arrange', 'type']],
  ['no room at all', 40, ['paint', 'document', 'arrange', 'type', 'assets', 'output']],
  ['not laid out yet', 0, []],
])('the largest groups fold first: %s', (_case, available, folded) => {
  expect([...collapseStripGroups(groupStripPanels(everyPanel), available, 32)]).toEqual(folded);
});

test('a group of one never folds', () => {
  const single = PANEL_GROUPS.map(({ panels }) => panels[0]!);
  expect(collapseStripGroups(groupStripPanels(single), 10, 32).size).toBe(0);
});
