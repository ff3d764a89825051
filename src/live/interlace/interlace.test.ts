/*
 * Checks interlace groups, in which the stacking order of objects can differ from area to area.
 * Before each test a fresh document gets three overlapping shapes and a distant one, which are
 * joined into a group whose id the helpers share. The tests reorder a small square through `turn`,
 * then read the result back as a joined string of ids, as the group's stored zones or as generated
 * artwork. The last test needs no group and checks how one piece is picked from several overlaps.
 */
import { beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor, subpathsBounds } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { outlinesWithinMasks } from '../../geometry/commands/outlines-within-masks';
import { pickOverlapPiece } from './find-overlap';
import { generateInterlace, transformZones } from './interlace-artwork';
import { interlaceAt, makeInterlace, releaseInterlace, stackingOrderAt } from './interlace-edits';
import type { InterlaceNode } from './interlace-records';

// Moving the group and generating its artwork both go through this registration, so it has to run
// before any test does.
registerLiveKind('interlace', {
  generate: generateInterlace,
  transformParams: (node, matrix) => transformZones(node as InterlaceNode, matrix),
});

let doc: Document;
let id: string;
const change = <T>(edit: () => T) => doc.transact('Edit', edit);
/**
 * Reads the node anew on each call, so that assertions after an edit see its current zones.
 */
const group = () => doc.get(id) as InterlaceNode;
const rect = (x: number, y: number, w: number, h: number) => ({
  anchors: roundedRectAnchors(x, y, w, h),
  closed: true,
});
const square = { subpaths: [rect(20, 20, 20, 20)] };
const turn = (options = {}, area = square) =>
  change(() => interlaceAt(doc, id, area, 30, 30, { at: ['a', 'b', 'c'], ...options }));
/**
 * The ids run from the bottom up, and include objects that don't cover the point.
 */
const orderAt = (x = 30, y = 30) => stackingOrderAt(group(), x, y).join('');

beforeEach(() => {
  doc = drawing(
    rectPath('a', 0, 20, 100, 20),
    rectPath('b', 20, 0, 20, 100),
    rectPath('c', 10, 10, 50, 50),
    rectPath('far', 300, 0, 20, 20),
  );
  const editor = new Editor(doc, new Preferences(null));
  id = change(() => makeInterlace(editor, ['far', 'c', 'b', 'a']))!;
  expect(change(() => makeInterlace(editor, ['a']))).toBeNull();
});

test('one object at a time changes its place in an area, until the order is the natural one', () => {
  // The bottom object `a` goes to the top: `abc` becomes `bca` inside the square from 20 to 40.
  // The point (90, 30) lies outside it and keeps the natural order.
  expect([turn(), orderAt(), orderAt(90, 30)]).toEqual([true, 'bcafar', 'abcfar']);
  expect(group().live.zones).toMatchObject([{ order: ['b', 'c', 'a'] }]);
  // Going back restores the natural order, and a zone that says nothing different is dropped
  // instead of stored.
  expect([turn({ back: true }), orderAt(), group().live.zones]).toEqual([true, 'abcfar', []]);
  // With a single object at the point there is nothing to reorder, so the edit reports false.
  expect([turn({ at: ['a'] }), group().live.zones]).toEqual([false, []]);

  // What a larger zone says is taken back by a smaller one.
  turn({}, { subpaths: [rect(10, 10, 50, 50)] });
  turn({ back: true });
  // (15, 30) is within the larger zone but outside the smaller one, so only there does the changed
  // order remain.
  expect([orderAt(), orderAt(15, 30)]).toEqual(['abcfar', 'bcafar']);
});

test('zones are drawn over everything, move with the group, and name the copies of their objects', () => {
  turn();
  const { items, extra } = generateLive(doc, group());
  expect(items.slice(0, 4).map(item => item.id)).toEqual(['a', 'b', 'c', 'far']);
  const zone = items[4];
  expect(zone).toMatchObject({ name: 'Zone', clip: true });
  // The copies follow the zone's order. The fourth child names no source object.
  expect(zone.children!.map(child => extra.get(child)!.source)).toEqual(['b', 'c', 'a', undefined]);
  change(() => transformNodes(doc, [id], translateMatrix(100, 0)));
  // The zone from 20 to 40 now spans 120 to 140 horizontally, so the old point has lost it.
  expect([orderAt(), orderAt(130, 30)]).toEqual(['abcfar', 'bcafar']);
  change(() => doc.updateAll(new Map(['a', 'b', 'c'].map(child => [child, { hidden: true }]))));
  // Only the four objects are left: a zone whose objects are all hidden generates nothing.
  expect(generateLive(doc, group()).items).toHaveLength(4);
  expect(change(() => releaseInterlace(doc, id))).toEqual(['a', 'b', 'c', 'far']);
});

test('outside their zone, the copies are no part of what Pathfinder commands see', async () => {
  await loadEngineFromDisk();
  turn();
  const outlines = await outlinesWithinMasks(doc, group());
  // The first four outlines belong to the objects themselves, the rest to the copies in the zone.
  const sizes = outlines.slice(4).map(({ subpaths }) => subpathsBounds(subpaths)!);
  // Zones are a little larger than what they show.
  expect(sizes.map(({ w, h }) => Math.max(w, h) <= 22)).toEqual([true, true, true]);
});

test('what shows through an object is cut out beneath it', () => {
  turn();
  change(() => doc.update('a', { opacity: 0.5 }));
  const { items } = generateLive(doc, group());
  expect(items.map(({ name, children, opacityMask }) => [name, children?.length, !!opacityMask])).toEqual([
    ['', 4, true],
    ['Zone', 4, false],
  ]);
});

test('of several overlaps the one around a point is taken, with its holes', () => {
  const hole = rect(10, 10, 10, 10);
  hole.anchors.reverse();
  const subpaths = [rect(0, 0, 40, 40), hole, rect(100, 0, 30, 30)];
  // (5, 5) is in the large square, which comes with its hole. (15, 15) is in the hole itself and
  // so in no piece.
  expect(pickOverlapPiece(subpaths, 5, 5)?.subpaths).toHaveLength(2);
  expect(pickOverlapPiece(subpaths, 110, 5)?.subpaths).toHaveLength(1);
  expect([pickOverlapPiece(subpaths, 15, 15), pickOverlapPiece([], 5, 5)]).toEqual([null, null]);
  // What two discs share may have two anchors only.
  const lens = {
    anchors: [makeAnchor(0, 0, 30, -20, 30, 20), makeAnchor(90, 0, 60, 20, 60, -20)],
    closed: true,
  };
  // Both anchors lie on y = 0, so the handles alone give this shape its area.
  expect(pickOverlapPiece([lens], 45, 0)?.subpaths).toEqual([lens]);
});
