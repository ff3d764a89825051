/*
 * Drives the symbolism tools with a simulated hand on instances of a small square and reads the
 * result from the document, the undo steps or the canvas. Each test calls open first, which fills
 * the shared hand that afterEach closes. Time is faked there, so holding the brush means pressing,
 * advancing the clock and releasing, with no real waiting.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import {
  isInstance,
  isSymbolSet,
  makeInstance,
  type SymbolInstance,
} from '../../core/document/symbol-records';
import { translateMatrix } from '../../core/geometry/matrix';
import { setGraphicStyles } from '../../effects/styles/graphic-styles';
import { installSymbols } from '../install';
import { createSymbol, symbolDefinitions, symbolInstances } from '../model/symbol-store';
import { setPanelSymbols } from '../symbol-selection';
import { symbolismOptions } from './symbolism-options';

let hand: Hand;
afterEach(() => {
  vi.useRealTimers();
  hand.close();
});

/** A square of 10 points as a symbol, with instances around the given places. */
async function open(...places: [x: number, y: number][]) {
  const doc = drawing();
  doc.transact('Prepare', () => {
    const { id } = createSymbol(doc, { name: 'Square' });
    doc.insert(rectPath('part', 0, 0, 10, 10, { fill: { type: 'solid', color: '#000000' } }), id);
    // A place is the center of a square, so its transform starts 5 points before it: 100 becomes
    // 95. The assertions on transform[4] below count from there.
    for (const [i, [x, y]] of places.entries())
      doc.insert(makeInstance(id, translateMatrix(x - 5, y - 5), { id: `i${i}` }), 'layer');
  });
  hand = await startHand(doc, installSymbols);
  // Comes after startHand, so the start itself runs on real time. Timeouts stay real too, since
  // only intervals and the performance clock are replaced.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
  const { app, editor } = hand;
  // Looks the record up at each call. A result kept from before a change still shows the old
  // values.
  const instance = (i: number) => doc.get(`i${i}`) as SymbolInstance;
  const setTool = (id: string) => {
    app.setTool(id);
    editor.select(places.map((_, i) => `i${i}`));
  };
  /** Holds the brush still for a time. */
  const hold = (place: [number, number], ms: number, keys = {}) => {
    hand.press(place, keys);
    vi.advanceTimersByTime(ms);
    hand.release(place, keys);
  };
  return { ...hand, doc, instance, setTool, hold };
}

it('sprays the current symbol into a set, goes on in it, and takes instances away', async () => {
  const { app, editor, doc, hold, steps, press, release } = await open();
  app.setTool('symbol-sprayer');
  hold([100, 100], 1000);
  // With no symbol chosen in the panel, a whole second of spraying leaves neither an instance nor
  // an undo step.
  expect([steps(), symbolInstances(doc)]).toEqual([['Prepare'], []]);
  setPanelSymbols(editor, [symbolDefinitions(doc)[0].id]);
  hold([100, 100], 1000);
  const [set] = editor.selectedNodes();
  expect(isSymbolSet(set)).toBe(true);
  const sprayed = doc.children(set.id).filter(isInstance);
  expect(sprayed.length).toBeGreaterThan(10);
  expect(sprayed.length).toBeLessThanOrEqual(25);
  const centers = sprayed.map(({ transform }) => [transform[4] + 5, transform[5] + 5] as const);
  for (const [x, y] of centers) {
    expect(Math.hypot(x - 100, y - 100)).toBeLessThanOrEqual(36);
    // Skipping equal x leaves out the center itself. The others keep at least the width of the
    // square apart, less a little for rounding.
    for (const [px, py] of centers)
      if (px !== x) expect(Math.hypot(px - x, py - y)).toBeGreaterThanOrEqual(10 - 1e-9);
  }
  // The set is still selected, so spraying elsewhere adds to it rather than starting a second one.
  hold([300, 100], 500);
  expect(doc.get('layer')!.children).toEqual([set.id]);
  expect(doc.get(set.id)!.children!.length).toBeGreaterThan(sprayed.length);
  // Alt takes instances away. Once both places are empty, the set itself has to be gone from the
  // layer.
  hold([100, 100], 8000, { alt: true });
  hold([300, 100], 8000, { alt: true });
  expect([doc.get('layer')!.children, steps().slice(1)]).toEqual([[], Array(4).fill('Spray Symbols')]);
  // A press too short for an instance leaves nothing behind.
  press([100, 100]);
  release([100, 100]);
  expect([doc.get('layer')!.children, steps().length]).toEqual([[], 5]);
});

it('shows each instance as soon as it is sprayed, however long the drawing takes', async () => {
  const { app, editor, doc, press, move, release } = await open();
  app.setTool('symbol-sprayer');
  setPanelSymbols(editor, [symbolDefinitions(doc)[0].id]);
  const renderer = app.views.get(editor)!;
  renderer.renderNow();
  press([100, 100]);
  for (let x = 100; x < 400; x += 10) {
    // Four of these steps fit into the longest gap a user would barely notice, so the canvas is
    // checked while the stroke is still going on.
    vi.advanceTimersByTime(40);
    move([x, 100]);
    renderer.slowScene = true;
    renderer.renderNow();
    const { dpr } = editor.view;
    // The squares are black, so a bright red channel at the center of one means that it is in the
    // document but not yet on the canvas.
    const missing = symbolInstances(doc).filter(({ transform }) => {
      const [px, py] = [transform[4] + 5, transform[5] + 5].map(value => Math.round(value * dpr));
      return renderer.actx.getImageData(px, py, 1, 1).data[0] > 10;
    });
    expect(missing).toEqual([]);
  }
  release([400, 100]);
});

it('works on selected instances under the brush for as long as it is held, in one undo step', async () => {
  const { doc, instance, setTool, hold, steps, press, move, release, key, editor } = await open(
    [100, 100],
    [130, 100],
    [300, 100],
  );
  // Lies outside the brush in all the strokes below. The identity check at the end proves that its
  // record was never replaced.
  const far = instance(2);
  setTool('symbol-scruncher');
  hold([110, 100], 400);
  // The starting values are 95 and 125 with the pointer between them, so both have moved toward
  // it.
  expect(instance(0).transform[4]).toBeGreaterThan(95);
  expect(instance(1).transform[4]).toBeLessThan(125);

  setTool('symbol-sizer');
  const before = [instance(0), instance(1)];
  press([110, 100]);
  vi.advanceTimersByTime(400);
  expect(instance(0).transform[0]).toBeGreaterThan(1.2);
  // Escape during the press restores both records, and the release after it must not bring the
  // change back.
  key('Escape');
  expect([instance(0), instance(1)]).toEqual(before);
  release([110, 100]);
  // Even 20 seconds of shrinking stop at a small positive scale. The undo then restores the size
  // for the checks that follow.
  hold([110, 100], 20_000, { alt: true });
  expect(instance(0).transform[0]).toBeGreaterThanOrEqual(0.02);
  expect(instance(0).transform[0]).toBeLessThan(0.1);
  doc.undo();

  setTool('symbol-spinner');
  press([110, 100]);
  move([110, 110]);
  vi.advanceTimersByTime(3000);
  release([110, 110]);
  // The pointer went straight down, and transform[1] is the sine of the angle at full size, so 1
  // is a quarter turn toward it.
  expect(instance(0).transform[1]).toBeCloseTo(1, 2);

  setTool('symbol-stainer');
  editor.setStyle({ fill: { type: 'solid', color: '#ff0000' } });
  hold([110, 100], 5000);
  expect(instance(0).tint).toEqual({ color: '#ff0000', amount: 1 });
  hold([110, 100], 5000, { alt: true });
  // Removing the stain fully drops the field instead of leaving an amount of 0.
  expect(instance(0).tint).toBeUndefined();

  setTool('symbol-screener');
  hold([110, 100], 9000);
  expect(instance(0).opacity).toBe(0.05);

  setTool('symbol-styler');
  const [own, styled] = [
    { type: 'blur', radius: 3 },
    { type: 'feather', radius: 2 },
  ];
  doc.transact('Prepare', () => doc.update('i0', { effects: [own] }));
  doc.transact('Prepare', () =>
    setGraphicStyles(doc, [{ id: 'soft', name: 'Soft', style: { effects: [styled] } }]),
  );
  editor.pickedGraphicStyles = new Set(['soft']);
  hold([110, 100], 9000);
  // The effect of the graphic style replaces the instance's own blur and isn't added to it.
  expect(instance(0).effects).toEqual([styled]);
  editor.pickedGraphicStyles = undefined;
  hold([110, 100], 9000);
  // With nothing picked, the style of new artwork applies: the red set for the stainer, and no
  // effects, which clears the feather.
  expect(instance(0).style).toMatchObject({ fill: { color: '#ff0000' }, strokeWidth: 1 });
  expect(instance(0).effects).toEqual([]);
  expect(instance(2)).toBe(far);
  // No sizing step is listed, because one stroke was canceled and the other undone.
  expect(
    steps()
      .slice(1)
      .filter(step => step !== 'Prepare'),
  ).toEqual([
    'Scrunch Symbols',
    'Spin Symbols',
    'Stain Symbols',
    'Stain Symbols',
    'Screen Symbols',
    'Style Symbols',
    'Style Symbols',
  ]);
});

it('pushes instances along, and one of them above its neighbor', async () => {
  const { doc, instance, setTool, drag, click } = await open([100, 100], [105, 100], [300, 100]);
  setTool('symbol-shifter');
  drag([
    [100, 100],
    [110, 100],
  ]);
  // Directly under the pointer, the first instance goes the full 10 points, from 95 to 105. The
  // second starts 5 points off center at 100 and falls short of 110, because weight drops with
  // distance.
  expect(instance(0).transform[4]).toBeCloseTo(105, 5);
  expect(instance(1).transform[4]).toBeGreaterThan(108);
  expect(instance(1).transform[4]).toBeLessThan(110);
  // The centers are now at 110 and beyond 113, so a click at 104 is nearer to the first, which
  // moves up one place. Alt brings it down again.
  click([104, 100], { shift: true });
  expect(doc.get('layer')!.children).toEqual(['i1', 'i0', 'i2']);
  click([104, 100], { shift: true, alt: true });
  expect(doc.get('layer')!.children).toEqual(['i0', 'i1', 'i2']);
});

it('asks for what all tools share and for what one tool does', async () => {
  const { app, key, setTool } = await open([100, 100]);
  // The dialog is awaited with real time from here on.
  vi.useRealTimers();
  setTool('symbol-sizer');
  key(']');
  expect(symbolismOptions(app.prefs).diameter).toBe(78);
  const done = app.tool!.openOptions!();
  await vi.waitFor(() => expect(document.activeElement).toMatchObject({ value: '78 pt' }));
  const dialog = topDialog()!;
  const diameter = document.activeElement as HTMLInputElement;
  diameter.value = '0';
  await pressInDialog('OK');
  // A diameter of 0 is refused and the dialog stays open, so the same field can be corrected.
  expect(dialog.querySelector('[role=alert]')!.textContent).toBe('Enter a diameter greater than zero.');
  diameter.value = '1in';
  const tab = dialog.querySelector<HTMLElement>('[role=tab][aria-selected=true]')!;
  expect(tab.ariaLabel).toBe('Symbol Sizer');
  tab.focus();
  tab.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true, cancelable: true }));
  const method = dialog.querySelector<HTMLSelectElement>(
    '[role=tabpanel][aria-label="Symbol Spinner"] select',
  )!;
  // The panels of the other tools are in the dialog as well, so finding the select isn't enough:
  // the arrow key must have brought its tab to the front.
  expect(getComputedStyle(method).visibility).toBe('visible');
  method.value = 'random';
  await pressInDialog('OK');
  await done;
  const { methods, diameter: size } = symbolismOptions(app.prefs);
  // One inch is 72 points and counts for all tools, while the method changes for the spinner
  // alone.
  expect([size, methods.spinner, methods.sizer]).toEqual([72, 'random', 'user']);
});
