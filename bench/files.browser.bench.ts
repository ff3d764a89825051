/*
 * Measures saving and opening a document of 50,000 paths. Both are compared with the bare minimum
 * for the same data, which is JSON and gzip without any further work. A third row shows how long
 * the page stalls during a save.
 */
import { it } from 'vitest';
import { compress, decompress } from '../src/base/compression';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { parseDocument } from '../src/files/format/read-document';
import { serializeDocument } from '../src/files/format/write-document';
import { onThisMachine, type Ratio, report } from './measure';

/** Runs both functions in turn, so that a busy machine slows both. Returns the run with the median ratio. */
async function inTurns(name: string, work: () => unknown, baseline: () => unknown): Promise<Ratio> {
  const time = async (run: () => unknown) => {
    const start = performance.now();
    await run();
    return performance.now() - start;
  };
  const runs: Ratio[] = [];
  // Six runs are made and the first is dropped. Of the other five, sorted by ratio, index 2 is the
  // median.
  for (let i = 0; i < 6; i++)
    runs.push({ name, ms: await time(work), baseline: await time(baseline), bound: 1.5 });
  // The first run is always slower.
  const counted = runs.slice(1).sort((a, b) => a.ms / a.baseline - b.ms / b.baseline);
  return counted[counted.length >> 1];
}

/** Returns the 95th percentile of the page's pauses while the work runs, in milliseconds. */
async function longPause(work: () => Promise<unknown>): Promise<number> {
  const pauses: number[] = [];
  // Holds the time of the last beat. The gap between two beats is how long the page couldn't run a
  // timer.
  let [last, running] = [performance.now(), true];
  const beat = () => {
    pauses.push(performance.now() - last);
    last = performance.now();
    if (running) setTimeout(beat);
  };
  // The first beat runs at once, before the work starts, so the list is never empty when the
  // percentile is taken.
  beat();
  await work();
  running = false;
  // With 200 pauses, this picks index 190 in ascending order. A few single outliers therefore
  // don't decide the result.
  return pauses.sort((a, b) => a - b)[Math.floor(pauses.length * 0.95)];
}

/** Creates a drawing of 50,000 paths with eight anchors each and fractional coordinates, as in real art. */
function largeDrawing(): Document {
  const doc = Document.create({ name: 'Large' });
  const layer = doc.layers[0];
  const children: string[] = [];
  for (let i = 0; i < 50_000; i++) {
    const anchors = Array.from({ length: 8 }, (_, k) => {
      // Sine and cosine give coordinates between -1000 and 1000 with many decimals. Round numbers
      // would make the JSON shorter and easier to pack.
      const [x, y] = [Math.sin(i * 8 + k) * 1000, Math.cos(i * 3 + k) * 1000];
      return { x, y, ix: x - 1.5, iy: y + 0.25, ox: x + 1.5, oy: y - 0.25 };
    });
    const path = createPath(anchors, true);
    doc.nodes.set(path.id, { ...path, parent: layer.id });
    children.push(path.id);
  }
  // The list of children is complete by now, so the layer is copied once instead of 50,000 times.
  doc.nodes.set(layer.id, { ...layer, children } as typeof layer);
  return doc;
}

it('saves and opens 50,000 paths', async () => {
  const doc = largeDrawing();
  const bytes = await serializeDocument(doc);
  const encode = () => compress(new TextEncoder().encode(JSON.stringify(doc.toJSON())), 'gzip');
  // Unpacks the very bytes that the program has saved, so both sides read the same file.
  const decode = async () => JSON.parse(new TextDecoder().decode(await decompress(bytes, 'gzip')));
  report(`A document of 50,000 paths, ${Math.round(bytes.length / 1e6)} MB packed`, [
    await inTurns('save, against JSON.stringify and gzip', () => serializeDocument(doc), encode),
    await inTurns('open, against gunzip and JSON.parse', () => parseDocument(bytes), decode),
    {
      name: 'a long pause of the page during a save, against a display frame',
      ms: await longPause(() => serializeDocument(doc)),
      baseline: onThisMachine(1000 / 60),
      bound: 2,
    },
  ]);
});
