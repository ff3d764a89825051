/*
 * Writes small documents as DXF, reads the result back with the parser, and checks the entities,
 * their group codes and the warnings. Most tests go through one helper, which puts nodes on a page
 * of 100 mm and returns both the raw text and the parsed drawing; some go on to convertDxf to see
 * whether nodes survive the round trip. Tests that need masks or nesting build their own document
 * and call writeDxf themselves. Shapes are mostly given in millimeters, since that is what files
 * count in unless a unit is passed.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../../test/fixtures/geometry-engine';
import { plug } from '../../../base/plug';
import {
  createCompound,
  createGroup,
  createImage,
  createPath,
  createText,
} from '../../../core/document/create-node';
import { Document } from '../../../core/document/document';
import type { AppearanceItem, Node, PathNode, TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { makeAnchor } from '../../../core/geometry/curves';
import { liveShapeOutline } from '../../../core/geometry/shapes';
import type { Point } from '../../../core/geometry/types';
import { registerLiveKind } from '../../../core/live/live-kinds';
import { isInside } from '../../../engines/geometry/planar-map/inside';
import { makeMeshNode, makeMeshPoint } from '../../../engines/mesh/mesh-node';
import { layoutText } from '../../../engines/type/layout/layout';
import { exportBakers } from '../../export-hooks';
import { opacityOf } from '../colors';
import { convertDxf } from '../convert/convert-dxf';
import { decodeDxfText } from '../read/decode-text';
import { parseDxf } from '../read/parse-dxf';
import { dxfNumber, dxfPoints, dxfValue } from '../read/records';
import { converted } from '../test-drawing';
import { clipPolylineInside } from './cut-lines';
import { encodeDxf, formatDxfNumber } from './line-writer';
import { lineweightCode } from './lineweights';
import { type DxfWriting, writeDxf } from './write-dxf';

loadEngineFromDisk();

/**
 * Points per millimeter. Documents measure in points, so a length times MM comes back from the
 * file as the plain number.
 */
const MM = 72 / 25.4;
const BLACK = { type: 'solid', color: '#000000' } as const;
const LINE = { fill: null, stroke: BLACK, strokeWidth: 1 };
const corners = (...points: [x: number, y: number][]) => points.map(([x, y]) => makeAnchor(x * MM, y * MM));
const box = (x: number, y: number, w: number, h: number) =>
  corners([x, y], [x + w, y], [x + w, y + h], [x, y + h]);
/**
 * Takes the full width and height, so a circle of 20 has the radius 10 in the file.
 */
const ellipse = (cx: number, cy: number, w: number, h: number) =>
  liveShapeOutline({
    kind: 'ellipse',
    cx: cx * MM,
    cy: cy * MM,
    w: w * MM,
    h: h * MM,
  }) as PathNode['anchors'];

/** A drawing of nodes on a page of 100 mm, as a file and as it is read back. */
async function written(nodes: Node[], options: Partial<DxfWriting> = {}) {
  // Nodes go into the first layer in the given order, and the tests rely on entities coming back
  // in that order.
  const doc = Document.create();
  const [layer] = doc.root.children;
  doc.transact('', () => {
    for (const node of nodes) doc.insert(node, layer);
  });
  // Options come last, so that a test can replace the page as well.
  const result = await writeDxf(doc, { rect: { x: 0, y: 0, w: 100 * MM, h: 100 * MM }, ...options });
  // The text takes the way through bytes and back, so that every test using this helper covers the
  // encoding, too.
  const text = decodeDxfText(encodeDxf(result.text));
  const drawing = parseDxf(text);
  return { ...result, text, drawing, types: drawing.entities.map(({ type }) => type).join(' ') };
}

test('outlines become the plainest objects that draw them, a millimeter long each millimeter', async () => {
  const shapes = [
    createPath(box(10, 20, 30, 5), true, LINE),
    createPath(corners([0, 0], [10, 0]), false, LINE),
    createPath(ellipse(50, 50, 20, 20), true, LINE),
    createPath(ellipse(50, 50, 20, 10), true, LINE),
    createPath([makeAnchor(0, 0, 0, 0, 9, 0), makeAnchor(9, 9)], false, LINE),
  ];
  const { drawing, types, text } = await written(shapes);
  expect(types).toBe('LWPOLYLINE LINE CIRCLE ELLIPSE SPLINE');
  const [rectangle, , circle, oval] = drawing.entities;
  // The y axis of a file points up from the bottom of the page: a top edge at 20 mm of 100 becomes
  // 80.
  expect([dxfNumber(rectangle, 10), dxfNumber(rectangle, 20)]).toEqual([10, 80]);
  // Code 40 is the radius of a circle but the ratio of the axes of an ellipse, here 10 / 20. Code
  // 370 counts hundredths of a millimeter: 1 point is 0.353 mm, thus 35.
  expect([dxfNumber(circle, 40), dxfNumber(oval, 40), dxfNumber(oval, 370)]).toEqual([10, 0.5, 35]);
  // Handles are hexadecimal numbers under code 5. The first in the file is the seed in the header,
  // from which programs number new objects, so none that follows may be greater.
  const handles = [...text.matchAll(/\r\n5\r\n(\w+)/g)].map(([, handle]) => Number.parseInt(handle, 16));
  expect(Math.max(...handles)).toBe(handles[0]);
  // Other programs draw holes as two arcs.
  const hole = converted({ ENTITIES: '0 LWPOLYLINE\n70 1\n10 20\n20 -50\n42 1\n10 40\n20 -50\n42 1' });
  // A bulge is the tangent of a quarter of the arc's angle, so 1 stands for half a circle. Two
  // such arcs between x = 20 and x = 40 close to a circle of radius 10.
  expect((await written([...hole.nodes.values()], { unit: 'pt' })).types).toBe('CIRCLE');
  // Release 12 has no light polylines, ellipses or splines, so these outlines become polylines. In
  // meters the circle's radius is just 0.01, and a tolerance counted in file units would leave it
  // few sides.
  const old = await written(shapes, { version: 'R12', unit: 'm' });
  expect(old.types).toBe('POLYLINE LINE POLYLINE POLYLINE POLYLINE');
  expect(old.text).not.toMatch(/OBJECTS|CLASSES|AcDb/);
  // Round in any unit: a hundredth of a millimeter off takes some 70 sides.
  expect(old.drawing.entities[2].vertices!.length).toBeGreaterThan(60);
});

test("closed curves come back closed, though programs that know other knots for such aren't told", async () => {
  const leaf = [makeAnchor(10, 10, 10, 30, 40, 10), makeAnchor(60, 50, 60, 20, 30, 50)];
  const { drawing } = await written([createPath(leaf, true, LINE)]);
  // The flags are bits: 8 says that the spline is planar, while 1, for closed, is not set. Reading
  // must therefore recognize a closed curve by its ends, which the next expectation checks.
  expect(dxfNumber(drawing.entities[0], 70)).toBe(8);
  const [path] = [...convertDxf(drawing).nodes.values()] as PathNode[];
  expect([path.closed, path.anchors.length]).toEqual([true, 2]);
});

test('a curve too small to cut is left out', async () => {
  // Starts and ends at the same point, with one handle a thousandth of a point away, so flattening
  // leaves no length to draw.
  const speck = createPath([makeAnchor(5, 5, 5, 5, 5.001, 5), makeAnchor(5, 5)], false, LINE);
  expect((await written([speck], { version: 'R12' })).types).toBe('');
});

test('fills are hatches, or outlines where there are none', async () => {
  const filled = createPath(box(0, 0, 9, 9), true, {
    fill: { type: 'solid', color: '#ff0000' },
    stroke: null,
  });
  expect((await written([filled])).types).toBe('HATCH');
  // Either option rules out areas. The outline then takes over the color of the fill, where index
  // 1 is red.
  for (const options of [{ fills: false }, { version: 'R12' }] as const) {
    const { types, drawing } = await written([filled], options);
    expect(types).toMatch(/^(LW)?POLYLINE$/);
    expect(dxfNumber(drawing.entities[0], 62)).toBe(1);
  }
});

test('areas, lines and letters stay as transparent as they are', async () => {
  // The fill has an opacity of its own, the line has none. Inside a node of 0.4 the fill ends at
  // 0.5 × 0.4 = 0.2, and the line at 0.4.
  const glass = createPath(box(0, 0, 9, 9), true, { fill: { ...BLACK, opacity: 0.5 }, stroke: BLACK });
  const nodes = [{ ...glass, opacity: 0.4 }, createText('a', 50, 50, { opacity: 0.4 })];
  const { drawing, warnings } = await written(nodes);
  expect(drawing.entities.map(entity => opacityOf(dxfNumber(entity, 440)))).toEqual([0.2, 0.4, 0.4]);
  expect(warnings).toEqual([]);
  expect((await written([glass])).warnings).toEqual([]);
  // Three entities lose their transparency here, but the warning comes once.
  expect((await written(nodes, { version: 'R12' })).warnings).toEqual([
    expect.stringContaining('transparency'),
  ]);
  // Opacity has a group code but blending has not, so a blend mode is reported even in the newer
  // format.
  const dark = { ...glass, blendMode: 'multiply' } as const;
  expect((await written([dark])).warnings).toEqual([expect.stringContaining('blending modes')]);
});

test('a fill closes an open curve by a straight line, whatever handles its ends have', async () => {
  // The curve between the anchors rises to y = 20. The outer handles, at y = 90, belong to no
  // segment of the open path; used for closing it, they would pull the area down to y = 80.
  const ends = [makeAnchor(0, 50, -50, 90, 50, 10), makeAnchor(100, 50, 50, 10, 150, 90)];
  const arch = createPath(ends, false, { fill: BLACK, stroke: null });
  const [outline] = (await written([arch], { version: 'R12' })).drawing.entities;
  expect(dxfNumber(outline, 70)).toBe(1);
  // The lowest point in the file is the height of the two ends, which proves that the closing edge
  // is straight.
  expect(Math.min(...outline.vertices!.map(({ y }) => y))).toBeCloseTo(100 - 50 / MM);
  const [hatch] = (await written([arch])).drawing.entities;
  // Code 93 counts the vertices of the hatch boundary, which has to be flattened just like the
  // outline.
  expect(dxfNumber(hatch, 93)).toBe(outline.vertices!.length);
});

test('lines wider than any lineweight have the widest where there are no areas', async () => {
  // 46 mm would be 4600 hundredths, but lineweights end at 211. The circle stays a circle and
  // takes that value.
  const road = createPath(ellipse(50, 50, 40, 40), true, { ...LINE, strokeWidth: 46 * MM });
  const { drawing, types } = await written([road], { fills: false });
  expect([types, dxfNumber(drawing.entities[0], 370)]).toEqual(['CIRCLE', 211]);
});

test('dashes have a line type', async () => {
  const dashed = { ...LINE, dash: [3 * MM, 1.5 * MM] };
  const fold = createPath(corners([0, 5], [50, 5]), false, dashed);
  for (const version of ['R12', 'R2000'] as const) {
    // The second path differs by its id alone, so both have to refer to the same line type.
    const { drawing } = await written([fold, { ...fold, id: 'other' }], { version, unit: 'cm' });
    const names = drawing.entities.map(entity => dxfValue(entity, 6)!.toUpperCase());
    // The name is made of the lengths in file units, 3 mm being 0.3 cm, with hyphens in place of
    // the decimal points. In the pattern itself, gaps are negative.
    expect(names[0]).toBe('DASHES_0-3_0-15');
    expect(names.map(name => drawing.ltypes.get(name))).toEqual([
      [0.3, -0.15],
      [0.3, -0.15],
    ]);
  }
});

test('names and letters come back from the file', async () => {
  const doc = Document.create();
  const [first] = doc.root.children;
  doc.transact('', () => {
    // A slash and a line break can't stand in a layer name, and each comes back as an underscore.
    // The letters beyond ASCII have to survive.
    doc.update(first, { name: 'Größe/B\nЧ' });
    // In DXF texts %%d means a degree sign and a caret starts a control character, so both must be
    // written in a way that brings them back literally.
    doc.insert(createText('Größe Ж “%%d” 2^2', 9, 20), first);
  });
  const { text } = await writeDxf(doc, { rect: { x: 0, y: 0, w: 100, h: 100 } });
  const bytes = encodeDxf(text);
  const drawing = parseDxf(decodeDxfText(bytes));
  expect([...drawing.layers.keys()]).toEqual(['0', 'Größe_B_Ч']);
  const { nodes } = convertDxf(drawing);
  const [node] = [...nodes.values()] as TextNode[];
  expect(node).toMatchObject({ text: 'Größe Ж “%%d” 2^2', char: { fontSize: expect.closeTo(12, 2) } });
  // The page is 100 points high, so the baseline at 20 lies 80 above the file's origin. Reading
  // turns the y axis over again without knowing the page, which gives -80.
  expect(node.transform.slice(4)).toEqual([expect.closeTo(9, 4), expect.closeTo(-80, 4)]);
});

test('words behind those of another look stay in their place, though readers leave out the space between', async () => {
  const text = createText('Some red words', 0, 0);
  // The last run starts with the space. If its piece were placed there and a reader dropped the
  // space, the word would move to the left.
  text.runs = [{ len: 5 }, { len: 3, fontWeight: 700 }, { len: 6 }];
  const { drawing } = await written([text], { unit: 'pt' });
  const nodes = [...convertDxf(drawing, { unitPt: 1 }).nodes.values()] as TextNode[];
  expect(nodes[2].text).toBe('words');
  // The piece has to begin at the left edge of its first letter, the character with index 9.
  expect(nodes[2].transform[4]).toBeCloseTo(layoutText(text).lines[0].xs['Some red '.length]);
});

test('whoever exports lines around letters is told that they are left out', async () => {
  const red = { type: 'solid', color: '#ff0000' } as const;
  // Without a fill the letters take the color of their line, red, so that they don't vanish; the
  // line itself is what the warning is about.
  const { drawing, warnings } = await written([
    createText('Words', 0, 50 * MM, { fill: null, stroke: red, strokeWidth: 1 }),
  ]);
  expect(drawing.entities.map(entity => [entity.type, dxfNumber(entity, 62)])).toEqual([['TEXT', 1]]);
  expect(warnings).toEqual([expect.stringContaining('around letters')]);
});

test('texts come back in their font', async () => {
  const fonts = [
    { fontFamily: 'Playfair Display', fontWeight: 700, fontStyle: 'italic' },
    { fontFamily: 'Lora', fontWeight: 400, fontStyle: 'normal' },
  ] as const;
  const texts = fonts.map(font => createText('Ink', 0, 9, { char: { ...CHAR_DEFAULTS, ...font } }));
  // The families on offer include one that no text uses, so a match can't come from merely taking
  // what is there.
  const { nodes } = convertDxf((await written(texts)).drawing, {
    families: ['Inter', 'Lora', 'Playfair Display'],
  });
  expect([...nodes.values()].map(node => (node as TextNode).char)).toMatchObject(fonts);
});

test('turned and mirrored text comes back as it was', async () => {
  // A quarter turn, a turn combined with mirroring (its determinant is -1), and plain mirroring
  // from left to right.
  for (const transform of [
    [0, 1, -1, 0, 20, 30],
    [0.6, 0.8, 0.8, -0.6, 20, 30],
    [-1, 0, 0, 1, 20, 30],
  ] as const) {
    const { drawing } = await written([createText('Größe', 0, 0, { transform: [...transform] })], {
      unit: 'pt',
    });
    const [node] = [...convertDxf(drawing, { unitPt: 1 }).nodes.values()] as TextNode[];
    // Compares the four numbers for turning and scaling; the position depends on the page.
    expect(node.transform.slice(0, 4)).toEqual(transform.slice(0, 4).map(value => expect.closeTo(value, 5)));
  }
});

test('stretched letters are as high and as wide as they were', async () => {
  // The height is the stretch across the baseline, and the width is the stretch along it divided
  // by that height. A baseline of length 1 with letters 4 times as high gives 0.25. The slanted
  // case counts its height at right angles to the baseline, so 2 and not the length of its second
  // axis.
  for (const [transform, height, width] of [
    [[3, 0, 0, 1, 20, 30], 1, 3],
    [[0, 1, -4, 0, 20, 30], 4, 0.25],
    [[1, 0, -0.5, 2, 20, 30], 2, 0.5],
  ] as const) {
    const { drawing } = await written([createText('Size', 0, 0, { transform: [...transform] })], {
      unit: 'pt',
    });
    const [text] = drawing.entities;
    // 8.4 is the text height in the file without any stretch. Code 41 holds the width factor.
    expect([dxfNumber(text, 40), dxfNumber(text, 41)]).toEqual([expect.closeTo(height * 8.4), width]);
  }
});

test('what lies beyond the page, and what a mask hides, is left out', async () => {
  const away = createPath(box(300, 0, 9, 9), true, LINE);
  expect((await written([away])).types).toBe('');
  const bent = { ...createGroup([]), type: 'warpedImage' } as never;
  // The way back from an unsupported node is a warning that names the kind, not an error.
  expect((await written([bent])).warnings).toEqual([
    'Images inside envelopes were left out of the DXF file.',
  ]);
  const art = createPath(corners([0, 2], [9, 2]), false, LINE);
  // The mask is the last child of a clipping group.
  const masked = (mask: Node) => drawing([createGroup([], { clip: true }), art, mask]);
  const rect = { x: 0, y: 0, w: 100, h: 100 };
  // The line ends at 9 mm, about 25.5 points, and the mask starts at 60. Hiding it completely is
  // what the document shows, so there is no warning.
  const hidden = await writeDxf(masked(rectPath('mask', 60, 0, 9, 9)), { rect });
  expect([parseDxf(hidden.text).entities, hidden.warnings]).toEqual([[], []]);
  // An empty group has no outline to clip by. The artwork is then kept whole and the loss is told.
  const whole = await writeDxf(masked(createGroup([])), { rect });
  expect(parseDxf(whole.text).entities).toHaveLength(1);
  expect(whole.warnings).toEqual([
    'Clipping masks are not supported in DXF; clipped artwork was exported whole.',
  ]);
});

test('a picture shows in all parts of its mask, and not in their holes', async () => {
  const photo = createImage('photo', 100, 50);
  const squares = [
    rectPath('outer', 5, 5, 40, 40),
    rectPath('inner', 15, 15, 20, 20),
    rectPath('right', 60, 5, 9, 9),
    rectPath('low', 80, 30, 9, 9),
  ];
  // With the even-odd rule the inner square is a hole in the outer one; the two others lie apart
  // from them.
  const mask = createCompound([], {}, { fillRule: 'evenodd' });
  const doc = drawing([createGroup([], { clip: true }), photo, [mask, ...squares]]);
  doc.assets.set('photo', { data: 'data:,x' });
  const { text } = await writeDxf(doc, { rect: { x: 0, y: 0, w: 100, h: 50 } });
  const [written] = parseDxf(text).entities;
  // An image has a single clipping outline, in codes 14 and 24, so one polygon has to run through
  // separate parts and around the hole. Code 91 has to match its number of points.
  const outline = dxfPoints(written, 14, 24);
  expect(dxfNumber(written, 91)).toBe(outline.length);
  // The picture fills the page at one pixel per point, so page positions can be compared with the
  // outline directly. They lie in the ring, its hole, the ring again, the gap, the right square,
  // outside, and the low square.
  const seen = [
    [10, 10],
    [25, 25],
    [40, 40],
    [52, 10],
    [64, 9],
    [72, 20],
    [85, 35],
  ];
  expect(seen.map(([x, y]) => isInside(outline, x, y))).toEqual([
    true,
    false,
    true,
    false,
    true,
    false,
    true,
  ]);
});

test('lines are cut at the edges of a mask', () => {
  const at = (x: number, y = 0): Point => ({ x, y });
  const square = [at(0, -1), at(2, -1), at(2, 1), at(0, 1)];
  const other = square.map(({ x, y }) => at(x + 5, y));
  // One line crosses both squares and falls into two pieces, in the order of its direction, with
  // new end points right on the edges.
  expect(clipPolylineInside([at(-1), at(9)], [square, other])).toEqual([
    [at(0), at(2)],
    [at(5), at(7)],
  ]);
});

test('numbers and widths', () => {
  // Six decimals at most, without trailing zeros. What rounds to nothing is a plain 0, also when
  // it was negative.
  expect([0.0000001, -0.0000001, 1.5, 100, 1 / 3].map(value => formatDxfNumber(value))).toEqual([
    '0',
    '0',
    '1.5',
    '100',
    '0.333333',
  ]);
  // 0.05 points are 1.8 hundredths of a millimeter, nearer to 0 than to 5, yet the answer is 5: 0
  // is kept for a width of 0. 100 points are far beyond the widest, 211.
  expect([1, 0, 0.05, 100].map(lineweightCode)).toEqual([35, 0, 5, 211]);
});

test('a gradient mesh is what it covers, in one color', async () => {
  // The points go row by row, not around the patch, so its outline has to visit the fourth before
  // the third.
  const [a, b, c, d] = [
    [10, 20],
    [40, 20],
    [10, 50],
    [40, 50],
  ].map(([x, y]) => makeMeshPoint(x * MM, y * MM, '#ff0000'));
  const { drawing, warnings } = await written([makeMeshNode(1, 1, [a, b, c, d])]);
  const [hatch] = drawing.entities;
  expect([hatch.type, dxfNumber(hatch, 62), dxfNumber(hatch, 93)]).toEqual(['HATCH', 1, 4]);
  // The warning depends on the kind of paint: it comes although all four corners are red.
  expect(warnings).toEqual(['Gradient and pattern fills were exported as solid colors.']);
});

test('letters that stand upright in a column do so in the drawing', async () => {
  const { drawing } = await written([createText('ab', 0, 0, { vertical: true })]);
  const letters = drawing.entities.filter(({ type }) => type === 'TEXT');
  // Each upright letter is a text of its own, since a single line of text would run sideways.
  expect(letters).toHaveLength(2);
});

test('letters on a path stand where they are on it', async () => {
  // The path goes up by 40 mm and then turns right. Both letters fit on the first stretch, so they
  // share x = 10 and an angle of 90 degrees.
  const [up, right] = [corners([10, 50], [10, 10]), corners([40, 10])];
  const text = createText('ab', 0, 0, { kind: 'path', pathAnchors: [...up, ...right] });
  const letters = (await written([text])).drawing.entities;
  expect(letters.map(letter => [dxfValue(letter, 1), dxfNumber(letter, 10), dxfNumber(letter, 50)])).toEqual([
    ['a', 10, 90],
    ['b', 10, 90],
  ]);
  // The path runs upwards, and so does y in the file, so the second letter has the greater value.
  expect(dxfNumber(letters[1], 20)).toBeGreaterThan(dxfNumber(letters[0], 20));
});

test('lines that only keep the page from shining through are not cut', async () => {
  const [shape, line] = [createPath(box(0, 0, 9, 9), true), createPath(corners([0, 0], [9, 0]), false, LINE)];
  const seams = createGroup([line.id], { isSeams: true });
  const extra = new Map<string, Node>([shape, line, seams].map(node => [node.id, node]));
  // The generated items hold the seams below the shape. If the seams were written, a second entity
  // would precede the outline.
  registerLiveKind('seamed', { generate: () => ({ items: [seams.id, shape.id], extra }) });
  expect((await written([createGroup([], { live: { kind: 'seamed' } })], { fills: false })).types).toBe(
    'LWPOLYLINE',
  );
});

test('raised, lowered and small letters are as large and as high as they stand', async () => {
  const text = createText('m2 Ab', 0, 50 * MM);
  // Small capitals differ in drawn size within one run: A keeps the full size and b becomes a
  // smaller capital. This is why two letters of a single style become two texts.
  text.runs = [{ len: 1 }, { len: 1, position: 'super' }, { len: 1 }, { len: 2, caps: 'small' }];
  const [letter, two, capital, small] = (await written([text])).drawing.entities;
  const heights = [letter, two, capital, small].map(entity => dxfNumber(entity, 40));
  expect(heights.map(height => height / heights[0])).toEqual([
    1,
    expect.closeTo(0.583),
    1,
    expect.closeTo(0.7),
  ]);
  // Smaller letters stay on the common baseline at 50, while the raised digit has to stand more
  // than 1 mm above it.
  expect([letter, capital, small].map(entity => dxfNumber(entity, 20))).toEqual([50, 50, 50]);
  expect(dxfNumber(two, 20)).toBeGreaterThan(51);
});

test('an outline of several paints is cut once', async () => {
  const red = { type: 'solid', color: '#ff0000' } as const;
  const band = { type: 'stroke', stroke: red, strokeWidth: 2 * MM } as const;
  const [fill, line] = [{ type: 'fill', base: true } as const, { type: 'stroke', base: true } as const];
  const shape = createPath(box(0, 0, 9, 9), true, { ...LINE, fill: BLACK });
  const colors = async (appearance: AppearanceItem[], options: Partial<DxfWriting>) =>
    (await written([{ ...shape, appearance }], options)).drawing.entities.map(entity =>
      dxfNumber(entity, 62),
    );
  // Three paints share one outline, and a cutter would follow it three times if each were written.
  // One entity remains, in the color of the uppermost line: index 7, black, as the black line lies
  // above the red band.
  expect(await colors([band, fill, line], { version: 'R12' })).toEqual([7]);
  // The fill is uppermost here, yet the color is that of the band, the higher one of the two
  // lines.
  expect(await colors([line, band, fill], { version: 'R12' })).toEqual([1]);
  expect(await colors([line, fill, band], { fills: false })).toEqual([1]);
  // Two objects are two.
  const twice = await written([shape, { ...shape, id: 'other' }], { fills: false });
  // Equal outlines are merged within one object, not between objects with different ids.
  expect(twice.types).toBe('LWPOLYLINE LWPOLYLINE');
});

test('an area is back at its first point by a long edge, so that every program closes it there', async () => {
  // Both edges at the corner (0, 0) are just 0.01 mm long, so the outline can't simply start with
  // its first anchor.
  const outline = corners([0, 0], [0.01, 0], [9, 0], [9, 9], [0, 0.01]);
  const { drawing } = await written([createPath(outline, true, { fill: BLACK, stroke: null })]);
  // The first pair of codes 10 and 20 in a hatch is its elevation point, not a part of the
  // boundary.
  const points = dxfPoints(drawing.entities[0], 10, 20).slice(1);
  const [first, second, last] = [points[0], points[1], points.at(-1)!];
  const lengths = [second, last].map(([x, y]) => Math.hypot(x - first[0], y - first[1]));
  // Starting at (9, 0) or (9, 9) gives two long edges, the shorter being 8.99 or 9; any other
  // corner touches a short one.
  expect(Math.min(...lengths)).toBeGreaterThan(8);
});

test('whoever exports several colors as one is told, be it of letters, lines or paints that are made plain before', async () => {
  const stops = [
    { offset: 0, color: '#ff0000' },
    { offset: 1, color: '#0000ff' },
  ];
  const gradient = { type: 'linear', angle: 0, stops } as const;
  const band = createPath(box(0, 0, 9, 9), true, { ...LINE, stroke: gradient });
  const cloud = createPath(box(0, 0, 9, 9), true, { fill: { type: 'freeform' } as never, stroke: null });
  const words = createText('Glow', 9, 9, { fill: gradient });
  const isMixed = ({ fill }: Node) => fill?.type === 'freeform';
  // Turns the freeform fill into plain black before writing, so the writer has to notice the loss
  // of colors ahead of the baking.
  const baker = { key: 'test', test: isMixed, bake: (node: Node) => ({ ...node, fill: BLACK }) as Node };
  const unplug = plug(exportBakers, baker);
  for (const node of [band, cloud, words])
    expect((await written([node])).warnings).toEqual([
      'Gradient and pattern fills were exported as solid colors.',
    ]);
  // Bakers are shared by all exports, so this one must not stay for later tests.
  unplug();
  // A plain line afterwards shows that no warning is carried over from one export to the next.
  expect((await written([createPath(box(0, 0, 9, 9), true, LINE)])).warnings).toEqual([]);
});

test('letters with several paints are written once, be it as texts in drawings of lines', async () => {
  const band = { type: 'stroke', stroke: { type: 'solid', color: '#ff0000' }, strokeWidth: 3 } as const;
  const letters = [
    { type: 'contents' },
    { type: 'fill', fill: { type: 'solid', color: '#0000ff' } },
  ] as const;
  const text = createText('Words', 0, 50 * MM, { fill: BLACK });
  // The band lies below the letters, above them, and below letters that are filled twice. None of
  // these may repeat the word in the file.
  const stacks = [
    [band, letters[0]],
    [letters[0], band],
    [band, ...letters],
  ] as AppearanceItem[][];
  for (const options of [{ fills: false }, { version: 'R12' }] as const)
    for (const appearance of stacks)
      expect((await written([{ ...text, appearance }], options)).types).toBe('TEXT');
  // Equal words at several places are no copies.
  const both = createGroup([], { appearance: stacks[0] });
  // The appearance of the group paints each word twice, as band and as contents. Copies at one
  // place merge, but the word 50 mm further on has to remain.
  const doc = drawing([both, text, createText('Words', 50 * MM, 50 * MM, { fill: BLACK })]);
  const { text: file } = await writeDxf(doc, { rect: { x: 0, y: 0, w: 100 * MM, h: 100 * MM } });
  expect(parseDxf(file).entities).toHaveLength(2);
});

test('what a mask leaves of an area has an outline to cut along, though its line lies beyond', async () => {
  const shape = createPath(box(0, 0, 50, 50), true, { ...LINE, fill: BLACK });
  // The mask reaches from 9 to 18 points, well inside the shape, whose line runs along its outer
  // edges. What can be seen is a piece of the fill alone.
  const doc = drawing([createGroup([], { clip: true }), shape, rectPath('mask', 9, 9, 9, 9)]);
  const types = async (options: Partial<DxfWriting>) => {
    const { text } = await writeDxf(doc, { rect: { x: 0, y: 0, w: 100, h: 100 }, ...options });
    return parseDxf(text)
      .entities.map(({ type }) => type)
      .join();
  };
  // Without areas, the edge of that piece is written as an outline; otherwise it would be missing
  // from the file.
  expect(await types({ fills: false })).toBe('LWPOLYLINE');
  expect(await types({ version: 'R12' })).toBe('POLYLINE');
  expect(await types({})).toBe('HATCH');
});

test('a canceled export writes nothing more', async () => {
  // The signal is aborted before the export starts. The promise is handed to the expectation
  // without awaiting it, since awaiting it here would throw and fail the test.
  const canceled = written([createPath(box(10, 10, 30, 20), true, LINE)], { signal: AbortSignal.abort() });
  await expect(canceled).rejects.toThrow('aborted');
});
