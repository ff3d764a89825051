/*
 * Checks Paint Regions on bare documents, without an app: making a group, painting faces and
 * edges, moving sources, closing gaps, and generating the artwork. Each test starts from a group
 * of two overlapping squares beside a third, separate one. Edits go through transactions, and the
 * helpers then find faces and edges by their coordinates in the current map. Tests that need other
 * shapes replace the shared document and group id, which the helpers read at every call.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { rotateMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { expandLiveNode } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { edgeAt, faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import { regionGapSize } from '../../engines/geometry/planar-map/region-gaps';
import { expandedRegions, generatePaintRegions, transformRegionPaint } from './region-artwork';
import {
  closeGapsWithPaths,
  makePaintRegions,
  mergeIntoPaintRegions,
  releasePaintRegions,
  setEdgePaint,
  setFacePaint,
} from './region-edits';
import { regionMap } from './region-map';
import { connectedEdges, connectedFaces, resolveRegionPaint } from './region-paint';
import type { PaintRegionsNode } from './region-records';
import { selectionOfParts } from './region-selection';
import {
  applyRegionStyle,
  applyToRegions,
  editedRegionPaints,
  giveToRegion,
  regionCommonStyle,
  sampleRegion,
} from './region-style';
import { regionTargetAt } from './region-targets';

// Generating, expanding and transforming a live group look up these functions by its kind, so they
// must be registered before the first test.
registerLiveKind('paintRegions', {
  generate: generatePaintRegions,
  expandArtwork: expandedRegions,
  transformParams: (node, ...rest) => transformRegionPaint(node as PaintRegionsNode, ...rest),
});

const solid = (color: string) => ({ type: 'solid' as const, color });
const [RED, BLUE, GREEN, BLACK] = ['#ff0000', '#0000ff', '#00ff00', '#000000'].map(solid);

/**
 * A test with its own drawing must set both the document and the id, or the helpers look in the
 * wrong place. It must also replace the editor if it uses the shared one afterwards.
 */
let doc: Document;
let editor: Editor;
let id: string;
/**
 * Every call is one undo step, so a single undo takes back exactly one change.
 */
const change = <T>(edit: () => T) => doc.transact('Edit', edit);
const group = () => doc.get(id) as PaintRegionsNode;
/**
 * The point must hit something. The assertion hides a failed lookup, which then shows up as an
 * error at the id.
 */
const face = (x: number, y: number) => faceAt(regionMap(doc, group()), x, y)!;
const edge = (x: number, y: number) => edgeAt(regionMap(doc, group()), x, y, 1)!;
const fillAt = (x: number, y: number) => resolveRegionPaint(doc, group()).fills[face(x, y).id];
const strokeAt = (x: number, y: number) => resolveRegionPaint(doc, group()).strokes[edge(x, y).id];
/** What is drawn, as the lines with their colors. */
const lines = () => {
  // Generated children aren't nodes of the document, so their records are looked up in the extra
  // map.
  const { items, extra } = generateLive(doc, group());
  return items
    .flatMap(item => (item.name === 'Strokes' ? item.children! : []))
    .map(child => extra.get(child) as PathNode);
};

// The geometry engine is loaded once, before the setup below makes the first group.
beforeAll(loadEngineFromDisk);
beforeEach(() => {
  doc = drawing(
    rectPath('a', 0, 0, 100, 100, { fill: RED, stroke: BLACK, strokeWidth: 2 }),
    rectPath('b', 50, 50, 100, 100, { fill: BLUE, stroke: GREEN, strokeWidth: 4, strokeCap: 'round' }),
    rectPath('c', 300, 0, 20, 20, { fill: GREEN }),
  );
  editor = new Editor(doc, new Preferences(null));
  // The ids are given from top to bottom on purpose. Stacking decides, not their order here: the
  // overlap gets the blue of 'b', which lies above 'a'.
  id = change(() => makePaintRegions(editor, ['b', 'a']))!;
});

test('the map of a group is kept until one of its sources changes', () => {
  const map = regionMap(doc, group());
  expect(map.faces).toHaveLength(3);
  change(() => doc.update(id, { name: 'Regions' }));
  // Renaming the group must not cost a new map, so this asks for the same object, not an equal
  // one.
  expect(regionMap(doc, group())).toBe(map);
  change(() => doc.update('b', { hidden: true }));
  // Without 'b', just the square 'a' is left as a face.
  expect(regionMap(doc, group()).faces).toHaveLength(1);
});

test('a new group looks like its sources, and its strokes aren’t cut where they cross', () => {
  expect(doc.get('layer')!.children).toEqual([id, 'c']);
  expect([fillAt(20, 20), fillAt(75, 75), fillAt(120, 120)]).toEqual([RED, BLUE, BLUE]);
  // Each outline stays one closed line with 6 anchors: its 4 corners and the 2 points where the
  // squares cross, (100, 50) and (50, 100).
  expect(
    lines().map(({ closed, anchors, stroke, source }) => [closed, anchors.length, stroke, source]),
  ).toEqual([
    [true, 6, BLACK, 'a'],
    [true, 6, GREEN, 'b'],
  ]);
  expect(lines()[1]).toMatchObject({ strokeWidth: 4, strokeCap: 'round', fill: null });
});

test('the fill of an open path ends at the straight line between its ends, whatever handles they have', () => {
  const line = { fill: null, stroke: BLACK };
  // The outer handles point down to y = 310. A closing curve that followed them would sag to 250 +
  // 0.75 × 60 = 295 and wrongly take in the point (50, 275).
  const ends = [makeAnchor(20, 250, 20, 310, 20, 190), makeAnchor(80, 250, 80, 190, 80, 310)];
  doc = drawing(
    rectPath('frame', 0, 200, 100, 100, line),
    createPath([makeAnchor(0, 250), makeAnchor(100, 250)], false, line, { id: 'base' }),
    createPath(ends, false, { fill: RED, stroke: BLACK }, { id: 'arch' }),
  );
  id = change(() => makePaintRegions(new Editor(doc, new Preferences(null)), ['frame', 'base', 'arch']))!;
  expect([fillAt(50, 230), fillAt(50, 275)]).toEqual([RED, null]);
});

test('a filled sliver doesn’t paint what is around it', () => {
  // The shape is less than 0.2 units in size, so its fill could easily be matched to the large
  // face around it.
  const speck = [makeAnchor(50.22, 50.07), makeAnchor(50.22, 50.12, 50.17, 50.22)];
  doc = drawing(
    rectPath('frame', 0, 0, 100, 100, { fill: null }),
    createPath(speck, true, { fill: BLACK }, { id: 'speck' }),
  );
  id = change(() => makePaintRegions(new Editor(doc, new Preferences(null)), ['frame', 'speck']))!;
  expect(regionMap(doc, group()).faces).toHaveLength(2);
  expect(fillAt(20, 20)).toBeNull();
});

test('paint stays where it was poured when the sources move, and nothing else changes', () => {
  change(() => setFacePaint(doc, id, [face(75, 75)], GREEN));
  expect([fillAt(20, 20), fillAt(75, 75), fillAt(120, 120)]).toEqual([RED, GREEN, BLUE]);
  // Where several fills reach a face now, it keeps the one that covers most of it.
  change(() => transformNodes(doc, ['b'], translateMatrix(-10, -10)));
  // The square 'b' now starts at 40, so the overlap runs from 40 to 100. The poured green is still
  // found there, and the parts beside it keep their own fills.
  expect([fillAt(20, 20), fillAt(80, 80), fillAt(120, 120)]).toEqual([RED, GREEN, BLUE]);
  change(() => setFacePaint(doc, id, [face(80, 80)], null));
  expect([fillAt(20, 20), fillAt(80, 80)]).toEqual([RED, null]);
  // The new paint replaces the old record instead of being added to it, or the list would grow
  // with every click.
  expect(group().live.faces.map(({ fill }) => fill)).not.toContain(GREEN);
  // Points that find no face any more go with the next edit.
  change(() => transformNodes(doc, ['b'], translateMatrix(500, 0)));
  change(() => setFacePaint(doc, id, [face(20, 20)], GREEN));
  // One record is left. Painting the face of 'a' replaced what was stored for it, and the records
  // where 'b' used to be no longer find a face.
  expect(group().live.faces).toEqual([{ fill: GREEN, pts: expect.anything() }]);
});

test('neighbors keep their fills when the line between them is moved', () => {
  doc = drawing(
    rectPath('frame', 0, 0, 100, 100, { fill: null }),
    createPath([makeAnchor(50, -5), makeAnchor(50, 105)], false, {}, { id: 'line' }),
  );
  editor = new Editor(doc, new Preferences(null));
  id = change(() => makePaintRegions(editor, ['frame', 'line']))!;
  change(() => setFacePaint(doc, id, [face(20, 50)], RED));
  // Moves add up: the line goes from 50 to 25 and back, and later to 75 and then 25. The points at
  // 10 and 90 stay on their own sides throughout.
  const move = (way: number) => {
    change(() => transformNodes(doc, ['line'], translateMatrix(way, 0)));
    return [fillAt(10, 50), fillAt(90, 50)];
  };
  // The other one hasn't been painted yet.
  expect([move(-25), move(25)]).toEqual(Array(2).fill([RED, null]));
  change(() => setFacePaint(doc, id, [face(80, 50)], BLUE));
  expect([move(25), move(-50)]).toEqual(Array(2).fill([RED, BLUE]));
});

test('an edge takes another stroke, or none, and scales with the group', () => {
  change(() => setEdgePaint(doc, id, [edge(30, 0)], { stroke: RED, strokeWidth: 6 }));
  // This is the lower half of the right side of 'a', which is cut at y = 50 by the top of 'b'.
  change(() => setEdgePaint(doc, id, [edge(100, 75)], { stroke: null }));
  // Having no stroke is stored as a record of its own with width 0. Otherwise the edge would fall
  // back to the stroke of its source.
  expect(group().live.edges.at(-1)).toMatchObject({ stroke: null, strokeWidth: 0 });
  expect([strokeAt(30, 0), strokeAt(100, 75), strokeAt(0, 50)]).toMatchObject([
    { stroke: RED, strokeWidth: 6 },
    null as never,
    { stroke: BLACK, strokeWidth: 2 },
  ]);
  // Doubling moves the point (30, 0) to (60, 0). Both the given width and that of the source
  // double, from 6 to 12 and from 2 to 4.
  change(() => transformNodes(doc, [id], scaleMatrix(2), { scaleStrokes: true }));
  expect(strokeAt(60, 0)).toMatchObject({ stroke: RED, strokeWidth: 12 });
  expect(strokeAt(0, 100)).toMatchObject({ strokeWidth: 4 });
  expect(fillAt(150, 150)).toEqual(BLUE);
});

test('a selected edge gets dashes by itself, and its line is drawn in pieces', () => {
  const parts = regionMap(doc, group());
  editor.regionSelection = selectionOfParts({ group: group(), faces: [], edges: [edge(30, 0)] });
  applyRegionStyle(editor, { dash: [5] }, 'Dashes');
  // Just the dashes are new. Color and width still come from the source.
  expect(strokeAt(30, 0)).toMatchObject({ stroke: BLACK, strokeWidth: 2, dash: [5] });
  expect(resolveRegionPaint(doc, group()).strokes.filter(style => style?.dash?.length)).toHaveLength(1);
  expect(regionCommonStyle(editor, 'dash')).toEqual([5]);
  // The top side of 'a' has a style of its own now, so it is drawn by itself and the other 5 edges
  // of that outline as a second line.
  expect(lines().map(({ source }) => source)).toEqual(['a', 'a', 'b']);
  // Styles don't belong to the map, so painting must not make a new one.
  expect(regionMap(doc, group())).toBe(parts);
});

test('a gradient turns with the face that it lies on', () => {
  const fade = { type: 'linear' as const, angle: 0, stops: [] };
  // The gradient has no coordinates, so it spans the box of each face: from (0, 50) to (100, 50)
  // on the first and from (50, 100) to (150, 100) on the second.
  change(() => setFacePaint(doc, id, [face(20, 20), face(120, 120)], fade));
  change(() => transformNodes(doc, [id], rotateMatrix(90)));
  // A quarter turn takes (x, y) to (-y, x). The first line thus runs from (-50, 0) to (-50, 100),
  // and the second from (-100, 50) to (-100, 150).
  expect([fillAt(-20, 20), fillAt(-120, 120)]).toMatchObject([
    { x1: expect.closeTo(-50), y1: expect.closeTo(0), y2: expect.closeTo(100) },
    { x1: expect.closeTo(-100), y1: expect.closeTo(50), y2: expect.closeTo(150) },
  ]);
});

test('the Gradient tool and the eyedropper are about what is seen, not about the sources', () => {
  editor.select([id]);
  // The node passed in is 'b', but the face under the point shows the red of 'a', and that is what
  // counts.
  expect(sampleRegion(editor, doc.get('b')!, { x: 20, y: 20 })).toEqual({ fill: RED });
  // The call reports that it dealt with the paint, yet no region is selected, so nothing changes.
  expect(applyToRegions(editor, { fill: GREEN }, group())).toBe(true);
  expect(fillAt(20, 20)).toEqual(RED);

  editor.regionSelection = selectionOfParts({ group: group(), faces: [face(20, 20)], edges: [] });
  const { nodes, repainted, paintOf } = editedRegionPaints(editor)!;
  const fade = { type: 'linear' as const, angle: 0, stops: [] };
  change(() => doc.update(id, repainted(nodes[0], fade)));
  expect([fillAt(20, 20), fillAt(75, 75)]).toEqual([fade, BLUE]);
  // The gradient was stored without coordinates. Here it is given with those of the face, which
  // reaches from 0 to 100.
  expect(paintOf(nodes[0])).toMatchObject({ x1: 0, x2: 100 });
  // The selected region takes the paint even though another object is passed in.
  expect(applyToRegions(editor, { fill: GREEN }, doc.get('c')!)).toBe(true);
  // This one goes by the point, not by the selection. The fill of the source 'a' stays red through
  // all of it.
  expect(giveToRegion(editor, { fill: BLACK }, group(), { x: 75, y: 75 })).toBe(true);
  expect([fillAt(20, 20), fillAt(75, 75), doc.get('a')!.fill]).toEqual([GREEN, BLACK, RED]);

  // What is dimmed around an isolated object takes no paint.
  expect(regionTargetAt(editor, 20, 20, 1)?.face).toBe(face(20, 20));
  editor.isolation = 'c';
  expect(regionTargetAt(editor, 20, 20, 1)).toBeNull();
});

test('a flood stops at stroked edges; a stroke runs on along edges like it', () => {
  const reached = (options = {}) => connectedFaces(doc, group(), face(20, 20), options).length;
  // Strokes enclose the first face, so the flood stays there. Ignoring them, it reaches all 3, but
  // asking for the same fill stops it at the blue neighbor.
  expect([
    reached(),
    reached({ acrossStrokes: true }),
    reached({ acrossStrokes: true, sameFill: true }),
  ]).toEqual([1, 3, 1]);
  change(() => doc.update('b', { stroke: null }));
  // Without the stroke of 'b', the flood passes from the left face into the overlap. The stroke of
  // 'a' still shuts off the third face.
  expect(reached()).toBe(2);
  expect(connectedEdges(resolveRegionPaint(doc, group()), edge(30, 0)).map(each => each.owner)).toEqual(
    expect.not.arrayContaining(['b']),
  );
});

test('objects join with their fills; release and Expand give plain objects', () => {
  // This puts 'c' at 10 to 30 in both directions, fully inside 'a'.
  change(() => transformNodes(doc, ['c'], translateMatrix(-290, 10)));
  // The group itself and a source that it already has are skipped, so just 'c' is reported as
  // joined.
  expect(change(() => mergeIntoPaintRegions(editor, id, ['c', id, 'a']))).toEqual(['c']);
  expect([fillAt(15, 15), fillAt(80, 20)]).toEqual([GREEN, RED]);
  const expanded = change(() => expandLiveNode(doc, id))!;
  expect(doc.children(expanded.id).map(({ name }) => name)).toEqual(['Fills', 'Strokes']);
  // Takes back the expanding alone, so that the group is there again to be released.
  doc.undo();
  expect(change(() => releasePaintRegions(doc, id))).toEqual(['a', 'b', 'c']);
  expect(doc.get('a')).toMatchObject({ fill: RED, stroke: BLACK, parent: 'layer' });
});

test('gaps are bridged, and stay so once there are paths', () => {
  const line = [makeAnchor(0, 0), makeAnchor(50, 0), makeAnchor(50, 50), makeAnchor(0, 50), makeAnchor(0, 2)];
  doc = drawing(createPath(line, false, { stroke: BLACK }, { id: 'open' }));
  editor = new Editor(doc, new Preferences(null));
  id = change(() => makePaintRegions(editor, ['open']))!;
  expect(face(25, 25)).toBeTruthy();
  const paths = change(() => closeGapsWithPaths(doc, id));
  expect(paths.map(path => doc.get(path)!.name)).toEqual(['Gap']);
  // With bridging turned off, the face can exist only because a path now closes the 2 units that
  // were open.
  change(() => doc.update(id, { live: { ...group().live, gaps: { on: false } } }));
  expect(face(25, 25)).toBeTruthy();
  // The new path must not show up as a second line.
  expect(lines()).toHaveLength(1);
  expect(change(() => makePaintRegions(editor, []))).toBeNull();
});

test('gaps that were closed stay closed, however the group is stretched', () => {
  const line = [makeAnchor(0, 0), makeAnchor(50, 0), makeAnchor(50, 50), makeAnchor(0, 50), makeAnchor(0, 3)];
  doc = drawing(createPath(line, false, { fill: RED }, { id: 'open' }));
  editor = new Editor(doc, new Preferences(null));
  id = change(() => makePaintRegions(editor, ['open']))!;
  const after = (matrix: Matrix) => {
    change(() => transformNodes(doc, [id], matrix));
    // Bridging must go on working after each change, or the one face and its red fill would be
    // lost.
    expect(resolveRegionPaint(doc, group()).fills).toEqual([RED]);
    return regionGapSize(group().live);
  };
  expect([after(translateMatrix(9, 9)), after(rotateMatrix(30))]).toEqual([3, expect.closeTo(3, 1)]);
  // Turns the drawing back so that the opening lies along the y axis again for the stretches
  // below.
  after(rotateMatrix(-30));
  // The first stretch makes the opening 3 × 4 = 12 long. The second runs across it and leaves it
  // at 12, while the gap size still grows to 24.
  expect([after(scaleMatrix(1, 4)), after(scaleMatrix(4, 1))]).toEqual([
    expect.closeTo(12, 1),
    expect.closeTo(24, 1),
  ]);
  // Lines that lie apart aren't joined for being drawn smaller.
  expect(after(scaleMatrix(0.1))).toBeLessThan(3);
});

test('borders between painted faces have a line beneath them, unless a wide one is drawn above', () => {
  const seams = () => {
    const { items, extra } = generateLive(doc, group());
    // Seams, if there are any, come first among the children, so they are drawn beneath everything
    // else.
    const first = extra.get(items[0].children![0]);
    return first?.name === 'Seams' ? first.children!.map(seam => extra.get(seam) as PathNode) : [];
  };
  // The strokes are 2 and 4 wide here and cover the borders by themselves.
  expect(seams()).toEqual([]);
  change(() => doc.updateAll(new Map(['a', 'b'].map(source => [source, { strokeWidth: 0.25 }]))));
  expect(seams()).toHaveLength(2);
  change(() => doc.updateAll(new Map(['a', 'b'].map(source => [source, { stroke: null }]))));
  // One goes around the middle face, clipped to the outline of all three, which could touch itself.
  expect(seams()).toMatchObject([{ anchors: Array(4).fill({}) }, { fillRule: 'evenodd' }]);
  expect(seams()[0].strokeWidth).toBe(1.5);
  // Large drawings are seen from farther away.
  change(() => transformNodes(doc, [id], scaleMatrix(20)));
  // The drawing is 20 times as large, but the seam grows just 8 times, from 1.5 to 12.
  expect(seams()[0].strokeWidth).toBe(12);
  doc.undo();
  const [fills] = doc.children(change(() => expandLiveNode(doc, id))!.id);
  const pieces = doc.children(fills.id) as PathNode[];
  // Expanding gives the three faces as closed paths, with no seams among them.
  expect(pieces.map(({ type, closed }) => [type, closed])).toEqual(Array(3).fill(['path', true]));
  doc.undo();
  // A line beneath a half transparent face would show through it.
  change(() => setFacePaint(doc, id, [face(75, 75)], { ...RED, opacity: 0.5 }));
  expect(seams()).toEqual([]);
});

test('lines keep their records while others move, also above a seam', () => {
  const line = { fill: RED, stroke: BLACK, strokeWidth: 0.25 };
  doc = drawing(
    rectPath('around', 0, 0, 100, 100, line),
    rectPath('still', 10, 10, 20, 20, line),
    rectPath('moved', 60, 60, 20, 20, line),
  );
  id = change(() => makePaintRegions(new Editor(doc, new Preferences(null)), ['around', 'still', 'moved']))!;
  const before = lines();
  change(() => transformNodes(doc, ['moved'], translateMatrix(5, 0)));
  // This compares records by identity. Moving one square must not make new records for the lines
  // of the other two, even though the whole group is generated again.
  expect(lines().map(each => before.includes(each))).toEqual([true, true, false]);
});
