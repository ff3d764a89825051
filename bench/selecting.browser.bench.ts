import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import type { Node } from '../src/core/document/node';
import { roundedRectAnchors } from '../src/core/geometry/shapes';
import { installVectorEffects } from '../src/effects/install';
import { installSelectCommands } from '../src/selecting/install';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

const COUNT = 50_000;
const COLORS = ['#ff0000', '#00c000', '#0000ff', '#ffffff'];

/** Creates small squares of 100 sizes. Each has its own paint record, as after loading a file. */
function squares(): Node[] {
  return Array.from({ length: COUNT }, (_, i) => {
    const [x, y, size] = [(i % 250) * 6, Math.floor(i / 250) * 6, 4 + (i % 100) / 100];
    const fill = { type: 'solid', color: COLORS[i % COLORS.length] } as const;
    return createPath(roundedRectAnchors(x, y, size, size), true, { fill });
  });
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('selecting', async () => {
  const hand = await startHand(drawing(...squares()), each => {
    installVectorEffects(each);
    installSelectCommands(each);
  });
  const { app, editor } = hand;
  const first = editor.doc.get('layer')!.children![3];
  await frame();

  const rows: Ratio[] = [];
  const measure = async (name: string, run: () => unknown) => {
    const times: number[] = [];
    for (let i = 0; i < 9; i++) {
      editor.select([first]);
      await frame();
      const start = performance.now();
      await run();
      times.push(performance.now() - start);
    }
    rows.push({ name, ms: times.sort((a, b) => a - b)[4], baseline: onThisMachine(100), bound: 1 });
  };
  const same = ['fill', 'strokeWeight', 'appearance', 'shape', 'shapesText', 'graphicStyle'];
  for (const each of same)
    await measure(`Select Same: ${app.commands.label(`select.same.${each}`)}`, () =>
      app.commands.run(`select.same.${each}`),
    );
  app.setTool('magic-wand');
  await measure('Magic Wand', () => hand.click([20, 2]));
  rows.push({
    name: 'selecting all, for comparison',
    ms: await medianTime(() => app.commands.run('select.all')),
    baseline: onThisMachine(100),
  });
  hand.close();
  report(`Selecting among ${COUNT.toLocaleString('en')} objects, against 100 ms`, rows);
});
