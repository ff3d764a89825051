/*
 * Tests the Measure tool, the Info panel and the wording of paints in a browser. Each test starts
 * with one red rectangle of 30 by 40. As the panel is loaded on demand and refreshed with a delay,
 * its cells are polled rather than read at once.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import type { Mixed, Paint } from '../../core/document/paint-types';
import { paintDescription } from '../../engines/paint/paint-description';
import { installArrangeFeatures } from '../install';

let hand: Hand;

beforeEach(async () => {
  const doc = drawing(rectPath('a', 200, 200, 30, 40, { fill: { type: 'solid', color: '#ff0000' } }));
  hand = await startHand(doc, installArrangeFeatures);
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => hand.close();
});

/**
 * The values come in the order X, W, Y, H, D and angle.
 */
const cells = () =>
  [...hand.app.dock.panels.get('info')!.el.querySelectorAll('dd')].map(({ textContent }) => textContent);

it('measures between places, and shows it until the tool is left', async () => {
  const { app, editor, press, move, release } = hand;
  app.setTool('measure');
  // Both points are one unit off a corner and snap to it: the line runs from (200, 200) to (230,
  // 240), giving 30, 40 and 50.
  press([201, 199]);
  move([231, 239]);
  expect(editor.feedback?.text).toBe('D: 50 pt\nAngle: -53.13°');
  await vi.waitUntil(() => app.dock.isOpen('info') && cells()[4] === '50 pt');
  // Y is empty because the panel hasn't received a pointer position yet.
  expect(cells().slice(1)).toEqual(['30 pt', '', '40 pt', '50 pt', '-53.13°']);
  // Shift turns the line to the nearest multiple of 45 degrees, here horizontal, so its end stays
  // at y = 200.
  move([250, 210], { shift: true });
  expect(editor.feedback?.text).toMatch(/Angle: 0°$/);
  release([250, 210], { shift: true });
  // Releasing removes the feedback text, but the measurement remains.
  expect([editor.feedback, app.measure?.y2]).toEqual([null, 200]);
  app.setTool('selection');
  expect(app.measure).toBeNull();
  editor.select(['a']);
  // With the line gone, W and H show the size of the selected rectangle again.
  await expect.poll(cells).toEqual(['', '30 pt', '', '40 pt', '', '']);
});

it('tells where the pointer is and how far it was dragged', async () => {
  const { app, at } = hand;
  app.openPanel('info');
  await vi.waitUntil(() => cells().length);
  const point = (place: [number, number], buttons: number) =>
    app.setPointerStatus!({ ...at(place), native: new PointerEvent('pointermove', { buttons }) });
  point([10, 20], 1);
  point([40, 60], 1);
  await expect.poll(cells).toEqual(['40 pt', '', '60 pt', '', '50 pt', '-53.13°']);
  // An event without the button ends the drag and blanks the distance and angle.
  point([41, 60], 0);
  await expect.poll(cells).toEqual(['41 pt', '', '60 pt', '', '', '']);
});

it('puts paints into words', () => {
  const { doc } = hand.editor;
  // A paint linked to this swatch is described by the swatch's name and tint, even in CMYK mode.
  const ink: Paint = { type: 'solid', color: '#ff0000', swatchId: 'ink', tint: 0.5 };
  doc.transact('Swatch', () =>
    doc.updateRoot({ swatches: [{ id: 'ink', name: 'Gold', paint: ink, global: true, spot: true }] }),
  );
  const cases: [Paint | Mixed | null, 'RGB' | 'CMYK', string][] = [
    ['mixed', 'RGB', 'Mixed'],
    [null, 'RGB', 'None'],
    [ink, 'CMYK', 'Gold 50%'],
    [{ type: 'solid', color: '#f00' }, 'RGB', 'R 255  G 0  B 0  #FF0000'],
    [{ type: 'solid', color: '#ff0000' }, 'CMYK', 'C 0%  M 100%  Y 100%  K 0%'],
    [{ type: 'radial', angle: 0, stops: [] }, 'RGB', 'Radial gradient, 0 stops'],
    [{ type: 'pattern', id: 'x' }, 'RGB', 'pattern'],
  ];
  for (const [paint, mode, words] of cases) expect(paintDescription(paint, mode, doc)).toBe(words);
});
