/*
 * Checks the conversion of drawings to nodes from end to end. Each drawing is a few sections of
 * text with a code and its value on each line; `converted` turns them into nodes, layers,
 * patterns, bounds and warnings, which the tests compare with literal values. Only the test of
 * text codes calls the text functions directly. The tests share no state, just two helpers that
 * pick nodes by type and print anchors. Since `toMatchObject` compares the length of arrays but
 * ignores extra properties of objects, an expected list also fixes how many nodes there are.
 */
import { expect, test } from 'vitest';
import type { Node, PathNode, TextNode } from '../../../core/document/node';
import type { SolidPaint } from '../../../core/document/paint-types';
import { converted } from '../test-drawing';
import { mtextStretches } from './paragraph-text';
import { textPlain } from './plain-text';

const ofType = <N extends Node>({ nodes }: { nodes: Map<string, Node> }, type: N['type']): N[] =>
  [...nodes.values()].filter((node): node is N => node.type === type);
/**
 * Rounds to three decimals. The unary plus drops trailing zeros and also the sign of a tiny
 * negative number: "-0.000" becomes -0, which a template prints as "0".
 */
const places = ({ anchors }: PathNode) =>
  anchors.map(({ x, y }) => `${+x.toFixed(3)},${+y.toFixed(3)}`).join(' ');

test('lines have the color, width and dashes that their layer or block gives them', () => {
  // The line in the block is on layer "0" with color 0, so it takes its layer, and with it the
  // width, from the INSERT's layer "red", but its color from the INSERT's own color 3, green.
  const result = converted({
    HEADER: '9 $LTSCALE\n40 2',
    TABLES: '0 LTYPE\n2 Fence\n49 0.5\n49 -0.25\n49 0\n49 -0.25\n0 LAYER\n2 red\n62 1\n6 FENCE\n370 35',
    BLOCKS: '0 BLOCK\n2 B\n0 LINE\n8 0\n62 0\n11 5\n0 ENDBLK',
    ENTITIES:
      '0 LINE\n8 red\n11 10\n21 5\n0 INSERT\n2 B\n8 red\n62 3\n10 7\n0 LINE\n8 red\n67 1\n0 LINE\n8 red\n11 9\n370 0',
  });
  // The pattern is found although the layer writes FENCE and the table Fence. With a line type
  // scale of 2, its lengths 0.5, -0.25, 0 and -0.25 become 1, 0.5, 0.01 and 0.5, as a length of
  // zero turns into a dot. The weight of 35 gives 35 * 72 / 2540 = 0.992 points, and a weight of 0
  // gives a hairline.
  expect(ofType<PathNode>(result, 'path')).toMatchObject([
    { stroke: { color: '#ff0000' }, strokeWidth: expect.closeTo(0.992, 3), dash: [1, 0.5, 0.01, 0.5] },
    { stroke: { color: '#00ff00' }, strokeWidth: expect.closeTo(0.992, 3) },
    { strokeWidth: 0.25 },
  ]);
  expect(ofType<PathNode>(result, 'path').map(places)).toEqual(['0,0 10,-5', '7,0 12,0', '0,0 9,0']);
  // The three ids are the two lines and the group of the INSERT. The line within the block belongs
  // to the group, not directly to the layer.
  expect(result.layers.map(({ name, ids }) => [name, ids.length])).toEqual([['red', 3]]);
  // Round ends would make dashes longer, and their gaps shorter.
  const dashed = {
    TABLES: '0 LTYPE\n2 D\n49 4\n49 -2',
    ENTITIES: '0 LINE\n6 D\n11 9\n0 LINE\n11 9',
  };
  expect(ofType<PathNode>(converted(dashed), 'path')).toMatchObject([
    { strokeCap: 'butt' },
    { strokeCap: 'round' },
  ]);
});

test('outlines of each kind', () => {
  // Each case holds an entity, its expected anchors and further properties. The anchors are in
  // drawing units with y turned over: the arc from 270° to 360° begins at 0,-2 in the drawing and
  // at 0,2 here. A SOLID stores its last two corners crosswise, so they are expected in swapped
  // order.
  const cases: [string, string, Partial<PathNode>?][] = [
    ['0 CIRCLE\n40 2', '2,0 0,-2 -2,0 0,2', { closed: true }],
    ['0 ARC\n40 2\n50 270\n51 360', '0,2 1.414,1.414 2,0', { closed: false }],
    ['0 SOLID\n11 1\n12 0\n22 1\n13 1\n23 1', '0,0 1,0 1,-1 0,-1', { stroke: null }],
    ['0 LWPOLYLINE\n70 1\n10 0\n20 0\n10 1\n20 0\n10 1\n20 1\n10 0\n20 0', '0,0 1,0 1,-1', { closed: true }],
    // What ends where it began is closed, except for lines there and back.
    [
      '0 LWPOLYLINE\n10 0\n20 0\n10 1\n20 0\n10 1\n20 1\n10 0\n20 0.0000005',
      '0,0 1,0 1,-1',
      { closed: true },
    ],
    ['0 LWPOLYLINE\n10 0\n20 0\n10 1\n20 0\n10 0\n20 0', '0,0 1,0 0,0', { closed: false }],
    ['0 ARC\n40 2\n51 360', '2,0 0,-2 -2,0 0,2', { closed: true }],
    ['0 SPLINE\n10 0\n20 0\n10 3\n20 3\n10 -3\n20 3\n10 0\n20 0', '0,0 0,0', { closed: true }],
    // Seen from behind: circles lie in their own plane, lines and ellipses in the drawing's.
    ['0 CIRCLE\n10 5\n40 2\n210 0\n220 0\n230 -1', '-7,0 -5,-2 -3,0 -5,2'],
    ['0 LINE\n10 5\n11 6\n230 -1', '5,0 6,0'],
    ['0 ELLIPSE\n10 5\n11 2\n40 0.5\n41 0\n42 1.5707963\n230 -1', '7,0 6.414,0.707 5,1'],
    // Ends of full turns, rounded up.
    ['0 ELLIPSE\n11 2\n40 0.5\n42 6.2832', '2,0 0,-1 -2,0 0,1', { closed: true }],
    // A short arc of a large circle, which ends at 0°.
    ['0 ARC\n40 1000000\n50 359.9999\n51 0', '1000000,1.745 1000000,0', { closed: false }],
    ['0 POINT\n10 5', '5.5,0 5,-0.5 4.5,0 5,0.5', { stroke: null }],
  ];
  for (const [entity, outline, more = {}] of cases) {
    const [path] = ofType<PathNode>(converted({ ENTITIES: entity }), 'path');
    // Comparing the entity along with its outline makes a failure show which case it belongs to.
    expect([entity, places(path)]).toEqual([entity, outline]);
    expect(path).toMatchObject(more);
  }
});

test('a polyline has one width: that of its beginning', () => {
  // The first polyline narrows from 2 to 0 at its first vertex. In the second, the width stands on
  // the POLYLINE itself, and a later vertex has another one.
  const arrow = '0 LWPOLYLINE\n10 0\n20 0\n40 2\n41 0\n10 2\n20 0\n40 0\n41 0\n10 10\n20 0';
  const old = '0 POLYLINE\n40 2\n0 VERTEX\n10 0\n0 VERTEX\n10 10\n40 1\n0 SEQEND';
  const widths = ofType<PathNode>(converted({ ENTITIES: `${arrow}\n${old}` }), 'path').map(
    ({ strokeWidth }) => strokeWidth,
  );
  expect(widths).toEqual([2, 2]);
  // This width is in drawing units, so it grows with the matrix: 0.25 * 10 = 2.5 points. Line
  // weights don't depend on the scale.
  const track = converted({ ENTITIES: '0 LWPOLYLINE\n43 0.25\n10 0\n20 0\n10 8\n20 0' }, { unitPt: 10 });
  expect(ofType<PathNode>(track, 'path')).toMatchObject([
    { strokeWidth: 2.5, strokeCap: 'butt', miterLimit: 4 },
  ]);
});

test('what a drawing hides stays hidden, and dimensions come once', () => {
  // For a DIMENSION, codes 70 and 71 are not counts of columns and rows. Read as those of an
  // INSERT, 160 and 5 would draw the block 800 times.
  const result = converted({
    TABLES: '0 LAYER\n2 off\n62 -1',
    BLOCKS:
      '0 BLOCK\n2 B\n0 LINE\n8 off\n11 5\n0 LINE\n8 0\n11 6\n0 LINE\n60 1\n11 7\n0 POINT\n8 DEFPOINTS\n0 ENDBLK',
    ENTITIES:
      '0 POINT\n8 Defpoints\n0 DIMENSION\n2 B\n70 160\n71 5\n0 ATTRIB\n1 price\n70 1\n0 ATTRIB\n1 name',
  });
  expect(ofType<PathNode>(result, 'path').map(({ hidden }) => hidden)).toEqual([true, false]);
  expect(ofType<TextNode>(result, 'text').map(({ text }) => text)).toEqual(['name']);
  // The drawing has no block *D1, so there is nothing to show for the dimension, and its type must
  // appear in the warning.
  const undrawn = converted({ ENTITIES: '0 DIMENSION\n2 *D1\n14 50' });
  expect(undrawn.warnings).toEqual(['Unsupported entities were skipped: DIMENSION.']);
});

test('a block on a hidden layer is shown as one, and only enlarges the page by what other layers show', () => {
  const lines = '0 LINE\n8 on\n11 4\n0 LINE\n11 5\n0 LINE\n8 off\n11 6\n0 LINE\n8 other\n11 7';
  const [direct, nested] = ['0 INSERT\n2 B\n8 off', '0 INSERT\n2 A'].map(insert =>
    converted({
      TABLES: '0 LAYER\n2 off\n62 -1\n0 LAYER\n2 other\n62 -1',
      BLOCKS: `0 BLOCK\n2 B\n${lines}\n0 ENDBLK\n0 BLOCK\n2 A\n0 INSERT\n2 B\n8 off\n0 ENDBLK`,
      ENTITIES: insert,
    }),
  );
  const hidden = (type: Node['type']) =>
    [direct, nested].map(all => ofType(all, type).map(node => node.hidden));
  // The second line takes on layer "off" from the INSERT, and the third names it. Both share the
  // hidden layer of their group, so their own flag is cleared after measuring. The fourth is on
  // another hidden layer and keeps its flag.
  const ofLines = [false, false, false, true];
  expect(hidden('path')).toEqual([ofLines, ofLines]);
  // A group directly on a layer needs no flag, as the layer hides it. In the nested case, the
  // inner group is on "off" but its parent is on layer "0", so it must stay hidden by itself.
  expect(hidden('group')).toEqual([[false], [false, true]]);
  // The bounds are measured while the lines on hidden layers still have their flags, so only the
  // line of length 4 counts.
  expect(direct.bounds).toMatchObject({ w: 4 });
});

test('arrays of blocks, and blocks that insert themselves without end', () => {
  const array = converted({
    BLOCKS: '0 BLOCK\n2 B\n0 LINE\n11 1\n0 ENDBLK',
    ENTITIES: '0 INSERT\n2 B\n70 3\n71 2\n44 10\n45 20',
  });
  // The last of 3 * 2 copies has index 5: column 5 % 3 = 2 and row 1, so it is moved by 2 * 10 and
  // 1 * 20. All copies share one group.
  expect(ofType<PathNode>(array, 'path').map(places).at(-1)).toBe('20,-20 21,-20');
  expect(ofType(array, 'group')).toMatchObject([{ name: 'B' }]);
  const again = '0 INSERT\n2 B\n'.repeat(10);
  // Neither block yields a node, so the limit on nodes can't stop them; the limit on work must. A
  // copy of the second block costs at least 100 for itself and 100 for its VIEWPORT, which allows
  // at most 250,000 of the 10^12 copies.
  for (const [block, insert] of [
    [again, ''],
    ['0 VIEWPORT\n', '70 1000000\n71 1000000'],
  ]) {
    const bomb = converted({
      BLOCKS: `0 BLOCK\n2 B\n${block}0 ENDBLK`,
      ENTITIES: `0 INSERT\n2 B\n${insert}`,
    });
    expect(bomb.warnings).toEqual(['The drawing is too large; only its first objects were imported.']);
  }
});

test('counts in a file are no promise of what follows', () => {
  // Both entities claim almost a billion parts but hold two or three points. Loops must end with
  // the data, and what is there must still give one path.
  const hatch = '0 HATCH\n91 999999999\n92 2\n72 0\n73 1\n93 999999999\n10 0\n20 0\n10 1\n20 0\n10 1\n20 1';
  const mesh = '0 POLYLINE\n70 16\n71 999999999\n72 999999999\n0 VERTEX\n10 1\n0 VERTEX\n10 2';
  expect(ofType(converted({ ENTITIES: hatch }), 'path')).toHaveLength(1);
  expect(ofType(converted({ ENTITIES: mesh }), 'path')).toHaveLength(1);
});

test('text without its codes', () => {
  const paragraphs: [string, string][] = [
    ['C:\\\\Parts', 'C:\\Parts'],
    ['\\\\Files; a', '\\Files; a'],
    ['{\\fArial|b1;Bold}\\Pnext\\~word', 'Bold\nnext\u00a0word'],
    ['\\S1/2; \\S3^ 4; \\U+0427 \\{\\}', '1/2 3/4 Ч {}'],
    ['a^Ib^ c', 'a\tb^c'],
    ['%%c50 100%%', '⌀50 100%%'],
  ];
  for (const [given, plain] of paragraphs) {
    const stretches = mtextStretches(given);
    expect(stretches.map(({ text }) => text).join('')).toBe(plain);
  }
  // Here three percent signs stand for one, and the codes for underlining leave no trace in the
  // text.
  expect(textPlain('%%c50 %%P1%%D %%uline%%U %%% \\U+0427')).toBe('⌀50 ±1° line % Ч');
});

test('single lines of text are underlined and struck through where their codes say so', () => {
  const runs = (text: string) => ofType<TextNode>(converted({ ENTITIES: `0 TEXT\n1 ${text}` }), 'text')[0];
  // The lengths of the runs must add up to that of the text: 4 + 5 + 3 = 12. In `%%%u`, the three
  // signs are used up as a percent sign, so the u is an ordinary letter and starts no underline.
  expect(runs('%%uPLAN%%u 5%%%u %%Kold')).toMatchObject({
    text: 'PLAN 5%u old',
    runs: [{ len: 4, underline: true }, { len: 5 }, { len: 3, strike: true }],
  });
  expect(runs('%%c50').runs).toBeUndefined();
});

test('square metres have their small 2, be it written smaller or not', () => {
  const runs = (text: string) =>
    ofType<TextNode>(converted({ ENTITIES: `0 MTEXT\n1 ${text}\n40 1` }, { unitPt: 10 }), 'text')[0];
  expect(runs('5 m\\S2^ ;')).toMatchObject({
    text: '5 m2',
    runs: [{ len: 3 }, { len: 1, position: 'super' }],
  });
  // Here the text is already reduced to 0.7, so it is raised instead of being made a superscript.
  // The 3 points are the difference between heights of 10 and 7.
  expect(runs('5 m{\\H0.7x;\\S2^ ;}').runs![1]).toMatchObject({ baselineShift: 3 });
  expect(runs('H\\S^ 2;O').runs![1]).toEqual({ len: 1, position: 'sub' });
});

test('words keep the looks of their own that a text with paragraphs gives them', () => {
  // Braces limit a change to what they enclose, so the space after "big" has no color. `\c255`
  // stands outside of them and lasts to the end. Its low byte is red, whereas `trueColor(255)`
  // gives blue.
  const text = 'Max {\\C1;red {\\H2x;big}} \\c255;\\Lline\\l {\\fArial|b1|i0;bold}';
  const [node] = ofType<TextNode>(
    converted({ ENTITIES: `0 MTEXT\n1 ${text}\n40 0.7` }, { unitPt: 10 }),
    'text',
  );
  const red = { fill: { type: 'solid', color: '#ff0000' } };
  expect(node).toMatchObject({ text: 'Max red big line bold', char: { fontSize: 10 } });
  expect(node.runs).toMatchObject([
    { len: 4 },
    { len: 4, ...red },
    { len: 3, ...red, fontSize: 20 },
    { len: 1 },
    { len: 4, ...red, underline: true },
    { len: 1, ...red },
    { len: 4, ...red, fontWeight: 700 },
  ]);
});

test('text stands where the drawing says, in the size of its capitals', () => {
  const of = (entity: string) => ofType<TextNode>(converted({ ENTITIES: entity }, { unitPt: 10 }), 'text')[0];
  // The height of 0.7 units is 7 points and that of the capitals, which gives a font size of 10.
  expect(of('0 TEXT\n1 a\n40 0.7\n10 3\n20 4\n50 90')).toMatchObject({
    char: { fontSize: 10 },
    transform: [expect.closeTo(0), -1, 1, expect.closeTo(0), 30, -40],
  });
  expect(of('0 TEXT\n1 a\n72 2\n73 3\n10 3\n11 5')).toMatchObject({ y: 10, para: { align: 'right' } });
  // Attributes have a code of their own for it.
  expect(of('0 ATTRIB\n1 a\n73 3\n74 2\n10 3\n11 5')).toMatchObject({ y: 5, transform: [1, 0, 0, 1, 50, 0] });
  // From one point to another: turned, and as long as the way.
  const fitted = of('0 TEXT\n1 a\n40 0.7\n72 5\n10 3\n20 4\n11 3\n21 9');
  // The two points are 5 units apart, or 50 points, which a single letter of size 10 only fills
  // when stretched to more than twice its width.
  expect(fitted.transform.slice(4)).toEqual([30, -40]);
  expect(fitted.char.horizontalScale).toBeGreaterThan(200);
  expect(of('0 MTEXT\n1 a\\Pb\n40 1\n71 5')).toMatchObject({
    y: expect.closeTo(-3.3),
    para: { align: 'center' },
  });
  const column = of(`0 MTEXT\n1 ${'word '.repeat(30)}\n40 1\n41 20`);
  expect(column).toMatchObject({ kind: 'area', width: 200, areaOptions: { autoSize: true } });
  expect(column.height).toBeGreaterThan(50);
});

test('a hatch is a fill, a pattern, or the lines that no tile repeats', () => {
  const outline =
    '91 1\n92 3\n72 0\n73 1\n93 4\n10 0\n20 0\n10 9\n20 0\n10 9\n20 9\n10 0\n20 9\n97 0\n75 0\n';
  const family = (angle: number, x: number, y: number) => `53 ${angle}\n43 0\n44 0\n45 ${x}\n46 ${y}\n79 0\n`;
  const hatch = (...lines: string[]) =>
    converted({ ENTITIES: `0 HATCH\n2 BRICK\n70 0\n${outline}78 ${lines.length}\n${lines.join('')}` });
  const solid = converted({ ENTITIES: `0 HATCH\n2 SOLID\n70 1\n${outline}` });
  expect(ofType<PathNode>(solid, 'path')).toMatchObject([{ fill: { color: '#000000' }, closed: true }]);
  const tiled = hatch(family(0, 0, 2));
  expect(tiled.patterns).toMatchObject([{ name: 'BRICK', width: 2, height: 2 }]);
  expect(ofType<PathNode>(tiled, 'path')).toMatchObject([{ fill: { type: 'pattern' }, stroke: null }]);
  // The level lines repeat every 1 unit upwards, the slanted ones every √2. No height is a
  // multiple of both, so no tile can repeat them, and they become lines.
  const gravel = hatch(family(0, 0, 1), family(45, -Math.SQRT1_2, Math.SQRT1_2));
  expect([gravel.patterns, gravel.warnings]).toEqual([[], []]);
  expect(ofType(gravel, 'compound')).toMatchObject([{ fill: null, strokeWidth: 0.5 }]);
});

test('areas lie beneath what is drawn over them, whatever layers come first', () => {
  const area = (handle: string, layer: string, size: number) =>
    `0 SOLID\n5 ${handle}\n8 ${layer}\n11 ${size}\n22 ${size}\n13 ${size}\n23 ${size}\n`;
  const line = (handle: string, layer: string) => `0 LINE\n5 ${handle}\n8 ${layer}\n10 1\n11 3\n`;
  const TABLES = '0 LAYER\n2 edge\n0 LAYER\n2 house\n0 LAYER\n2 lawn\n0 LAYER\n2 names';
  const layersOf = (ENTITIES: string, OBJECTS = '') =>
    converted({ TABLES, ENTITIES, OBJECTS }).layers.map(({ name }) => name);
  const lines = line('1', 'names') + line('2', 'edge') + line('3', 'house');
  // Without areas, all layers have the same height, and the stable sort keeps the order of the
  // layer table.
  expect(layersOf(lines + line('4', 'lawn'))).toEqual(['edge', 'house', 'lawn', 'names']);
  // Layers with areas go below the others, sorted by average place: the lawn's only object comes
  // 1st, those of the house 2nd and 5th, or 3.5 on average. The layers without areas keep the
  // order of the table.
  expect(layersOf(area('5', 'lawn', 9) + area('6', 'house', 5) + lines)).toEqual([
    'lawn',
    'house',
    'edge',
    'names',
  ]);
  // Drawn last, and sent to the back.
  const moved = '0 SORTENTSTABLE\n5 F\n331 5\n5 0A\n331 6\n5 0B\n331 1\n5 C\n331 2\n5 D\n331 3\n5 E';
  expect(layersOf(lines + area('5', 'lawn', 9) + area('6', 'house', 5), moved)).toEqual([
    'lawn',
    'house',
    'edge',
    'names',
  ]);
});

test('attributes of a block lie where it does, and look as it does', () => {
  const result = converted({
    TABLES: '0 LAYER\n2 trees\n62 3',
    BLOCKS: '0 BLOCK\n2 B\n0 LINE\n11 5\n0 ENDBLK',
    ENTITIES:
      '0 INSERT\n2 B\n8 trees\n66 1\n0 ATTRIB\n1 oak\n0 ATTRIB\n1 tall\n62 0\n0 SEQEND\n0 TEXT\n1 far',
  });
  // The block's group and its two attributes lie on "trees", since attributes are added beside the
  // group, not into it. The text after SEQEND is no longer part of the INSERT.
  expect(result.layers.map(({ name, ids }) => [name, ids.length])).toEqual([
    ['Layer 0', 1],
    ['trees', 3],
  ]);
  const colors = ofType<TextNode>(result, 'text').map(({ text, fill }) => [text, (fill as SolidPaint).color]);
  // Sorting makes the comparison independent of the order of the nodes.
  expect(colors.sort()).toEqual([
    ['far', '#000000'],
    ['oak', '#00ff00'],
    ['tall', '#00ff00'],
  ]);
});

test('areas are as transparent as they or their layers say, and run from one color to another', () => {
  const outline = '91 1\n92 2\n72 0\n73 1\n93 3\n10 0\n20 0\n10 9\n20 0\n10 9\n20 9';
  const gradient = '450 1\n460 1.5707963267948966\n453 2\n463 0\n421 255\n463 1\n63 1';
  const result = converted({
    TABLES: '0 LAYER\n2 clear\n1001 AcCmTransparency\n1071 33554559',
    ENTITIES: `0 HATCH\n70 1\n${outline}\n440 33554610\n0 HATCH\n8 clear\n70 1\n${outline}\n${gradient}`,
  });
  // The low byte holds the opacity: 33554610 is 0x2000000 + 178. The second hatch states none and
  // takes the 127 of its layer. The gradient's angle is in radians in the drawing and in degrees
  // in the paint.
  expect(ofType<PathNode>(result, 'path')).toMatchObject([
    { opacity: 178 / 255 },
    {
      opacity: 127 / 255,
      fill: {
        type: 'linear',
        angle: 90,
        stops: [
          { offset: 0, color: '#0000ff' },
          { offset: 1, color: '#ff0000' },
        ],
      },
    },
  ]);
});
