/*
 * Measures how fast the colors of 20,000 selected objects change in a dialog, in the document,
 * from the Color panel and through a global swatch. All rows use the time of one frame at 30
 * frames a second as their baseline, but only the interactive steps have a bound. The steps build
 * on one another in a single editor: the color targets are collected once from the selection and
 * used again for the document change and the swatch.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import type { Node } from '../src/core/document/node';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { applyStyleToSelection } from '../src/editing/operations/apply-paint';
import { holdStep } from '../src/editing/operations/held-step';
import { shiftHsb } from '../src/engines/color/palettes/color-changes';
import { addSwatch, paintFromSwatch, swatchById, updateSwatch } from '../src/engines/paint/swatches';
import { installPaintPanels } from '../src/paint/install';
import { runColorAdjustDialog } from '../src/paint/recolor/color-adjust-dialog';
import { recolorNodes, selectedColorTargets } from '../src/paint/recolor/recolor-nodes';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const COUNT = 20_000;
const COLUMNS = 200;
const COLORS = 60;
/** The longest frame time that still looks like motion while dragging a slider. */
const FRAME = 1000 / 30;

/** Creates small shapes that cover the canvas. Each has its own paint record, as after loading a file. */
function objects(): Node[] {
  return Array.from({ length: COUNT }, (_, i) => {
    const outline = i % 2 ? ellipseAnchors : roundedRectAnchors;
    const color = shiftHsb('#cc4422', { h: (i % COLORS) * 6, s: 0, b: 0 });
    // Shapes of 6 units sit 7 apart in 200 columns and 100 rows. Number 201 is at (7, 7), an
    // ellipse with its hue turned by 21 × 6 = 126 degrees.
    const [x, y] = [(i % COLUMNS) * 7, Math.floor(i / COLUMNS) * 7];
    return createPath(outline(x, y, 6, 6), true, { fill: { type: 'solid', color }, stroke: null });
  });
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('recoloring', async () => {
  const rows: Ratio[] = [];
  const hand = await startHand(drawing(...objects()), installPaintPanels);
  const { app, editor } = hand;
  const { doc } = editor;
  const canvas = app.views.get(editor)!;
  editor.select(doc.get('layer')!.children!);
  // Lets work that waits for animation frames after the selection finish before anything is timed.
  for (let n = 0; n < 10; n++) await frame();
  let step = 0;
  // Each call turns the hue one degree further than the last, starting over after 179, so that no
  // run repeats the colors of the run before it.
  const change = () => {
    const shift = { h: ++step % 180, s: 0, b: 0 };
    return (color: string) => shiftHsb(color, shift);
  };
  const measure = async (name: string, run: () => unknown, bound?: number) =>
    rows.push({ name, ms: await bestTime(run), baseline: onThisMachine(FRAME), bound });

  const targets = selectedColorTargets(editor);
  await measure('drawing the objects as they are', () => {
    // Without marking the art as outdated, repeated runs would have nothing new to draw.
    canvas.invalidateArt();
    canvas.renderNow();
  });
  await runColorAdjustDialog(editor, 'Recolor', async show => {
    // Has to come before the replacement below, after which `frame` would no longer wait for the
    // screen.
    await frame();
    const { requestAnimationFrame } = globalThis;
    // Runs frame callbacks immediately, so that only script time is counted.
    globalThis.requestAnimationFrame = run => {
      run(performance.now());
      return 0;
    };
    await measure('a step of the slider: new colors and the drawing', () => show({ change: change() }), 1);
    // Put back before the callback ends, because the code after the dialog waits for real frames
    // again.
    globalThis.requestAnimationFrame = requestAnimationFrame;
    return null;
  });
  await measure('OK: new colors for the document', () => {
    doc.transact('Recolor', () => recolorNodes(doc, targets, change()));
  });
  // Selects the objects again after the document has changed, and lets two frames pass so that the
  // panels can follow outside the measurement.
  editor.select(doc.get('layer')!.children!);
  await frame();
  await frame();
  holdStep('key');
  await measure(
    'a step of the Color panel with all of them selected',
    () => {
      const fill = { type: 'solid', color: change()('#cc4422') } as const;
      applyStyleToSelection(editor, { fill }, 'Fill Color', 'drag');
      // Draws at once instead of in a later frame, so that the drawing is part of the measured
      // step.
      canvas.renderNow();
    },
    1,
  );
  window.dispatchEvent(new Event('blur'));

  // With nothing selected, the next row is free of the cost of showing 20,000 selected objects.
  editor.clearSelection();
  const id = doc.transact('Brand', () => {
    const brand = addSwatch(doc, { paint: { type: 'solid', color: '#000000' }, global: true });
    const followers = targets.slice(0, 100).map(({ id }) => id);
    // Every follower gets a paint made from the swatch, so that the later edit of the one swatch
    // has to reach all 100.
    for (const each of followers) doc.update(each, { fill: paintFromSwatch(swatchById(doc, brand)!) });
    return brand;
  });
  await measure(
    'another color for a global swatch that 100 of them follow',
    () => {
      const paint = { type: 'solid', color: change()('#cc4422') } as const;
      doc.transact('Edit', () => updateSwatch(doc, id, { paint }));
      canvas.renderNow();
    },
    1,
  );
  report(`Recoloring ${COUNT.toLocaleString('en')} objects, against 30 frames a second`, rows);
  hand.close();
});
