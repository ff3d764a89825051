/*
 * Tests dimensions without an app: how lengths are written, where labels go, how dimensions follow
 * what they measure, and how saved ones are mended. The live kind and the hooks for transforming,
 * ending a step and copying are therefore registered here, once for all tests. Most tests build a
 * small document, change it in a transaction, so that the hooks can run, and then compare the
 * geometry with what it was. `dimensionGeometry` looks at the held objects, `dimensionLayout` only
 * at the dimension's own points.
 */
import { afterAll, describe, expect, it, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { transformedTogether } from '../../core/bounds/transform-hooks';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { ENLARGED } from '../../core/bounds/transform-options';
import { copyHooks } from '../../core/document/copy-subtrees';
import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import { stepEndings } from '../../core/document/step-endings';
import { makeAnchor, reverseAnchors } from '../../core/geometry/curves';
import { applyMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { registerLiveKind } from '../../core/live/live-kinds';
import { checkDimension } from './check-dimension';
import { createDimension } from './create-dimension';
import { dimensionLayout } from './dimension-layout';
import {
  attachToCopies,
  type DimensionNode,
  dimensionStyle,
  isDimension,
  type StoredStyle,
} from './dimension-record';
import { dimensionGeometry } from './held-points';
import { keepHolds, settleMovedDimensions } from './keep-holds';
import { transformDimension } from './transform-dimension';
import { formatDimensionLength, formatDimensionNumber } from './value-text';

registerLiveKind('dimension', {
  test: isDimension,
  // No artwork is needed, because the tests read geometry and text directly.
  generate: () => ({ items: [] }),
  transformParams: (node, ...how) => transformDimension(node as DimensionNode, ...how),
});
/**
 * Each `plug` returns a function that takes the hook out again, which `afterAll` calls.
 */
const unplug = [
  plug(transformedTogether, settleMovedDimensions),
  plug(stepEndings, keepHolds),
  plug(copyHooks, { links: [], detach: () => [], relink: attachToCopies }),
];
afterAll(() => {
  for (const out of unplug) out();
});

test.each<[number, StoredStyle, string, string]>([
  [1000, { units: 'ftin' }, 'pt', '1\' 1.89"'],
  [863.9, { units: 'ftin' }, 'pt', '1\' 0.00"'],
  [1000, { units: 'ftin', precision: 0 }, 'pt', '1\' 2"'],
  [72, { scale: { on: true } }, 'mm', '1.00 ft'],
  [6, { scale: { on: true } }, 'mm', '0.08 ft'],
  [72, { scale: { on: true, paper: 0 } }, 'mm', '0.08 ft'],
  [72, {}, 'mm', '25.40 mm'],
  [72, { showUnits: false }, 'furlong', '72.00'],
  [(0.885 - 1e-9) * (7200 / 2.54), { units: 'm' }, 'mm', '0.89 m'],
  [(0.885 + 1e-9) * (7200 / 2.54), { units: 'm' }, 'mm', '0.89 m'],
  [(12 + 5.125 - 1e-9) * 72, { units: 'ftin' }, 'mm', `1' 5.13"`],
])('%d points as %o in a document in %s read %s', (length, style, units, text) => {
  expect(formatDimensionLength(length, dimensionStyle(style), units)).toBe(text);
});

// Rounding −0.001 to two decimals would give −0.00; the sign has to go. Nine decimals are asked
// for and six are given.
test('numbers are never negative zeros, and have six decimals at most', () => {
  expect([formatDimensionNumber(-0.001), formatDimensionNumber(1, 9)]).toEqual(['0.00', '1.000000']);
});

describe('labels', () => {
  // The line is placed at the origin, where its first point is, so it runs through the measured
  // points themselves and distances from it are easy to compute.
  const line = (x: number, y: number, dim: StoredStyle) =>
    dimensionLayout(
      createDimension('linear', { p1: { x: 0, y: 0 }, p2: { x, y } }, { at: { x: 0, y: 0 }, dim }),
    );

  it.each([
    [0, 200],
    [100, 173],
    [50, 195],
  ])('that are level lie beside a steep line (%d, %d)', (x, y) => {
    const { label, dir } = line(x, y, { labelOrientation: 'horizontal' });
    // The cross product with the unit direction is the distance of the label's centre from the
    // line.
    const away = Math.abs(label.x * dir!.y - label.y * dir!.x);
    // Half the extent of the upright label box across the line. For a vertical line this is half
    // the width, so the centre must be further away than that for the box to clear the line.
    const reach = (Math.abs(dir!.y) * label.w + Math.abs(dir!.x) * label.h) / 2;
    expect(away).toBeGreaterThan(reach);
    // Along the line, the label stays at the middle.
    expect(label.x * dir!.x + label.y * dir!.y).toBeCloseTo(Math.hypot(x, y) / 2);
  });

  it('keep their place when the dimension is turned round', () => {
    const made = createDimension(
      'linear',
      { p1: { x: 0, y: 0 }, p2: { x: 200, y: 0 } },
      { orient: 'horizontal' },
    );
    const shifted = { ...made, labelShift: 60 };
    // Half a turn takes the far end from x = 200 to x = −200. The label sat at 100 + 60 = 160 and
    // must land at −160, so the shift has to keep pointing towards the same end.
    const turned = { ...shifted, ...transformDimension(shifted, [-1, 0, 0, -1, 0, 0]) } as DimensionNode;
    expect(dimensionLayout(shifted).label.x).toBeCloseTo(160);
    expect(dimensionLayout(turned).label.x).toBeCloseTo(-160);
    expect(transformDimension(made, [0, 1, -1, 0, 0, 0])).toMatchObject({ orient: 'vertical' });
  });
});

test('an angle is measured on the side where its arc was placed', () => {
  const arms = { vertex: { x: 0, y: 0 }, p1: { x: 100, y: 0 }, p2: { x: 0, y: -100 } };
  expect(dimensionLayout(createDimension('angular', arms)).text).toBe('90.00°');
  // The place is on the far side of the corner from both arms, so the arc goes the long way round:
  // 360 − 90 = 270.
  expect(dimensionLayout(createDimension('angular', arms, { at: { x: -30, y: 30 } })).text).toBe('270.00°');
});

describe('what a dimension measures', () => {
  /** A dimension above a square of 100 points, from its first to its second anchor. */
  function measured(): Document {
    const square = rectPath('a', 0, 0, 100, 100);
    const [p1, p2] = square.anchors;
    const attach = { p1: { id: 'a', anchor: 0 }, p2: { id: 'a', anchor: 1 } };
    // `createDimension` gives an id of its own. As the dimension is renamed to `d` below, `of` is
    // written to match, since it names the dimension to which the holds belong.
    const made = createDimension('linear', { p1, p2 }, { attach });
    return drawing(square, { ...made, id: 'd', attach: { ...attach, of: 'd' } } as Node);
  }
  const layout = (doc: Document, id = 'd') => dimensionGeometry(doc, doc.get(id) as DimensionNode);
  const holds = (doc: Document, id = 'd') => (doc.get(id) as DimensionNode).attach;
  // Scales about the origin, where the first anchor of the square lies.
  const scale = (doc: Document, ids: string[], by: number) =>
    doc.transact('Scale', () => transformNodes(doc, ids, [by, 0, 0, by, 0, 0]));

  it('is followed when it changes, and when both are moved', () => {
    const doc = measured();
    scale(doc, ['a'], 2);
    // The own points must have been brought up to date in the same step.
    expect(layout(doc).value).toBeCloseTo(200);
    // Instances of symbols and other copies on the canvas are drawn by its own points.
    expect(dimensionLayout(doc.get('d') as DimensionNode)).toEqual(layout(doc));
    scale(doc, ['layer'], 2);
    // The layer contains both, and the length doubles once, to 400, not once for the square and
    // again for the dimension.
    expect(layout(doc).value).toBeCloseTo(400);
    scale(doc, ['d'], 0.5);
    // Scaling the dimension alone sets it apart from the square, so it lets go of its holds.
    expect([layout(doc).value, holds(doc)]).toEqual([200, undefined]);
  });

  it.each<[string, StoredStyle]>([
    ['72.00 pt', {}],
    ['50 m', { precision: 0, scale: { on: true, paper: 1, paperUnit: 'in', real: 50, realUnit: 'm' } }],
  ])('reads %s as before in a drawing that grows only to be seen from further away', (text, dim) => {
    const edge = { p1: { x: 0, y: 0 }, p2: { x: 72, y: 0 } };
    const doc = drawing({
      ...createDimension('linear', edge, { at: { x: 0, y: 20 }, dim }),
      id: 'd',
    } as Node);
    const reads = () =>
      formatDimensionLength(layout(doc).value, dimensionStyle((doc.get('d') as DimensionNode).dim));
    // The line is now 108 points long and still has to read as 72 did, unlike after the plain
    // scaling at the end of this test.
    doc.transact('Attach', () => transformNodes(doc, ['d'], [1.5, 0, 0, 1.5, 7, 0], ENLARGED));
    expect(reads()).toBe(text);
    // Instances of symbols are stretched as well.
    doc.transact('Stretch', () => transformNodes(doc, ['d'], [1, 0, 0, 3, 0, 0], ENLARGED));
    // Only growth along the level line counts: the first stretch leaves its length alone, this one
    // doubles it, which makes 216 points in all.
    doc.transact('Stretch', () => transformNodes(doc, ['d'], [2, 0, 0, 0.5, 0, 0], ENLARGED));
    expect(reads()).toBe(text);
    scale(doc, ['d'], 2);
    expect(reads()).not.toBe(text);
  });

  describe('between a text or symbol that is held by its box and something that stays', () => {
    const MIRROR: Matrix = [-1, 0, 0, 1, 100, 0];
    const QUARTER: Matrix = [0, 1, -1, 0, 0, 0];
    const SLANTED = rotateMatrix(30);

    /** From the lower left corner of a box of 30 by 10 points, 50 points away from the edge of a square. */
    function fromBox(): Document {
      const image = {
        id: 'box',
        type: 'image',
        width: 30,
        height: 10,
        transform: [1, 0, 0, 1, 150, 0],
      };
      // The pair in `box` gives the place as fractions of width and height: [0, 1] is (150 + 0 ·
      // 30, 0 + 1 · 10), the same as `p2`.
      const attach = { p1: { id: 'a', anchor: 1 }, p2: { id: 'box', box: [0, 1] as [number, number] } };
      const made = createDimension('linear', { p1: { x: 100, y: 0 }, p2: { x: 150, y: 10 } }, { attach });
      const dimension = { ...made, id: 'd', attach: { ...attach, of: 'd' } } as Node;
      return drawing(rectPath('a', 0, 0, 100, 100), image as unknown as Node, dimension);
    }

    it.each<[string, Matrix]>([
      ['mirrored', MIRROR],
      ['turned', QUARTER],
      ['slanted', SLANTED],
    ])('has the same length after all was %s', (_, matrix) => {
      const doc = fromBox();
      const { value } = layout(doc);
      // All three are transformed together. A corner that is merely looked up again as the lower
      // left one would be another point afterwards, and the length would change.
      doc.transact('Turn', () => transformNodes(doc, ['a', 'box', 'd'], matrix));
      expect(layout(doc).value).toBeCloseTo(value);
    });

    it('goes on from the same corner when that alone is turned, and follows when it is moved away', () => {
      const doc = fromBox();
      // This turns the image by 180° within the same area: (150, 10) goes to (180, 0). The hold
      // must stay with that corner of the image and not with the lower left of the area.
      doc.transact('Turn', () => transformNodes(doc, ['box'], [-1, 0, 0, -1, 330, 10]));
      expect(layout(doc).effective.p2).toMatchObject({ x: 180, y: 0 });
      // The dimension moves along with the box but not with the square. It keeps both holds, so
      // the length is 200 − 100.
      doc.transact('Move', () => transformNodes(doc, ['box', 'd'], [1, 0, 0, 1, 20, 0]));
      expect(layout(doc).value).toBeCloseTo(100);
    });
  });

  it.each<[string, Matrix]>([
    ['mirrored to the side', [-1, 0, 0, 1, 300, 0]],
    ['mirrored upside down', [1, 0, 0, -1, 0, 300]],
    ['turned upside down', [-1, 0, 0, -1, 300, 300]],
    ['turned by a quarter', [0, 1, -1, 0, 300, 300]],
    ['slanted', rotateMatrix(30)],
  ])('keeps its dimension, with the same length, when that isn’t %s with it', (_, matrix) => {
    for (const orient of ['aligned', 'horizontal'] as const) {
      const doc = measured();
      // The place is set in a step of its own, so that the turn starts from a settled dimension.
      doc.transact('Place', () => doc.update('d', { orient, at: { x: 50, y: -20 } } as NodePatch));
      doc.transact('Turn', () => transformNodes(doc, ['a'], matrix));
      const { value, effective } = layout(doc);
      // Only the square is transformed, yet the dimension line must end up where the same matrix
      // would have taken it.
      const { x, y } = applyMatrix(matrix, 50, -20);
      expect([value, effective.at?.x, effective.at?.y]).toEqual(
        [100, x, y].map(each => expect.closeTo(each)),
      );
    }
  });

  it('may be two objects that are turned without it, or one of them', () => {
    const attach = { of: 'd', p1: { id: 'a', anchor: 1 }, p2: { id: 'b', anchor: 0 } };
    const points = { p1: { x: 100, y: 0 }, p2: { x: 150, y: 0 } };
    const gap = { ...createDimension('linear', points), id: 'd', orient: 'horizontal', attach } as Node;
    const doc = drawing(rectPath('a', 0, 0, 100, 100), rectPath('b', 150, 0, 70, 50), gap);
    doc.transact('Turn', () => transformNodes(doc, ['a', 'b'], rotateMatrix(30)));
    expect(layout(doc).value).toBeCloseTo(50);
    // An angle of 150 measures along the same line as −30, the tilt from the first turn. Turning
    // only one of the two objects adds nothing to it.
    doc.transact('Turn', () => transformNodes(doc, ['b'], rotateMatrix(30)));
    expect((doc.get('d') as DimensionNode).angle).toBeCloseTo(150);
  });

  it('may get another form, which leaves the way in which it is measured', () => {
    const doc = measured();
    // `anchors` is declared on the next line, which works because it is read only when `corner` is
    // called. `with` returns a copy, so each call starts from the same triangle.
    const corner = (x: number, y: number) => doc.update('a', { anchors: anchors.with(2, makeAnchor(x, y)) });
    const anchors = [makeAnchor(0, 0), makeAnchor(100, 0), makeAnchor(100, 50)];
    doc.transact('Triangle', () => corner(100, 50));
    doc.transact('Width', () =>
      doc.update('d', {
        orient: 'horizontal',
        p1: anchors[0],
        p2: anchors[2],
        at: { x: 50, y: -20 },
        attach: { of: 'd', p1: { id: 'a', anchor: 0 }, p2: { id: 'a', anchor: 2 } },
      } as NodePatch),
    );
    // The corner moves by 60 to the right and 20 down. A reshaped path isn't a turned one, so the
    // direction stays level and only the width counts.
    doc.transact('Pull', () => corner(160, 70));
    expect([layout(doc).value, (doc.get('d') as DimensionNode).orient]).toEqual([160, 'horizontal']);
  });

  it('can go without the dimension leaping back', () => {
    const doc = measured();
    scale(doc, ['a'], 2);
    const before = layout(doc);
    // The dimension was made with 100 points and followed to 200. Without its own points being
    // kept up to date, it would fall back to 100 here.
    doc.transact('Delete', () => doc.remove('a'));
    expect(layout(doc)).toEqual(before);
    expect(holds(doc)).toBeUndefined();
    doc.undo();
    // The hold was given up within the step of the deletion, so undoing that step brings it back.
    expect(holds(doc)).toBeDefined();
  });

  it('is the same edge after its anchors were numbered anew', () => {
    const doc = measured();
    const before = layout(doc);
    const square = doc.get('a') as Node & { type: 'path' };
    doc.transact('Reverse', () => doc.update('a', { anchors: reverseAnchors(square.anchors) } as NodePatch));
    expect(layout(doc)).toEqual(before);
    // Reversing four anchors turns index i into 3 − i, so 0 and 1 become 3 and 2.
    expect(holds(doc)).toMatchObject({ p1: { anchor: 3 }, p2: { anchor: 2 } });
    // `square` was read before the reversal, so this restores the first order without its first
    // anchor. That anchor held `p1`, whose hold is dropped while its point stays; the second
    // anchor is now at index 0.
    doc.transact('Delete Anchor', () => doc.update('a', { anchors: square.anchors.slice(1) } as NodePatch));
    expect(layout(doc)).toEqual(before);
    expect(holds(doc)).toEqual({ of: 'd', p2: { id: 'a', anchor: 0 } });
  });

  it('is followed by a copy only if it was copied, too', () => {
    const doc = measured();
    // The first round copies the square and its dimension together, the second the dimension
    // alone.
    const [[square, both], [alone]] = [['a', 'd'], ['d']].map(ids =>
      doc.transact('Copy', () => {
        const copies = doc.cloneSubtrees(ids);
        for (const { node, descendants } of copies) doc.insert(node, 'layer', undefined, descendants);
        return copies.map(({ node }) => node.id);
      }),
    );
    scale(doc, [square], 2);
    scale(doc, ['a'], 3);
    // The first copy follows the copied square, scaled by 2. The other has lost its hold and stays
    // at 100, although the first square grew threefold.
    expect([both, alone].map(id => layout(doc, id).value)).toEqual([200, 100]);
  });
});

test('the file check leaves alone what is written, and mends the rest', () => {
  const points = { p1: { x: 0, y: 0 }, p2: { x: 9, y: 0 }, vertex: { x: 0, y: 9 } };
  const attach = { p1: { id: 'a', anchor: 0 }, p2: { id: 'a', box: [0.5, 1] as [number, number] } };
  for (const kind of ['linear', 'angular', 'radial'] as const) {
    // The round trip through JSON gives what a file would contain, without keys that are
    // undefined.
    const saved = JSON.parse(JSON.stringify(createDimension(kind, points, { attach })));
    // The very same object must come back, not an equal copy.
    expect(checkDimension(saved)).toBe(saved);
  }
  const made = { ...createDimension('linear', points) };
  // A missing point can't be made up, so the whole dimension is refused.
  expect(checkDimension({ ...made, p1: null })).toBeNull();
  const wrong = { attach: { of: 3 }, labelShift: 'x', dim: { lineColor: 'url(x)', fontSize: '9', scale: 4 } };
  const { lineColor, fontSize, scale } = dimensionStyle({});
  // Wrong values are replaced by defaults one by one; the size '9' isn't turned into a number.
  expect(checkDimension({ ...made, ...wrong })).toEqual({
    ...made,
    attach: undefined,
    labelShift: 0,
    dim: { lineColor, fontSize, scale },
  });
});
