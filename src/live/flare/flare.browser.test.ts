import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { applyStyleToSelection, commonStyleValue } from '../../editing/operations/apply-paint';
import { isFlare } from './flare-record';
import { installFlare } from './install';

let hand: Hand;
afterEach(() => hand.close());

async function start() {
  hand = await startHand(drawing(rectPath('a', 0, 0, 20, 20)), installFlare);
  hand.app.prefs.set('flareOptions', null);
  hand.app.setTool('flare');
  return hand;
}

const flares = () => [...hand.editor.doc.nodes.values()].filter(isFlare);

test('a drag places a flare, a click its rings, and handles change both', async () => {
  const { drag, click, steps, key, editor } = await start();
  drag([
    [200, 200],
    [250, 200],
    [300, 200],
  ]);
  expect(flares()[0].center.diameter).toBeCloseTo(200 / 1.8);
  click([400, 200 - 200 * Math.tan(Math.PI / 6)], { shift: true });
  const [flare] = flares();
  expect(flare.ex - 200).toBeCloseTo(200 - flare.ey);
  drag([
    [200, 200],
    [210, 190],
  ]);
  expect(flares()[0]).toMatchObject({ cx: 210, cy: 190, ex: flare.ex + 10, ey: flare.ey - 10 });
  expect(steps()).toEqual(['Flare', 'Flare', 'Edit Flare']);

  // Escape after a drag keeps the flare, and the next drag draws another one.
  drag([
    [100, 300],
    [150, 300],
  ]);
  expect(key('Escape')).toBe(true);
  drag([
    [500, 100],
    [520, 100],
  ]);
  expect(flares()).toHaveLength(3);
  editor.doc.undo();
  expect(flares()).toHaveLength(2);
});

test('a click asks for options, which a double click changes later', async () => {
  const { click, app, editor, at } = await start();
  click([300, 300]);
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Flare Tool Options'));
  pressInDialog('OK');
  await vi.waitFor(() => expect(flares()).toHaveLength(1));
  const [flare] = flares();
  expect([flare.cx, flare.cy]).toEqual([300, 300]);
  app.setTool('selection');
  app.input.currentTool()!.onDoubleClick(at([300, 300]));
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Flare Options'));
  pressInDialog('OK');
  await vi.waitFor(() => expect(editor.doc.tx).toBeNull());
  expect(flares()).toEqual([flare]);
});

test('a fill colors flares, in one step with the other objects that are selected and with new artwork', async () => {
  const { drag, editor, steps } = await start();
  drag([
    [200, 200],
    [300, 200],
  ]);
  const red = { type: 'solid' as const, color: '#ff0000' };
  const before = editor.style;
  applyStyleToSelection(editor, { fill: red });
  editor.doc.undo();
  expect(editor.style).toEqual(before);
  editor.doc.redo();
  expect([flares()[0].color, editor.style.fill]).toEqual(['#ff0000', red]);
  expect(commonStyleValue(editor, 'fill')).toEqual(red);
  const blue = { type: 'solid' as const, color: '#0000ff' };
  editor.select(['a'], { add: true });
  const made = steps().length;
  applyStyleToSelection(editor, { fill: blue });
  expect(flares()[0].color).toBe('#0000ff');
  expect([editor.doc.get('a')!.fill, steps().length]).toEqual([blue, made + 1]);
});
