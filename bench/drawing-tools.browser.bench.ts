/*
 * Times the pen, the Ellipse tool, pasting and grouping in a document with 20,000 paths. All of
 * them use one editor in sequence, and the counter i runs on from one tool to the next. The list
 * of ids is taken before any tool adds a path, so pasting and grouping work on the original
 * squares. Both put the document back in each run, by undo or by ungrouping.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import type { PathNode } from '../src/core/document/node';
import { roundedRectAnchors } from '../src/core/geometry/shapes';
import { copySelection } from '../src/editing/operations/copy-selection';
import { groupSelection, ungroupSelection } from '../src/editing/operations/grouping';
import { pasteClipboard } from '../src/editing/operations/paste-clipboard';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { medianTime, onThisMachine, report } from './measure';

/** Creates small squares in rows of 160. Every second one is open, so that the pen could continue it. */
function squares(count: number): PathNode[] {
  return Array.from({ length: count }, (_, i) =>
    createPath(roundedRectAnchors((i % 160) * 6, Math.floor(i / 160) * 6, 5, 5), i % 2 > 0),
  );
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('drawing tools', async () => {
  const hand = await startHand(drawing(...squares(20_000)));
  const { editor } = hand;
  const ids = editor.doc.get('layer')!.children!;

  hand.app.setTool('pen');
  // Two clicks start a path, so that the pen has one to lead on during the measurements.
  hand.click([1000, 10]);
  hand.click([1100, 300]);
  let i = 0;
  const pointing = await medianTime(() => {
    // The counter grows before the second coordinate is computed: the first point is (7.3, 21.9).
    for (let n = 0; n < 100; n++) hand.hover([(i += 7.3) % 900, (i * 3) % 600]);
  });
  const clicking = await medianTime(() => {
    // The squares end at 159 * 6 + 5 = 959, so clicks from x = 1000 on land beside them and add to
    // the path.
    for (let n = 0; n < 10; n++) hand.click([1000 + (++i % 90), 20 + ((i * 7) % 600)]);
  });

  hand.app.setTool('ellipse');
  // The button stays down for all runs, so the moves reshape one ellipse instead of creating new
  // ones.
  hand.press([3, 3]);
  const drawingEllipse = await medianTime(async () => {
    for (let n = 0; n < 30; n++) {
      hand.move([100 + (++i % 600), 100 + (i % 400)]);
      await frame();
    }
  }, 5);
  hand.release([300, 300]);

  const parts = ids.slice(0, 5000);
  // The records are collected outside the measured function, so the baseline is the cloning alone.
  const records = parts.map(id => editor.doc.get(id));
  const cloning = await medianTime(() => structuredClone(records));
  const pasting = await medianTime(() => {
    editor.select(parts);
    copySelection(editor);
    pasteClipboard(editor);
    // Without this, each run would leave 5,000 more paths and slow down the next.
    editor.doc.undo();
  });
  const grouping = await medianTime(() => {
    // Pasting and ungrouping can change the selection, so each run selects the same 5,000 paths
    // again.
    editor.select(parts);
    groupSelection(editor);
    ungroupSelection(editor);
  });
  hand.close();

  report('Drawing tools', [
    {
      name: '100 moves of the pen over 20,000 paths, against 2 ms each',
      ms: pointing,
      baseline: onThisMachine(200),
      bound: 1,
    },
    {
      name: '10 clicks that lead a path on among 20,000, against 16 ms each',
      ms: clicking,
      baseline: onThisMachine(160),
      bound: 1,
    },
    {
      name: '30 moves that draw an ellipse over 20,000 paths, each shown, against 60 frames a second',
      ms: drawingEllipse,
      baseline: onThisMachine(500),
      bound: 1.1,
    },
    {
      name: 'copy and paste 5,000 of 20,000 paths and undo it, against cloning their records',
      ms: pasting,
      baseline: cloning,
    },
    {
      name: 'group and ungroup 5,000 of 20,000 paths, against cloning their records',
      ms: grouping,
      baseline: cloning,
    },
  ]);
});
