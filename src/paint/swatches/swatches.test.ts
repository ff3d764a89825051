/*
 * Checks how swatches and the artwork that uses them stay in step: links, tints, merging, color
 * groups, sorting, and the search for unused swatches and unsaved colors. Each test starts from
 * the same small document, which `beforeEach` builds anew, so tests may edit it freely. Edits run
 * through `change`, which wraps them in one transaction and makes them a single undo step. The
 * tests then read nodes, swatches or rows back and compare them.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { BRUSH_PAINTS } from '../../brushes/brush-paints';
import { makeBrush } from '../../brushes/edit-brushes';
import { createCompound, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { artworkElsewhere } from '../../core/document/document-view';
import type { PathNode, Swatch } from '../../core/document/node';
import type { GradientPaint, Paint, SolidPaint } from '../../core/document/paint-types';
import { keptPaints } from '../../engines/paint/node-paints';
import { editTiles, patternsOf, putPattern } from '../../engines/paint/pattern-definitions';
import { applyTint, setSwatchLink } from '../../engines/paint/swatch-link';
import { swatchUsageCount } from '../../engines/paint/swatch-uses';
import {
  addColorGroup,
  addSwatch,
  deleteSwatches,
  duplicateSwatches,
  mergeSwatches,
  moveSwatches,
  paintFromSwatch,
  swatchById,
  swatchesOf,
  ungroupColorGroups,
  updateSwatch,
} from '../../engines/paint/swatches';
import { patternArtDocument } from '../patterns/pattern-art';
import { sortSwatches, swatchListRows, unsavedDocumentColors, unusedSwatchIds } from './swatch-order';

const solid = (color: string, more: Partial<SolidPaint> = {}): SolidPaint => ({
  type: 'solid',
  color,
  ...more,
});
/**
 * Only the first stop is linked to Brand. Tests can therefore tell a stop that follows the swatch
 * from one that must keep its color. The same object fills the swatch Fade and the stroke of
 * `light`.
 */
const gradient: GradientPaint = {
  type: 'linear',
  angle: 0,
  stops: [
    { offset: 0, color: '#ff0000', swatchId: 'brand' },
    { offset: 1, color: '#0000ff' },
  ],
};

let doc: Document;
/**
 * Returns what the edit returns, such as the id of a new group.
 */
const change = <T>(edit: () => T): T => doc.transact('Change', edit);
const fill = (id: string) => (doc.get(id) as PathNode).fill;
const names = () => swatchesOf(doc).map(({ name }) => name);

// `light` has Brand at half tint: #ff0000 mixed evenly with white is #ff8080. It also has inks of
// its own and uses Brand in a stroke stop and an appearance entry. `other` has the color of Leaf
// but no link, since Leaf isn't global.
beforeEach(() => {
  doc = drawing(
    rectPath('plain', 0, 0, 10, 10, { fill: solid('#ff0000', { swatchId: 'brand' }) }),
    rectPath('light', 0, 0, 10, 10, {
      fill: solid('#ff8080', {
        swatchId: 'brand',
        tint: 0.5,
        mode: 'cmyk',
        cmyk: { c: 0, m: 50, y: 50, k: 0 },
      }),
      stroke: gradient,
      appearance: [{ type: 'fill', fill: solid('#ff0000', { swatchId: 'brand' }) }],
    }),
    createText('ab', 0, 0, {
      id: 'text',
      runs: [{ len: 1 }, { len: 1, fill: solid('#ff0000', { swatchId: 'brand' }) }],
    }),
    rectPath('other', 0, 0, 10, 10, { fill: solid('#00ff00') }),
  );
  change(() => {
    // Clears the list first, so that the three swatches below are the only ones and tests can
    // compare complete lists.
    doc.updateRoot({ swatches: [] });
    addSwatch(doc, { id: 'brand', name: 'Brand', paint: solid('#ff0000'), global: true });
    addSwatch(doc, { id: 'leaf', name: 'Leaf 10', paint: solid('#00ff00') });
    addSwatch(doc, { id: 'fade', name: 'Fade', paint: gradient });
  });
});

describe('what follows a global swatch', () => {
  it('takes its new color everywhere, in its own tint and without the old ink, as one undo step', () => {
    // Three objects use Brand: `plain`, `light` and `text`. `light` uses it in three places and
    // still counts once, and the stop in the swatch Fade doesn't count.
    expect(swatchUsageCount(doc, 'brand')).toBe(3);
    const untouched = doc.get('other');
    change(() => updateSwatch(doc, 'brand', { paint: solid('#000000') }));
    // Black at tint 0.5 is halfway to white, 127.5 per channel, which rounds to 128 or hex 80.
    // `toEqual` also proves that `mode` and `cmyk` are gone, since those inks described the old
    // color.
    expect(fill('light')).toEqual(solid('#808080', { swatchId: 'brand', tint: 0.5 }));
    expect(doc.get('light')).toMatchObject({
      stroke: { stops: [{ color: '#000000', swatchId: 'brand' }, { color: '#0000ff' }] },
      appearance: [{ fill: { color: '#000000' } }],
    });
    expect(doc.get('text')).toMatchObject({ runs: [{ len: 1 }, { fill: { color: '#000000' } }] });
    // `toBe` compares identity: a node without a link must not even be copied.
    expect(doc.get('other')).toBe(untouched);
    expect(swatchById(doc, 'fade')!.paint).toMatchObject({ stops: [{ color: '#000000' }, {}] });
    // A single undo has to bring everything back, though the update touched several nodes and
    // another swatch.
    doc.undo();
    expect(fill('plain')).toEqual(solid('#ff0000', { swatchId: 'brand' }));
  });

  it('takes the inks that it was mixed of, in its own tint, and loses them with it', () => {
    const black = solid('#000000', { mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 100 } });
    change(() => updateSwatch(doc, 'brand', { paint: black }));
    expect(fill('plain')).toEqual({ ...black, swatchId: 'brand' });
    // The tint scales the inks as well: 100 percent black at 0.5 becomes 50.
    expect(fill('light')).toMatchObject({ color: '#808080', cmyk: { c: 0, m: 0, y: 0, k: 50 } });
    change(() => updateSwatch(doc, 'brand', { paint: solid('#000000') }));
    expect(fill('plain')).toEqual(solid('#000000', { swatchId: 'brand' }));
  });

  it('takes its new color in an opacity mask, too', () => {
    // The mask holds nodes of its own, apart from those in the document's tree. The first is
    // linked and has to turn black, the second isn't and keeps its green.
    const art = { root: 'plain', nodes: [doc.get('plain')!, doc.get('other')!] };
    change(() => doc.update('other', { opacityMask: { art, transform: [1, 0, 0, 1, 0, 0] } }));
    change(() => updateSwatch(doc, 'brand', { paint: solid('#000000') }));
    expect(doc.get('other')).toMatchObject({
      opacityMask: { art: { nodes: [{ fill: { color: '#000000' } }, { fill: { color: '#00ff00' } }] } },
    });
  });

  it('takes its new color in patterns and brushes, too, and is in use there', () => {
    // Patterns and brushes keep their artwork outside the node tree. The two registrations here
    // make it known to the code that counts and recolors. `end` takes the second one back at the
    // end of the test.
    artworkElsewhere.add({
      views: doc => patternsOf(doc).map(each => patternArtDocument(doc, each)),
      edit: editTiles,
    });
    const end = plug(keptPaints, BRUSH_PAINTS);
    const ink = solid('#336699', { swatchId: 'tile' });
    const item = { subpaths: [], fill: ink, stroke: null };
    const art = { items: [item], bounds: { x: 0, y: 0, w: 1, h: 1 } };
    change(() => {
      addSwatch(doc, { id: 'tile', name: 'Tile', paint: solid('#336699'), spot: true });
      putPattern(doc, {
        id: 'p',
        art: { roots: ['dot'], nodes: [rectPath('dot', 0, 0, 5, 5, { fill: ink })] },
      });
    });
    // Nothing in the drawing uses Tile, so its one use is the pattern. Leaf isn't reported as
    // unused either, because `other` has its color, and Fade is the stroke of `light`.
    expect([swatchUsageCount(doc, 'tile'), unusedSwatchIds(doc)]).toEqual([1, []]);
    change(() => {
      doc.updateRoot({ brushes: [makeBrush({ type: 'art', id: 'b', art })] });
      updateSwatch(doc, 'tile', { paint: solid('#000000') });
    });
    const black = solid('#000000', { swatchId: 'tile' });
    expect(patternsOf(doc)[0].art.nodes[0].fill).toEqual(black);
    expect(doc.root.brushes).toMatchObject([{ art: { items: [{ fill: black }] } }]);
    // One use in the pattern and one in the brush.
    expect(swatchUsageCount(doc, 'tile')).toBe(2);
    end();
  });

  it.each([
    ['is deleted', () => deleteSwatches(doc, ['brand'])],
    ['is no longer global', () => updateSwatch(doc, 'brand', { global: undefined })],
  ])('keeps its color but neither link nor tint when the swatch %s', (_, edit) => {
    change(edit);
    expect(fill('light')).toMatchObject({ color: '#ff8080', mode: 'cmyk' });
    expect(fill('light')).not.toHaveProperty('swatchId');
    expect(fill('light')).not.toHaveProperty('tint');
    // In the second case the swatch still exists and `plain` still has its color. The count is 0
    // all the same, as it goes by links and not by equal colors.
    expect(swatchUsageCount(doc, 'brand')).toBe(0);
  });

  it('moves on to the swatch that others are merged into, with its tint', () => {
    change(() => {
      addSwatch(doc, { id: 'ink', name: 'Ink', paint: solid('#000000'), spot: true });
      // Moves Ink from the end of the list to its start. The merge names it last and still keeps
      // it, so the order of the ids passed doesn't decide.
      doc.updateRoot({ swatches: [doc.root.swatches.at(-1)!, ...doc.root.swatches.slice(0, -1)] });
      expect(mergeSwatches(doc, ['brand', 'ink'])).toBe('ink');
    });
    expect(fill('light')).toEqual(solid('#808080', { swatchId: 'ink', tint: 0.5 }));
    expect(names()).toEqual(['Ink', 'Leaf 10', 'Fade']);
  });
});

it('a link made anew drops the tint that an earlier one has left', () => {
  const stale: Paint = solid('#ff8080', { tint: 0.5 });
  // There was no link before, so the tint is a leftover and goes. In the next line the paint moves
  // from one swatch to another, and its tint stays valid.
  expect(setSwatchLink(stale, 'a')).toEqual(solid('#ff8080', { swatchId: 'a' }));
  expect(setSwatchLink({ ...stale, swatchId: 'a' }, 'b')).toEqual({ ...stale, swatchId: 'b' });
  // Tint 0 gives white. Without a tint the color comes back as it is, even in its spelling.
  expect([applyTint('#000000', 0.5), applyTint('#123456', 0), applyTint('#ABCDEF')]).toEqual([
    '#808080',
    '#ffffff',
    '#ABCDEF',
  ]);
});

it('a swatch gives global colors with a link and gradients without the place they were made in', () => {
  const placed: Swatch = {
    id: 's',
    name: '',
    paint: { ...gradient, x1: 0, y1: 0, x2: 9, y2: 9, swatchId: 'old' },
  };
  expect(paintFromSwatch(swatchById(doc, 'brand')!)).toEqual(solid('#ff0000', { swatchId: 'brand' }));
  // The end points are dropped and only their direction stays, as an angle. From (0, 0) to (9, 9)
  // the line runs right and down, which is -45 degrees. The old link goes, too, because this
  // swatch isn't global.
  expect(paintFromSwatch(placed)).toEqual({ ...gradient, angle: -45 });
});

it('flags of spot inks belong together', () => {
  const ink = { paint: solid('#000000'), spotCmyk: { c: 1, m: 2, y: 3, k: 4 } };
  change(() => {
    const [spot, process] = [addSwatch(doc, { ...ink, spot: true }), addSwatch(doc, ink)];
    // `spot` brings `global` with it, and a missing name becomes "Swatch". The second swatch isn't
    // a spot ink, so its `spotCmyk` isn't stored.
    expect(swatchById(doc, spot)).toMatchObject({
      name: 'Swatch',
      global: true,
      spot: true,
      spotCmyk: ink.spotCmyk,
    });
    expect(swatchById(doc, process)).not.toHaveProperty('spotCmyk');
    updateSwatch(doc, spot, { spot: undefined, global: undefined });
    // Setting a flag to undefined removes its key. `Object.keys` shows this, where `toEqual` would
    // take an undefined value for a missing one. The spot ink values stay when the flag is
    // cleared.
    expect(Object.keys(swatchById(doc, spot)!)).toEqual(['id', 'name', 'paint', 'spotCmyk']);
  });
});

it('color groups take swatches in, let them go and take them along when they are deleted', () => {
  const group = change(() =>
    addColorGroup(doc, '', { swatchIds: ['brand'], paints: [{ name: 'New', paint: gradient }] }),
  );
  // Brand moves from the front of the list into the group, which stands behind the swatches
  // without one.
  expect(names()).toEqual(['Leaf 10', 'Fade', 'Brand', 'New']);
  // The group keeps its row although none of its swatches passes the filter.
  expect(swatchListRows(doc, { show: 'pattern' })).toEqual([
    { kind: 'group', group: { id: group, name: 'Color Group' } },
  ]);
  // The query ignores case and finds part of a color: #00ff00 of Leaf and #ff0000 of Brand. The
  // two gradients don't match, although one of their stops is #ff0000.
  expect(swatchListRows(doc, { query: 'FF00' }).map(row => row.kind)).toEqual(['swatch', 'group', 'swatch']);
  change(() => moveSwatches(doc, ['leaf'], 'brand', group));
  change(() => ungroupColorGroups(doc, [group]));
  expect(swatchesOf(doc).every(swatch => !swatch.group)).toBe(true);
  doc.undo();
  change(() => deleteSwatches(doc, [group]));
  // Leaf was moved into the group, and the undo took back only the ungrouping. Deleting the group
  // therefore removes Leaf, Brand and New.
  expect(names()).toEqual(['Fade']);
});

it('sorts names as people read them, and kinds within groups', () => {
  change(() => {
    addSwatch(doc, { name: 'leaf 9', paint: solid('#111111') });
    duplicateSwatches(doc, ['brand']);
    sortSwatches(doc);
  });
  // Numbers compare by value, so 9 comes before 10, and case makes no difference.
  expect(names()).toEqual(['Brand', 'Brand copy', 'Fade', 'leaf 9', 'Leaf 10']);
  change(() => sortSwatches(doc, 'kind'));
  // Plain solids come first, then global ones, then gradients. Within each kind the names stay in
  // order.
  expect(names()).toEqual(['leaf 9', 'Leaf 10', 'Brand', 'Brand copy', 'Fade']);
});

it('finds swatches that nothing uses and colors that no swatch has', () => {
  change(() => {
    addSwatch(doc, { id: 'idle', paint: solid('#abcdef') });
    // Takes away the only paint with Leaf's color, so Leaf becomes unused. The new color is one
    // step off and no swatch has it.
    doc.update('other', { fill: solid('#00FF01') });
    // Nobody sees the paints of what a compound path is made of.
    doc.insert(createCompound([], { fill: null, stroke: null }, { id: 'letter' }), 'layer');
    // The link to `idle` sits on a part of the compound path, so it doesn't count as a use, and
    // `idle` is expected among the unused.
    doc.insert(rectPath('part', 0, 0, 5, 5, { fill: solid('#abcdef', { swatchId: 'idle' }) }), 'letter');
  });
  expect(unusedSwatchIds(doc)).toEqual(['leaf', 'idle']);
  // #ff8080 of `light` isn't listed, since it is a tint of Brand, and neither is the gradient's
  // unlinked stop #0000ff. The color found in `other` keeps its capital letters.
  expect(unsavedDocumentColors(doc)).toEqual([{ color: '#000000' }, { color: '#00FF01' }]);
});
