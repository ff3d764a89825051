/*
 * Times the export of 300 data sets as PNG files in one ZIP against 300 separate exports of the
 * same pages. A text and two images are bound to variables, and CSV rows fill these with names and
 * with paths to 20 pictures held in memory. The ZIP side counts everything from loading to
 * packing, while the baseline counts just the exports themselves.
 */
import { expect, it } from 'vitest';
import { applyDataSet } from '../src/automation/variables/apply-data-set';
import { importCsvDataSets } from '../src/automation/variables/exchange-data-sets';
import { dataSetFiles } from '../src/automation/variables/export-data-sets';
import { addVariable, docDataSets, setVariableBinding } from '../src/automation/variables/variables';
import { createImage, createText } from '../src/core/document/create-node';
import { atRest } from '../src/core/document/documents-at-rest';
import { installIO } from '../src/io/install';
import { editorOf } from '../src/output/export/deliver-export';
import { installPictures } from '../src/pictures/install';
import { loadLinkedPicture } from '../src/pictures/links/linked-file';
import { rasterExport } from '../src/raster/raster-export';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { memoryCloud } from '../test/fixtures/memory-cloud';
import { report } from './measure';

const COUNT = 300;
const PHOTOS = 20;

/** Creates a photo-like picture that compresses badly. */
async function photo(seed: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(600, 800);
  const context = canvas.getContext('2d')!;
  for (let i = 0; i < 4000; i++) {
    context.fillStyle = `hsl(${(seed * 40 + i * 7) % 360} 60% ${20 + ((i * 31) % 60)}%)`;
    context.fillRect((i * 37) % 600, (i * 91) % 800, 40, 30);
  }
  return canvas.convertToBlob({ type: 'image/jpeg' });
}

it('exporting data sets', async () => {
  const doc = drawing(
    createText('Name', 40, 60, { id: 'name' }),
    createImage('none', 150, 200, [1, 0, 0, 1, 40, 100], { id: 'left' }),
    createImage('none', 150, 200, [1, 0, 0, 1, 300, 100], { id: 'right' }),
  );
  const hand = await startHand(doc, app => {
    installIO(app);
    installPictures(app);
  });
  const { app, editor } = hand;
  const cloud = memoryCloud();
  // The pictures are stored under the paths that the CSV rows name, so they have to be there
  // before an export looks them up.
  for (let i = 0; i < PHOTOS; i++) cloud.files.set(`/ann/${i}.jpg`, await photo(i));
  app.cirrane = cloud;
  doc.transact('Bind', () => {
    // Each variable is named after the object it is bound to. The headings of the CSV below repeat
    // these names, with an @ before the two that hold images.
    for (const [id, slot] of [
      ['name', 'text'],
      ['left', 'image'],
      ['right', 'image'],
    ] as const)
      setVariableBinding(doc, id, slot, addVariable(doc, slot, id).id);
    // The right picture is 7 places ahead of the left one and wraps around: row 15 shows pictures
    // 15 and 22 % 20 = 2.
    const rows = Array.from(
      { length: COUNT },
      (_, i) => `Person ${i},/ann/${i % PHOTOS}.jpg,/ann/${(i + 7) % PHOTOS}.jpg`,
    );
    importCsvDataSets(doc, ['name,@left,@right', ...rows].join('\n'));
  });

  const timed = async (run: () => Promise<unknown>) => {
    const start = performance.now();
    await run();
    return performance.now() - start;
  };
  const asZip = async () => {
    const { files, packed } = await dataSetFiles(app, editor, 'png', { packs: true });
    // A run that left out files or the ZIP would look fast, so the result is checked.
    expect([files.length, !!packed]).toEqual([COUNT, true]);
  };
  const paths = Array.from({ length: PHOTOS }, (_, i) => `/ann/${i}.jpg`);
  /** The baseline: exports the same pages as separate documents, and counts only the time for that. */
  const plain = async () => {
    // All pictures are loaded at once and before the loop, so the baseline doesn't count loading
    // them.
    const pictures = paths.map(async path => [path, await loadLinkedPicture(app, path)] as const);
    const loaded = new Map(await Promise.all(pictures));
    return atRest(doc, async still => {
      const page = editorOf(still, editor);
      let time = 0;
      for (const { id } of docDataSets(doc)) {
        // Each data set is applied, exported and taken back before the next one, so changes don't
        // pile up in the document. The clock runs during rasterExport alone.
        still.transact('Show', () => applyDataSet(still, id, { loaded, placement: 'fit' }));
        time += await timed(() => rasterExport(page));
        still.takeBack();
      }
      return time;
    });
  };
  const times = { ours: Infinity, plain: Infinity };
  // The two sides take turns, so a slow spell of the machine is less likely to hit just one of
  // them. The best of three counts for each.
  for (let i = 0; i < 3; i++) {
    times.plain = Math.min(times.plain, await plain());
    times.ours = Math.min(times.ours, await timed(asZip));
  }
  hand.close();
  const name = `${COUNT} data sets with two pictures each as one ZIP, against as many plain exports`;
  report('Data sets', [{ name, ms: times.ours, baseline: times.plain, bound: 1.3 }]);
});
