/*
 * Times opening the Brushes panel with 200 brushes, then following a pen and painting its stroke
 * with the brushes of the document. The panel is built seven times from fresh copies of the
 * library brushes, and the medians are reported. After that the copies are taken out of the
 * document, and one stroke is drawn per brush on the same canvas.
 */
import { it } from 'vitest';
import { brushLibraries } from '../src/brushes/brush-catalog';
import { setCurrentBrush } from '../src/brushes/brush-state';
import { documentBrushes } from '../src/brushes/document-brushes';
import { cloneBrush } from '../src/brushes/edit-brushes';
import { installBrushes } from '../src/brushes/install';
import { BrushesPanel } from '../src/brushes/panel/brushes-panel';
import { installPaintPanels } from '../src/paint/install';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { drawnByHand } from '../test/fixtures/hand-drawn';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

const BRUSHES = 200;
/** The number of points that a pen reports in two seconds. */
const SAMPLES = 480;

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('brush panels and tools', async () => {
  const hand = await startHand(drawing(), each => {
    installPaintPanels(each);
    installBrushes(each);
  });
  const { app, editor } = hand;
  const { doc } = editor;
  const rows: Ratio[] = [];

  const known = brushLibraries().flatMap(({ brushes }) => brushes);
  const open = async () => {
    // New brushes have no cached thumbnails.
    const brushes = Array.from({ length: BRUSHES }, (_, i) => cloneBrush(known[i % known.length]));
    doc.transact('Brushes', () => doc.updateRoot({ brushes }));
    await frame();
    // The clock starts a frame after the brushes were replaced, so work that the change itself
    // causes in that frame isn't counted.
    const start = performance.now();
    const panel = new BrushesPanel(app);
    document.body.append(panel.el);
    panel.shown();
    const built = panel.el.offsetHeight && performance.now() - start;
    // A canvas is 300 pixels wide until a width is set, so this width marks a thumbnail that is
    // still waiting. The first 12 stand for those that a user sees first.
    const canvases = [...panel.el.querySelectorAll('canvas')].slice(0, 12);
    while (canvases.some(canvas => canvas.width === 300)) await frame();
    const drawn = performance.now() - start;
    panel.el.remove();
    return { built, drawn };
  };
  const times: Awaited<ReturnType<typeof open>>[] = [];
  for (let i = 0; i < 7; i++) times.push(await open());
  // Index 3 is the middle of seven sorted times. The two keys are sorted separately, so their
  // medians can come from different rounds.
  const median = (key: 'built' | 'drawn') => times.map(each => each[key]).sort((a, b) => a - b)[3];
  rows.push(
    {
      name: 'opening the Brushes panel with 200 brushes, against 50 ms',
      ms: median('built'),
      baseline: onThisMachine(50),
      bound: 1,
    },
    {
      name: 'until the first brushes are drawn, against 100 ms',
      ms: median('drawn'),
      baseline: onThisMachine(100),
      bound: 1,
    },
  );

  doc.transact('Brushes', () => doc.updateRoot({ brushes: undefined }));
  app.setTool('paintbrush');
  const places = drawnByHand(at => [100 + 700 * at, 300 + 150 * Math.sin(12 * at)], { samples: SAMPLES });
  for (const { id, name } of documentBrushes(doc)) {
    setCurrentBrush(app, id);
    editor.clearSelection();
    const pen = { pointerType: 'pen' };
    hand.press([places[0].x, places[0].y], pen);
    // The stroke is timed as one run: all 480 moves together have to fit into one frame.
    const moves = await medianTime(async () => {
      for (const { x, y } of places) hand.move([x, y], pen);
    }, 1);
    const start = performance.now();
    hand.release([800, 300], pen);
    // The first callback runs before its frame is painted, the second one after that, so the time
    // covers a painted frame.
    await frame();
    await frame();
    rows.push(
      {
        name: `${name}: following a pen for two seconds, against one frame`,
        ms: moves,
        baseline: onThisMachine(16),
        bound: 1,
      },
      {
        name: 'from letting go until it is painted, against 100 ms',
        ms: performance.now() - start,
        baseline: onThisMachine(100),
        bound: 1,
      },
    );
  }
  hand.close();
  report('Brush panels and tools', rows);
});
