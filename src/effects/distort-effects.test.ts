import { afterEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { transformNodes } from '../core/bounds/transform-nodes';
import { createCompound, createPath } from '../core/document/create-node';
import type { Effect, PathNode } from '../core/document/node';
import type { Paint } from '../core/document/paint-types';
import type { PaintedSubpath } from '../core/document/styled-outlines';
import { makeAnchor, signedArea, subpathsBounds, transformAnchors } from '../core/geometry/curves';
import { rotateMatrix } from '../core/geometry/matrix';
import { generationHooks, generationLimit } from '../core/live/generation-count';
import { effectSubpaths, groupSubpathsByPaint, pathEffectOutset } from '../core/live/path-effects';
import './distort-effects';
import { describeEffect, makeEffect } from '../core/live/effect-types';
import { hashNoise } from '../engines/distortion/noise';

/**
 * Returns the outlines of a black rectangle (100 × 50 points at the origin) or another path after the
 * effects.
 */
function drawn(effects: Effect | Effect[], path: Partial<PathNode> = {}): PaintedSubpath[] {
  const doc = drawing(rectPath('a', 0, 0, 100, 50, { effects: [effects].flat(), ...path }));
  return effectSubpaths(doc, doc.get('a')!);
}

const effect = (type: string, params: object = {}) => makeEffect(type, { ...params })!;
const places = ({ anchors }: PaintedSubpath) => anchors.map(({ x, y }) => [x, y]);
const isCorner = ({ x, y, ix, iy, ox, oy }: PathNode['anchors'][number]) =>
  x === ix && x === ox && y === iy && y === oy;

afterEach(() => {
  generationLimit.anchors = 1_000_000;
  generationHooks.exceeded = null;
});

it('gives the same noise for the same seed on every machine', () => {
  expect(hashNoise(1, 2, 3)).toBeCloseTo(-0.233746, 6);
  expect(hashNoise(1, 2, 3)).toBe((1645517886 / 2 ** 32) * 2 - 1);
});

describe('records', () => {
  it('mends parameters and says in words what an effect does', () => {
    expect(effect('transform', { origin: [0.3, 1], copies: 2.6 })).toMatchObject({
      origin: [0.5, 1],
      copies: 3,
    });
    expect(effect('freeDistort', { corners: [{ x: 50, y: 0 }, {}, {}, {}] }).corners).toEqual(
      effect('freeDistort').corners,
    );
    const pulled = [{ x: 50, y: -50 }, ...(effect('freeDistort').corners as object[]).slice(1)];
    expect(effect('freeDistort', { corners: pulled }).corners).toContainEqual({ x: 11, y: -10 });
    const texts = [
      effect('puckerBloat', { amount: -0.3 }),
      effect('puckerBloat', { amount: 0 }),
      effect('warp', { style: 'arcLower' }),
      effect('convertShape', { shape: 'ellipse' }),
      effect('cropMarks'),
    ].map(describeEffect);
    expect(texts).toEqual(['Pucker 30%', 'Bloat 0%', 'Warp: Arc Lower', 'Ellipse', 'Crop Marks']);
  });

  it('draws a seed for a new effect and keeps a given one', () => {
    for (const type of ['roughen', 'tweak', 'transform', 'scribble']) {
      expect(effect(type).seed).toBeGreaterThan(0);
      expect(effect(type, { seed: 7 }).seed).toBe(7);
    }
  });
});

describe('what effects do to a path', () => {
  it('is the same on an object that is enlarged with its effects', () => {
    const doc = drawing(rectPath('a', 0, 0, 100, 50, { effects: [effect('roughen', { seed: 7 })] }));
    const [small] = effectSubpaths(doc, doc.get('a')!);
    const double = [2, 0, 0, 2, 0, 0] as const;
    doc.transact('Scale', () => transformNodes(doc, ['a'], [...double], { scaleStrokes: true }));
    const [large] = effectSubpaths(doc, doc.get('a')!);
    expect(places(large)).toEqual(
      places({ ...small, anchors: transformAnchors(small.anchors, [...double]) }),
    );
  });

  it('bows its sides out or in with Pucker & Bloat', () => {
    const [bloated] = drawn(effect('puckerBloat', { amount: 0.3 }));
    expect(places(bloated)).toEqual(places(drawn([])[0]));
    expect(subpathsBounds([bloated])!.w).toBeGreaterThan(110);
    const [puckered] = drawn(effect('puckerBloat', { amount: -0.3 }));
    expect(Math.abs(signedArea(puckered.anchors))).toBeLessThan(5000);
  });

  it('adds and moves anchors with Roughen, always alike for one seed', () => {
    const roughen = (params: object, path = {}) => drawn(effect('roughen', { seed: 5, ...params }), path)[0];
    expect(roughen({ detail: 0 }).anchors).toHaveLength(4);
    const line = { anchors: [makeAnchor(0, 0), makeAnchor(72, 0)], closed: false };
    const rough = roughen({ detail: 100, size: 2, relative: false }, line);
    expect(rough.anchors).toHaveLength(102);
    expect(rough.anchors[51]).toMatchObject({ x: 36 + (72 / 101) * 0.5 + hashNoise(5, 0, 51, 1) * 2 });
    expect(
      roughen({ detail: 100 }, { anchors: [makeAnchor(0, 0), makeAnchor(7200, 0)], closed: false }).anchors,
    ).toHaveLength(402);
    expect(rough).toEqual(roughen({ detail: 100, size: 2, relative: false }, line));
  });

  it('moves anchors by turns across the path with Zig Zag', () => {
    const line = {
      anchors: [makeAnchor(0, 0), makeAnchor(10, 0, 10, 0, 20, 0), makeAnchor(50, 0)],
      closed: false,
    };
    const [jagged] = drawn(effect('zigzag', { size: 3, ridges: 1 }), line);
    expect(places(jagged).map(([, y]) => y)).toEqual([3, -3, 3, -3, 3]);
    expect(jagged.anchors[1].x).toBeCloseTo(5);
    expect(jagged.anchors[3].x).toBeCloseTo(30, 0);
    expect(jagged.anchors.every(isCorner)).toBe(true);
    const [smooth] = drawn(effect('zigzag', { size: 3, ridges: 0, smooth: true }), line);
    expect(smooth.anchors[0]).toMatchObject({ x: 0, ix: 0, ox: 4 });
    expect(smooth.anchors[1]).toMatchObject({ x: 10, ix: 0, ox: 20 });
  });

  it('moves what is asked for with Tweak', () => {
    const only = { anchors: false, inHandles: false, outHandles: false, seed: 3 };
    const [handles] = drawn(effect('tweak', { ...only, inHandles: true }));
    expect(places(handles)).toEqual(places(drawn([])[0]));
    expect(handles.anchors.every(a => a.ox === a.x && a.ix !== a.x)).toBe(true);
    const [moved] = drawn(effect('tweak', { ...only, anchors: true, h: 5, v: 0, relative: false }));
    expect(moved.anchors.every(isCorner)).toBe(true);
    expect(moved.anchors.every(({ x, y }, i) => y === (i < 2 ? 0 : 50) && Math.abs(x % 100) > 0)).toBe(true);
    expect(drawn(effect('tweak', only))).toEqual(drawn([]));
  });

  it('moves the object itself with Transform, or keeps it and adds copies', () => {
    const step = { moveH: 10, scaleH: 2, scaleV: 2, origin: [0, 0], scaleStrokes: true };
    const stroked = { stroke: { type: 'solid', color: '#000000' }, strokeWidth: 3 } as const;
    const [itself] = drawn(effect('transform', step), stroked);
    expect(subpathsBounds([itself])).toEqual({ x: 10, y: 0, w: 200, h: 100 });
    expect(itself.paint).toEqual({ strokeWidth: 6 });
    const [source, first, second, ...none] = drawn(effect('transform', { ...step, copies: 2 }), stroked);
    expect(none).toEqual([]);
    expect(source.paint).toBeUndefined();
    expect(subpathsBounds([first])).toEqual({ x: 10, y: 0, w: 200, h: 100 });
    expect(subpathsBounds([second])).toEqual({ x: 30, y: 0, w: 400, h: 200 });
    expect(second.paint).toEqual({ strokeWidth: 12 });
    // Later copies are on top, and gradients move with them.
    const fill = { type: 'linear', angle: 0, stops: [] } as unknown as Paint;
    const parts = groupSubpathsByPaint({ fill }, drawn(effect('transform', { moveH: 10, copies: 2 })));
    expect(parts!.slice(1).map(({ style }) => style.fill)).toMatchObject([{ x1: 10 }, { x1: 20 }]);
    const turnedParts = groupSubpathsByPaint(
      { fill },
      drawn(effect('transform', { moveH: 10, copies: 1 }), { frameAngle: 90 }),
    );
    expect(turnedParts![1].style.fill).toMatchObject({ x1: expect.closeTo(0), y1: expect.closeTo(35) });
    // Positive angles rotate counterclockwise, and mirrored paths keep their direction.
    const [turned] = drawn(effect('transform', { angle: 90, origin: [0, 0], reflectX: true }));
    expect(subpathsBounds([turned])).toEqual({ x: 0, y: 0, w: 50, h: 100 });
    expect(signedArea(turned.anchors)).toBeCloseTo(5000);
  });

  it('turns with it', () => {
    const bent = effect('warp', { style: 'arc', bend: 0.5 });
    const matrix = rotateMatrix(30, 7, 9);
    const doc = drawing(rectPath('a', 0, 0, 100, 50, { effects: [bent] }));
    doc.transact('Rotate', () => transformNodes(doc, ['a'], matrix));
    const [upright] = drawn(bent);
    const expected = places({ ...upright, anchors: transformAnchors(upright.anchors, matrix) });
    const [turned] = effectSubpaths(doc, doc.get('a')!);
    expect(places(turned)).toEqual(expected.map(place => place.map(value => expect.closeTo(value, 6))));
  });

  it('replaces it by a shape around its middle', () => {
    const bounds = (params: object) => subpathsBounds(drawn(effect('convertShape', params)));
    expect(bounds({})).toEqual({ x: -18, y: -18, w: 136, h: 86 });
    expect(bounds({ shape: 'ellipse', sizeMode: 'absolute', width: 20, height: 10 })).toEqual({
      x: 40,
      y: 20,
      w: 20,
      h: 10,
    });
    expect(bounds({ sizeMode: 'absolute', width: 0, height: 0 })).toEqual({ x: 50, y: 25, w: 0, h: 0 });
  });

  it('adds eight marks around it', () => {
    const [outline, ...marks] = drawn(effect('cropMarks'));
    expect(outline).toEqual(drawn([])[0]);
    expect(marks).toHaveLength(8);
    expect(places(marks[0])).toEqual([
      [-27, 0],
      [-9, 0],
    ]);
    expect(places(marks[5])).toEqual([
      [100, 59],
      [100, 77],
    ]);
    expect(subpathsBounds(marks)).toEqual({ x: -27, y: -27, w: 154, h: 104 });
    expect(
      pathEffectOutset(createPath([], true, { effects: [effect('cropMarks')] }), { x: 0, y: 0, w: 1, h: 1 }),
    ).toBe(0.15);
  });

  it('leaves out what would come to too many anchors, and says so', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const exceeded = vi.fn();
    generationHooks.exceeded = exceeded;
    const copies = effect('transform', { copies: 1000 });
    expect(drawn([copies, copies, copies])).toHaveLength(1001);
    expect(exceeded).toHaveBeenCalled();
    vi.restoreAllMocks();
  });
});

describe('Scribble', () => {
  const fine = {
    angle: 0,
    overlap: 0,
    overlapVar: 0,
    curviness: 0,
    curvinessVar: 0,
    spacing: 10,
    spacingVar: 0,
  };
  const strokesOf = (subpaths: PaintedSubpath[]) => subpaths.filter(({ closed }) => !closed);

  it('runs to and fro across the shape in one stroke, below its outline', () => {
    const [stroke, shape, ...none] = drawn(effect('scribble', { ...fine, lineWidth: 2 }));
    expect(none).toEqual([]);
    expect(places(stroke)).toEqual([
      [0, 5],
      [100, 15],
      [0, 25],
      [100, 35],
      [0, 45],
    ]);
    expect(stroke.paint).toMatchObject({ fill: null, stroke: 'fill', strokeWidth: 2 });
    expect(shape.paint).toEqual({ fill: null });
    const [upright] = drawn(effect('scribble', { ...fine, angle: 90, curviness: 1 }));
    expect(places(upright).slice(0, 2)).toEqual([
      [5, 50],
      [15, 0],
    ]);
    expect(isCorner(upright.anchors[0])).toBe(true);
    expect(isCorner(upright.anchors[1])).toBe(false);
  });

  it.each(['evenodd', 'nonzero'] as const)('goes round holes with the fill rule %s', fillRule => {
    const hole = rectPath('hole', 40, 15, 20, 20);
    if (fillRule === 'nonzero') hole.anchors.reverse();
    const ring = createCompound([], {}, { id: 'ring', fillRule, effects: [effect('scribble', fine)] });
    const doc = drawing([ring, rectPath('outer', 0, 0, 100, 50), hole]);
    const strokes = strokesOf(effectSubpaths(doc, doc.get('ring')!));
    expect(strokes.map(places)).toEqual([
      [
        [0, 5],
        [40, 15],
        [0, 25],
        [100, 35],
        [0, 45],
      ],
      [
        [60, 15],
        [100, 25],
      ],
    ]);
  });

  it('reaches the end of a large shape with the lines that it may have', () => {
    const tall = { anchors: [makeAnchor(0, 0), makeAnchor(9, 0), makeAnchor(9, 9000), makeAnchor(0, 9000)] };
    const [stroke] = drawn(effect('scribble', { ...fine, spacing: 1 }), tall);
    expect(stroke.anchors).toHaveLength(3000);
    expect(stroke.anchors.at(-1)!.y).toBeCloseTo(8998.5);
  });

  it('drops what an overlap towards the inside leaves nothing of, and keeps to its seed', () => {
    const thin = { anchors: [makeAnchor(0, 0), makeAnchor(4, 0), makeAnchor(4, 8), makeAnchor(0, 8)] };
    expect(strokesOf(drawn(effect('scribble', { ...fine, overlap: -3 }), thin))).toEqual([]);
    const wild = effect('scribble', { seed: 11 });
    expect(drawn(wild)).toEqual(drawn({ ...wild }));
  });
});
