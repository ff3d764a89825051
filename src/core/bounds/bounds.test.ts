import fc from 'fast-check';
import { describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createCompound, createGroup, createImage, createPath } from '../document/create-node';
import { Document } from '../document/document';
import type { Effect, Node, StyleFields } from '../document/node';
import { makeAnchor } from '../geometry/curves';
import { rotateMatrix } from '../geometry/matrix';
import { ellipseAnchors, roundedRectAnchors } from '../geometry/shapes';
import type { Anchor } from '../geometry/types';
import { registerLiveKind } from '../live/live-kinds';
import { registerPathEffect } from '../live/path-effect-registry';
import { frameAngleOf } from './frame-angle';
import { rotatedFrameBounds, selectionFrameBounds } from './frame-bounds';
import { filteredBounds, geometricBounds, idsBounds, sharedBounds, visualBounds } from './node-bounds';
import { effectMargin, effectMarginProviders } from './outsets';
import {
  angleThroughMatrix,
  frameMatrix,
  fromFramePoint,
  normalizeAngle,
  rectsIntersect,
  toFramePoint,
} from './rects';
import { transformNodes } from './transform-nodes';

const black = { type: 'solid', color: '#000000' } as const;
const stroked = { stroke: black, strokeWidth: 2 } as const;

describe('strokes', () => {
  const measured = (anchors: Anchor[], closed: boolean, style: Partial<StyleFields>) => {
    const doc = drawing(createPath(anchors, closed, { ...stroked, fill: null, ...style }, { id: 'a' }));
    const { x, y, w, h } = visualBounds(doc, doc.get('a'))!;
    return [x, y, x + w, y + h].map(value => expect.closeTo(value, 3));
  };
  const square = roundedRectAnchors(0, 0, 10, 10);
  const diamond = [makeAnchor(0, -10), makeAnchor(10, 0), makeAnchor(0, 10), makeAnchor(-10, 0)];
  const spike = [makeAnchor(0, 0), makeAnchor(20, 2), makeAnchor(0, 4)];
  const diagonal = [makeAnchor(0, 0), makeAnchor(10, 10)];
  const returning = [makeAnchor(30, 30), makeAnchor(99, 150)];
  const [half, whole] = [Math.SQRT1_2, Math.SQRT2];

  it.each([
    ['on a square', square, true, {}, [-1, -1, 11, 11]],
    ['inside', square, true, { strokeAlign: 'inside' }, [0, 0, 10, 10]],
    ['outside', square, true, { strokeAlign: 'outside' }, [-2, -2, 12, 12]],
    ['with pointed corners', diamond, true, {}, [-10 - whole, -10 - whole, 10 + whole, 10 + whole]],
    ['with round corners', diamond, true, { strokeJoin: 'round' }, [-11, -11, 11, 11]],
    [
      'with cut corners',
      diamond,
      true,
      { strokeJoin: 'bevel' },
      [-10 - half, -10 - half, 10 + half, 10 + half],
    ],
    ['around an ellipse', ellipseAnchors(0, 0, 20, 10), true, {}, [-1, -1, 21, 11]],
    ['beyond the miter limit', spike, false, { miterLimit: 4 }, [-0.0995, -0.995, 20.0995, 4.995]],
    ['with plain ends', diagonal, false, {}, [-half, -half, 10 + half, 10 + half]],
    ['on a slanted line', [makeAnchor(1.3, 0), makeAnchor(31.3, 40)], false, {}, [0.5, -0.6, 32.1, 40.6]],
    ['with round ends', diagonal, false, { strokeCap: 'round' }, [-1, -1, 11, 11]],
    ['on a line there and back', returning, true, { strokeJoin: 'round' }, [29, 29, 100, 151]],
    ['as a dot', [makeAnchor(5, 5), makeAnchor(5, 5)], false, { strokeCap: 'round' }, [4, 4, 6, 6]],
    ['with square ends', diagonal, false, { strokeCap: 'square' }, [-whole, -whole, 10 + whole, 10 + whole]],
  ] as [string, Anchor[], boolean, Partial<StyleFields>, number[]][])(
    'are measured as they are drawn: %s',
    (_, anchors, closed, style, expected) => {
      expect(expected).toEqual(measured(anchors, closed, style));
    },
  );
});

describe('outsets', () => {
  it('take the farthest shadow or glow around what filters have made larger', () => {
    const margin = (...effects: Effect[]) => effectMargin(rectPath('a', 0, 0, 1, 1, { effects }));
    expect(margin({ type: 'dropShadow', x: 3, y: 4, blur: 2 })).toBe(9);
    expect(margin({ type: 'outerGlow' }, { type: 'blur', radius: 100, hidden: true })).toBe(15);
    effectMarginProviders.set('far', () => 40);
    expect(margin({ type: 'far' }, { type: 'outerGlow' }, { type: 'far' })).toBe(95);
    effectMarginProviders.delete('far');
  });
});

describe('bounds', () => {
  it('of a clip group are those of its clipping path, whatever it clips, with its stroke and the effects of the group', () => {
    const clip = createGroup([], { id: 'g', clip: true, effects: [{ type: 'outerGlow', blur: 1 }] });
    const doc = drawing([clip, rectPath('big', -500, 0, 900, 900), rectPath('path', 5, 5, 10, 10, stroked)]);
    expect(geometricBounds(doc, doc.get('g'))).toEqual({ x: 5, y: 5, w: 10, h: 10 });
    expect(visualBounds(doc, doc.get('g'))).toEqual({ x: 1, y: 1, w: 18, h: 18 });
  });

  it('of what a clip group paints reach to its clipping path, also where a stack of that paints nothing', () => {
    const clip = rectPath('path', 5, 5, 10, 10, {
      fill: null,
      stroke: null,
      appearance: [{ type: 'fill', base: true, opacity: 0.5 }],
    });
    const doc = drawing([createGroup([], { id: 'g', clip: true }), rectPath('big', -500, 0, 900, 900), clip]);
    expect(sharedBounds(doc, doc.get('g'), 'painted')).toMatchObject({ x: 5, y: 5, w: 10, h: 10 });
  });

  it('for filters hold what effects have bent, in a group, under its stack of paints and in a layer', () => {
    registerPathEffect('longer', {
      apply: () => [{ anchors: roundedRectAnchors(0, -10, 10, 30), closed: true }],
    });
    const bent = rectPath('a', 0, 0, 10, 10, { effects: [{ type: 'longer' }] });
    const stack = [{ type: 'contents' }, { type: 'stroke', stroke: black, strokeWidth: 2 }] as const;
    for (const more of [{}, { appearance: [...stack] }]) {
      const doc = drawing([createGroup([], { id: 'g', ...more }), bent]);
      for (const id of ['g', 'layer'])
        expect(filteredBounds(doc, doc.get(id)!)).toEqual({ x: 0, y: -10, w: 10, h: 30 });
    }
    // Such an effect, for example of a graphic style, leaves pictures as they are.
    const picture = drawing(createImage('', 10, 20, [1, 0, 0, 1, 0, 0], { effects: bent.effects }));
    expect(filteredBounds(picture, picture.get('layer')!)).toEqual({ x: 0, y: 0, w: 10, h: 20 });
  });

  it('count hidden members of a compound path, but not of a group', () => {
    const members = [rectPath('m', 0, 0, 10, 10), rectPath('n', 90, 0, 10, 10, { hidden: true })];
    const group = drawing([createGroup([], { id: 'g' }), ...members]);
    expect(geometricBounds(group, group.get('g'))!.w).toBe(10);
    const compound = drawing([createCompound([], { stroke: null }, { id: 'c' }), ...members]);
    expect(visualBounds(compound, compound.get('c'))!.w).toBe(100);
  });

  it('follow every change below a container, and belong to the caller', () => {
    const doc = drawing([createGroup([], { id: 'g' }), rectPath('a', 0, 0, 10, 10)]);
    geometricBounds(doc, doc.get('layer'))!.w = 99;
    expect(geometricBounds(doc, doc.get('layer'))!.w).toBe(10);
    doc.transact('Move', () => transformNodes(doc, ['a'], [1, 0, 0, 1, 5, 0]));
    expect(geometricBounds(doc, doc.get('layer'))).toEqual({ x: 5, y: 0, w: 10, h: 10 });
  });

  it('of a crowded layer are the same as if all was measured anew, whatever has changed', () => {
    const edit = fc.record({ kind: fc.nat(5), pick: fc.nat(1999), to: fc.nat(1999), by: fc.integer() });
    fc.assert(
      fc.property(fc.array(fc.array(edit, { maxLength: 12 }), { maxLength: 12 }), steps => {
        const group = createGroup(['inner'], { id: 'group' });
        const many = Array.from({ length: 1400 }, (_, i) => rectPath(`p${i}`, i, i % 90, 5, 5));
        const doc = drawing(...many, group);
        doc.nodes.set('inner', { ...rectPath('inner', 50, 50, 5, 5), parent: 'group' } as Node);
        const ids = () => doc.get('layer')!.children!;
        for (const edits of steps) {
          doc.transact('Edit', () => {
            for (const { kind, pick, to, by } of edits) {
              const id = kind === 0 ? 'inner' : ids()[pick % ids().length];
              if (kind < 3) transformNodes(doc, [id], [1, 0, 0, 1, by % 3000, pick]);
              else if (kind === 3) doc.update(id, { hidden: !doc.get(id)!.hidden });
              else if (kind === 4) doc.move(id, 'layer', to);
              else doc.remove(id);
            }
          });
          const anew = Document.fromJSON(doc.toJSON());
          for (const kind of ['geometric', 'visual'] as const)
            expect(sharedBounds(doc, doc.get('layer'), kind)).toEqual(
              sharedBounds(anew, anew.get('layer'), kind),
            );
        }
      }),
      { numRuns: 30 },
    );
  });

  it('leave out damaged records with one warning and go on', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const broken = { ...rectPath('x', 0, 0, 1, 1), anchors: undefined } as unknown as Node;
    const lost = rectPath('y', Number.NaN, 0, 1, 1);
    const doc = drawing(broken, lost, rectPath('a', 0, 0, 10, 10));
    expect(visualBounds(doc, doc.get('layer'))!.w).toBe(10);
    expect(sharedBounds(doc, doc.get('x'), 'visual')).toBeNull();
    expect(rotatedFrameBounds(doc, doc.get('layer'), 90)).toMatchObject({ w: expect.closeTo(10) });
    expect(warn).toHaveBeenCalledTimes(2);
    warn.mockRestore();
  });

  it('of nothing are null', () => {
    const doc = drawing();
    expect([idsBounds(doc, []), idsBounds(doc, ['gone']), geometricBounds(doc, undefined)]).toEqual([
      null,
      null,
      null,
    ]);
  });
});

describe('frames', () => {
  it('of turned objects keep their size, and stay upright when angles differ', () => {
    const doc = drawing(
      rectPath('a', 0, 0, 40, 20),
      createImage('', 30, 10, [1, 0, 0, 1, 100, 0], { id: 'i' }),
    );
    doc.transact('Rotate', () => {
      transformNodes(doc, ['a'], rotateMatrix(30, 7, 3));
      transformNodes(doc, ['i'], rotateMatrix(45, 7, 3));
    });
    expect(selectionFrameBounds(doc, ['a'])).toMatchObject({
      angle: 30,
      w: expect.closeTo(40),
      h: expect.closeTo(20),
    });
    expect(selectionFrameBounds(doc, ['i'])).toMatchObject({
      angle: 45,
      w: expect.closeTo(30),
      h: expect.closeTo(10),
    });
    expect(selectionFrameBounds(doc, ['a', 'i'])!.angle).toBe(0);
  });

  it('of an angle grow by strokes only when asked for what is painted', () => {
    const doc = drawing([
      createGroup([], { id: 'g' }),
      rectPath('a', 0, 0, 40, 20, { ...stroked, strokeJoin: 'round' }),
    ]);
    expect(rotatedFrameBounds(doc, doc.get('g'), 90)).toMatchObject({
      w: expect.closeTo(20),
      h: expect.closeTo(40),
    });
    expect(rotatedFrameBounds(doc, doc.get('g'), 90, true)!.w).toBeCloseTo(22);
  });

  it('of an angle hold what a repeat generates, too', () => {
    registerLiveKind('row', {
      generate: () => {
        const copy = rectPath('copy', 90, 0, 10, 10);
        return { items: ['a', copy.id], extra: new Map([[copy.id, copy]]) };
      },
    });
    const doc = drawing([createGroup([], { id: 'g', live: { kind: 'row' } }), rectPath('a', 0, 0, 10, 10)]);
    expect(rotatedFrameBounds(doc, doc.get('g'), 90)).toMatchObject({ h: expect.closeTo(100) });
  });

  it('come from the record, the transform or the live shape', () => {
    const shape = { kind: 'rect', cx: 0, cy: 0, w: 1, h: 1, angle: 200 } as const;
    const nodes: [Node | undefined, number][] = [
      [rectPath('a', 0, 0, 1, 1, { frameAngle: 370, shape }), 10],
      [rectPath('a', 0, 0, 1, 1, { shape }), -160],
      [createImage('', 1, 1, rotateMatrix(-30)), -30],
      [undefined, 0],
    ];
    for (const [node, angle] of nodes) expect(frameAngleOf(node)).toBe(angle);
  });

  it('map points and matrices', () => {
    const frame = { angle: 90 };
    expect(toFramePoint(frame, 0, 5)).toEqual({ x: 5, y: 0 });
    expect(fromFramePoint(frame, 5, 0)).toEqual({ x: 0, y: 5 });
    expect(frameMatrix(frame, [2, 0, 0, 1, 0, 0])).toEqual([1, 0, 0, 2, 0, 0]);
  });
});

describe('angles and rectangles', () => {
  it.each([
    [-180, 180],
    [540, 180],
    [270, -90],
    [-0, 0],
    [29.99999999, 30],
  ])('%d° is %d°', (given, angle) => {
    expect(normalizeAngle(given)).toBe(angle);
  });

  it('a mirrored direction is the one closer to upright', () => {
    expect(angleThroughMatrix(0, [-1, 0, 0, 1, 0, 0])).toBe(0);
    expect(angleThroughMatrix(30, [-1, 0, 0, 1, 0, 0])).toBe(-30);
    expect(angleThroughMatrix(30, [0, 0, 0, 0, 5, 5])).toBe(30);
  });

  it('rectangles that share an edge touch', () => {
    expect(rectsIntersect({ x: 0, y: 0, w: 5, h: 5 }, { x: 5, y: 0, w: 5, h: 5 })).toBe(true);
    expect(rectsIntersect({ x: 0, y: 0, w: 5, h: 5 }, { x: 5.1, y: 0, w: 5, h: 5 })).toBe(false);
  });
});
