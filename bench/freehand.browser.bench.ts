/*
 * Measures freehand drawing with a stroke of 5,000 samples. First the curve fitting runs alone
 * with two tolerances. Then a simulated hand draws the same stroke with the pencil, lengthens it
 * move by move and finally lets go.
 */
import { it } from 'vitest';
import { fitStroke } from '../src/core/geometry/fit-stroke';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { drawnByHand } from '../test/fixtures/hand-drawn';
import { medianTime, onThisMachine, report } from './measure';

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('drawing by hand', async () => {
  // A spiral that grows from the center. If the parameter runs from 0 to 1, it makes almost 13
  // turns.
  const scribble = drawnByHand(
    at => [500 + 400 * at * Math.cos(80 * at), 320 + 300 * at * Math.sin(80 * at)],
    { samples: 5000 },
  );
  const accurate = await medianTime(() => fitStroke(scribble, { tolerance: 0.5, grain: 1 }));
  const middle = await medianTime(() => fitStroke(scribble, { tolerance: 5.25, grain: 1 }));

  const hand = await startHand(drawing());
  hand.app.setTool('pencil');
  hand.press([scribble[0].x, scribble[0].y]);
  for (const { x, y } of scribble) hand.move([x, y]);
  let i = 0;
  // Each move waits for a frame. At 60 frames a second, 30 of them take 500 ms, which is the
  // baseline below. The counter isn't reset between runs, so the stroke keeps growing.
  const shown = await medianTime(async () => {
    for (let n = 0; n < 30; n++) {
      hand.move([900 + (++i % 20), 600 - i]);
      await frame();
    }
  }, 5);
  // Timed only once, because letting go ends the stroke and a second run would need a new one.
  const start = performance.now();
  hand.release([900, 600]);
  const released = performance.now() - start;
  hand.close();

  report('Drawing by hand', [
    {
      name: 'fitting 5,000 samples accurately, against 30 ms',
      ms: accurate,
      baseline: onThisMachine(30),
      bound: 1,
    },
    {
      name: 'fitting them half-way between accurate and smooth, against 30 ms',
      ms: middle,
      baseline: onThisMachine(30),
      bound: 1,
    },
    {
      name: 'letting go of a stroke of 5,000 samples, against 30 ms',
      ms: released,
      baseline: onThisMachine(30),
      bound: 1,
    },
    {
      name: '30 moves that lengthen it, each shown, against 60 frames a second',
      ms: shown,
      baseline: onThisMachine(500),
      bound: 1.1,
    },
  ]);
});
