/*
 * Builds the pages for paint features: opacity masks, freeform gradients, arrowheads, dashes and
 * gradients on strokes. Each entry is a function that makes its nodes anew from the builders in
 * parts, while the freeform paint and the mask gradient are shared constants. Small local
 * functions hold what the shapes of a page have in common, and later keys in their object literals
 * replace earlier ones, which is how single shapes depart from it.
 */
import type { Effect, Node, OpacityMask, PathNode } from '../../src/core/document/node';
import type { FreeformPaint } from '../../src/core/document/paint-types';
import { ellipseAnchors, lineAnchors, polygonAnchors, starAnchors } from '../../src/core/geometry/shapes';
import type { Matrix } from '../../src/core/geometry/types';
import type { Gallery } from './gallery';
import {
  BLACK,
  BLUE,
  box,
  disc,
  GREEN,
  gradient,
  group,
  RED,
  shape,
  solid,
  WIDTH,
  words,
  YELLOW,
} from './parts';

/**
 * The points lie between 0 and 1, so the same paint suits shapes of different sizes. Where a
 * `frame` is given, it places that unit square: [-60, 0, 0, 30, 65, 55] takes x = 0 to 65 and x =
 * 1 to 5, which mirrors it, and y from 55 to 85, beyond the box that spans 60 to 80.
 */
const freeform: FreeformPaint = {
  type: 'freeform',
  mode: 'points',
  points: [
    { x: 0.1, y: 0.2, color: '#ffd43b' },
    { x: 0.8, y: 0.3, color: '#e03131', spread: 0.2 },
    { x: 0.5, y: 0.9, color: '#1c3d8f' },
  ],
};

/**
 * The last stop of the shared gradient is half transparent. Setting each stop to 1 leaves only the
 * color to vary across a mask.
 */
const fade = {
  ...gradient('linear'),
  stops: gradient('linear').stops.map(stop => ({ ...stop, opacity: 1 })),
};
/**
 * The mask's node list holds just `art`, so it has to be a single node without children. `extra`
 * wins over the defaults. For the blue box, the matrix [1, 0, 0, 1.5, 35, 10] takes the disc's
 * center (35, 30) to (70, 55), the middle of the box it masks.
 */
const masked = (art: Node, extra: Partial<OpacityMask> = {}) => ({
  opacityMask: {
    art: { root: art.id, nodes: [art] },
    transform: [1, 0, 0, 1, 0, 0] as Matrix,
    clip: true,
    ...extra,
  },
});

/** What the paint features bring. */
export const documents: Gallery = {
  'opacity-masks': () => [
    box(0, 50, WIDTH, 20, { fill: YELLOW }),
    box(5, 5, 40, 50, {
      fill: RED,
      stroke: BLACK,
      opacity: 0.7,
      ...masked(box(5, 5, 40, 50, { fill: fade })),
    }),
    box(50, 30, 40, 50, {
      fill: BLUE,
      blendMode: 'multiply',
      ...masked(disc(35, 30, 15, { fill: solid('#303030') }), {
        clip: false,
        invert: true,
        transform: [1, 0, 0, 1.5, 35, 10],
      }),
    }),
    box(5, 65, 40, 40, {
      fill: GREEN,
      effects: [{ type: 'dropShadow', x: 4, y: 4, blur: 3 }],
      ...masked(disc(25, 85, 18, { fill: solid('#ffffff') })),
    }),
    group(
      masked(words('MASK', 95, 60, { fill: solid('#ffffff') }, { fontSize: 28, fontWeight: 700 })),
      box(95, 20, 40, 50, { fill: RED }),
      box(135, 20, 40, 50, { fill: BLUE }),
    ),
    words('Words', 95, 105, { fill: BLUE, ...masked(box(95, 80, 70, 40, { fill: fade })) }, { fontSize: 26 }),
  ],

  'freeform-gradients': () => [
    box(5, 5, 60, 50, { fill: freeform }),
    // Mirrored, and cut off a larger shape.
    box(5, 60, 30, 20, { fill: { ...freeform, frame: [-60, 0, 0, 30, 65, 55] } }),
    shape(starAnchors(100, 30, 28, 14), { fill: freeform, stroke: BLACK }),
    box(140, 10, 30, 40, { fill: YELLOW, stroke: freeform, strokeWidth: 8 }),
    words('Aurora', 10, 105, { fill: freeform }, { fontSize: 44, fontWeight: 700 }),
  ],

  'arrowheads-and-dashes': () => {
    const line = { fill: null, stroke: BLUE, strokeWidth: 3 };
    const arrow = (name: string, align?: 'end') => ({ shape: name, align });
    // Lines pass `false` because `shape` closes its path unless told otherwise. The curved one
    // keeps only the first three anchors of an ellipse, and so stays an open arc.
    return [
      shape(lineAnchors(20, 15, 90, 15), { ...line, arrowEnd: arrow('triangle') }, false),
      shape(
        lineAnchors(20, 35, 90, 35),
        { ...line, arrowStart: arrow('triangle', 'end'), opacity: 0.5 },
        false,
      ),
      shape(
        ellipseAnchors(110, 10, 50, 40).slice(0, 3),
        { ...line, arrowEnd: arrow('triangle', 'end') },
        false,
      ),
      box(15, 60, 50, 45, { stroke: RED, strokeWidth: 3, dash: [9, 6], dashAlign: 'corners', fill: null }),
      disc(110, 82, 22, { stroke: GREEN, strokeWidth: 4, dash: [10, 4], dashAlign: 'corners', fill: null }),
    ];
  },

  'arrowheads-after-effects': () => {
    // The anchors of two lines go into one open path, so a further segment links them and makes
    // two corners. For y = 20 it runs (15, 20), (60, 8), (90, 20), (130, 20).
    const arrow = (y: number, effect: Effect, align?: 'end') =>
      shape(
        [...lineAnchors(15, y, 60, y - 12), ...lineAnchors(90, y, 130, y)],
        {
          fill: null,
          stroke: BLUE,
          strokeWidth: 2,
          effects: [effect],
          arrowStart: { shape: 'circle' },
          arrowEnd: { shape: 'triangle', align },
        },
        false,
      );
    return [
      arrow(20, { type: 'warp', style: 'flag', bend: 0.8 }, 'end'),
      arrow(40, { type: 'transform', moveH: 30, moveV: 6, angle: 10, copies: 1 }),
      arrow(65, { type: 'roundCorners', radius: 12 }, 'end'),
      arrow(85, { type: 'outlineStroke' }),
      arrow(110, { type: 'offsetPath', offset: 3 }, 'end'),
      box(150, 60, 20, 45, {
        fill: null,
        stroke: RED,
        strokeWidth: 2,
        dash: [6, 3],
        dashAlign: 'corners',
        effects: [{ type: 'puckerBloat', amount: 0.3 }],
      }),
    ];
  },

  'gradients-on-strokes': () => {
    // The new list of stops replaces the default one as a whole, which makes these strokes opaque.
    const stroke = (strokeApply: 'along' | 'across') => ({
      fill: null,
      stroke: gradient('linear', {
        strokeApply,
        stops: gradient('linear').stops.map(stop => ({ ...stop, opacity: 1 })),
      }),
      strokeWidth: 12,
    });
    // In the zigzag, `slice(0, 1)` keeps only the start of each line, so the 0 given for its other
    // end has no effect. The points are (20, 112), (60, 103), (70, 112), (120, 103) and (160,
    // 112). Its own `stroke` stands after the spread and so brings back the half transparent last
    // stop.
    return [
      disc(45, 45, 28, stroke('along')),
      shape(polygonAnchors(130, 45, 28, 5), { ...stroke('across'), strokeJoin: 'round' }),
      shape(lineAnchors(20, 90, 160, 90), { ...stroke('along'), strokeCap: 'round' }, false),
      // It gets more transparent on the way, also where its corners overlap.
      shape(
        [20, 60, 70, 120, 160].flatMap((x, i) => lineAnchors(x, i % 2 ? 103 : 112, x, 0).slice(0, 1)),
        { ...stroke('along'), stroke: gradient('linear', { strokeApply: 'along' }), strokeWidth: 8 },
        false,
      ),
    ];
  },

  'gradients-on-varying-strokes': () => {
    // The two sides change in opposite directions from start to end: `l` grows from 0.2 to 1.2
    // while `r` shrinks from 1.2 to 0.4. Here the gradient keeps its half transparent end. `more`
    // comes last, so it can replace the empty fill or the width of 14.
    const swelling = (strokeApply: 'along' | 'across', more: Partial<PathNode> = {}) => ({
      fill: null,
      stroke: gradient('linear', { strokeApply }),
      strokeWidth: 14,
      widthProfile: [
        { t: 0, l: 0.2, r: 1.2 },
        { t: 1, l: 1.2, r: 0.4 },
      ],
      ...more,
    });
    // On the closed disc and polygon the profile ends where it began but with other values, so the
    // width jumps at that anchor.
    return [
      disc(45, 45, 26, swelling('along', { fill: GREEN })),
      shape(polygonAnchors(130, 45, 26, 5), swelling('across')),
      shape(lineAnchors(20, 95, 90, 100), swelling('across', { strokeCap: 'round' }), false),
      shape(
        lineAnchors(105, 95, 160, 95),
        swelling('along', { strokeWidth: 5, arrowEnd: { shape: 'circle-open', align: 'end' } }),
        false,
      ),
    ];
  },
};
