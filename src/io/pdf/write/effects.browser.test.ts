/*
 * Checks how effects, blending and overprinting end up in a PDF by writing small drawings and
 * searching the file's text for operators and image dictionaries. Most cases compare press output,
 * which has a spot ink and plain black, with a variation that must or must not change the result.
 * The patterns depend on uncompressed content, so the options used here turn compression off.
 */
import { expect, test } from 'vitest';
import { BLACK, box, disc, group, HEIGHT, shape, solid, WIDTH } from '../../../../test/documents/parts';
import { drawing, type NestedNodes } from '../../../../test/fixtures/drawing';
import type { Effect, Node } from '../../../core/document/node';
import { transformAnchors } from '../../../core/geometry/curves';
import { IDENTITY_MATRIX } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { registerVectorEffect } from '../../../core/live/vector-effect';
import type { PdfWriterOptions } from './pdf-writer-options';
import { writePdfDocument } from './write-pdf-document';

/**
 * `swatchId` is the key of the spot color in `PRESS`, which is how this fill becomes the ink
 * `Orange` instead of a mix.
 */
const INK = { type: 'solid', color: '#ff6600', swatchId: 'ink' } as const;
const PRESS: PdfWriterOptions = {
  colorSpace: 'cmyk',
  plainBlack: true,
  compress: false,
  spots: new Map([['ink', { name: 'Orange', color: '#ff6600' }]]),
};

/**
 * The gray square reaches to 90 and so covers the test boxes, which end at 60. Its gray is 128 of
 * 255, about half.
 */
const opacityMask = {
  transform: [...IDENTITY_MATRIX] as Matrix,
  clip: true,
  art: { root: 'gray', nodes: [{ ...box(0, 0, 90, 90, { fill: solid('#808080') }), id: 'gray' }] },
};

async function fileOf(options: PdfWriterOptions, ...nodes: (Node | NestedNodes)[]): Promise<Uint8Array> {
  const page = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  return (await writePdfDocument(drawing(...nodes), [page], options)).bytes;
}

/**
 * The decoder gives one character per byte, so patterns can match binary image data such as
 * `\0\0\0\xff` too.
 */
async function written(options: PdfWriterOptions, ...nodes: (Node | NestedNodes)[]): Promise<string> {
  return new TextDecoder('latin1').decode(await fileOf(options, ...nodes));
}

test('shadows leave inks on their plates', async () => {
  const effects = [{ type: 'dropShadow', x: 3, y: 3, blur: 2, color: '#000000' }];
  const pdf = await written(PRESS, box(10, 10, 50, 50, { fill: INK, effects }));
  // The shadow is pure black ink, with the opacity of its mask.
  expect(pdf).toMatch(
    /\/Width 1 \/Height 1 \/ColorSpace \/DeviceCMYK [^>]*\/SMask[^>]*>>\nstream\n\0\0\0\xff\n/,
  );
  // One CMYK image means that the shadow is a picture but the box isn't.
  expect(pdf.match(/\/ColorSpace \/DeviceCMYK/g)).toHaveLength(1);
  // The box is painted with the full tint of a separate color space, so its spot ink stays on its
  // own plate.
  expect(pdf).toMatch(/\/CS\d+ cs 1 scn/);
  const masked = await written(PRESS, box(10, 10, 50, 50, { fill: INK, effects, opacityMask }));
  expect(masked).toMatch(/\/CS\d+ cs 1 scn/);
});

test('a picture of what is seen in its place isn’t faded again by the group around it', async () => {
  const effects = [{ type: 'innerGlow', color: '#000000', mode: 'multiply', blur: 4 }];
  const shaded = box(10, 10, 50, 50, { fill: INK, effects, opacityMask });
  const pdf = await written(PRESS, box(0, 0, 90, 90, { fill: INK }), group({ opacity: 0.5 }, shaded));
  expect(pdf).toContain('/Subtype /Image');
  // The picture already includes the group's fading. A further `/ca 0.5` would apply it twice.
  expect(pdf).not.toContain('/ca 0.5');
});

test('both halos of a glow are mixed with what lies beneath, as on the canvas', async () => {
  const glow = { type: 'outerGlow', blur: 4, color: '#000000', mode: 'multiply' };
  for (const options of [PRESS, { compress: false }]) {
    const pdf = await written(options, box(10, 10, 50, 50, { fill: INK, opacity: 0.5, effects: [glow] }));
    // Each halo has its own image of one pixel that holds its color. Were they merged into one,
    // their overlap would not be mixed with what lies beneath.
    expect(pdf.match(/\/Width 1 \/Height 1 \/ColorSpace/g)).toHaveLength(2);
  }
});

test('an object fades and is shaded as far as its other effects lead its outline', async () => {
  registerVectorEffect('doubled', {
    label: 'Doubled',
    command: '',
    defaults: {},
    // Scaling about the origin keeps the corner of a box at 0, 0, so outlines of different origin
    // can coincide exactly.
    apply: paths =>
      paths.map(path => ({ ...path, anchors: transformAnchors(path.anchors, [2, 0, 0, 2, 0, 0]) })),
  });
  for (const effect of [
    { type: 'feather', radius: 4 },
    { type: 'innerGlow', color: '#000000', mode: 'multiply' },
  ]) {
    const boxOf = (side: number, ...effects: Effect[]) => box(0, 0, side, side, { fill: BLACK, effects });
    const pictureOf = async (art: Node | NestedNodes) => {
      const pdf = await written(PRESS, art);
      // The `s` flag lets the pattern run across line breaks, which the image data may contain.
      return pdf.match(/\/Subtype \/Image .*?endstream/gs)!;
    };
    const expected = await pictureOf(boxOf(60, effect));
    // A side of 30 doubled once gives 60, the same outline as the plain box.
    expect(await pictureOf(boxOf(30, { type: 'doubled' }, effect))).toEqual(expected);
    const inner = boxOf(15, { type: 'doubled' });
    // A side of 15 is doubled by the box's own effect and again by the group's, which also gives
    // 60. The effect that follows in the group must use the outline after both steps.
    expect(await pictureOf(group({ effects: [{ type: 'doubled' }, effect] }, inner))).toEqual(expected);
  }
});

test('ink that overprints does so with a shadow or glow, too, and arrowheads go with their line', async () => {
  const black = { fill: BLACK, overprintFill: true };
  const shadow = { type: 'dropShadow', x: 3, y: 3, blur: 2, color: '#000000', mode: 'multiply' };
  const glow = { type: 'outerGlow', blur: 2, color: '#ffff00', mode: 'screen' };
  // PDF/X-1a allows no transparency, so this variant checks that overprinting also survives
  // flattening.
  const flat = { ...PRESS, pdfx: 'x1a', flatten: { balance: 75, ppi: 72 } } as const;
  for (const options of [PRESS, flat])
    for (const effect of [shadow, glow]) {
      const pdf = await written(options, box(10, 10, 50, 50, { ...black, effects: [effect] }));
      expect(pdf).toContain('/op true');
      // An object that is composited separately couldn't overprint what lies beneath.
      expect(pdf).not.toContain('/Subtype /Form');
    }
  // Handles that coincide with their points make the line straight.
  const ends = [20, 80].map(x => ({ x, y: 40, ix: x, iy: 40, ox: x, oy: 40 }));
  const line = { fill: null, stroke: BLACK, strokeWidth: 3, arrowEnd: { shape: 'triangle' } } as const;
  // `/OP` governs strokes and `/op` governs fills, so both are needed for a line with a filled
  // arrowhead.
  expect(await written(PRESS, shape(ends, { ...line, overprintStroke: true }, false))).toContain(
    '/op true /OP true',
  );
});

test('what multiplies shows its own shadow through, whether it overprints or not', async () => {
  const effects = [{ type: 'dropShadow', x: 3, y: 3, blur: 2, color: '#000000', mode: 'multiply' }];
  const yellow = box(10, 10, 50, 50, { fill: solid('#ffee00'), blendMode: 'multiply', effects });
  const shadowOf = async (node: Node) =>
    (await written(PRESS, node)).match(/\/Subtype \/Image .*?endstream/gs)!;
  // The blend mode alone decides here: `showShadows` doesn't count a node with a blend mode as
  // overprinting its shadow, so the flag must leave the images unchanged.
  expect(await shadowOf({ ...yellow, overprintFill: true })).toEqual(await shadowOf(yellow));
});

test('a black shadow in a half-transparent group leaves the other inks beneath it', async () => {
  const shadow = { type: 'dropShadow', x: 3, y: 3, blur: 2, color: '#000000', mode: 'multiply' };
  const faded = (color: string) =>
    written(
      PRESS,
      group({ opacity: 0.5 }, box(10, 10, 50, 50, { fill: INK, effects: [{ ...shadow, color }] })),
    );
  // In an isolated group, a shadow couldn't leave the inks beneath.
  expect(await faded('#000000')).not.toContain('/I true');
  expect(await faded('#804000')).toContain('/I true');
  // Nor could a varnish.
  const varnish = { fill: INK, blendMode: 'multiply', overprintFill: true } as const;
  const varnished = (look: object) =>
    written(PRESS, group({ opacity: 0.5 }, box(10, 10, 50, 50, { ...varnish, ...look })));
  // Multiplying and overprinting together keep the group from being isolated; without the
  // overprint, it is isolated again.
  expect(await varnished({})).not.toContain('/I true');
  expect(await varnished({ overprintFill: false })).toContain('/I true');
});

test('what blends as light does finds the paper, and is mixed before it becomes ink', async () => {
  const dot = disc(40, 40, 20, { fill: solid('#e08040'), blendMode: 'difference' });
  // Difference depends on the backdrop, so a white page is painted first. On white, `#e08040`
  // becomes `#1f7fbf`, while on an empty backdrop it would stay as it is.
  expect(await written({ compress: false }, dot)).toContain('1 1 1 rg\n0 0 180 120 re\nf\n');
  // White is neutral when multiplying, so no paper is needed.
  expect(await written({ compress: false }, { ...dot, blendMode: 'multiply' })).not.toContain('1 1 1 rg');
  const printed = await written(PRESS, dot);
  // The blend mode is gone because its result was worked out in light and stored as a CMYK
  // picture.
  expect(printed).not.toContain('/Difference');
  // The picture only covers the dot.
  expect(printed).toMatch(/\/Subtype \/Image [^>]*\/ColorSpace \/DeviceCMYK [^>]*\/SMask/);
});

test('where overprinting is simulated, an object isn’t mixed with its own shadow', async () => {
  const effects = [{ type: 'dropShadow', x: 3, y: 3, blur: 2, color: '#000000', mode: 'normal' }];
  const yellow = box(10, 10, 50, 50, { fill: solid('#ffee00'), overprintFill: true });
  const options = { compress: false, overprint: 'simulate' } as const;
  // Simulated overprinting appears as a multiply blend. With a shadow beneath, that blend would
  // darken the object with its own shadow, so the next check expects none.
  expect(await written(options, yellow)).toContain('/Multiply');
  expect(await written(options, { ...yellow, effects })).not.toContain('/Multiply');
});

test('where a file has no transparency, letters beside a shadow stay letters', async () => {
  const effects = [{ type: 'dropShadow', x: 3, y: 3, blur: 1, color: '#000000' }];
  // The triangle leaves the upper right of its bounding box empty, which is where letters could
  // stand beside the shadow.
  const corner = [
    [10, 10],
    [110, 110],
    [10, 110],
  ].map(([x, y]) => ({ x, y, ix: x, iy: y, ox: x, oy: y }));
  const flat = { ...PRESS, pdfx: 'x1a', flatten: { balance: 75, ppi: 72 } } as const;
  const pdf = await written(flat, shape(corner, { fill: solid('#e08040'), effects }));
  // Captures the rectangles of the clip path set just before the image is drawn. Together they are
  // the area that the picture may cover.
  const [, clip] = /q\n((?:\S+ \S+ \S+ \S+ re\n)+)W n\nq\n\S+ 0 0 \S+ \S+ \S+ cm\n\/Im/.exec(pdf)!;
  const boxes = clip
    .trim()
    .split('\n')
    .map(line => line.split(' ').slice(0, 4).map(Number));
  const holds = (px: number, py: number) =>
    boxes.some(([x, y, w, h]) => px >= x && px <= x + w && py >= y && py <= y + h);
  // The first point lies 3 below the lower edge, in the shadow, and the second is at the slanted
  // edge. The other two are inside the bounding box but far from that edge, so a clip to the whole
  // box would fail here.
  expect([holds(40, 113), holds(60, 62), holds(90, 40), holds(50, 20)]).toEqual([true, true, false, false]);
});
