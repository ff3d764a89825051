/*
 * Checks the artboard operations on documents and editors, without a panel or canvas. Each test
 * gets a fresh document from `twoBoards`, whose objects each stand for a case of overlap, nesting,
 * locking or hiding. Changes run inside `doc.transact`, and the results are read back from the
 * artboards or, for artwork, as bounds from a new `Editor`. The layout and size functions are pure
 * and get plain rectangles instead.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { lineAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';
import { artboardArtwork, artworkByArtboard } from './artboard-artwork';
import {
  addArtboard,
  deleteArtboards,
  duplicateArtboards,
  moveArtboardBy,
  reorderArtboards,
  updateArtboard,
} from './artboard-list';
import { artboardPresetId, withOrientation, withPreset } from './artboard-size';
import { convertToArtboards, fitArtboardToArtwork, fitArtboardToSelection } from './fit-artboards';
import { pickArtboard, pickedArtboards } from './picked-artboards';
import { arrangedPlaces, rearrangeArtboards } from './rearrange-artboards';

/** Two artboards of 100 by 100, 20 apart, with objects on, between and beside them. */
function twoBoards(): Document {
  // The artboards cover x from 0 to 100 and from 120 to 220. So `mostlyRight` overlaps them by 10
  // and 30, `evenly` by 10 and 10, and `touching` begins exactly at the right edge of the second.
  // The line has no height, and `inner` is reached only through its group.
  const doc = drawing(
    rectPath('left', 10, 10, 20, 20),
    rectPath('mostlyRight', 90, 10, 60, 10),
    rectPath('evenly', 90, 40, 40, 10),
    rectPath('touching', 220, 0, 30, 30),
    rectPath('outside', 300, 300, 10, 10),
    createPath(lineAnchors(10, 90, 90, 90), false, {}, { id: 'line' }),
    rectPath('locked', 10, 10, 20, 20, { locked: true }),
    rectPath('hidden', 130, 10, 20, 20, { hidden: true }),
    [createGroup([], { id: 'group' }), rectPath('inner', 50, 50, 10, 10)],
  );
  doc.transact('Artboards', () => {
    updateArtboard(doc, 0, { w: 100, h: 100 });
    addArtboard(doc, { x: 120, y: 0, w: 100, h: 100 });
  });
  return doc;
}

const places = (boards: readonly Rect[]) => boards.map(({ x, y }) => [x, y]);
const names = (doc: Document) => doc.artboards.map(({ name }) => name);

let doc: Document;
beforeEach(() => {
  doc = twoBoards();
});

it('gives each object, locked and hidden ones too, to the artboard that it overlaps most, of equal ones to the last', () => {
  // The tie of `evenly` goes to the second artboard. A shared edge is enough for `touching`, and
  // the flat line counts too. A group is listed by its own id, not by what it holds, and `outside`
  // belongs to neither.
  const expected = [
    ['left', 'line', 'locked', 'group'],
    ['mostlyRight', 'evenly', 'touching', 'hidden'],
  ];
  expect(artworkByArtboard(doc)).toEqual(expected);
  // Index 2 has no artboard and gives an empty list instead of an error.
  expect([artboardArtwork(doc, 0), artboardArtwork(doc, 1), artboardArtwork(doc, 2)]).toEqual([
    ...expected,
    [],
  ]);
});

describe('the list', () => {
  it('names new artboards by the next free number and keeps every side at one point', () => {
    doc.transact('Add', () => {
      // With the names Artboard 1 and Artboard 3 in use, the new one becomes Artboard 4: the gap
      // at 2 is not filled. Widths of 0 and -5 both end up as 1.
      updateArtboard(doc, 1, { name: 'Artboard 3', w: 0 });
      addArtboard(doc, { x: 0, y: 0, w: -5, h: 7 }, { index: 1, showCenter: true });
    });
    expect(names(doc)).toEqual(['Artboard 1', 'Artboard 4', 'Artboard 3']);
    expect(doc.artboards[1]).toMatchObject({ w: 1, h: 7, showCenter: true });
    expect(doc.artboards[2].w).toBe(1);
  });

  it('moves artwork along only where that is wanted', () => {
    const x = (id: string) => new Editor(doc, new Preferences(null)).nodeBounds(id)!.x;
    doc.transact('Move', () => moveArtboardBy(doc, 0, 5, 0));
    expect([doc.artboards[0].x, x('left')]).toEqual([5, 10]);
    // The artwork moves by this step of 5, not by the 10 that the artboard has moved in all.
    // Locked objects and those inside groups go along, while `outside` stays.
    doc.transact('Move', () => moveArtboardBy(doc, 0, 5, 0, { withArtwork: true }));
    expect([doc.artboards[0].x, x('left'), x('inner'), x('locked'), x('outside')]).toEqual([
      10, 15, 55, 15, 300,
    ]);
  });

  it('lies on whole pixels where these are the unit, and takes its artwork there', () => {
    const x = (id: string) => new Editor(doc, new Preferences(null)).nodeBounds(id)!.x;
    doc.transact('Pixels', () => {
      doc.updateRoot({ units: 'px' });
      // The artboard lands on 5, and its artwork moves by the same rounded 5 instead of 5.4, so
      // the two keep their distance.
      moveArtboardBy(doc, 0, 5.4, 0, { withArtwork: true });
      updateArtboard(doc, 1, { w: 99.6 });
    });
    expect([doc.artboards[0].x, x('left'), doc.artboards[1].w]).toEqual([5, 15, 100]);
    doc.transact('Fit', () => {
      const id = doc.insert(rectPath('odd', 10.3, 10, 20, 20), 'layer').id;
      // Without a stroke the bounds are those of the shape, from 10.3 to 30.3. Rounded outwards
      // they become 10 to 31, hence the width of 21.
      doc.update(id, { stroke: null });
      fitArtboardToSelection(doc, 1, [id]);
    });
    expect(doc.artboards[1]).toMatchObject({ x: 10, y: 10, w: 21, h: 20 });
  });

  it('puts copies to the right of all, with copies of the artwork right above it', () => {
    doc.transact('Cover', () => updateArtboard(doc, 0, { name: 'Cover', showCross: true }));
    // The rightmost edge is at 220, so with gaps of 20 the copies start at 240 and at 240 + 100 +
    // 20 = 360.
    const copies = doc.transact('Duplicate', () => duplicateArtboards(doc, [0, 1]));
    expect([copies, places(doc.artboards)]).toEqual([
      [2, 3],
      [
        [0, 0],
        [120, 0],
        [240, 0],
        [360, 0],
      ],
    ]);
    expect(doc.artboards[2]).toMatchObject({ name: 'Cover copy', showCross: true });
    expect(new Set(doc.artboards.map(({ id }) => id)).size).toBe(4);
    const children = doc.get('layer')!.children!;
    // Of the nine objects in the layer, all but `outside` lie on an artboard and are copied.
    expect(children.length).toBe(9 + 8);
    // A copy comes directly after its original among the children, and is shifted by 240 like its
    // artboard: from x 10 to 250.
    const copy = children[children.indexOf('left') + 1];
    expect(new Editor(doc, new Preferences(null)).nodeBounds(copy)).toEqual({ x: 250, y: 10, w: 20, h: 20 });
    // A single undo takes back both the artboards and the copied artwork.
    doc.undo();
    expect([doc.artboards.length, doc.get('layer')!.children!.length]).toEqual([2, 9]);
  });

  it('leaves room for both bleeds', () => {
    // The bleeds that face each other add up to 25 + 30 = 55, which replaces the usual gap of 20:
    // 220 + 55 = 275, then 275 + 100 + 55 = 430.
    const sides = { top: 0, bottom: 0, left: 30, right: 25 };
    doc.transact('Bleed', () => doc.updateRoot({ bleed: sides }));
    doc.transact('Duplicate', () => duplicateArtboards(doc, [1, 0]));
    expect(places(doc.artboards.slice(2))).toEqual([
      [275, 0],
      [430, 0],
    ]);
    doc.transact('Rearrange', () => rearrangeArtboards(doc, { layout: 'row' }));
    expect(places(doc.artboards.slice(0, 3))).toEqual([
      [0, 0],
      [155, 0],
      [310, 0],
    ]);
    // A given spacing wins over the bleeds, even when it is 0.
    doc.transact('Rearrange', () => rearrangeArtboards(doc, { layout: 'row', spacing: 0 }));
    expect(doc.artboards[1].x).toBe(100);
  });

  it('never loses its last artboard', () => {
    const [, second] = doc.artboards;
    doc.transact('Reorder', () => reorderArtboards(doc, [second.id], 0));
    expect(doc.artboards[0]).toBe(second);
    // The list now reads Artboard 2, Artboard 1. Asked to delete both, the call spares the one at
    // index 1.
    expect(doc.transact('Delete', () => deleteArtboards(doc, [0, 1]))).toBe(1);
    expect(names(doc)).toEqual(['Artboard 1']);
  });
});

describe('fitting', () => {
  it('encloses the artwork with its strokes, on a single artboard all there is', () => {
    doc.transact('Stroke', () =>
      doc.update('left', {
        stroke: { type: 'solid', color: '#000000' },
        strokeWidth: 2,
        strokeJoin: 'round',
      }),
    );
    // Half of the stroke's width of 2 lies outside the shape, so the bounds begin at 9. They end
    // with `outside` at 310, which makes 301.
    expect(doc.transact('Fit', () => fitArtboardToSelection(doc, 1, ['left', 'outside']))).toBe(true);
    expect(doc.artboards[1]).toMatchObject({ x: 9, y: 9, w: 301, h: 301 });
    // Far off to the right the artboard holds no artwork, so there is nothing to fit it to.
    doc.transact('Empty', () => updateArtboard(doc, 1, { x: 5000 }));
    expect(doc.transact('Fit', () => fitArtboardToArtwork(doc, 1))).toBe(false);
    doc.transact('One', () => deleteArtboards(doc, [1]));
    // As the only artboard it takes in artwork that lies off it as well, from `touching` at y 0 to
    // `outside` at 310.
    doc.transact('Fit', () => fitArtboardToArtwork(doc, 0));
    expect(doc.artboards[0]).toMatchObject({ y: 0, h: 310 });
  });

  it('turns upright rectangles into artboards of their names', () => {
    const editor = new Editor(doc, new Preferences(null));
    doc.transact('Name', () => doc.update('outside', { name: 'Back' }));
    // The line is no rectangle and stays. `inner` has no name, so its artboard gets a numbered
    // one, which is 4 because it is the fourth in the list, though 3 is unused.
    const added = doc.transact('Convert', () => convertToArtboards(editor, ['outside', 'line', 'inner']));
    expect([added, names(doc).slice(2)]).toEqual([
      [2, 3],
      ['Back', 'Artboard 4'],
    ]);
    // The group that held nothing else goes with it.
    expect([doc.has('outside'), doc.has('line'), doc.has('group')]).toEqual([false, true, false]);
  });
});

it('knows sizes by name and keeps artboards lying or standing about the reference point', () => {
  // The first size is letter lying on its side, and the second differs slightly from the stored
  // 595.276, so neither orientation nor small deviations hide a preset.
  expect([artboardPresetId(792, 612), artboardPresetId(595.28, 841.89), artboardPresetId(5, 5)]).toEqual([
    'letter',
    'a4',
    'custom',
  ]);
  const lying = { x: 0, y: 0, w: 792, h: 612 };
  expect(withPreset(lying, 'a4', 0)).toEqual({ x: 0, y: 0, w: 841.89, h: 595.276 });
  // Reference point 8 holds the lower right corner at 100, 100, which puts the left edge at 100 -
  // 512 = -412.
  expect(withPreset({ x: 0, y: 0, w: 100, h: 100 }, 'icon-512', 8)).toEqual({
    x: -412,
    y: -412,
    w: 512,
    h: 512,
  });
  // Reference point 4 holds the centre at 396, 306: half of the new size taken off gives 396 - 306
  // = 90 and 306 - 396 = -90.
  expect(withOrientation(lying, 'portrait', 4)).toEqual({ x: 90, y: -90, w: 612, h: 792 });
});

describe('rearranging', () => {
  // The layouts start at the smallest x and the smallest y of all, 100 and 46, though no single
  // artboard lies there.
  const boards = [10, 20, 30, 40, 50].map((size, i) => ({ x: 100 + i, y: 50 - i, w: size, h: 2 * size }));
  // By default two share a row, packed by their own widths: 100 + 10 + 20 = 130, then 100 + 30 +
  // 20 = 150. The tallest sets the next row: 46 + 40 + 20 = 106. In `gridColumn`, 3 is the number
  // of artboards down each column, and the widest one of 30 puts the second column at 130.
  const cases = [
    [{}, '100 46, 130 46, 100 106, 150 106, 100 206'],
    [{ rtl: true }, '140 46, 100 46, 160 106, 100 106, 100 206'],
    [{ layout: 'row', spacing: 0 }, '100 46, 110 46, 130 46, 160 46, 200 46'],
    [{ layout: 'column', spacing: 0 }, '100 46, 100 66, 100 106, 100 166, 100 246'],
    [{ layout: 'gridColumn', columns: 3, spacing: 0 }, '100 46, 100 66, 100 106, 130 46, 130 126'],
    [{ layout: 'gridColumn', columns: 3, spacing: 0, rtl: true }, '150 46, 150 66, 150 106, 100 46, 100 126'],
  ] as const;
  it.each(cases)('lays out %j', (options, expected) => {
    expect(
      arrangedPlaces(boards, options)
        .map(({ x, y }) => `${x} ${y}`)
        .join(', '),
    ).toBe(expected);
  });

  it('takes the artwork along by its own artboard', () => {
    // The second artboard goes from 120, 0 to 0, 120, so `touching` comes down by 120 while `left`
    // stays with the first.
    doc.transact('Rearrange', () => rearrangeArtboards(doc, { layout: 'column' }));
    expect(places(doc.artboards)).toEqual([
      [0, 0],
      [0, 120],
    ]);
    const editor = new Editor(doc, new Preferences(null));
    expect([editor.nodeBounds('left')!.y, editor.nodeBounds('touching')!.y]).toEqual([10, 120]);
  });
});

it('picks several artboards, of which the active one always is one', () => {
  const editor = new Editor(doc, new Preferences(null));
  doc.transact('More', () => {
    for (const x of [300, 500, 700]) addArtboard(doc, { x, y: 0, w: 50, h: 50 });
  });
  pickArtboard(editor, 1);
  pickArtboard(editor, 4, { shift: true });
  expect([pickedArtboards(editor), editor.activeArtboard]).toEqual([[1, 2, 3, 4], 4]);
  // Taking the active artboard out of the picked ones hands the active role to one that is still
  // picked, here 1.
  pickArtboard(editor, 4, { mod: true });
  expect([pickedArtboards(editor), editor.activeArtboard]).toEqual([[1, 2, 3], 1]);
  // Activating an artboard outside the picked ones drops those, and the modifier click then cannot
  // remove the only one left.
  editor.setActiveArtboard(0);
  pickArtboard(editor, 0, { mod: true });
  expect(pickedArtboards(editor)).toEqual([0]);
});
