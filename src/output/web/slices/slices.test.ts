import { describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import type { Document } from '../../../core/document/document';
import { Preferences } from '../../../core/document/preferences';
import { Editor } from '../../../core/editor/editor';
import { divideRect, divideSlices } from './divide-slices';
import { combineSlices, duplicateSlices, slicesFromGuides } from './slice-actions';
import { setSliceSelection, sliceSelection } from './slice-selection';
import { hitSlice, type SliceRow, sliceRows } from './slice-table';
import { addSlices, docSlices, type NewSlice, sliceDefaultName } from './slices';
import { slicesOnArtboard } from './slices-on-artboard';

const board = (id: string, x: number, w = 300, h = 300) => ({ id, name: id, x, y: 0, w, h });

/** A document with adjacent artboards of 300 × 300 points and the given slices. */
function sliced(slices: readonly NewSlice[], boards = 1): Document {
  const doc = drawing(rectPath('a', 20, 20, 30, 30));
  doc.transact('Set up', () => {
    doc.updateRoot({ artboards: Array.from({ length: boards }, (_, i) => board(`b${i}`, 300 * i)) });
    addSlices(doc, slices);
  });
  return doc;
}

const listed = (rows: readonly SliceRow[]) =>
  rows.map(({ id, rect: { x, y, w, h } }) => `${id.replace(/^sl.*/, 'slice')} ${x},${y} ${w}x${h}`);
const rects = (doc: Document) =>
  docSlices(doc).map(slice => (slice.kind === 'user' ? [slice.x, slice.y, slice.w, slice.h] : slice.node));

describe('the table of slices', () => {
  test('covers the rest of the artboard, in reading order', () => {
    const doc = sliced([{ x: 100, y: 100, w: 50, h: 50 }]);
    const rows = sliceRows(doc);
    expect(listed(rows)).toEqual([
      'auto:0:0 0,0 300x100',
      'auto:0:1 0,100 100x50',
      'slice 100,100 50x50',
      'auto:0:2 150,100 150x50',
      'auto:0:3 0,150 300x150',
    ]);
    expect([hitSlice(rows, 100, 100)?.number, hitSlice(rows, 99, 100)?.number]).toEqual([3, 1]);
    expect(hitSlice(rows, 301, 0)).toBeNull();
  });

  test('lists a slice once for each artboard that it lies on, unless slices reach beyond them', () => {
    const doc = sliced(
      [
        { x: 200, y: 0, w: 200, h: 300 },
        { kind: 'object', node: 'gone' },
      ],
      2,
    );
    const slicesOf = (rows: SliceRow[]) => listed(rows.filter(({ kind }) => kind !== 'auto'));
    expect(slicesOf(sliceRows(doc))).toEqual(['slice 200,0 100x300', 'slice 300,0 100x300']);
    expect(listed(sliceRows(doc, false))).toEqual(['auto:0:0 20,0 180x300', 'slice 200,0 200x300']);
  });

  test('slices move with the artboard that they were drawn on, however small its steps are', () => {
    const doc = sliced(
      [
        { x: 0, y: 0, w: 300, h: 50 },
        { x: 250, y: 100, w: 200, h: 50 },
      ],
      2,
    );
    const move = (index: number, dx: number, dy: number) => slicesOnArtboard(doc, index)(dx, dy);
    doc.transact('Move', () => {
      for (let step = 0; step < 10; step++) {
        move(0, 0.4, 30);
        doc.updateRoot({ artboards: doc.artboards.with(0, { ...doc.artboards[0], x: 0.4 * (step + 1) }) });
      }
    });
    expect(rects(doc)).toEqual([
      [4, 300, 300, 50],
      [250, 100, 200, 50],
    ]);
  });

  test('slices lie on whole points and follow their objects', () => {
    const doc = sliced([
      { x: 10.2, y: 10.7, w: 5, h: 5 },
      { x: 3, y: 3, w: 0, h: 0 },
      { kind: 'object', node: 'a' },
    ]);
    expect(rects(doc)).toEqual([[10, 10, 6, 6], [3, 3, 1, 1], 'a']);
    doc.transact('Move', () => doc.update('a', rectPath('a', 60, 20, 30.5, 30)));
    expect(listed(sliceRows(doc))).toContain('slice 60,20 31x30');
    expect(sliceDefaultName('Summer sale.tessary', 7)).toBe('Summer_sale_07');
    expect(sliceDefaultName('Меню 1.2', 7)).toBe('Меню_1_2_07');
  });
});

test.each([
  [{ size: 30 }, [30, 30, 30, 10]],
  [{ size: 33 }, [33, 33, 33, 1]],
  [{ size: 49.8 }, [50, 50]],
  [{ count: 3 }, [33, 34, 33]],
])('a width of 100 is cut by %o', (division, widths) => {
  const cells = divideRect({ x: 0, y: 0, w: 100, h: 20 }, division, { count: 1 });
  expect(cells.map(({ w }) => w)).toEqual(widths);
});

test('pieces take the place of what is divided, and are never too many to work with', () => {
  const doc = sliced([
    { x: 0, y: 0, w: 20, h: 20, name: 'Logo', bg: '#ff0000' },
    { x: 50, y: 0, w: 20, h: 20 },
  ]);
  const [{ id }] = docSlices(doc);
  const made = doc.transact('Divide', () => divideSlices(doc, [id], { count: 2 }, { count: 1 }));
  expect(rects(doc)).toEqual([
    [0, 0, 10, 20],
    [10, 0, 10, 20],
    [50, 0, 20, 20],
  ]);
  expect(docSlices(doc)[1]).toMatchObject({ id: made[1], name: '', bg: '#ff0000' });
  expect(() => divideRect({ x: 0, y: 0, w: 1000, h: 1000 }, { size: 1 }, { size: 1 })).toThrow('10,000');
});

test('guides cut the active artboard and leave the slices beside it', () => {
  const doc = sliced(
    [
      { x: 10, y: 10, w: 20, h: 20 },
      { x: 300, y: 0, w: 300, h: 300 },
    ],
    2,
  );
  doc.transact('Guides', () =>
    doc.updateRoot({
      guides: [
        { axis: 'x', pos: 99.7 },
        { axis: 'x', pos: 300 },
        { axis: 'y', pos: 400 },
      ],
    }),
  );
  doc.transact('Slices', () => slicesFromGuides(doc, doc.artboards[0]));
  expect(rects(doc)).toEqual([
    [300, 0, 300, 300],
    [0, 0, 100, 300],
    [100, 0, 200, 300],
  ]);
});

test('what lies between slices becomes a slice when it is worked on', () => {
  const doc = sliced([{ x: 0, y: 0, w: 300, h: 100, name: 'Top' }]);
  const editor = new Editor(doc, new Preferences(null));
  const [{ id }] = docSlices(doc);
  setSliceSelection(editor, [id, 'auto:0:0']);
  duplicateSlices(editor);
  expect(rects(doc)).toEqual([
    [0, 0, 300, 100],
    [0, 100, 300, 200],
    [10, 10, 300, 100],
    [10, 110, 300, 200],
  ]);
  expect([...sliceSelection(editor)]).toEqual(
    docSlices(doc)
      .slice(2)
      .map(slice => slice.id),
  );
  setSliceSelection(
    editor,
    docSlices(doc)
      .slice(0, 2)
      .map(slice => slice.id),
  );
  combineSlices(editor);
  expect(docSlices(doc)[0]).toMatchObject({ name: 'Top', x: 0, y: 0, w: 300, h: 300 });
  doc.undo();
  doc.undo();
  expect(docSlices(doc)).toHaveLength(1);
});
