import interUrl from '@fontsource/inter/files/inter-latin-400-normal.woff2?url';
import interBoldUrl from '@fontsource/inter/files/inter-latin-700-normal.woff2?url';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../test/fixtures/drawing';
import { comparePicture } from '../../../test/fixtures/pictures';
import { resetTextCaches } from '../../type/engine/hooks';
import { createCompound, createGroup, createImage, createPath, createText } from '../document/create-node';
import type { Document } from '../document/document';
import type { Effect, GroupNode, Node, PathNode, TextNode } from '../document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../document/node-defaults';
import type { GradientPaint, Paint } from '../document/paint-types';
import {
  ellipseAnchors,
  lineAnchors,
  polygonAnchors,
  roundedRectAnchors,
  starAnchors,
} from '../geometry/shapes';
import type { Anchor } from '../geometry/types';
import { BLEND_MODES } from './blend-modes';
import { decodedImage, imageLoadHook } from './decoded-images';
import { drawHooks } from './draw-hooks';
import { drawLayers, drawNode } from './draw-node';
import type { DrawOptions } from './draw-options';

const pictures = import.meta.glob<string>('./pictures/*.png', {
  eager: true,
  query: '?url',
  import: 'default',
});

const SCALE = 2;
const WIDTH = 180;
const HEIGHT = 120;

/** Draws a document on white at 200 %, letting every error pass, and compares it with its picture. */
async function expectPicture(name: string, nodes: (Node | NestedNodes)[], options: DrawOptions = {}) {
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH * SCALE;
  canvas.height = HEIGHT * SCALE;
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(SCALE, SCALE);
  const viewRect = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  const doc = drawing(...nodes);
  for (const asset of Object.entries(ASSETS)) doc.assets.set(...asset);
  await imagesDecoded(doc);
  drawLayers(context, doc, { viewRect, scale: SCALE, hairline: 1 / SCALE, strict: true, ...options });
  expect(await comparePicture(canvas, 'src/core/render/pictures', name, pictures)).toBe('');
}

const ASSETS = { photo: { data: photograph() } };

const solid = (color: string, opacity?: number): Paint => ({ type: 'solid', color, opacity });
const RED = solid('#e03131');
const BLUE = solid('#1c7ed6');
const GREEN = solid('#2f9e44');
const YELLOW = solid('#ffd43b');
const BLACK = solid('#000000');

const shape = (anchors: Anchor[], extra: Partial<PathNode> = {}, closed = true) =>
  createPath(anchors, closed, { stroke: null }, extra);
const box = (x: number, y: number, w: number, h: number, extra: Partial<PathNode> = {}) =>
  shape(roundedRectAnchors(x, y, w, h), extra);
const disc = (x: number, y: number, r: number, extra: Partial<PathNode> = {}) =>
  shape(ellipseAnchors(x - r, y - r, 2 * r, 2 * r), extra);
const group = (extra: Partial<GroupNode>, ...nodes: (Node | NestedNodes)[]): NestedNodes => [
  createGroup([], extra),
  ...nodes,
];
const words = (text: string, x: number, y: number, extra: Partial<TextNode> = {}, char = {}) =>
  createText(text, x, y, { char: { ...CHAR_DEFAULTS, fontSize: 20, ...char }, ...extra });
const gradient = (type: 'linear' | 'radial', extra: object = {}): GradientPaint => ({
  type,
  angle: 0,
  stops: [
    { offset: 0, color: '#ffd43b' },
    { offset: 0.6, color: '#e03131', midpoint: 0.3 },
    { offset: 1, color: '#1c3d8f', opacity: 0.5 },
  ],
  ...extra,
});

beforeAll(async () => {
  for (const [address, weight] of [
    [interUrl, '400'],
    [interBoldUrl, '700'],
  ])
    document.fonts.add(await new FontFace('Inter', `url(${address})`, { weight }).load());
  resetTextCaches();
});

afterEach(() => {
  drawHooks.opacityMask = undefined;
});

test('fills and strokes', async () => {
  const wide = { fill: YELLOW, stroke: BLUE, strokeWidth: 8 };
  const open = [...lineAnchors(10, 60, 30, 75), ...lineAnchors(50, 60, 50, 60)].slice(0, 3);
  const join = { fill: null, stroke: BLACK, strokeWidth: 6 };
  const move = (anchors: Anchor[], dx: number) =>
    anchors.map(a => ({ ...a, x: a.x + dx, ix: a.ix + dx, ox: a.ox + dx }));
  await expectPicture('fills-and-strokes', [
    box(10, 10, 30, 30, { ...wide, strokeAlign: 'inside' }),
    box(55, 10, 30, 30, wide),
    box(100, 10, 30, 30, { ...wide, strokeAlign: 'outside' }),
    disc(158, 25, 14, { fill: RED, stroke: BLACK, strokeWidth: 8, opacity: 0.5 }),
    shape(open, join, false),
    shape(move(open, 55), { ...join, strokeCap: 'round', strokeJoin: 'round' }, false),
    shape(move(open, 110), { ...join, strokeCap: 'square', strokeJoin: 'bevel' }, false),
    shape(
      lineAnchors(10, 88, 100, 88),
      { stroke: GREEN, strokeWidth: 4, dash: [10, 5], dashOffset: 3 },
      false,
    ),
    shape(
      lineAnchors(10, 98, 100, 98),
      { stroke: GREEN, strokeWidth: 4, dash: [0, 7], strokeCap: 'round' },
      false,
    ),
    [
      createCompound([], { fill: RED, stroke: null }, { fillRule: 'evenodd' }),
      shape(starAnchors(130, 97, 18, 7)),
      shape(ellipseAnchors(121, 88, 18, 18)),
    ],
    box(155, 85, 18, 18, {
      fill: solid('#ff0000', 0.5),
      stroke: BLACK,
      dash: [4, 2],
      strokeAlign: 'outside',
      strokeWidth: 3,
    }),
  ]);
});

test('gradients', async () => {
  await expectPicture('gradients', [
    box(5, 5, 50, 30, { fill: gradient('linear') }),
    box(65, 5, 50, 30, { fill: gradient('linear', { angle: 45 }) }),
    box(125, 5, 50, 30, { fill: gradient('linear', { x1: 125, y1: 35, x2: 140, y2: 5 }) }),
    box(5, 45, 50, 30, { fill: gradient('radial') }),
    box(65, 45, 50, 30, { fill: gradient('radial', { aspect: 0.5, angle: 30 }) }),
    box(125, 45, 50, 30, { fill: gradient('radial', { focal: [0.6, 0.2], focalRadius: 0.1 }) }),
    box(10, 87, 40, 22, { stroke: gradient('linear'), strokeWidth: 8, fill: null }),
    words('Glow', 65, 107, { fill: gradient('linear', { angle: 90 }) }, { fontSize: 26, fontWeight: 700 }),
    shape(polygonAnchors(152, 98, 17, 6), {
      fill: gradient('radial', { x1: 145, y1: 92, x2: 165, y2: 105, aspect: 0.6 }),
    }),
  ]);
});

test('clip groups', async () => {
  const stripes = (x: number, y: number) =>
    Array.from({ length: 8 }, (_, i) => box(x + i * 7, y, 4, 55, { fill: i % 2 ? RED : BLUE }));
  const clip = { clip: true };
  await expectPicture('clip-groups', [
    group(clip, ...stripes(5, 3), disc(30, 28, 20, { fill: YELLOW, stroke: RED, strokeWidth: 4 })),
    group(clip, ...stripes(64, 3), words('Aa', 62, 45, {}, { fontSize: 44, fontWeight: 700 })),
    group(clip, ...stripes(122, 3), group({}, disc(135, 25, 12), box(145, 20, 25, 25))),
    group(
      { ...clip, opacity: 0.5 },
      ...stripes(5, 62),
      group(clip, box(5, 75, 55, 30, { fill: YELLOW }), disc(30, 92, 12)),
      shape(starAnchors(30, 90, 28, 14)),
    ),
    group(clip, ...stripes(64, 62), [
      createCompound([], {}, { fillRule: 'evenodd' }),
      shape(ellipseAnchors(66, 66, 46, 46)),
      shape(ellipseAnchors(78, 78, 22, 22)),
    ]),
    group(
      { ...clip, knockout: true },
      ...stripes(122, 62),
      disc(145, 90, 22, { fill: GREEN, opacity: 0.4 }),
      box(125, 66, 45, 45),
    ),
  ]);
});

test('opacity of groups, isolation and knockout', async () => {
  const pair = (x: number, y: number) => [
    disc(x + 18, y + 20, 14, { fill: RED }),
    disc(x + 32, y + 28, 14, { fill: BLUE, opacity: 0.3, stroke: BLACK, strokeWidth: 3 }),
  ];
  await expectPicture('opacity-and-knockout', [
    box(0, 25, WIDTH, 10, { fill: YELLOW }),
    box(0, 85, WIDTH, 10, { fill: YELLOW }),
    ...pair(5, 5),
    group({ opacity: 0.5 }, disc(78, 25, 14, { fill: RED }), disc(92, 33, 14, { fill: BLUE })),
    group({ knockout: true }, ...pair(120, 5)),
    group({ knockout: true, opacity: 0.6 }, ...pair(5, 65)),
    group(
      { isolate: true },
      disc(78, 85, 14, { fill: RED }),
      disc(92, 93, 14, { fill: GREEN, blendMode: 'multiply' }),
    ),
    disc(138, 85, 14, { fill: RED }),
    disc(152, 93, 14, { fill: GREEN, blendMode: 'multiply' }),
  ]);
});

test('opacity masks', async () => {
  // What the transparency feature installs, in its simplest form: light makes visible, dark hides.
  drawHooks.opacityMask = (layer, rect, matrix, doc, node, options) => {
    const mask = document.createElement('canvas');
    mask.width = rect.w;
    mask.height = rect.h;
    const context = mask.getContext('2d')!;
    context.fillRect(0, 0, rect.w, rect.h);
    const [a, b, c, d, e, f] = matrix;
    context.setTransform(a, b, c, d, e - rect.x, f - rect.y);
    for (const art of node.opacityMask!.art.nodes) drawNode(context, doc, art, options);
    const pixels = context.getImageData(0, 0, rect.w, rect.h);
    const { data } = pixels;
    for (let i = 0; i < data.length; i += 4)
      data[i + 3] = 0.2126 * data[i] + 0.7152 * data[i + 1] + 0.0722 * data[i + 2];
    context.putImageData(pixels, 0, 0);
    layer.context.resetTransform();
    layer.context.globalCompositeOperation = 'destination-in';
    layer.context.drawImage(mask, 0, 0);
  };
  const fade: Paint = {
    type: 'linear',
    angle: 0,
    stops: [
      { offset: 0, color: '#ffffff' },
      { offset: 1, color: '#000000' },
    ],
  };
  const masked = (art: PathNode, extra: object = {}) => ({
    opacityMask: { art: { root: art.id, nodes: [art] }, transform: [1, 0, 0, 1, 0, 0] as const, ...extra },
  });
  await expectPicture('opacity-masks', [
    box(0, 50, WIDTH, 20, { fill: YELLOW }),
    box(10, 10, 45, 100, {
      fill: RED,
      stroke: BLACK,
      ...masked(box(10, 10, 45, 100, { fill: fade })),
    } as Partial<PathNode>),
    group(
      masked(disc(92, 60, 25)) as Partial<GroupNode>,
      box(65, 10, 30, 100, { fill: BLUE }),
      box(90, 10, 30, 100, { fill: GREEN }),
    ),
    box(130, 10, 45, 100, {
      fill: RED,
      ...masked(disc(150, 60, 10), { disabled: true }),
    } as Partial<PathNode>),
  ]);
});

test('blend modes', async () => {
  const backdrop: GradientPaint = {
    type: 'linear',
    angle: 90,
    stops: [
      { offset: 0, color: '#1c3d8f' },
      { offset: 1, color: '#ffd43b' },
    ],
  };
  await expectPicture('blend-modes', [
    box(0, 0, WIDTH, 55, { fill: backdrop }),
    box(0, 62, WIDTH, 55, { fill: backdrop }),
    ...BLEND_MODES.map((blendMode, i) =>
      box(6 + (i % 8) * 22, i < 8 ? 8 : 70, 16, 39, { fill: solid('#c05080'), blendMode }),
    ),
  ]);
});

test('text', async () => {
  const bold = { fontWeight: 700 };
  const curve = ellipseAnchors(110, 60, 60, 60).slice(0, 3);
  await expectPicture('text', [
    words('Plain, kerned AVATAR', 5, 18, {}, { fontSize: 13 }),
    words('Underlined', 5, 38, { fill: BLUE }, { fontSize: 13, underline: true }),
    words('Struck', 90, 38, { fill: RED }, { fontSize: 13, strike: true }),
    words('Tracked', 5, 56, {}, { fontSize: 12, tracking: 200 }),
    words('Wide', 75, 56, {}, { fontSize: 12, horizontalScale: 180 }),
    words('Outlined', 5, 82, { fill: YELLOW, stroke: BLACK, strokeWidth: 0.75 }, { fontSize: 22, ...bold }),
    words('Turned', 10, 112, { transform: [0.97, -0.26, 0.26, 0.97, -28, 5] }, { fontSize: 14 }),
    words(
      'Mixed paints',
      60,
      112,
      {
        runs: [
          { len: 6, fill: GREEN },
          { len: 6, fill: RED, fontSize: 9 },
        ],
      },
      { fontSize: 14 },
    ),
    words('On a curve', 0, 0, { kind: 'path', pathAnchors: curve }, { fontSize: 12 }),
  ]);
});

test('text in frames', async () => {
  const story = 'Words fill a frame line by line, and spaces widen until both edges are straight.';
  const frame = (x: number, y: number, width: number, height: number, extra: Partial<TextNode> = {}) =>
    words(story, x, y, { kind: 'area', width, height, ...extra }, { fontSize: 8 });
  await expectPicture('area-text', [
    frame(5, 5, 80, 60, { para: { ...TEXT_PARA_DEFAULTS, align: 'justify' } }),
    frame(95, 5, 80, 60, { para: { ...TEXT_PARA_DEFAULTS, align: 'center' }, fill: gradient('linear') }),
    frame(5, 70, 60, 45, {
      areaPath: ellipseAnchors(5, 68, 75, 50),
      para: { ...TEXT_PARA_DEFAULTS, align: 'center' },
    }),
    words('DOWN', 120, 62, { vertical: true }, { fontSize: 10 }),
    words(
      'One\tTwo\tThree\n1\t2\t3',
      90,
      108,
      {
        para: { ...TEXT_PARA_DEFAULTS, tabs: [{ pos: 35 }, { pos: 85, align: 'right', leader: '.' }] },
      },
      { fontSize: 8, underline: true },
    ),
  ]);
});

test('images', async () => {
  await expectPicture('images', [
    createImage('photo', 60, 40, [1, 0, 0, 1, 10, 10]),
    createImage('photo', 60, 40, [0.8, 0.4, -0.4, 0.8, 110, 10]),
    createImage('photo', 60, 40, [1, 0, 0, 1, 10, 65], { opacity: 0.4 }),
    group({ clip: true }, createImage('photo', 60, 40, [1, 0, 0, 1, 90, 70]), disc(120, 90, 18)),
  ]);
});

test('shadows, glows and blurs', async () => {
  const shadow = {
    type: 'dropShadow',
    mode: 'multiply',
    opacity: 0.75,
    x: 5,
    y: 5,
    blur: 3,
    color: '#000000',
  };
  const at = (i: number, effects: Effect[], extra: Partial<PathNode> = {}) =>
    box(10 + (i % 4) * 43, 12 + Math.floor(i / 4) * 55, 26, 26, {
      fill: YELLOW,
      stroke: RED,
      strokeWidth: 2,
      effects,
      ...extra,
    });
  await expectPicture('effects', [
    box(0, 20, WIDTH, 6, { fill: BLUE }),
    at(0, [shadow]),
    at(1, [
      { ...shadow, color: '#e03131' },
      { ...shadow, x: -5, y: -5, blur: 0, color: '#2f9e44' },
    ]),
    at(2, [{ type: 'outerGlow', mode: 'normal', opacity: 1, blur: 4, color: '#e03131' }]),
    at(3, [{ ...shadow, shadowFrom: 'darkness', darkness: 0.3 }]),
    at(4, [{ type: 'innerGlow', mode: 'normal', opacity: 1, blur: 3, color: '#1c7ed6' }]),
    at(5, [{ type: 'innerGlow', mode: 'normal', opacity: 1, blur: 3, color: '#1c7ed6', source: 'center' }]),
    at(6, [{ type: 'blur', radius: 2 }, shadow]),
    at(7, [{ type: 'feather', radius: 5 }]),
  ]);
});

test('appearance stacks and live corners', async () => {
  const corners = roundedRectAnchors(10, 10, 45, 40).map((anchor, i) => ({
    ...anchor,
    corner: { r: 12, type: (['round', 'inverted', 'chamfer', 'round'] as const)[i] },
  }));
  await expectPicture('appearance', [
    shape(corners, { fill: GREEN, stroke: BLACK, strokeWidth: 3 }),
    box(75, 15, 35, 30, {
      fill: YELLOW,
      stroke: BLACK,
      appearance: [
        { type: 'stroke', stroke: RED, strokeWidth: 12, strokeJoin: 'round' },
        { type: 'fill', base: true },
        { type: 'stroke', base: true },
      ],
    }),
    group(
      { appearance: [{ type: 'contents' }, { type: 'stroke', stroke: BLUE, strokeWidth: 3, opacity: 0.6 }] },
      disc(140, 30, 14, { fill: RED }),
      disc(155, 30, 14, { fill: YELLOW }),
    ),
    words(
      'Stack',
      10,
      100,
      {
        appearance: [
          { type: 'stroke', stroke: BLUE, strokeWidth: 5, strokeJoin: 'round' },
          { type: 'contents' },
        ],
        fill: YELLOW,
      },
      { fontSize: 40, fontWeight: 700 },
    ),
  ]);
});

test('outline mode', async () => {
  await expectPicture(
    'outlines',
    [
      rectPath('r', 10, 10, 40, 30, {
        fill: RED,
        stroke: BLACK,
        strokeWidth: 10,
        effects: [{ type: 'blur', radius: 5 }],
      }),
      group({ opacity: 0.3, clip: true }, box(60, 10, 60, 40, { fill: BLUE }), disc(90, 30, 15)),
      createImage('photo', 40, 30, [1, 0, 0, 1, 130, 10]),
      words('Outline', 10, 100, { fill: RED }, { fontSize: 36 }),
    ],
    { outline: true },
  );
});

/** A small picture with a sky, a sun and a hill. */
function photograph(): string {
  const canvas = document.createElement('canvas');
  canvas.width = 120;
  canvas.height = 80;
  const context = canvas.getContext('2d')!;
  const fill = (color: string, draw: () => void) => {
    context.beginPath();
    context.fillStyle = color;
    draw();
    context.fill();
  };
  fill('#74c0fc', () => context.rect(0, 0, 120, 80));
  fill('#ffd43b', () => context.arc(90, 22, 12, 0, 7));
  fill('#2f9e44', () => context.ellipse(50, 90, 90, 40, 0, 0, 7));
  return canvas.toDataURL();
}

function imagesDecoded(doc: Document): Promise<void> {
  if (decodedImage(doc, 'photo')) return Promise.resolve();
  return new Promise(resolve => {
    const end = imageLoadHook.on('ready', () => {
      end();
      resolve();
    });
  });
}
