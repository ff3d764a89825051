/*
 * Builds the drawings that cover basic features: paints, strokes, clipping, blending, text,
 * images, effects and appearance. Each entry is a function that returns fresh nodes, laid out by
 * hand on a page of fixed size. Small helpers inside the entries repeat a motif with one thing
 * changed, so that neighbors can be compared by eye. A nested array stands for a parent followed
 * by its children.
 */
import { createCompound, createImage } from '../../src/core/document/create-node';
import type { Effect, PathNode, TextNode } from '../../src/core/document/node';
import { TEXT_PARA_DEFAULTS } from '../../src/core/document/node-defaults';
import type { GradientPaint } from '../../src/core/document/paint-types';
import {
  ellipseAnchors,
  lineAnchors,
  polygonAnchors,
  roundedRectAnchors,
  starAnchors,
} from '../../src/core/geometry/shapes';
import type { Anchor } from '../../src/core/geometry/types';
import { BLEND_MODES } from '../../src/core/render/blend-modes';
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

/** What the program draws without any further feature. */
export const documents: Gallery = {
  'fills-and-strokes': () => {
    const wide = { fill: YELLOW, stroke: BLUE, strokeWidth: 8 };
    // The second line has both ends at 50, 60, and the slice drops the double, which leaves an
    // open V with one join and two caps.
    const open = [...lineAnchors(10, 60, 30, 75), ...lineAnchors(50, 60, 50, 60)].slice(0, 3);
    const join = { fill: null, stroke: BLACK, strokeWidth: 6 };
    // `ix` and `ox` have to shift along with `x`, or the curve would be bent towards its old
    // place.
    const move = (anchors: Anchor[], dx: number) =>
      anchors.map(a => ({ ...a, x: a.x + dx, ix: a.ix + dx, ox: a.ox + dx }));
    // The first three boxes differ just in where the stroke lies, and the three V shapes in caps
    // and joins. A dash of length 0 with round caps gives a row of dots. The star and the circle
    // overlap in one compound, where the even-odd rule leaves their common part empty.
    return [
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
    ];
  },

  // The shapes go from a plain gradient to ones with an angle, with end points of their own, with
  // an aspect and with a focal point off the center. End points are in the coordinates of the
  // page: 125, 35 to 140, 5 lies within the third box, which starts at 125, 5.
  gradients: () => [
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
  ],

  'clip-groups': () => {
    // Eight bars, 4 wide and 7 apart, so a set is 7 * 7 + 4 = 53 wide and 55 high.
    const stripes = (x: number, y: number) =>
      Array.from({ length: 8 }, (_, i) => box(x + i * 7, y, 4, 55, { fill: i % 2 ? RED : BLUE }));
    const clip = { clip: true };
    // The shape that cuts the others stands last in each clip group. It is in turn a disc with
    // paint of its own, a text, a group, a star over a nested clip group, a ring made by the
    // even-odd rule, and a box in a group that also knocks out.
    return [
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
    ];
  },

  'shading-within-a-shape': () => {
    // This disc reaches beyond the base that it shades: at 52, 38 it extends to 52 + 22 + 2 = 76
    // with its stroke, while the base ends at 35 + 26 = 61.
    const shade = (x: number, y: number) =>
      disc(x, y, 22, { fill: BLUE, stroke: RED, strokeWidth: 4, blendMode: 'multiply' });
    const base = (x: number, y: number) => disc(x, y, 26, { fill: YELLOW });
    // Each base lies outside the clip group that follows it, and the disc that cuts the shading
    // has the same center and radius. Multiplying shows the yellow beneath only if the group does
    // not shut off what lies behind it.
    return [
      base(35, 32),
      group({ clip: true }, shade(52, 38), disc(35, 32, 26)),
      base(95, 32),
      group(
        { clip: true },
        group({}, box(70, 10, 20, 10, { fill: GREEN }), shade(112, 38)),
        group({ clip: true }, shade(80, 45), box(70, 32, 25, 40, { stroke: GREEN, strokeWidth: 3 })),
        disc(95, 32, 26, { stroke: BLACK, strokeWidth: 2 }),
      ),
      base(150, 32),
      group({ clip: true, opacity: 0.5 }, shade(165, 38), disc(150, 32, 26)),
      box(5, 75, 170, 20, { fill: YELLOW }),
      group({ clip: true }, shade(60, 92), words('Shade', 30, 110, {}, { fontSize: 40, fontWeight: 700 })),
    ];
  },

  'opacity-and-knockout': () => {
    // The centers are about 16 apart and the radius is 14, so the discs overlap, and the upper one
    // is translucent enough to show whether the lower one is hidden.
    const pair = (x: number, y: number) => [
      disc(x + 18, y + 20, 14, { fill: RED }),
      disc(x + 32, y + 28, 14, { fill: BLUE, opacity: 0.3, stroke: BLACK, strokeWidth: 3 }),
    ];
    // The yellow bands run behind the discs, to tell what shows through a group from what its
    // members cover. The last two discs repeat the isolated group without the group: there the
    // green multiplies with the band as well, inside it with the red disc alone.
    return [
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
    ];
  },

  'blend-modes': () => {
    const backdrop: GradientPaint = {
      type: 'linear',
      angle: 90,
      stops: [
        { offset: 0, color: '#1c3d8f' },
        { offset: 1, color: '#ffd43b' },
      ],
    };
    // Eight modes to a row, each on a backdrop from dark blue to yellow. The tenth, with `i` 9, is
    // at x 6 + 1 * 22 = 28 in the lower row. There is room for sixteen; a further one would cover
    // the first of the lower row.
    return [
      box(0, 0, WIDTH, 55, { fill: backdrop }),
      box(0, 62, WIDTH, 55, { fill: backdrop }),
      ...BLEND_MODES.map((blendMode, i) =>
        box(6 + (i % 8) * 22, i < 8 ? 8 : 70, 16, 39, { fill: solid('#c05080'), blendMode }),
      ),
    ];
  },

  text: () => {
    const bold = { fontWeight: 700 };
    // Three of the anchors of a circle leave an open arc for the text to run along.
    const curve = ellipseAnchors(110, 60, 60, 60).slice(0, 3);
    // The lengths of the runs add up to the 12 characters of "Mixed paints": the first covers
    // "Mixed " with its space, the second "paints" in a smaller size.
    return [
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
    ];
  },

  'area-text': () => {
    const story = 'Words fill a frame line by line, and spaces widen until both edges are straight.';
    // `extra` comes after the frame's own values, so it can replace them or give the frame another
    // outline with `areaPath`.
    const frame = (x: number, y: number, width: number, height: number, extra: Partial<TextNode> = {}) =>
      words(story, x, y, { kind: 'area', width, height, ...extra }, { fontSize: 8 });
    const tabs = [{ pos: 35, leader: '.' }];
    // `para` is given as a whole, so the defaults are spread into it first and single settings
    // follow. The last text has two tab stops, and the second of them aligns to the right behind a
    // dotted leader.
    return [
      frame(5, 5, 80, 60, {
        text: `A tab\t${story}`,
        para: { ...TEXT_PARA_DEFAULTS, align: 'justify', tabs },
      }),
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
    ];
  },

  'flowing-text': () => {
    // Three repetitions make the story too long for the first frame, so that some of it has to go
    // on in the second.
    const story = 'A story flows around a disc and goes on in another frame, which stands askew. '.repeat(3);
    const frame = (id: string, text: string, links: Partial<TextNode>) =>
      words(text, 0, 0, { id, kind: 'area', width: 90, height: 100, ...links }, { fontSize: 8 });
    // The frames name each other, one through `threadNext` and the other through `threadPrev`, and
    // the second has no text of its own. The disc spans 65 to 105 and so reaches into the first
    // frame, which ends at 5 + 90 = 95; its lines have to give way there.
    return [
      frame('head', story, { threadNext: 'next', transform: [1, 0, 0, 1, 5, 10] }),
      frame('next', '', { threadPrev: 'head', width: 65, transform: [0.98, 0.17, -0.17, 0.98, 112, 5] }),
      group({}, { ...disc(85, 45, 20, { fill: YELLOW }), textWrap: { offset: 4, invert: false } }),
    ];
  },

  // The second matrix turns the picture by about 27 degrees and shrinks it to 0.89 of its size, as
  // 0.8 and 0.4 give the root of 0.8.
  images: () => [
    createImage('photo', 60, 40, [1, 0, 0, 1, 10, 10]),
    createImage('photo', 60, 40, [0.8, 0.4, -0.4, 0.8, 110, 10]),
    createImage('photo', 60, 40, [1, 0, 0, 1, 10, 65], { opacity: 0.4 }),
    group({ clip: true }, createImage('photo', 60, 40, [1, 0, 0, 1, 90, 70]), disc(120, 90, 18)),
  ],

  effects: () => {
    const shadow = {
      type: 'dropShadow',
      mode: 'multiply',
      opacity: 0.75,
      x: 5,
      y: 5,
      blur: 3,
      color: '#000000',
    };
    // Four boxes to a row: number 5 is in column 1 of row 1, at 10 + 43 = 53 and 12 + 55 = 67.
    // `extra` can replace any of the settings before it.
    const at = (i: number, effects: Effect[], extra: Partial<PathNode> = {}) =>
      box(10 + (i % 4) * 43, 12 + Math.floor(i / 4) * 55, 26, 26, {
        fill: YELLOW,
        stroke: RED,
        strokeWidth: 2,
        effects,
        ...extra,
      });
    // The blue band lies behind the upper row, so that shadows and glows there fall on color as
    // well as on the empty page. The second box has two shadows in opposite directions, and the
    // seventh a blur followed by a shadow, where the order of the list matters.
    return [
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
    ];
  },

  appearance: () => {
    // The list of types has four entries, one for each anchor of a rectangle whose corners are not
    // rounded yet.
    const corners = roundedRectAnchors(10, 10, 45, 40).map((anchor, i) => ({
      ...anchor,
      corner: { r: 12, type: (['round', 'inverted', 'chamfer', 'round'] as const)[i] },
    }));
    // The order of the entries is what these show. The wide red stroke comes before the fill and
    // the black stroke of the box, and the blue one before the contents of the text, so they show
    // around the outside; in the group the stroke follows the contents and lies on top.
    return [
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
        {
          appearance: [{ type: 'contents' }, { type: 'stroke', stroke: BLUE, strokeWidth: 3, opacity: 0.6 }],
        },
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
    ];
  },
};
