/*
 * Times the scripts of a frame while 500 dimensions follow a plate that is being dragged. The
 * artwork has to settle before the drag begins, and five steps of the same drag go ahead of the 40
 * measured ones, which keeps first-time work out of the result.
 */
import { it } from 'vitest';
import { artworkSettled } from '../src/core/live/settled-artwork';
import { createDimension } from '../src/live/dimension/create-dimension';
import { installDimensions } from '../src/live/dimension/install';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, report } from './measure';
import { scriptTime } from './script-time';

it('dimensions', async () => {
  const plate = rectPath('plate', 300, 200, 80, 80);
  // The dimensions run from the corners of a plate to fixed points, so every move changes all values.
  const dimensions = Array.from({ length: 500 }, (_, i) => {
    const anchor = i % 4;
    const { x, y } = plate.anchors[anchor];
    // The fixed ends form a grid of 25 columns: dimension 26 runs from corner 2 to (58, 55.3).
    const points = { p1: { x, y }, p2: { x: 30 + 28 * (i % 25), y: 30 + 25.3 * Math.floor(i / 25) } };
    return createDimension('linear', points, { attach: { p1: { id: 'plate', anchor } } });
  });
  const hand = await startHand(drawing(plate, ...dimensions), installDimensions);
  const { editor, app } = hand;
  await artworkSettled(editor.doc);
  app.setTool('selection');
  editor.select(['plate']);
  hand.press([320, 220]);
  // The remainders of 50 and 31 repeat together only after 1,550 steps, so each step moves the
  // plate.
  const move = (n: number) => hand.move([330 + (n % 50), 230 + (n % 31)]);
  await scriptTime(5, move);
  const ms = await scriptTime(40, move);
  hand.release([330, 230]);
  hand.close();
  report('Dimensions', [
    {
      name: 'scripts of a frame while 500 dimensions follow what they measure, against 16 ms',
      ms,
      baseline: onThisMachine(16),
      bound: 1,
    },
  ]);
});
