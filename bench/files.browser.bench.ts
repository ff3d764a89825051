import { it } from 'vitest';
import { compress, decompress } from '../src/base/compression';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { parseDocument, serializeDocument } from '../src/files/format/document-format';
import { medianTime, report } from './measure';

/** How long the page stood still at most while the work ran, in milliseconds. */
async function longestPause(work: () => Promise<unknown>): Promise<number> {
  let [longest, last, running] = [0, performance.now(), true];
  const beat = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
    if (running) setTimeout(beat);
  };
  beat();
  await work();
  running = false;
  return longest;
}

/** A drawing of 50,000 paths of eight anchors, with the uneven numbers of real artwork. */
function largeDrawing(): Document {
  const doc = Document.create({ name: 'Large' });
  const layer = doc.layers[0];
  const children: string[] = [];
  for (let i = 0; i < 50_000; i++) {
    const anchors = Array.from({ length: 8 }, (_, k) => {
      const [x, y] = [Math.sin(i * 8 + k) * 1000, Math.cos(i * 3 + k) * 1000];
      return { x, y, ix: x - 1.5, iy: y + 0.25, ox: x + 1.5, oy: y - 0.25 };
    });
    const path = createPath(anchors, true);
    doc.nodes.set(path.id, { ...path, parent: layer.id });
    children.push(path.id);
  }
  doc.nodes.set(layer.id, { ...layer, children } as typeof layer);
  return doc;
}

it('saves and opens 50,000 paths', async () => {
  const doc = largeDrawing();
  const bytes = await serializeDocument(doc);
  const encode = () => compress(new TextEncoder().encode(JSON.stringify(doc.toJSON())), 'gzip');
  const decode = async () => JSON.parse(new TextDecoder().decode(await decompress(bytes, 'gzip')));
  const [save, encoded] = [await medianTime(() => serializeDocument(doc), 5), await medianTime(encode, 3)];
  const [open, decoded] = [await medianTime(() => parseDocument(bytes), 5), await medianTime(decode, 3)];
  report(`A document of 50,000 paths, ${Math.round(bytes.length / 1e6)} MB packed`, [
    { name: 'save, against JSON.stringify and gzip', ms: save, baseline: encoded, bound: 1.5 },
    { name: 'open, against gunzip and JSON.parse', ms: open, baseline: decoded, bound: 1.5 },
    {
      name: 'longest pause of the page during a save, against a display frame',
      ms: await longestPause(() => serializeDocument(doc)),
      baseline: 1000 / 60,
      bound: 2,
    },
  ]);
});
