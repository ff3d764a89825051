/*
 * Measures how long the page is blocked when 10,000 rows go through the data window of a graph. In
 * one editor session, each graph type gets a graph of its own, whose window is opened, filled with
 * the same table, applied and closed. Pasting is repeated for each type because applying needs the
 * data in that window, but it's reported for the first type only, as is scrolling.
 */
import { expect, it, vi } from 'vitest';
import { installGraphs } from '../src/live/graph/install';
import { createGraph } from '../src/live/graph/legend-keys';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, type Ratio, report } from './measure';

/** Three series of 10,000 numbers, as copied from a spreadsheet. */
const rows = Array.from({ length: 10_000 }, (_, i) => {
  // The series are a slow wave from 10 to 70, a jumping one from 20 to 50 and a sawtooth from 0 to
  // 32. For i = 1 the row is "Day 2", 40.03, 34.00 and 0.33.
  const numbers = [40 + 30 * Math.sin(i / 900), 20 + ((i * 7919) % 31), (i % 97) / 3];
  return [`Day ${i + 1}`, ...numbers.map(number => number.toFixed(2))].join('\t');
});
/**
 * The leading tab leaves the corner cell empty, so that the names stand above the numbers and not
 * above the days.
 */
const table = ['\tNorth\tSouth\tEast', ...rows].join('\n');

/**
 * Returns the longest time for which the page is blocked while something runs and is shown, at least 50 ms.
 * Takes the best of several runs, since a busy machine causes other pauses.
 */
async function longestPause(run: () => unknown): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let i = 0; i < 6; i++) {
    // Browsers report only tasks of 50 ms or more. The 50 stands for "nothing reported" and keeps
    // the maximum from being taken of an empty list.
    const tasks: number[] = [50];
    const observer = new PerformanceObserver(list => {
      tasks.push(...list.getEntries().map(({ duration }) => duration));
    });
    observer.observe({ type: 'longtask' });
    // Makes run() start in a new task, so that its duration doesn't include the setup.
    await new Promise(resolve => setTimeout(resolve));
    run();
    // Entries arrive only after a task has ended, and later work started by run() counts too if
    // it's reported within this time.
    await new Promise(resolve => setTimeout(resolve, 700));
    observer.disconnect();
    best = Math.min(best, Math.max(...tasks));
  }
  return best;
}

it('graphs', async () => {
  const ratios: Ratio[] = [];
  const add = (name: string, ms: number) =>
    ratios.push({ name: `${name}, against 100 ms`, ms, baseline: onThisMachine(100), bound: 1 });
  const hand = await startHand(drawing(), installGraphs);
  const { app, editor } = hand;
  const { doc } = editor;
  for (const type of ['column', 'stacked-column', 'line', 'area', 'scatter'] as const) {
    const id = doc.transact('Graph', () =>
      createGraph(doc, 'layer', { x: 100, y: 100, w: 400, h: 250 }, { type }),
    );
    editor.select([id]);
    await app.commands.run('graph.data');
    const window = app.graphData!;
    await vi.waitFor(() => expect(window.open).toBe(true));
    const pasting = await longestPause(() => window.pasteAt(table, 0, 0));
    if (type === 'column') {
      add('pasting 10,000 rows', pasting);
      const grid = document.querySelector('.data-grid')!;
      const scroll = () => {
        // Moves by 70,000 pixels and wraps: 70,000, 140,000, 10,000. The event is dispatched by
        // hand because listeners then run at once, within the measured call.
        grid.scrollTop = (grid.scrollTop + 70_000) % 200_000;
        grid.dispatchEvent(new Event('scroll'));
      };
      add('scrolling through them', await longestPause(scroll));
    }
    add(`applying them to a graph of the type "${type}"`, await longestPause(() => window.apply()));
    window.close();
    doc.transact('Delete', () => doc.remove(id));
  }
  hand.close();
  report('Graphs', ratios);
});
