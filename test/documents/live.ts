/*
 * Draws blends, repeats, objects on a path, paint regions and interlaced rings, alone and inside
 * each other. In each case a group holds the source objects and a `blend` or `live` record tells
 * what to make of them. Some records point at children by id, so those children are made before
 * the group. Others point by coordinates, which have to be kept in step with the shapes.
 */
import { makeAnchor } from '../../src/core/geometry/curves';
import { lineAnchors, roundedRectAnchors, starAnchors } from '../../src/core/geometry/shapes';
import { rectPath } from '../fixtures/drawing';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, gradient, group, RED, shape, solid, words, YELLOW } from './parts';

/**
 * Extra settings land inside `blend`; what belongs to the group itself, such as opacity, is spread
 * beside the result.
 */
const steps = (count: number, more = {}) => ({ blend: { spacing: 'steps' as const, steps: count, ...more } });
/**
 * An S-shaped curve: it leaves (15, 95) upwards and reaches (165, 95) from below. A handle equal
 * to its point means there is none.
 */
const wave = [makeAnchor(15, 95, 15, 95, 50, 60), makeAnchor(165, 95, 130, 125, 165, 95)];

/** What is generated from objects and a few numbers. */
export const documents: Gallery = {
  // The last blend gets its spine as a child marked `blendSpine`. The two boxes are centered at y
  // 95 near x 13 and 165, close to the ends of that curve.
  blends: () => [
    group(
      steps(4),
      disc(18, 18, 12, { fill: RED, stroke: BLACK, strokeWidth: 1 }),
      shape(starAnchors(160, 20, 16, 7), { fill: YELLOW, stroke: BLUE, strokeWidth: 4 }),
    ),
    group(
      { ...steps(5, { colorMode: 'hue', easing: 'in' }), opacity: 0.6 },
      box(5, 42, 16, 16, { fill: RED }),
      box(150, 42, 24, 10, { fill: BLUE }),
    ),
    group(
      steps(6, { orientation: 'path' }),
      shape(wave, { blendSpine: true, fill: null, stroke: null }, false),
      box(10, 85, 6, 20, { fill: gradient('linear') }),
      box(162, 85, 6, 20, { fill: gradient('linear', { angle: 90 }) }),
    ),
  ],

  // Nine copies in 360 degrees stand 40 degrees apart. The mirror has its axis at x 60, so the
  // star around x 35 appears again around x 85.
  repeats: () => [
    group(
      { live: { kind: 'repeat', mode: 'radial', count: 9, span: 360, cx: 40, cy: 40 } },
      group(
        {},
        disc(40, 14, 9, { fill: solid('#e03131', 0.6) }),
        box(37, 20, 6, 12, { fill: gradient('linear') }),
      ),
    ),
    group(
      {
        opacity: 0.7,
        live: {
          kind: 'repeat',
          mode: 'grid',
          cols: 4,
          rows: 3,
          hSpacing: 4,
          vSpacing: 3,
          gridType: 'brickRow',
          flipRowV: true,
        },
      },
      shape([...lineAnchors(90, 8, 104, 8), makeAnchor(97, 22)], {
        fill: GREEN,
        stroke: BLACK,
        strokeWidth: 1,
      }),
    ),
    group(
      { live: { kind: 'repeat', mode: 'mirror', x1: 60, y1: 80, x2: 60, y2: 110 } },
      shape(starAnchors(35, 100, 14, 6), { fill: YELLOW, stroke: BLUE }),
      box(20, 90, 20, 4, { fill: BLUE, hidden: true }),
    ),
    group(
      { clip: true },
      group(
        { live: { kind: 'repeat', mode: 'grid', cols: 6, rows: 4, hSpacing: 2, vSpacing: 2 } },
        group(steps(1), box(110, 75, 3, 8, { fill: RED }), box(118, 75, 3, 8, { fill: BLUE })),
      ),
      disc(140, 95, 20),
    ),
  ],

  'lined-live-groups': () => {
    // The stroke stands after the contents here, and the three groups below share this list.
    const appearance = [
      { type: 'contents' as const },
      { type: 'stroke' as const, stroke: BLUE, strokeWidth: 3, strokeJoin: 'round' as const },
    ];
    const row = { kind: 'repeat', mode: 'grid', cols: 3, rows: 2, hSpacing: 8, vSpacing: 8 };
    // Three places for the same lines: on a repeat itself, on a plain group around a blend, and on
    // a blend itself.
    return [
      group({ appearance, live: row }, shape(starAnchors(22, 25, 12, 5), { fill: YELLOW })),
      group(
        { appearance },
        group(steps(2), disc(110, 25, 9, { fill: RED }), box(150, 12, 16, 20, { fill: GREEN })),
      ),
      group(
        { appearance, ...steps(3) },
        disc(25, 100, 9, { fill: RED }),
        box(130, 90, 16, 20, { fill: GREEN }),
      ),
    ];
  },

  'objects-on-path': () => {
    // Made before its group because the record needs the id. It must also be among the children,
    // where that id is looked for.
    const guide = shape(wave, { fill: null, stroke: BLACK, strokeWidth: 1 }, false);
    return [
      group(
        { live: { kind: 'onPath', path: guide.id, align: 'above' } },
        guide,
        box(0, 0, 12, 8, { fill: RED }),
        disc(6, 6, 6, { fill: GREEN, stroke: BLACK }),
        shape(starAnchors(10, 10, 9, 4), { fill: YELLOW }),
        box(0, 0, 6, 14, { fill: gradient('linear') }),
      ),
    ];
  },

  'live-groups-in-each-other': () => {
    const guide = shape(lineAnchors(5, 30, 60, 30), { fill: null, stroke: BLACK }, false);
    // The hidden box reaches 28 to the right of the center, well beyond the disc, so it would show
    // in the extent if hidden objects were counted.
    const flower = (x: number, y: number, color: string, count: number) =>
      group(
        { live: { kind: 'repeat', mode: 'radial', count, cx: x, cy: y } },
        disc(x, y - 8, 5, { fill: solid(color, 0.7) }),
        box(x - 2, y - 12, 30, 4, { hidden: true }),
      );
    // The blend runs between repeats with 5 and 7 copies, so its two ends differ in their number
    // of parts.
    return [
      // A repeat of objects on a path.
      group(
        {
          live: { kind: 'repeat', mode: 'grid', cols: 2, rows: 2, hSpacing: 20, vSpacing: 6, flipColV: true },
        },
        group(
          { live: { kind: 'onPath', path: guide.id, align: 'above' } },
          guide,
          box(0, 0, 8, 12, { fill: RED }),
          group(steps(2), box(0, 0, 3, 8, { fill: GREEN }), box(12, 4, 3, 8, { fill: BLUE })),
        ),
      ),
      // A blend of repeats, faded by a mask.
      group(
        {
          ...steps(3),
          opacityMask: {
            art: { root: 'm', nodes: [rectPath('m', 0, 70, 150, 50, { fill: gradient('linear') })] },
            transform: [1, 0, 0, 1, 0, 0],
            clip: true,
          },
        },
        flower(20, 95, '#e03131', 5),
        flower(150, 95, '#1c7ed6', 7),
      ),
    ];
  },

  'paint-regions': () => {
    // The outline stays open on the left, from (100, 60) back to (100, 15). That gap of 45 is
    // below the custom gap size of 50 used further down, so the region can still be filled.
    const open = [
      ...lineAnchors(100, 15, 165, 15),
      makeAnchor(165, 60, 165, 60, 140, 80),
      makeAnchor(100, 60),
    ];
    // A point picks the face or edge it lies on: (25, 50) is in the left disc alone, (50, 50) in
    // both large ones, and (15, 50) on the left rim. Moving a disc can make a point pick something
    // else.
    return [
      group(
        {
          live: {
            kind: 'paintRegions',
            faces: [
              { fill: RED, pts: [[25, 50]] },
              { fill: gradient('linear'), pts: [[50, 50]] },
              // Around the hole that the small disc makes.
              { fill: YELLOW, pts: [[76, 70]] },
            ],
            edges: [{ stroke: BLUE, strokeWidth: 5, pts: [[15, 50]] }],
          },
        },
        disc(40, 50, 25, { fill: GREEN, stroke: BLACK, strokeWidth: 2 }),
        disc(65, 50, 25, { fill: GREEN, stroke: BLACK, strokeWidth: 2, dash: [6, 3] }),
        disc(77, 50, 6, { stroke: RED }),
      ),
      group(
        {
          opacity: 0.7,
          live: {
            kind: 'paintRegions',
            faces: [{ fill: BLUE, pts: [[130, 40]] }],
            edges: [],
            gaps: { on: true, size: 'custom', custom: 50 },
          },
        },
        shape(open, { fill: null, stroke: BLACK, strokeWidth: 3, strokeCap: 'round' }, false),
      ),
    ];
  },

  'paint regions without lines': () => {
    // One paint can list several points and so fill several faces. Of these, (75, 75) lies in all
    // three discs, while (75, 95) lies in the lowest alone, being about 40 from the centers of the
    // others with their radius of 38.
    const live = {
      kind: 'paintRegions',
      faces: [
        {
          fill: RED,
          pts: [
            [30, 60],
            [60, 45],
            [95, 45],
            [75, 75],
          ],
        },
        {
          fill: BLUE,
          pts: [
            [130, 60],
            [105, 85],
          ],
        },
        { fill: { ...YELLOW, opacity: 0.5 }, pts: [[75, 95]] },
      ],
      edges: [],
    };
    const plain = { fill: GREEN, stroke: null };
    return [group({ live }, disc(55, 60, 38, plain), disc(95, 60, 38, plain), disc(75, 85, 28, plain))];
  },

  interlace: () => {
    // A stroke of 8 on a radius of 26 gives a band from 22 to 30.
    const ring = (x: number, y: number, color: string) =>
      disc(x, y, 26, { fill: null, stroke: solid(color), strokeWidth: 8 });
    const rings = [ring(50, 45, '#e03131'), ring(85, 45, '#1c7ed6'), ring(67, 75, '#ffd43b')];
    const label = words('Over', 90, 100, { fill: GREEN });
    // Follows the order in `rings`; whoever reorders that list must reorder these names.
    const [red, blue, yellow] = rings.map(({ id }) => id);
    const zone = (x: number, y: number, order: string[]) => ({
      subpaths: [{ anchors: roundedRectAnchors(x - 9, y - 9, 18, 18), closed: true }],
      order,
    });
    // Each zone is a rounded square of 18 around a crossing, and its order is the reverse of the
    // drawing order there. Red and blue, for instance, meet near (67, 26), where blue comes before
    // red.
    const zones = [zone(67, 26, [blue, red]), zone(42, 70, [yellow, red]), zone(96, 92, [label.id, yellow])];
    return [group({ opacity: 0.8, live: { kind: 'interlace', zones } }, ...rings, label)];
  },

  'see-through interlace': () => {
    const ring = (x: number, color: string) =>
      disc(x, 55, 34, { fill: null, stroke: solid(color), strokeWidth: 12, opacity: 0.6 });
    const rings = [ring(48, '#e03131'), ring(88, '#1c7ed6')];
    // `map` makes a new list, so `reverse` leaves `rings` in its drawing order.
    const order = rings.map(({ id }) => id).reverse();
    // The rings cross near (68, 27) and (68, 83). The square from (54, 12) to (82, 40) holds just
    // the upper crossing, so the lower one keeps the usual order, and at opacity 0.6 both rings
    // show through.
    const subpaths = [{ anchors: roundedRectAnchors(54, 12, 28, 28), closed: true }];
    return [group({ live: { kind: 'interlace', zones: [{ subpaths, order }] } }, ...rings)];
  },
};
