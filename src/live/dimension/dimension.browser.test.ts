import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createPath } from '../../core/document/create-node';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { type DimensionNode, isDimension } from './dimension-record';
import { dimensionGeometry } from './held-points';
import { installDimensions } from './install';

let hand: Hand;
afterEach(() => hand.close());

async function start(choices = {}) {
  const circle = createPath(ellipseAnchors(300, 100, 100, 100), true, {}, { id: 'c' });
  hand = await startHand(drawing(rectPath('a', 100, 100, 100, 100), circle), installDimensions);
  hand.app.prefs.set('dimensionOptions', {});
  hand.app.prefs.set('dimensionTool', choices);
  hand.app.setTool('dimension');
  return hand;
}

const dimensions = () => [...hand.editor.doc.nodes.values()].filter(isDimension) as DimensionNode[];
const text = (node: DimensionNode) => dimensionGeometry(hand.editor.doc, node).text;

test('two clicks and a place measure a length, in one step and with the document free in between', async () => {
  const { click, hover, editor, steps, key, drag } = await start();
  click([100, 100]);
  hover([150, 100]);
  click([200, 100]);
  hover([150, 80]);
  expect(editor.doc.tx).toBeNull();
  expect(dimensions()).toHaveLength(0);
  click([150, 70]);
  expect(steps()).toEqual(['Linear Dimension']);
  const [made] = dimensions();
  expect(made).toMatchObject({
    orient: 'horizontal',
    at: { x: 150, y: 70 },
    attach: { of: made.id, p1: { id: 'a' } },
  });
  expect(text(made)).toBe('100.00 pt');

  // Drawn by a drag, and given up.
  drag([
    [100, 200],
    [150, 230],
    [200, 250],
  ]);
  expect(key('Escape')).toBe(true);
  expect(dimensions()).toHaveLength(1);
});

test('a circle is measured by its edge, an angle by its corner and arms', async () => {
  const { click, app } = await start({ kind: 'radial' });
  click([400, 150]);
  click([430, 150]);
  expect(dimensions().map(text)).toEqual(['R50.00 pt']);
  app.prefs.set('dimensionTool', { kind: 'angular' });
  for (const place of [
    [100, 200],
    [200, 200],
    [100, 100],
    [140, 160],
  ] as const)
    click(place);
  expect(text(dimensions()[1])).toBe('90.00°');
});

test('options change only what was changed in them, and the scale stays with its drawing', async () => {
  const { click, app, editor } = await start();
  for (const y of [60, 40])
    for (const place of [
      [100, 100],
      [200, 100],
      [150, y],
    ] as const)
      click(place);
  const [first, second] = dimensions();
  const scale = { on: true, paper: 1, paperUnit: 'mm', real: 50, realUnit: 'mm' };
  editor.doc.transact('Style', () =>
    editor.doc.update(second.id, { dim: { ...second.dim, scale, prefix: '~' } } as object),
  );
  editor.select([first.id, second.id]);
  void app.commands.run('dimension.options');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Dimension Options'));
  const field = [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === 'Size (pt)')!;
  const input = document.getElementById(field.htmlFor) as HTMLInputElement;
  input.value = '14';
  for (const type of ['input', 'change', 'blur']) input.dispatchEvent(new Event(type, { bubbles: true }));
  pressInDialog('OK');
  await vi.waitFor(() => expect(dimensions().map(({ dim }) => dim.fontSize)).toEqual([14, 14]));
  await vi.waitFor(() => expect(editor.doc.tx).toBeNull());
  expect(dimensions().map(({ dim }) => [dim.prefix, dim.scale!.on])).toEqual([
    ['', false],
    ['~', true],
  ]);
  expect(app.prefs.get('dimensionOptions')).toEqual({ fontSize: 14 });
});
