import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { guidePlace, rulerStep, rulerTicks } from './ruler-ticks';

const MM = 72 / 25.4;

test.each([
  [1, 1, 100],
  [8, 1, 10],
  [0.25, 1, 500],
  [1, MM, 50],
  [640, 72, 0.002],
])('labels stand a round number apart: zoom %d, factor %d', (zoom, factor, step) => {
  expect(rulerStep(zoom, factor)).toBeCloseTo(step, 10);
});

test('ten ticks make a step, longer at the half, and count below zero', () => {
  const ticks = rulerTicks(-30, 120, 100, 1).filter(({ at }) => at >= -60 && at <= 100);
  expect(ticks.map(({ at, length }) => [at, length]).slice(0, 3)).toEqual([
    [-60, 3],
    [-50, 6],
    [-40, 3],
  ]);
  expect(ticks.filter(({ label }) => label).map(({ at, label }) => [at, label])).toEqual([
    [0, '0'],
    [100, '100'],
  ]);
});

test('labels are in the unit, without the dust of sums', () => {
  const labels = (step: number) => rulerTicks(0, 3 * step * MM, step, MM).flatMap(({ label }) => label ?? []);
  expect(labels(0.1)).toEqual(['0', '0.1', '0.2', '0.3', '0.4']);
  expect(labels(0.002)).toEqual(['0', '0.002', '0.004', '0.006', '0.008']);
});

test.each([
  ['pt', 1, 799.6, 800],
  ['mm', 1, 40, 14 * MM],
  ['mm', 8, 41, 14.5 * MM],
  ['in', 1, 10, 72 / 8],
  ['in', 0.5, 40, 72 / 2],
  ['cm', 0.8, 15, 5 * MM],
  ['pc', 1, 41, 3.4 * 12],
  ['px', 30, 40.4, 40],
])(
  'guides go to whole units and parts that the view tells apart: %s at zoom %d',
  (units, zoom, pos, expected) => {
    const editor = new Editor(drawing(), new Preferences(null));
    editor.doc.transact('Units', () => editor.doc.updateRoot({ units }));
    editor.view.set({ zoom });
    expect(guidePlace(editor, 'x', pos)).toBeCloseTo(expected, 5);
  },
);
