/*
 * Checks in a real browser canvas that a gradient stroke covers the same pixels as a solid stroke
 * of the same shape. Each shape is drawn twice, once in plain black and once with the gradient,
 * and only the alpha channels are compared, so colors don't matter. The comparison runs at two
 * scales, and again after the gradient stroke has been expanded into ordinary artwork. The stroke
 * kinds and gradient support are installed once before all tests, because drawing depends on them.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { registerStrokeKinds } from '../../brushes/stroke-kinds';
import { createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import { ellipseAnchors, lineAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import { expandLiveNode } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { drawLayers } from '../../core/render/draw-node';
import type { App } from '../../shell/app/app';
import { installStrokeGradient } from './install-stroke-gradient';
import { installStrokeShapes } from './install-stroke-shapes';

const SIZE = 200;

/**
 * Both stops share one opacity, so the alpha of the stroke should be as even as that of a plain
 * color.
 */
const gradient = (strokeApply: 'along' | 'across', opacity: number): GradientPaint => ({
  type: 'linear',
  angle: 0,
  strokeApply,
  stops: [
    { offset: 0, color: '#e03131', opacity },
    { offset: 1, color: '#1c7ed6', opacity },
  ],
});

const wave: Anchor[] = [
  { x: 20, y: 60, ix: 20, iy: 60, ox: 60, oy: -40 },
  { x: 90, y: 60, ix: 60, iy: 160, ox: 120, oy: -40 },
  { x: 130, y: 130, ix: 190, iy: 60, ox: 130, oy: 130 },
];
/**
 * Each point becomes a line of zero length, of which only the first anchor is kept. The result is
 * one path with five corners.
 */
const zigzag = [
  [20, 20],
  [150, 40],
  [30, 60],
  [150, 120],
  [140, 30],
].flatMap(([x, y]) => lineAnchors(x, y, x, y).slice(0, 1));

const shapes: [name: string, anchors: Anchor[], closed: boolean, look: Partial<PathNode>][] = [
  ['a wave with round ends', wave, false, { strokeCap: 'round', strokeWidth: 18 }],
  ['a zigzag with points', zigzag, false, { strokeWidth: 12 }],
  ['a round zigzag', zigzag, false, { strokeJoin: 'round', strokeCap: 'square', strokeWidth: 16 }],
  [
    'a dashed ring, inside',
    ellipseAnchors(30, 30, 140, 100),
    true,
    { strokeWidth: 16, strokeAlign: 'inside', dash: [20, 10] },
  ],
  ['a box, outside', roundedRectAnchors(50, 50, 90, 70), true, { strokeWidth: 20, strokeAlign: 'outside' }],
  ['an arrow', wave, false, { strokeWidth: 6, arrowEnd: { shape: 'triangle', align: 'end' } }],
  [
    'a line that swells and thins out',
    wave,
    false,
    {
      strokeWidth: 18,
      widthProfile: [
        { t: 0, l: 0.2, r: 1.2 },
        { t: 1, l: 1.2, r: 0.2 },
      ],
    },
  ],
  ['a ring at the end', wave, false, { strokeWidth: 6, arrowEnd: { shape: 'circle-open', align: 'end' } }],
];

/**
 * Returns one alpha value per pixel by keeping each fourth byte of the RGBA data. At scale 1 that
 * is 200 × 200 = 40,000 values, and at 0.25 it is 50 × 50 = 2,500.
 */
function alphas(doc: Document, scale = 1): Uint8ClampedArray {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIZE * scale;
  const context = canvas.getContext('2d')!;
  context.scale(scale, scale);
  drawLayers(context, doc, { scale, strict: true });
  return context.getImageData(0, 0, canvas.width, canvas.height).data.filter((_, i) => i % 4 === 3);
}

/** By how much the strongest differing pixel differs, and how many do so visibly. */
function difference(a: Uint8ClampedArray, b: Uint8ClampedArray): { most: number; visible: number } {
  // Both arrays must come from the same scale, since pixels are paired by index. Mapping a clamped
  // byte array gives another one, which is enough for absolute differences from 0 to 255.
  const differences = a.map((alpha, i) => Math.abs(alpha - b[i]));
  return { most: Math.max(...differences), visible: differences.filter(each => each > 30).length };
}

beforeAll(() => {
  installStrokeShapes({ own: () => {} } as unknown as App);
  installStrokeGradient();
  registerStrokeKinds();
});

describe('a gradient along or across a stroke covers what a plain color covers, also when expanded', () => {
  test.each(shapes)('%s', async (_name, anchors, closed, look) => {
    // `look` is spread after `fill: null`, so the drawing holds nothing but the stroke unless a
    // shape sets a fill.
    const path = createPath(anchors, closed, { fill: null, ...look }, { id: 'a' });
    for (const way of ['along', 'across'] as const) {
      // A plain arrowhead that lets things through shows its line.
      for (const opacity of look.arrowEnd ? [1] : [1, 0.5]) {
        const plain = drawing({ ...path, stroke: { type: 'solid', color: '#000000', opacity } } as Node);
        const colored = drawing({ ...path, stroke: gradient(way, opacity) } as Node);
        // Uses the unexpanded node, so it has to come before the expansion below changes
        // `colored`. No pixel may differ by 24 or more out of 255.
        for (const scale of [1, 0.25])
          expect(difference(alphas(plain, scale), alphas(colored, scale)).most).toBeLessThan(24);
        // The generated artwork may not be ready on the first call, so this polls until its first
        // item is a clip group. Expanding earlier could work from an unfinished result.
        await vi.waitFor(() =>
          expect(generateLive(colored, colored.get('a')).items[0]).toMatchObject({ clip: true }),
        );
        // Here single pixels may differ strongly, but fewer than 600 of the 40,000, or 1.5 %, may
        // differ by more than 30.
        colored.transact('Expand', () => expandLiveNode(colored, 'a'));
        // Clipped edges are rounded otherwise than drawn ones.
        expect(difference(alphas(plain), alphas(colored)).visible).toBeLessThan(600);
      }
    }
  });
});
