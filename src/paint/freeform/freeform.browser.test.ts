/*
 * Checks freeform gradients through real canvas pixels and written files, which is why these tests
 * need a browser. The hooks are installed once for all tests, and one paint from red to blue is
 * shared by them, so a swap of the two colors shows that the points were turned or mirrored. The
 * first tests draw on a canvas of 200 by 200 pixels and read single pixels back; the later ones
 * cover SVG and PDF output and the raster cache.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import type { FreeformPaint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import { reflectMatrix } from '../../core/geometry/matrix';
import { drawNode } from '../../core/render/draw-node';
import { exportBakers, type SvgWriter, svgPaintWriters } from '../../io/export-hooks';
import { importPdfPages } from '../../io/pdf/read/import-pages';
import { writePdfDocument } from '../../io/pdf/write/write-pdf-document';
import { freeformRaster, freeformRasterSize } from './freeform-raster';
import { installFreeformGradients } from './install-freeform-gradients';

installFreeformGradients({ own() {} });

/** Red on the left and blue on the right. */
const paint: FreeformPaint = {
  type: 'freeform',
  mode: 'points',
  points: [
    { x: 0, y: 0.5, color: '#ff0000', spread: 0.3 },
    { x: 1, y: 0.5, color: '#0000ff', spread: 0.3 },
  ],
};

/**
 * Goes through the normal node drawing, so the installed paint hook is tested along with the
 * gradient.
 */
function draw(doc: Document, node: Node): CanvasRenderingContext2D {
  const context = Object.assign(document.createElement('canvas'), { width: 200, height: 200 }).getContext(
    '2d',
  )!;
  drawNode(context, doc, node, {});
  return context;
}
const pixel = (context: CanvasRenderingContext2D, x: number, y: number) => [
  ...context.getImageData(x, y, 1, 1).data,
];

test('points follow an object that was turned', () => {
  const doc = drawing(rectPath('a', 20, 20, 160, 40, { fill: paint, frameAngle: 180 }));
  const context = draw(doc, doc.get('a')!);
  // The half turn puts the frame's left edge on the right, so blue is now found 5 pixels inside
  // the left side.
  expect(pixel(context, 25, 40)).toEqual([0, 0, 255, 255]);
  expect(pixel(context, 175, 40)).toEqual([255, 0, 0, 255]);
});

test('points are mirrored with their object, and stay when a piece of it is cut off', () => {
  const doc = drawing(rectPath('a', 20, 20, 160, 40, { fill: paint }));
  // The mirror axis is vertical and runs through 100,40, the center of the rectangle. The outline
  // stays where it was and only the colors change sides.
  doc.transact('Mirror', () => transformNodes(doc, ['a'], reflectMatrix(100, 40, 90)));
  const context = draw(doc, doc.get('a')!);
  expect([pixel(context, 25, 40), pixel(context, 175, 40)]).toEqual([
    [0, 0, 255, 255],
    [255, 0, 0, 255],
  ]);
  // The right half takes over the paints as fixed to the whole object. Measured in its own box,
  // the gradient would start anew at x 100, and the pixel at 105 would no longer match.
  const half = rectPath('half', 100, 20, 80, 40, paintsInPlace(doc, doc.get('a')!) as Partial<PathNode>);
  expect(pixel(draw(drawing(half), half), 105, 40)).toEqual(pixel(context, 105, 40));
});

test('a stroke is painted to the tips of its sharp corners', () => {
  const corners = [makeAnchor(20, 60), makeAnchor(150, 90), makeAnchor(20, 120)];
  const line = createPath(corners, false, { fill: null, stroke: paint, strokeWidth: 20 }, { id: 'line' });
  // The middle anchor is at x 150 and half the stroke width is 10, but the sharp corner reaches to
  // about x 194. A picture that ended at 160 would leave this pixel transparent, so checking alpha
  // is enough.
  expect(pixel(draw(drawing(line), line), 182, 90)[3]).toBe(255);
});

test('a text is painted as it stands, with its points turned along', () => {
  // The matrix is a half turn that maps x to 180 - x and y to 60 - y, so the letters hang down
  // from y 60 and the row at 90 cuts through them.
  const text = createText('MM', 0, 0, { id: 't', fill: paint, transform: [-1, 0, 0, -1, 180, 60] });
  const doc = drawing({ ...text, char: { ...text.char, fontSize: 80, fontWeight: 700 } });
  const context = draw(doc, doc.get('t')!);
  const row = context.getImageData(0, 90, 200, 1).data;
  // Each pixel has four bytes, the last being alpha. Only fully opaque pixels count, which leaves
  // out the blended edges of the letters.
  const inked = Array.from({ length: 200 }, (_, x) => x).filter(x => row[4 * x + 3] === 255);
  const [first, last] = [inked[0], inked.at(-1)!];
  expect(pixel(context, first, 90)).toEqual([0, 0, 255, 255]);
  expect(pixel(context, last, 90)).toEqual([255, 0, 0, 255]);
});

test('an SVG file gets a picture on the frame, other files the average color', () => {
  const doc = drawing(rectPath('a', 20, 20, 100, 50, { fill: paint }));
  const node = doc.get('a')!;
  // Holds just what the pattern writer uses. `def` returns the markup itself in place of a
  // reference, so that the test can read it.
  const writer: Partial<SvgWriter> = {
    doc,
    ox: 5,
    oy: 10,
    n: String,
    nl: () => '',
    href: target => ` xlink:href="${target}"`,
    def: (prefix, build) => build(prefix),
  };
  const pattern = svgPaintWriters.freeform!(writer as SvgWriter, paint, node, true);
  // The picture reaches 2 units beyond the rectangle on each side: 100 by 50 becomes 104 by 54,
  // and the corner at 18,18 less the origin 5,10 gives 13,8.
  expect(pattern).toContain('patternTransform="matrix(104 0 0 54 13 8)"');
  expect(pattern).toMatch(/<image [^>]*href="data:image\/png;base64,/);
  const baker = exportBakers.find(({ key }) => key === 'freeform')!;
  // Halfway between red and blue, 127.5 rounds up to 128, or 80 in hex.
  expect(baker.bake(node, doc, new Map()).fill).toEqual({ type: 'solid', color: '#800080' });
  // With the last argument set, the format draws the gradient itself, so the very same node must
  // come back.
  expect(baker.bake(node, doc, new Map(), true)).toBe(node);
});

test('one paint keeps a picture for each shape that it is on', () => {
  // The square root of the ratio is shared between the sides, with the longer one capped: ratio 4
  // gives shares of 2 and 0.5, hence 128 and 64. For 10000 the height would round to 1 and is
  // raised to the minimum of 8.
  expect([1, 4, 0.25, 10000].map(aspect => freeformRasterSize(aspect, 128))).toEqual([
    [128, 128],
    [128, 64],
    [64, 128],
    [128, 8],
  ]);
  const whole = [0, 0, 1, 1] as const;
  const wide = freeformRaster(paint, 4, whole);
  expect(freeformRaster(paint, 1, whole)).not.toBe(wide);
  // The cache key is made from ratio and visible area, so asking again must return the same
  // canvas, not an equal one.
  expect(freeformRaster(paint, 4, whole)).toBe(wide);
});

test('a PDF file opens with the gradient that its picture shows', async () => {
  const doc = drawing(rectPath('a', 120, 20, 160, 40, { fill: paint }));
  const page = { x: 100, y: 0, w: 200, h: 200 };
  const { bytes } = await writePdfDocument(doc, [page]);
  const again = await importPdfPages(bytes);
  const [node] = again.layers.flatMap(layer => (layer.children ?? []).map(id => again.get(id)!));
  expect(node).toMatchObject({ fill: paint });
  // The frame is a matrix from the unit square: 160 wide, 40 high, at 20,20. The page starts at x
  // 100, so the rectangle at 120 lands on 20. Rounding absorbs what is lost in the file's
  // decimals.
  expect((node.fill as FreeformPaint).frame!.map(Math.round)).toEqual([160, 0, 0, 40, 20, 20]);
  // The gradient was recognized as such, so no pattern is left over from its picture.
  expect(again.root.patterns ?? []).toEqual([]);
});

test('a straight line runs through the colors, and is there in PDF files, too', async () => {
  // A level line has no height of its own; only its stroke gives the gradient an area.
  const line = createPath([makeAnchor(20, 50), makeAnchor(180, 50)], false, {
    fill: null,
    stroke: paint,
    strokeWidth: 10,
  });
  const doc = drawing(line);
  const context = draw(doc, line);
  expect([pixel(context, 25, 50), pixel(context, 175, 50)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]);
  // Without compression the pattern's dictionary can be searched as text.
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 200 }], { compress: false });
  expect(new TextDecoder('latin1').decode(bytes)).toContain('/PatternType 1');
});

test('in PDF files what blends is put together first, since many programs would blend the pattern twice', async () => {
  const doc = drawing(rectPath('a', 10, 10, 50, 50, { fill: paint, blendMode: 'multiply' }));
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 200, h: 200 }], { compress: false });
  // The blend mode is set first and then a form is painted as a whole, so the blending applies
  // once to the finished result.
  expect(new TextDecoder('latin1').decode(bytes)).toMatch(/gs\n\/Fm\d+ Do/);
});
