/*
 * Checks which pages `printTiles` lays over the artboards and how they are numbered, plus the tick
 * spacing of `videoRulerStep`. The cases build a real `Document`, so the origin comes from the
 * root record or the first artboard, as it does outside tests.
 */
import { expect, test } from 'vitest';
import { Document } from '../../core/document/document';
import { printTiles, TILING_PAPER_SIZES } from './print-tiling';
import { videoRulerStep } from './video-rulers';

const LETTER = { w: 612, h: 792, margin: 18 };

function artboards(...boards: [x: number, y: number, w: number, h: number][]): Document {
  const doc = Document.create({ width: 10, height: 10 });
  const [first] = doc.artboards;
  // Each board copies the default one, with its index as id to keep the ids distinct.
  doc.transact('Artboards', () =>
    doc.updateRoot({ artboards: boards.map(([x, y, w, h], i) => ({ ...first, id: `${i}`, x, y, w, h })) }),
  );
  return doc;
}

test('an artboard that fits the paper is one page', () => {
  expect(printTiles(artboards([0, 0, 612, 792]), LETTER)).toEqual([
    { i: 0, j: 0, n: 1, x: 0, y: 0, w: 612, h: 792 },
  ]);
  // Sizes of paper are rounded in many documents.
  const { w, h } = TILING_PAPER_SIZES.a4;
  expect(printTiles(artboards([0, 0, 595.28, 841.89]), { w, h, margin: 18 })).toHaveLength(1);
});

// At 10, the strip before the first page needs column -1, so the columns run from -1 to 2.
test.each([
  [0, 3],
  [-100, 3],
  [10, 4],
])('1300 points with the first page at %d need %d columns', (x, columns) => {
  const doc = artboards([0, 0, 1300, 700]);
  doc.transact('Move', () => doc.updateRoot({ printTiling: { x, y: 0 } }));
  expect(printTiles(doc, LETTER).length).toBe(columns);
});

// Both boards touch page 0,0, but the second also reaches column 1 and row 1.
test('a page that two artboards touch is counted once, and pages are numbered in reading order', () => {
  const tiles = printTiles(artboards([0, 0, 200, 200], [300, 0, 400, 900]), LETTER);
  expect(tiles.map(({ n, i, j }) => [n, i, j])).toEqual([
    [1, 0, 0],
    [2, 1, 0],
    [3, 0, 1],
    [4, 1, 1],
  ]);
});

// At zoom 0.05, 8 pixels are 160 points, which rounds up to 1000.
test('the ticks of the video rulers keep their distance', () => {
  expect([1, 8, 0.05].map(videoRulerStep)).toEqual([10, 1, 1000]);
});
