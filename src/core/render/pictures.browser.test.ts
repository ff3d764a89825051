import { afterEach, expect, test } from 'vitest';
import { documents } from '../../../test/documents/core';
import { canvasPicture, galleryDocument } from '../../../test/documents/gallery';
import {
  BLACK,
  BLUE,
  box,
  disc,
  GREEN,
  group,
  RED,
  WIDTH,
  words,
  YELLOW,
} from '../../../test/documents/parts';
import { type NestedNodes, rectPath } from '../../../test/fixtures/drawing';
import { comparePicture } from '../../../test/fixtures/pictures';
import { createImage } from '../document/create-node';
import type { GroupNode, Node, PathNode } from '../document/node';
import type { Paint } from '../document/paint-types';
import { drawHooks } from './draw-hooks';
import { drawNode } from './draw-node';
import type { DrawOptions } from './draw-options';

const pictures = import.meta.glob<string>('./pictures/*.png', {
  eager: true,
  query: '?url',
  import: 'default',
});

/** Draws a document at 200 % and compares it with the reference picture. */
async function expectPicture(name: string, nodes: (Node | NestedNodes)[], options?: DrawOptions) {
  const canvas = canvasPicture(await galleryDocument(nodes), options);
  expect(await comparePicture(canvas, 'src/core/render/pictures', name, pictures)).toBe('');
}

afterEach(() => {
  drawHooks.opacityMask = undefined;
});

test.each(Object.entries(documents))('%s', (name, nodes) => expectPicture(name, nodes()));

test('opacity masks', async () => {
  // A minimal version of the transparency feature's hook: light areas of the mask are visible, dark ones
  // hidden.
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
