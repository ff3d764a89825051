/*
 * Checks how half-transparent, masked and overlapping artwork comes out in DXF, by writing small
 * drawings and reading the text back. Most drawings vary two squares, red beneath blue, and inksAt
 * paints the parsed hatches over each other to tell what a viewer would see at one point. Lines
 * and pictures are left out of that sum, so tests of these look at entity types, group codes,
 * counts and warnings instead. The last test calls partSeeThrough directly.
 */
import { beforeAll, expect, test } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../../../test/fixtures/geometry-engine';
import {
  createCompound,
  createGroup,
  createImage,
  createPath,
  createText,
} from '../../../../core/document/create-node';
import type { Node } from '../../../../core/document/node';
import { makeAnchor } from '../../../../core/geometry/curves';
import type { Matrix } from '../../../../core/geometry/types';
import { isInside } from '../../../../engines/geometry/planar-map/inside';
import { opacityOf } from '../../colors';
import { parseDxf } from '../../read/parse-dxf';
import { type DxfRecord, dxfNumber, dxfNumbers, dxfPoints, hasDxfCode } from '../../read/records';
import type { ShapeItem } from '../collect-items';
import { writeDxf } from '../write-dxf';
import { partSeeThrough } from './part-see-through';

// Cutting and uniting areas goes through the geometry engine, so it has to be loaded before the
// first drawing is written.
beforeAll(loadEngineFromDisk);

const solid = (color: string, opacity = 1) => ({ type: 'solid', color, opacity }) as const;
const [RED, BLUE] = [solid('#ff0000'), solid('#0000ff')];
/** Squares that overlap from 30 to 50. */
const below = rectPath('below', 0, 0, 50, 50, { fill: RED });
const above = rectPath('above', 30, 0, 50, 50, { fill: BLUE });
const rect = { x: 0, y: 0, w: 100, h: 100 };

/**
 * In a nested array the first node is the group and the rest are its children. With a page of 100
 * by 100 points written in points, x stays as it is and y becomes 100 - y.
 */
async function written(...nodes: (Node | NestedNodes)[]) {
  const { text, warnings } = await writeDxf(drawing(...nodes), { rect, unit: 'pt' });
  return { entities: parseDxf(text).entities, warnings };
}

/** How much red and blue a drawing shows at a place of the page, in percent. */
function inksAt(entities: readonly DxfRecord[], x: number, y: number): [red: number, blue: number] {
  // Starts from no ink at all; the hatches must then be taken in file order, since later ones are
  // painted over earlier ones.
  let inks = [0, 0];
  for (const hatch of entities.filter(({ type }) => type === 'HATCH')) {
    // The first 10/20 pair of a HATCH is its elevation point, not a corner, and would shift the
    // loops by one if it stayed.
    const points = dxfPoints(hatch, 10, 20).slice(1);
    // Code 93 gives the number of corners of a loop, and splice takes just that many off the
    // front, so the loops have to be visited in order, also after one has matched.
    const isSeen = dxfNumbers(hatch, 93).filter(count =>
      isInside(points.splice(0, count), x, 100 - y),
    ).length;
    // An odd number of loops around the point means ink, an even one a hole. A hatch without code
    // 440 counts as opaque.
    const opacity = isSeen % 2 ? (opacityOf(dxfNumber(hatch, 440)) ?? 1) : 0;
    const color = dxfNumber(hatch, 420);
    // Plain painting over: half red and then half blue give red 0.5 * 0.5 = 25 and blue 50. Green
    // is ignored, as the tests use none.
    inks = [color >> 16, color & 255].map((ink, i) => inks[i] * (1 - opacity) + (ink / 255) * opacity);
  }
  const [red, blue] = inks.map(ink => Math.round(ink * 100));
  return [red, blue];
}

// The point (40, 25) lies where the squares overlap. In the third case the group should show 25 of
// both inks, so blue is written at 0.25 and red at a third, because 1/3 * (1 - 0.25) = 0.25;
// simply halving each opacity would give other sums.
test('what lies over each other in half-transparent artwork looks as on the page', async () => {
  const half = createGroup([], { opacity: 0.5 });
  const glass = { ...above, fill: solid('#0000ff', 0.5) };
  const knockout = createGroup([], { knockout: true });
  for (const [nodes, both] of [
    [
      [below, above],
      [0, 100],
    ],
    [[[half, below, above]], [0, 50]],
    [[[half, below, glass]], [25, 25]],
    [[[half, below, { ...above, opacity: 0.5 }]], [25, 25]],
    // What each part hides there is as much as it covers by its own paint.
    [[[knockout, below, { ...above, opacity: 0.5 }]], [0, 50]],
    [[[knockout, below, { ...above, opacity: 0.5, knockoutShape: true }]], [25, 50]],
    [[[knockout, below, glass]], [25, 50]],
    [
      [below, [knockout, { ...above, opacity: 0.5 }]],
      [50, 50],
    ],
    [[[half, below, [knockout, above]]], [0, 50]],
    [[[half, below, [knockout, above, { ...above, id: 'glass', opacity: 0.5 }]]], [25, 25]],
  ] as [(Node | NestedNodes)[], [number, number]][]) {
    const { entities, warnings } = await written(...nodes);
    expect({ both: inksAt(entities, 40, 25), warnings }).toEqual({ both, warnings: [] });
  }
  // The opacity of a layer fades its objects as one whole, also when only some of them are
  // exported.
  const doc = drawing(below, above);
  doc.transact('', () => doc.update('layer', { opacity: 0.5 }));
  const inksOf = async (ids?: string[]) =>
    inksAt(parseDxf((await writeDxf(doc, { rect, unit: 'pt', ids })).text).entities, 40, 25);
  expect([await inksOf(), await inksOf(['below'])]).toEqual([
    [0, 50],
    [50, 0],
  ]);
});

test('opacity masks let through as much as their areas are bright', async () => {
  const art = (color: string) => {
    const [root, area] = [createGroup(['mask']), rectPath('mask', -5, 0, 45, 50, { fill: solid(color) })];
    return { art: { root: root.id, nodes: [root, area] }, transform: [1, 0, 0, 1, 5, 0] as Matrix };
  };
  // The mask's square runs from -5 to 40 and is moved by 5, so it covers 0 to 45: x = 25 lies in
  // it and x = 48 beside it, yet still on the red square. Without clip, what lies beside the mask
  // is fully seen; #808080 is 128 / 255, about 50 percent.
  for (const [mask, left, right] of [
    [{ ...art('#000000') }, 0, 100],
    [{ ...art('#808080') }, 50, 100],
    [{ ...art('#ffffff'), clip: true }, 100, 0],
    [{ ...art('#ffffff'), clip: true, invert: true }, 0, 100],
  ] as const) {
    const { entities, warnings } = await written({ ...below, opacityMask: mask });
    const inks = [25, 48].map(x => inksAt(entities, x, 25)[0]);
    expect({ inks, warnings }).toEqual({ inks: [left, right], warnings: [] });
  }
  const away = {
    ...below,
    fill: null,
    stroke: RED,
    strokeWidth: 1,
    opacityMask: { ...art('#ffffff'), clip: true },
  };
  // This line at x = 60 lies wholly outside the clipping mask, so not even an empty entity may be
  // left of it.
  expect((await written({ ...away, anchors: [makeAnchor(60, 0), makeAnchor(60, 9)] })).entities).toEqual([]);
  const fading = art('#ffffff');
  const stops = ['#ffffff', '#000000'].map((color, offset) => ({ offset, color }));
  // Index 1 is the square, as index 0 is the mask's root group. A gradient has no single
  // brightness, which has to lead to a notice.
  Object.assign(fading.art.nodes[1], { fill: { type: 'linear', angle: 0, stops } });
  const { warnings } = await written({ ...below, opacityMask: fading });
  expect(warnings).toEqual([expect.stringContaining('opacity masks')]);
});

test('opaque artwork, and what nothing lies over, stays whole', async () => {
  const half = createGroup([], { opacity: 0.5 });
  const beside = rectPath('beside', 90, 0, 9, 9);
  const { entities } = await written([half, below, above, beside]);
  // The lower square is cut to the strip from 0 to 30, which still has four corners; more would
  // mean that its hidden piece remained.
  expect(entities.map(entity => dxfNumber(entity, 93))).toEqual([4, 4, 4]);
  // A lone stroke has nothing to be parted from, so it isn't turned into an area.
  const wide = { ...below, fill: null, stroke: RED, strokeWidth: 10 };
  expect((await written([half, wide])).entities[0].type).toBe('LWPOLYLINE');
  const opaque = await written([createGroup([], { knockout: true }), below, above]);
  // Only the lowest hatch is looked at: it still reaches beneath the blue square, as opaque parts
  // aren't cut even in a knockout group.
  expect(inksAt(opaque.entities.slice(0, 1), 40, 25)).toEqual([100, 0]);
});

test('what is left of an area is one with what covers it in the same colour', async () => {
  const half = createGroup([], { opacity: 0.5 });
  const [left, right] = [below, { ...above, id: 'right', fill: RED }];
  const beside = rectPath('beside', 80, 0, 9, 50, { fill: RED });
  const { entities } = await written([half, left, right, beside]);
  // The cut square and the one over it become one hatch that ends at 80. The third only touches at
  // 80 and cuts nothing, so it stays separate.
  expect(entities.map(entity => Math.max(...dxfPoints(entity, 10, 20).map(([x]) => x)))).toEqual([80, 89]);
  expect((await written([half, left, above, { ...right, anchors: beside.anchors }])).entities).toHaveLength(
    3,
  );
});

test('lines of one object are no darker where they meet, unless these are a few thin ones', async () => {
  const clear = { fill: null, stroke: solid('#ff0000', 0.5), strokeWidth: 10 };
  const cross = createCompound([], clear);
  const [a, b] = [below, above].map(({ anchors, id }) => createPath(anchors, true, {}, { id }));
  const { entities } = await written([cross, { ...a, id: 'below' }, { ...b, id: 'above' }]);
  // Two separate half-transparent strokes would add up to 75 at a crossing.
  expect([inksAt(entities, 30, 1), inksAt(entities, 5, 48)]).toEqual([
    [50, 0],
    [50, 0],
  ]);
  // Strokes count as crowded where length times width exceeds 1.2 times the covered area. Both
  // steps give about 4 * 200 * 1 = 800; steps of 0.2 cover some 320, steps of 9 nearly 800.
  const thin = createCompound([], { ...clear, strokeWidth: 1 });
  const typesOf = async (step: number) => {
    const lines = [0, 1, 2, 3].map(i => rectPath(`line-${i}`, i * step, i * step, 50, 50));
    return new Set((await written([thin, ...lines])).entities.map(({ type }) => type));
  };
  expect([await typesOf(0.2), await typesOf(9)]).toEqual([new Set(['HATCH']), new Set(['LWPOLYLINE'])]);
  // Here the opacity belongs to the paints and not to a whole, so fill and stroke stay two
  // entities and their overlap may be darker.
  const thick = { ...below, fill: clear.stroke, stroke: clear.stroke, strokeWidth: 10 };
  expect((await written(thick)).entities.map(({ type }) => type)).toEqual(['HATCH', 'LWPOLYLINE']);
});

test('a line in the colour of its fill is one area with it', async () => {
  const outlined = { ...below, stroke: RED, strokeWidth: 2, opacity: 0.5 };
  const { entities, warnings } = await written(outlined);
  // The stroke spans 49 to 51: the first point lies on fill and stroke, the second on the stroke
  // alone.
  expect([entities.length, inksAt(entities, 49.5, 25), inksAt(entities, 50.5, 25), warnings]).toEqual([
    ...[1, [50, 0], [50, 0], []],
  ]);
});

test('lines stay lines, as wide as the fill beneath them gives way', async () => {
  const framed = { ...below, stroke: BLUE, strokeWidth: 2, opacity: 0.5 };
  const { entities, warnings } = await written(framed);
  expect(entities.map(({ type }) => type)).toEqual(['HATCH', 'LWPOLYLINE']);
  // The fill ends at 49, where the stroke begins, so no hatch is left at 49.5. Code 43 is the
  // polyline's width.
  expect([dxfNumber(entities[1], 43), inksAt(entities, 49.5, 25), warnings]).toEqual([2, [0, 0], []]);
  const [dash] = (await written({ ...framed, dash: [5, 5] })).entities.slice(1);
  // The fill is cut beneath the dashes, so they are written as real pieces; a line type (code 6)
  // could put the gaps elsewhere.
  expect([hasDxfCode(dash, 6), inksAt(entities, 48.5, 25)]).toEqual([false, [50, 0]]);
  const [fill, line] = (await written({ ...framed, strokeWidth: 1, dash: [5, 5] })).entities;
  // Dashes under 1.05 points wide cut nothing and keep their line type.
  expect([inksAt([fill], 49.8, 25), hasDxfCode(line, 6)]).toEqual([[50, 0], true]);
});

test('lines that a polyline would end otherwise are areas', async () => {
  const ends = [makeAnchor(10, 25), makeAnchor(40, 25)];
  const line = {
    ...below,
    id: 'line',
    anchors: ends,
    closed: false,
    fill: null,
    stroke: BLUE,
    strokeWidth: 2,
  };
  const half = createGroup([], { opacity: 0.5 });
  for (const [strokeCap, type] of [
    ['butt', 'LWPOLYLINE'],
    ['round', 'HATCH'],
  ] as const)
    expect((await written([half, below, { ...line, strokeCap }])).entities[1].type).toBe(type);
});

test('lines end where something lies over them, and not where they run along its edge', async () => {
  const line = (x0: number, y0: number, x1: number, y1: number) =>
    createPath([makeAnchor(x0, y0), makeAnchor(x1, y1)], false, { fill: null, stroke: RED, strokeWidth: 1 });
  const half = createGroup([], { opacity: 0.5 });
  // The second line runs along the left edge of the blue square, covered on one side only, so it
  // stays whole; the first loses 30 to 80.
  const { entities, warnings } = await written([half, line(0, 20, 90, 20), line(30, 0, 30, 50), above]);
  const lines = entities.filter(({ type }) => type !== 'HATCH');
  expect(lines.map(each => [10, 20, 11, 21].map(code => Math.round(dxfNumber(each, code))))).toEqual([
    [0, 80, 30, 80],
    [80, 80, 90, 80],
    [30, 100, 30, 50],
  ]);
  expect(warnings).toEqual([]);
});

test('a notice names what still shows through', async () => {
  const half = createGroup([], { opacity: 0.5 });
  const notice = [expect.stringContaining('show through')];
  const photo = (type: string) => {
    const doc = drawing([half, below, createImage('photo', 50, 50)]);
    doc.assets.set('photo', { data: `data:image/${type},x` });
    return writeDxf(doc, { rect, unit: 'pt' });
  };
  // Text can't be cut, so a notice is due only where something covers it.
  expect((await written([half, createText('a', 0, 40), above])).warnings).toEqual([]);
  expect((await written([half, createText('a', 40, 40), above])).warnings).toEqual(notice);
  // Only the media type differs: a PNG may have holes, while a JPEG hides the square entirely and
  // leaves one entity.
  expect((await photo('png')).warnings).toEqual(notice);
  // 230 equal squares make 230 * 229 / 2 = 26,335 pairs, above the limit of 20,000 + 10 * 230 =
  // 22,300, so they are written uncut with a notice.
  const heap = Array.from({ length: 230 }, (_, i) => ({ ...below, id: `sheet-${i}`, opacity: 0.5 }));
  const intricate = await written([half, ...heap]);
  expect([intricate.warnings, intricate.entities.length]).toEqual([notice, 230]);
  const { warnings, entityCount } = await photo('jpeg');
  expect([warnings, entityCount]).toEqual([[], 1]);
});

test('a layer may hold any number of objects', async () => {
  const layer = { name: 'Plan', color: '#000000', locked: false };
  const look = { fill: null, stroke: null, strokeWidth: 0 };
  const item: ShapeItem = { kind: 'shape', layer, within: [{ opacity: 0.5 }], subpaths: [], ...look };
  // The items share one `within` object and so form a single whole; spreading that many into one
  // call's arguments could overflow the stack.
  const items = new Array<ShapeItem>(200_000).fill(item);
  expect(await partSeeThrough(items, { fills: true, warn() {} })).toHaveLength(items.length);
});
