/*
 * Draws small documents with pattern paints on a real canvas and checks the pixels, and also
 * checks baked copies, CSS backgrounds and PDF bytes. Most tests build a swatch with `pattern`,
 * hand it to `filled`, which stores it on the root and fills the square `a` with it, and read back
 * pixels after `draw`. The paint refers to its swatch by the id `p`, so both must agree. Tile and
 * artwork sizes are chosen so that edges fall between pixels or copies become too many, which is
 * where patterns tend to go wrong.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Asset, Node, PathNode } from '../../core/document/node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { Matrix } from '../../core/geometry/types';
import { imagesMissedBy } from '../../core/render/decoded-images';
import { drawNode } from '../../core/render/draw-node';
import { textShapes } from '../../core/text/text-outlines';
import {
  PATTERN_DEFAULTS,
  type PatternOptions,
  type PatternSwatch,
  patternPaint,
} from '../../engines/paint/pattern-definitions';
import { bakeDocument } from '../../io/baked-document';
import { exportBakers } from '../../io/export-hooks';
import { writePdfDocument } from '../../io/pdf/write/write-pdf-document';
import { shapesOfTexts } from '../../io/text-outlines';
import { drawRegion } from '../../raster/render-region';
import { installPatternPaints } from './install';
import { patternCssBackground, rememberPatterns } from './pattern-paint';
import { rasterizePatternTile } from './pattern-tiles';

// The artwork module is imported dynamically because static imports are evaluated before any
// statement here, and it has to load after the install call.
installPatternPaints({ own() {}, editor: null });
await import('./pattern-artwork');

const blue = { type: 'solid', color: '#0000ff' } as const;

/**
 * Makes each node a root of the artwork, in the order given. The id and the artwork are spread
 * last, so options cannot replace them.
 */
function pattern(options: Partial<PatternOptions>, ...nodes: Node[]): PatternSwatch {
  const art = { roots: nodes.map(({ id }) => id), nodes };
  return { ...PATTERN_DEFAULTS, ...options, id: 'p', art };
}

/**
 * Fills a 200 by 200 square with the swatch. Since `extra` comes after the fill, it can add a
 * stroke or even replace the fill.
 */
function filled(swatch: PatternSwatch, transform?: Matrix, extra: Partial<PathNode> = {}): Document {
  const doc = drawing(rectPath('a', 0, 0, 200, 200, { fill: patternPaint('p', transform), ...extra }));
  doc.nodes.set('root', { ...doc.root, patterns: [swatch] });
  return doc;
}

/**
 * The scale is set on the context and also passed to `drawNode`, so the two must match. The canvas
 * stays 200 pixels wide: at scale 8.5 it shows the upper left 23.5 units of the square.
 */
function draw(doc: Document, scale = 1): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 200 });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.scale(scale, scale);
  drawNode(context, doc, doc.get('a'), { scale, strict: true });
  return context;
}

// The last two numbers are the parts of the tile that the artwork fills. For `hexColumn` it is
// 0.75 * 23 = 17.25 wide, so no seam may show although a quarter of the tile is empty: its columns
// have to lie that close together.
test.each([
  ['grid', '1/2', 1, 1],
  ['brickRow', '1/2', 1, 1],
  ['brickRow', '2/5', 1, 1],
  ['brickColumn', '1/3', 1, 1],
  ['hexColumn', '1/2', 0.75, 1],
  ['hexRow', '1/2', 1, 0.75],
] as const)('tiles that touch show no seams: %s %s', (tileType, brickOffset, w, h) => {
  // At scale 0.33 such a tile measures 7.59 by 5.709 pixels, so its edges do not meet the pixel
  // grid.
  const [width, height] = [23, 17.3];
  const tile = rectPath('t', 0, 0, w * width, h * height, { fill: blue });
  const swatch = pattern({ tileType, brickOffset, width, height }, tile);
  for (const transform of [undefined, [0.8, 0.3, -0.3, 0.8, 3.3, 1.7] as Matrix])
    for (const scale of [0.33, 1, 8.5]) {
      // Leaves out the square's own antialiased border. At scale 0.33 the square is 66 pixels
      // wide, `side` is 64 and pixels 1 to 63 are read; at 8.5 the canvas is the limit, with
      // pixels 1 to 197.
      const side = Math.floor(Math.min(200, 200 * scale)) - 2;
      const { data } = draw(filled(swatch, transform), scale).getImageData(1, 1, side - 1, side - 1);
      // Values come as red, green, blue and alpha. Blue and alpha must be nearly 255, red and
      // green nearly 0, and -1 means that no value strays. Any other index, divided by 4, leads to
      // the pixel.
      const faint = data.findIndex((value, i) => (i % 4 > 1 ? value < 252 : value > 3));
      expect(faint, `at ${scale}`).toBe(-1);
    }
});

test('thin lines between paving stones are seen at any zoom', () => {
  // The stroke ends exactly at the tile's edges: 0.125 - 0.125 = 0 and 11.475 + 0.125 = 11.6. Each
  // joint is thus made of two halves from neighboring tiles, and at scale 0.4 each half is a tenth
  // of a pixel wide.
  const stone = rectPath('t', 0.125, 0.125, 11.35, 11.35, {
    fill: { type: 'solid', color: '#e4ddd0' },
    stroke: { type: 'solid', color: '#000000' },
    strokeWidth: 0.25,
  });
  const swatch = pattern({ width: 11.6, height: 11.6 }, stone);
  for (const scale of [0.4, 0.7, 1, 2]) {
    const { canvas } = rasterizePatternTile(filled(swatch), swatch, scale)!;
    const half = canvas.width / 2;
    const red = (x: number, y: number) => canvas.getContext('2d')!.getImageData(x, y, 1, 1).data[0];
    // Taking the lighter of the left and the upper edge makes the test fail if either line is
    // lost. The stone's red is 228, so both edges must be below about 218.
    expect(Math.max(red(0, half), red(half, 0)), `at ${scale}`).toBeLessThan(red(half, half) - 10);
  }
});

test('shapes that touch in a tile are as dark as they are drawn, also where they are smaller than pixels', () => {
  // Ten by ten cells of 3 by 2 fill the 30 by 20 tile without gaps; cell 23 lies at 9, 4. At scale
  // 0.23 a cell covers 0.69 by 0.46 pixels, so antialiasing each one on its own would let the
  // background through.
  const cells = Array.from({ length: 100 }, (_, i) =>
    rectPath(`c${i}`, 3 * (i % 10), 2 * Math.floor(i / 10), 3, 2, { fill: blue }),
  );
  const swatch = pattern({ width: 30, height: 20 }, ...cells);
  for (const scale of [0.23, 0.37, 1.15, 3.3]) {
    const { data } = draw(filled(swatch), scale).getImageData(5, 5, 30, 30);
    const faint = data.findIndex((value, i) => (i % 4 > 1 ? value < 252 : value > 3));
    expect(faint, `at ${scale}`).toBe(-1);
  }
});

test('thin lines of a turned tile are lines, and no rows of dots', () => {
  const swatch = pattern({ width: 10, height: 10 }, rectPath('l', 0, 5, 10, 0.3, { fill: blue }));
  // A turn by 0.3 radians. It applies to the paint alone, so the square stays upright and the
  // pixels from 50 to 149 lie well inside it.
  const [cos, sin] = [Math.cos(0.3), Math.sin(0.3)];
  const { data } = draw(filled(swatch, [cos, sin, -sin, cos, 0, 0])).getImageData(50, 50, 100, 100);
  // A third of a pixel wide, they darken none by much more than a third.
  expect(Math.max(...data.filter((_, i) => i % 4 === 3))).toBeLessThan(125);
});

test('a tile that is almost nothing shows one color instead of copies without end', () => {
  const art = ['#0000ff', '#00ff00'].map((color, i) =>
    rectPath(`t${i}`, 0, 0, 90, 90, { fill: { type: 'solid', color } }),
  );
  // A cell of 0.1 is reached by about 90 / 0.1 = 900 copies each way, or some 810,000 of each
  // shape. The expected color is that of the first shape.
  const swatch = pattern({ width: 0.1, height: 0.1 }, ...art);
  expect([...draw(filled(swatch)).getImageData(50, 50, 1, 1).data]).toEqual([0, 0, 255, 255]);
});

test('a pattern that contains itself ends after a few levels, on the canvas and in files', () => {
  const inner = patternPaint('p', [0.5, 0, 0, 0.5, 0, 0]);
  // The left half of the tile is blue and the right half is filled with the same pattern at half
  // size, so each level holds the next.
  const tile = [0, 1].map(i => rectPath(`t${i}`, 12 * i, 0, 10, 20, { fill: i ? inner : blue }));
  const doc = filled(pattern({ width: 24, height: 24 }, ...tile));
  const { data } = draw(doc).getImageData(0, 0, 200, 200);
  expect(data.some(value => value === 255)).toBe(true);
  let count = 0;
  bakeDocument(doc).walk(() => void count++);
  // The square needs 9 by 9 tiles of 24 units, so a baked pattern has many nodes. The upper limit
  // would be passed if the nesting did not end.
  expect(count).toBeGreaterThan(100);
  expect(count).toBeLessThan(1_000_000);
});

test('what files hold of a pattern looks as it does on the canvas', () => {
  const tile = rectPath('t', 2, 2, 12, 9, { fill: blue });
  const doc = filled(
    pattern({ tileType: 'brickRow', width: 20, height: 16 }, tile),
    [1, 0.5, -0.5, 1, 0, 0],
    {
      stroke: patternPaint('p'),
      strokeWidth: 2,
      opacity: 0.5,
    },
  );
  const view = bakeDocument(doc);
  const group = view.get('a')!;
  expect(group).toMatchObject({ type: 'group', opacity: 0.5 });
  const [clip, edge] = group.children!.map(id => view.get(id)!);
  // The group carries the opacity, so the edge must have 1, or it would be applied twice. The
  // pattern of the stroke has become the plain blue of its tile.
  expect([clip, edge]).toMatchObject([{ clip: true }, { fill: null, stroke: blue, opacity: 1 }]);
  const drawn = draw(view as Document).getImageData(0, 0, 200, 200).data;
  // The comparison has a blue stroke because the baked edge has one too.
  const shown = draw(
    filled(doc.root.patterns![0], [1, 0.5, -0.5, 1, 0, 0], { stroke: blue, strokeWidth: 2, opacity: 0.5 }),
  ).getImageData(0, 0, 200, 200).data;
  // Antialiased edges may differ, so up to 2% of the 160,000 channel values can be off by more
  // than 60.
  const unlike = shown.filter((value, i) => Math.abs(value - drawn[i]) > 60).length;
  expect(unlike / shown.length).toBeLessThan(0.02);
});

// Each node keeps its type instead of becoming a group. The large shape would need 1250 by 1250
// tiles, over 1.5 million, and gets the tile's color, while a paint whose pattern is not found
// becomes null.
test.each([
  ['a text', createText('Abc', 0, 0), { fill: blue, type: 'text' }],
  ['a shape with too many copies', rectPath('a', 0, 0, 5000, 5000), { fill: blue, type: 'path' }],
  ['a missing pattern', { ...rectPath('a', 0, 0, 9, 9), patternless: true }, { fill: null, type: 'path' }],
])('%s is written without copies', (_, node, written) => {
  const doc = drawing({ ...node, id: 'a', fill: patternPaint('patternless' in node ? 'q' : 'p') } as Node);
  const swatch = pattern({ width: 4, height: 4 }, rectPath('t', 0, 0, 2, 2, { fill: blue }));
  doc.nodes.set('root', { ...doc.root, patterns: [swatch] });
  expect(bakeDocument(doc).get('a')).toMatchObject(written);
});

test('plates keep patterns, whose copies would let the paper show through between them', () => {
  const paint = patternPaint('p');
  const doc = drawing(rectPath('a', 0, 0, 9, 9, { fill: paint, stroke: paint }), {
    ...createText('Abc', 0, 0),
    id: 'b',
    fill: paint,
  });
  const swatch = pattern({ width: 4, height: 4 }, rectPath('t', 0, 0, 2, 2, { fill: blue }));
  doc.nodes.set('root', { ...doc.root, patterns: [swatch] });
  // With `drawn`, even the text keeps its pattern, which the test above sees replaced by blue.
  const view = bakeDocument(doc, { drawn: true });
  expect(view.get('a')).toMatchObject({ fill: paint, stroke: paint });
  expect(view.get('b')!.fill).toEqual(paint);
});

test('files show a large tile as sharp as all else', async () => {
  const line = rectPath('t', 4000, 0, 1, 10, { fill: blue });
  const doc = filled(pattern({ width: 5000, height: 10 }, line));
  // Replaces the square at the origin by one around the line, which begins at 4000.
  doc.nodes.set('a', rectPath('a', 3990, 0, 20, 20, { fill: patternPaint('p') }));
  // The region starts at 3998, so the line from 4000 to 4001 is the third of five pixels. A tile
  // drawn at a lower resolution and enlarged would spill into its neighbors.
  const canvas = await drawRegion(doc, { x: 3998, y: 2, w: 5, h: 1 }, { ids: ['a'] });
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, 5, 1);
  expect([...data.filter((_, i) => i % 4 === 3)]).toEqual([0, 0, 255, 0, 0]);
});

test('a picture in a tile is shown as soon as it has come', async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 4, height: 4 });
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#0000ff';
  context.fillRect(0, 0, 4, 4);
  const asset: Asset = { data: canvas.toDataURL(), mime: 'image/png' };
  const image = {
    id: 't',
    type: 'image',
    name: '',
    asset: 'i',
    width: 20,
    height: 20,
    transform: [1, 0, 0, 1, 0, 0],
  };
  const doc = filled({
    ...pattern({ width: 20, height: 20 }),
    art: { roots: ['t'], nodes: [image as Node] },
  });
  doc.assets.set('i', asset);
  const pixel = () => [...draw(doc).getImageData(50, 50, 1, 1).data];
  const tile = () => rasterizePatternTile(doc, doc.root.patterns![0], 1);
  expect(pixel()).toEqual([0, 0, 0, 0]);
  // The tile is kept although its picture is missing. A kept tile draws no picture again, so it
  // has to report the missing one itself for the next check to find it, and it must give way once
  // the picture is decoded.
  expect(tile()).toBe(tile());
  const { loading } = imagesMissedBy(pixel);
  expect(loading).toHaveLength(1);
  await Promise.all(loading);
  expect(pixel()).toEqual([0, 0, 255, 255]);
  expect(imagesMissedBy(pixel)).toEqual({ loading: [], broken: false });
});

test('panels show patterns of documents that they have seen', () => {
  // Remembered patterns stay for as long as the module does, so this id differs from the one in
  // the other tests.
  const swatch = { ...pattern({}, rectPath('t', 0, 0, 20, 20, { fill: blue })), id: 'seen' };
  expect(patternCssBackground(patternPaint('seen'), null)).toBeNull();
  rememberPatterns([swatch]);
  // The longer side is scaled to 14 CSS pixels, and this tile is square.
  expect(patternCssBackground(patternPaint('seen'), null)).toMatch(
    /^url\("data:image\/png.*14\.00px 14\.00px repeat/,
  );
  expect(exportBakers.map(({ key }) => key)).toEqual(['pattern']);
});

test('letters in a tile are in their own font in PDF files', async () => {
  const char = { ...CHAR_DEFAULTS, fontFamily: 'Lobster' };
  const doc = filled(pattern({ width: 60, height: 30 }, createText('Lace', 5, 20, { char })));
  const { bytes, warnings } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 200 }], {
    textsOf: (view, ids) => shapesOfTexts(view, textShapes, { ids }),
  });
  // Decoding as Latin-1 gives one character per byte, so binary streams do no harm. The plus sign
  // follows the tag that PDF puts before the name of an embedded font subset.
  expect(new TextDecoder('latin1').decode(bytes)).toContain('+Lobster-Regular');
  expect(warnings).toEqual([]);
});
