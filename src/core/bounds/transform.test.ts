/*
 * Checks how live shapes, paints and whole nodes follow a matrix. Shapes and paints are partly
 * tested by calling their functions directly; the other tests build a small document, change it
 * inside `transact` and read the records back. `transformNodes` works on the current records, so
 * repeated calls add up. `transformSubtreePaints` works from records that `collectSubtree` took
 * earlier, so a later call replaces the result of the one before. Both have to agree on what a
 * live kind hands down to its contents.
 */
import { describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { gradientGeometry, radialFocalOffset } from '../../engines/paint/gradient';
import { createCompound, createGroup, createText } from '../document/create-node';
import type { PathNode } from '../document/node';
import type { Paint, RadialPaint } from '../document/paint-types';
import { applyMatrix, invertMatrix, rotateMatrix, scaleMatrix, translateMatrix } from '../geometry/matrix';
import { liveShapeOutline } from '../geometry/shapes';
import type { LiveShape, Matrix, Point } from '../geometry/types';
import { registerLiveKind } from '../live/live-kinds';
import '../live/core-live-kinds';
import { transformPaint } from '../../engines/paint/transform-paint';
import { geometricBounds } from './node-bounds';
import { transformHooks } from './transform-hooks';
import { liveShapeTransform } from './transform-live-shape';
import { collectSubtree, transformNodes, transformSubtreePaints } from './transform-nodes';
import { ENLARGED, type TransformOptions } from './transform-options';

const rect: LiveShape = { kind: 'rect', cx: 10, cy: 10, w: 20, h: 10 };
const ellipse: LiveShape = { kind: 'ellipse', cx: 0, cy: 0, w: 20, h: 10 };
/**
 * Turns x into -x, so an angle t becomes 180 - t and the direction of turning is reversed.
 */
const flip: Matrix = [-1, 0, 0, 1, 0, 0];
/**
 * It has no ends of its own, so it is fitted to the bounds of its object until a transform gives
 * it some.
 */
const gradient: Paint = {
  type: 'linear',
  angle: 0,
  stops: [
    { offset: 0, color: '#000000' },
    { offset: 1, color: '#ffffff' },
  ],
};
const pattern: Paint = { type: 'pattern', id: 'dots' };

describe('live shapes', () => {
  // `undefined` as the expected result means that the shape can't be described by its own
  // parameters any more, for example an ellipse at 30° that is stretched along x. Mirroring stays
  // possible: the pie from 0° to 90° becomes 180 - 90 = 90° to 180 - 0 = 180°, with start and end
  // swapped. The mirrored rectangle is expressed as a half turn with its radii in reverse order.
  it.each([
    ['moved', rect, translateMatrix(5, 5), { ...rect, cx: 15, cy: 15 }],
    ['scaled along its axes', ellipse, scaleMatrix(2, 1), { ...ellipse, w: 40 }],
    ['scaled across its axes', { ...ellipse, angle: 30 }, scaleMatrix(2, 1), undefined],
    [
      'mirrored with different corners',
      { ...rect, cx: 0, radii: [1, 2, 3, 4] },
      flip,
      { ...rect, cx: 0, angle: 180, radii: [4, 3, 2, 1] },
    ],
    [
      'a mirrored polygon',
      { kind: 'polygon', cx: 0, cy: 0, r: 5, sides: 5 },
      flip,
      { kind: 'polygon', cx: 0, cy: 0, r: 5, sides: 5, angle: 0 },
    ],
    [
      'a mirrored star',
      { kind: 'star', cx: 0, cy: 0, r1: 5, r2: 2, points: 6 },
      flip,
      { kind: 'star', cx: 0, cy: 0, r1: 5, r2: 2, points: 6, angle: 0 },
    ],
    ['a stretched polygon', { kind: 'polygon', cx: 0, cy: 0, r: 5, sides: 5 }, scaleMatrix(2, 1), undefined],
    [
      'a mirrored pie',
      { ...ellipse, pieStart: 0, pieEnd: 90 },
      flip,
      { ...ellipse, angle: 0, pieStart: 90, pieEnd: 180 },
    ],
    [
      'a sheared line',
      { kind: 'line', x1: 0, y1: 0, x2: 0, y2: 10 },
      [1, 0, 1, 1, 0, 0],
      { kind: 'line', x1: 0, y1: 0, x2: 10, y2: 10 },
    ],
  ] as [string, LiveShape, Matrix, LiveShape | undefined][])('%s', (_, shape, matrix, expected) => {
    expect(liveShapeTransform(shape, matrix)).toEqual(expected);
  });

  it('always describe the outline that the path really has', () => {
    const shapes: LiveShape[] = [
      { ...rect, angle: 20, radii: [1, 2, 3, 4] },
      { ...ellipse, angle: -40, pieStart: 20, pieEnd: 250 },
      { kind: 'star', cx: 3, cy: 4, r1: 9, r2: 4, points: 7, angle: 11 },
    ];
    // All three keep proportions, so each shape can still be described and the `!` below holds.
    // The second one has the determinant -0.36 - 0.64 = -1, which makes it a mirroring combined
    // with a turn.
    const matrices = [rotateMatrix(33, 5, 6), [-0.6, 0.8, 0.8, 0.6, 3, 4] as Matrix, scaleMatrix(-2)];
    for (const shape of shapes) {
      for (const matrix of matrices) {
        const path = rectPath('a', 0, 0, 1, 1, { shape, anchors: liveShapeOutline(shape)! });
        // Without `shape`, only the anchors are transformed. They serve as the reference that the
        // described shape is compared with.
        const doc = drawing({ ...path, shape: undefined });
        doc.transact('Transform', () => transformNodes(doc, ['a'], matrix));
        // Rounded corners are part of the outline's anchors here and grow with them.
        // `scaleCorners` makes the radii of the described shape grow as well; otherwise the two
        // outlines would differ at a scale of -2.
        const redrawn = drawing(
          rectPath('a', 0, 0, 1, 1, {
            anchors: liveShapeOutline(liveShapeTransform(shape, matrix, { scaleCorners: true })!)!,
          }),
        );
        const [real, described] = [doc, redrawn].map(each => geometricBounds(each, each.get('a'))!);
        for (const side of ['x', 'y', 'w', 'h'] as const) expect(described[side]).toBeCloseTo(real[side], 6);
      }
    }
  });
});

/** Returns the path `a` after a transform. */
function transformed(extra: Partial<PathNode>, matrix: Matrix, options: TransformOptions = {}): PathNode {
  const doc = drawing(rectPath('a', 0, 0, 20, 10, extra));
  doc.transact('Transform', () => transformNodes(doc, ['a'], matrix, options));
  return doc.get('a') as PathNode;
}

describe('nodes', () => {
  it('take radial gradients through any matrix as if they were painted on', () => {
    // The axis from (3, 4) to (9, 12) is 6 across and 8 down, so the radius along it is 10. The
    // aspect of 0.4 makes the radius across it 4.
    const paint = {
      ...gradient,
      type: 'radial',
      x1: 3,
      y1: 4,
      x2: 9,
      y2: 12,
      aspect: 0.4,
      focal: [0.5, -0.3],
    } as RadialPaint;
    // The focal offset is relative to the center, which is added to get a point that a matrix can
    // be applied to.
    const focus = (radial: RadialPaint) => {
      const { x, y } = radialFocalOffset(radial, gradientGeometry(radial, { x: 0, y: 0, w: 1, h: 1 }));
      return { x: radial.x1! + x, y: radial.y1! + y };
    };
    /** 0 at the center, 1 at the outer edge. */
    const place = ({ x1, y1, x2, y2, aspect = 1 }: RadialPaint, { x, y }: Point) => {
      // The first term is the distance along the axis and the second the distance across it, both
      // multiplied by the axis length, hence the division by its square. At (9, 12) they are 6 · 6
      // + 8 · 8 = 100 and 0, and 100 / 100 gives 1.
      const [ax, ay, dx, dy] = [x2! - x1!, y2! - y1!, x - x1!, y - y1!];
      return Math.hypot(dx * ax + dy * ay, (dy * ax - dx * ay) / aspect) / (ax * ax + ay * ay);
    };
    // A stretch with a move, a mirroring with a stretch, a skew, and a swap of x and y. The skew
    // leaves the images of the two old axes no longer perpendicular, so moving just the ends of
    // the gradient wouldn't be enough.
    const matrices: Matrix[] = [
      [2, 0, 0, 1, 5, 0],
      [-1, 0, 0, 3, 0, 0],
      [1, 0.7, -0.2, 0.5, 0, 9],
      [0, 1, 1, 0, 0, 0],
    ];
    for (const matrix of matrices) {
      const moved = transformPaint(paint, matrix);
      const [before, after] = [applyMatrix(matrix, focus(paint).x, focus(paint).y), focus(moved)];
      expect([after.x, after.y]).toEqual([expect.closeTo(before.x), expect.closeTo(before.y)]);
      // A color is in the right place if a point has the same relative distance before and after.
      // The points lie inside, on and beyond the outer edge.
      for (const [x, y] of [
        [0, 0],
        [9, 12],
        [-5, 20],
      ])
        expect(place(moved, applyMatrix(matrix, x, y))).toBeCloseTo(place(paint, { x, y }));
    }
    // A circular gradient stays circular when turned, so no aspect may be added to it.
    expect(transformPaint({ ...paint, aspect: undefined }, rotateMatrix(30)).aspect).toBeUndefined();
  });

  it('slant the colors of linear gradients where artwork is to look the same', () => {
    const paint = { ...gradient, type: 'linear', x1: 3, y1: 4, x2: 13, y2: 4 } as const;
    const matrix: Matrix = [1, 0, 0.5, 1, 7, 0];
    // The start and end alone determine where the colors are, so no bounds are needed and null
    // will do.
    const slanted = transformPaint(paint, matrix, null, { slantsGradients: true });
    // Points of one color that were in a vertical line are now in a skewed one.
    const along = (slanted.x2 - slanted.x1) * 0.5 + (slanted.y2 - slanted.y1);
    // The matrix turns the vertical direction (0, 1) into (0.5, 1). A dot product of 0 with it
    // means that the gradient's direction is perpendicular to the skewed lines of color.
    expect(along).toBeCloseTo(0);
    // Being perpendicular says nothing about the length. Only the way back to (13, 4) shows that
    // the colors also kept their distances.
    const { x2, y2 } = transformPaint(slanted, invertMatrix(matrix), null, { slantsGradients: true });
    expect([x2, y2]).toEqual([expect.closeTo(13), expect.closeTo(4)]);
  });

  it('keep relative gradients while they only move', () => {
    // `toBe` requires the very same paint object, not just an equal one.
    expect(transformed({ fill: gradient }, translateMatrix(5, 0)).fill).toBe(gradient);
    // In the 20 by 10 rectangle the gradient runs from (0, 5) to (20, 5). A turn by 90° takes (x,
    // y) to (-y, x), which gives (-5, 0) and (-5, 20).
    expect(transformed({ fill: gradient }, rotateMatrix(90)).fill).toMatchObject({
      x1: -5,
      y1: 0,
      x2: -5,
      y2: 20,
    });
  });

  it('scale strokes and corners when asked to', () => {
    const corner = { r: 4 };
    const extra = {
      strokeWidth: 2,
      anchors: rectPath('', 0, 0, 20, 10).anchors.map(anchor => ({ ...anchor, corner })),
    };
    const scaled = transformed(extra, scaleMatrix(4, 1), { scaleStrokes: true, scaleCorners: true });
    // Lengths without a direction grow by the root of the change in area: √(4 · 1) = 2, so 2
    // becomes 4 and 4 becomes 8.
    expect([scaled.strokeWidth, scaled.anchors[0].corner?.r]).toEqual([4, 8]);
    const kept = transformed(extra, scaleMatrix(4, 1));
    expect([kept.strokeWidth, kept.anchors[0].corner?.r]).toEqual([2, 4]);
  });

  it('take along what the effects of their former group measure by', () => {
    const frame = { x: 0, y: 0, w: 40, h: 10, angle: 0 };
    const doc = drawing(rectPath('a', 0, 0, 10, 10, { effects: [{ type: 'warp', frame }] }));
    // Each call changes the record that the previous one left, so the turn below starts from the
    // stretched frame.
    const frameAfter = (matrix: Matrix) => {
      doc.transact('Transform', () => transformNodes(doc, ['a'], matrix));
      return doc.get('a')!.effects![0].frame;
    };
    expect(frameAfter([2, 0, 0, 3, 5, 6])).toEqual({ x: 5, y: 6, w: 80, h: 30, angle: 0 });
    // The frame's position is measured along its own turned axes. A turn around the origin
    // therefore changes only the angle, and x and y stay 5 and 6.
    const turned = frameAfter(rotateMatrix(30))!;
    for (const [key, value] of Object.entries({ x: 5, y: 6, w: 80, h: 30, angle: 30 }))
      expect(turned[key as keyof typeof turned]).toBeCloseTo(value);
  });

  it('are enlarged with everything that has a length', () => {
    const shadow = { type: 'dropShadow', x: 3, y: 4, blur: 5, opacity: 0.5 };
    const stroke = { type: 'stroke' as const, strokeWidth: 3, dash: [1, 2], effects: [shadow] };
    const doc = drawing(
      rectPath('a', 0, 0, 9, 9, {
        strokeWidth: 2,
        dash: [4, 2],
        dashOffset: 1,
        appearance: [stroke],
        effects: [shadow, { type: 'zigzag', size: 0.1, relative: true }],
      }),
      createText('Words', 5, 5, { id: 'area', kind: 'area', width: 50, height: 20, strokeWidth: 2 }),
    );
    const scale = (ids: string[], sx: number, sy: number, options: TransformOptions) =>
      doc.transact('Scale', () => transformNodes(doc, ids, scaleMatrix(sx, sy), options));
    scale(['a', 'area'], 2, 2, ENLARGED);
    const large = { ...shadow, x: 6, y: 8, blur: 10 };
    // The relative zigzag keeps its size of 0.1, since that is a proportion and not a length.
    // Opacity isn't a length either.
    expect(doc.get('a')).toMatchObject({
      strokeWidth: 4,
      dash: [8, 4],
      dashOffset: 2,
      appearance: [{ strokeWidth: 6, dash: [2, 4], effects: [large] }],
      effects: [large, { size: 0.1 }],
    });
    // The text takes the scale into its `transform`, which also enlarges its frame and stroke.
    // Changing `width` or `strokeWidth` too would count the scale twice.
    expect(doc.get('area')).toMatchObject({ width: 50, strokeWidth: 2, transform: scaleMatrix(2) });

    // A single text frame is resized, and its letters keep their current size.
    scale(['area'], 3, 1, { scaleStrokes: true });
    expect(doc.get('area')).toMatchObject({ width: 150, strokeWidth: 2, transform: scaleMatrix(2) });
  });

  it('keep the corners of a stretched live rectangle circular', () => {
    const shape: LiveShape = { kind: 'rect', cx: 10, cy: 5, w: 20, h: 10, radii: 2 };
    const stretched = transformed({ shape, anchors: liveShapeOutline(shape)! }, scaleMatrix(3, 1));
    // The arc still ends 2 from the corner, although the rectangle is now 60 wide. Scaling the
    // anchor along with the rest would put it at 3 · 2 = 6.
    expect(stretched.anchors[1]).toMatchObject({ x: 2, y: 0 });
  });

  it('move only patterns when objects stay', () => {
    const moved = transformed({ fill: pattern, stroke: gradient }, translateMatrix(5, 0), {
      transformObjects: false,
    });
    expect(moved.fill).toEqual({ ...pattern, transform: [1, 0, 0, 1, 5, 0] });
    expect([moved.stroke, moved.anchors[0].x]).toEqual([gradient, 0]);
    expect(transformed({ fill: pattern }, translateMatrix(5, 0), { transformPatterns: false }).fill).toBe(
      pattern,
    );
  });

  it('stay as they are when a matrix has no numbers', () => {
    const doc = drawing(rectPath('a', 1, 1, 20, 10), rectPath('b', 0, 0, 1, 1));
    const before = [doc.get('a'), doc.get('b')];
    // Infinity is harmful too, because multiplying it by a coordinate of 0 gives NaN.
    for (const factor of [Number.NaN, Number.POSITIVE_INFINITY])
      doc.transact('Scale', () => transformNodes(doc, ['b', 'a'], scaleMatrix(factor)));
    expect([doc.get('a'), doc.get('b')]).toEqual(before);
    // The transaction must not leave an empty undo step behind.
    expect(doc.canUndo).toBe(false);
  });

  it('in groups follow the matrix that a live kind hands down', () => {
    // The patch is for the group itself and the matrix for its contents, so a move by 8 reaches
    // them as a move by 4.
    registerLiveKind('halfway', {
      generate: () => ({ items: [] }),
      transform: (_doc, node, [, , , , e, f]) => ({
        patch: { name: `${node.name}!` },
        matrix: translateMatrix(e / 2, f / 2),
      }),
    });
    const group = createGroup([], { id: 'g', name: 'g', live: { kind: 'halfway' } });
    for (const preview of [false, true]) {
      const compound = createCompound([], {}, { id: 'c' });
      // The path lies inside a compound and an inner group, so the replaced matrix has to pass
      // through several levels.
      const doc = drawing([group, [createGroup([], { id: 'in' }), [compound, rectPath('a', 0, 0, 10, 10)]]]);
      doc.transact('Move', () => {
        if (preview) transformSubtreePaints(doc, collectSubtree(doc, ['g']), translateMatrix(8, 0));
        else transformNodes(doc, ['g'], translateMatrix(8, 0));
      });
      // A single exclamation mark also shows that the patch was applied just once.
      expect([doc.get('g')!.name, geometricBounds(doc, doc.get('a'))!.x]).toEqual(['g!', 4]);
    }
  });
});

describe('the preview of a drag', () => {
  it('always starts from the records that the drag found', () => {
    // `push` returns the new length, so this hook's index is one less. The hook renames nodes when
    // they are turned but returns null for a plain move, where the first number of the matrix is
    // 1.
    const hook = transformHooks.push((node, [a]) => (a === 1 ? null : { name: `${node.name}*` }));
    const members = [createCompound([], { fill: gradient }, { id: 'c' }), rectPath('m', 0, 0, 20, 10)];
    const doc = drawing(
      members,
      createText('Text', 5, 5, { id: 't' }),
      rectPath('a', 0, 0, 20, 10, { fill: gradient, name: 'a' }),
    );
    const start = collectSubtree(doc, ['layer']);
    doc.transact('Drag', () => {
      transformSubtreePaints(doc, start, rotateMatrix(90));
      expect(doc.get('a')).toMatchObject({ frameAngle: 90, name: 'a*', fill: { x1: -5 } });
      // The compound's gradient is fitted to its member `m` as it was before the turn. Measured
      // after `m` had turned, the bounds would be 10 by 20 and the ends would be wrong.
      expect(doc.get('c')!.fill).toMatchObject({ x1: -5, y2: 20 });
      // This replaces the turn instead of adding to it, so everything that the turn changed has to
      // be reset, including the name that the hook gave.
      transformSubtreePaints(doc, start, translateMatrix(5, 0));
    });
    // The list is shared by all documents, so the hook is taken out before the final checks, which
    // could fail and end the test.
    transformHooks.splice(hook - 1, 1);
    expect(doc.get('a')).toMatchObject({ frameAngle: undefined, name: 'a', fill: gradient });
    expect(doc.get('t')).toMatchObject({ frameAngle: undefined, transform: [1, 0, 0, 1, 5, 0] });
    expect(geometricBounds(doc, doc.get('c'))).toEqual({ x: 5, y: 0, w: 20, h: 10 });
  });
});
