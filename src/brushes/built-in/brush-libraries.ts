/*
 * Defines the built-in brushes and the set a new document starts with. Small builders fill in the
 * defaults of a brush type, so an entry gives only what differs, and artwork gets its bounds from
 * its own shapes. The entries are gathered into libraries, from which most of the default brushes
 * are copied under ids of their own. Everything is built once while the module loads, so constants
 * must stand above the ones that use them.
 */
import type {
  ArtBrush,
  BristleBrush,
  BristleShape,
  Brush,
  BrushArt,
  BrushType,
  CalligraphicBrush,
  Colorize,
  PatternBrush,
  PatternTiles,
  ScatterBrush,
  StyledItem,
} from '../../engines/brushes/brush';
import { brushArtBounds } from '../../engines/brushes/brush-art';
import { brushTypeDefaults, makeBrushRange, makeBrushVariation } from '../../engines/brushes/brush-types';
import type { BrushLibrary } from '../brush-catalog';
import {
  BLACK,
  ellipse,
  filled,
  lens,
  openLine,
  outline,
  polygon,
  rectangle,
  roughBand,
  star,
  stroked,
} from './art-shapes';

/**
 * Picks the member of the brush union with the given type, so that fields of another type are
 * rejected.
 */
type BrushOf<T extends BrushType> = Extract<Brush, { type: T }>;

function brush<T extends BrushType>(type: T, id: string, name: string, fields: Partial<BrushOf<T>>) {
  // Later spreads win, so the given fields replace the defaults of the type. The cast is needed
  // because the compiler can't follow a spread over a generic type.
  return { id, name, ...brushTypeDefaults(type), ...fields } as BrushOf<T>;
}

function art(...items: StyledItem[]): BrushArt {
  // Bounds are computed here rather than written by hand, so they can't drift from the shapes when
  // an entry is edited.
  return { items, bounds: brushArtBounds(items) };
}

/**
 * Many brushes share this one object, so it must not be changed in place.
 */
const TINTS: Colorize = { method: 'tints', key: BLACK };
const hueShift = (key: string): Colorize => ({ method: 'hueShift', key });
const fixed = makeBrushVariation;
/**
 * Each use draws from the range between the two numbers, as in random(50, 120) for the size of a
 * star.
 */
const random = (min: number, max: number) => makeBrushRange(min, max, 'random');

/**
 * The three numbers are angle, roundness and size, in that order. They have the same type, so the
 * compiler wouldn't notice if two were swapped.
 */
const nib = (id: string, name: string, angle: number, roundness: number, size: number): CalligraphicBrush =>
  brush('calligraphic', id, name, { angle: fixed(angle), roundness: fixed(roundness), size: fixed(size) });

/**
 * Strokes refer to a brush by its id, here and in the other libraries. Changing an id would cut
 * off the strokes that use it, while a name can change freely.
 */
const CALLIGRAPHIC_PENS: readonly Brush[] = [
  nib('lib.cal.round-1', 'Round 1 pt', 0, 100, 1),
  nib('lib.cal.round-3', 'Round 3 pt', 0, 100, 3),
  nib('lib.cal.round-6', 'Round 6 pt', 0, 100, 6),
  nib('lib.cal.chisel-30', 'Chisel 30°', 30, 22, 6),
  nib('lib.cal.chisel-45', 'Chisel 45°', 45, 15, 8),
  nib('lib.cal.broad-nib', 'Broad Nib', -40, 10, 12),
  nib('lib.cal.oval-pen', 'Oval Pen', 60, 45, 5),
  nib('lib.cal.hairline-flat', 'Flat Hairline', 0, 8, 4),
  brush('calligraphic', 'lib.cal.sketchy', 'Sketchy Round', {
    angle: makeBrushVariation(0, 'random', 40),
    roundness: makeBrushVariation(70, 'random', 25),
    size: makeBrushVariation(3, 'random', 1.5),
  }),
  brush('calligraphic', 'lib.cal.pressure-pen', 'Pressure Pen', {
    angle: fixed(20),
    roundness: fixed(60),
    size: makeBrushVariation(4, 'pressure', 3.5),
  }),
];

/**
 * A blade 240 long and 12 thick at its middle, x = 120. Most stretched artwork here has this
 * length, which keeps the proportions of the brushes comparable.
 */
const INK_TAPER = art(filled(lens(0, 240, 0, 6)));
/**
 * The gray band is 20 shorter and less than half as wide, so the dark one shows around it and at
 * its end. Different seeds keep their edges from running in parallel.
 */
const CHARCOAL = art(
  filled(roughBand(240, 7, 11), BLACK, 0.92),
  filled(roughBand(220, 3, 23, 0.6), '#5a5a5a', 0.6),
);
/**
 * Starts with a rounded butt 10 high and narrows to a point at x = 240. The butt bulges to x = -4,
 * so the bounds begin left of zero. Upright handles at that anchor keep the bulge smooth.
 */
const QUILL = outline(
  [
    [0, -5],
    [-3, -5],
    [60, -6],
  ],
  [
    [240, 0],
    [200, -1],
  ],
  [
    [0, 5],
    [60, 6],
    [-3, 5],
  ],
  [
    [-4, 0],
    [-4, 3],
    [-4, -3],
  ],
);

const stretched = (id: string, name: string, shapes: BrushArt, colorize = TINTS): ArtBrush =>
  brush('art', id, name, { art: shapes, colorize });

/**
 * The swell has its peak at 0.3, which puts the thickest part at x = 72, and its lift of -1 moves
 * the middle up because y points down. Dry Ink is four thin blades with different starts and ends,
 * so gaps run along the stroke. The ribbon gives its own main color as the key for the hue shift,
 * so the two must be changed together.
 */
const INK_AND_CHARCOAL: readonly Brush[] = [
  stretched('lib.art.ink-taper', 'Ink Taper', INK_TAPER),
  stretched('lib.art.quill', 'Quill', art(filled(QUILL))),
  stretched('lib.art.brush-swell', 'Brush Swell', art(filled(lens(0, 240, 0, 9, 0.3, -1)))),
  stretched('lib.art.charcoal', 'Charcoal', CHARCOAL),
  stretched('lib.art.chalk', 'Chalk Line', art(filled(roughBand(240, 4, 37, 0.7, 2), BLACK, 0.75))),
  stretched(
    'lib.art.dry-ink',
    'Dry Ink',
    art(
      filled(lens(0, 236, -6, 1.6, 0.4)),
      filled(lens(6, 240, -2.5, 2.2, 0.45)),
      filled(lens(0, 232, 1.5, 2, 0.35)),
      filled(lens(10, 238, 5.5, 1.4, 0.5)),
    ),
  ),
  stretched(
    'lib.art.ribbon',
    'Ribbon',
    art(filled(rectangle(0, -6, 240, 6), '#c8102e'), filled(rectangle(0, -6, 240, -3), '#e85a6b')),
    hueShift('#c8102e'),
  ),
  stretched('lib.art.marker', 'Marker', art(filled(rectangle(0, -5, 240, 5), BLACK, 0.8))),
];

type Corners = [x: number, y: number][];

/**
 * The guides are fractions of the artwork's length. For the simple arrow 0.85 of 240 is 204, just
 * before the head begins at 214, so the whole head lies beyond the end guide. New arrows should
 * keep heads and tails outside the guides in the same way.
 */
const arrow = (id: string, name: string, start: number, end: number, ...shapes: Corners[]): ArtBrush =>
  brush('art', id, name, {
    art: art(...shapes.map(corners => filled(polygon(...corners)))),
    scaling: 'guides',
    guides: { start, end },
    colorize: TINTS,
  });

/** Mirrors corners at the center line and reverses their order. */
const mirrored = (corners: Corners): Corners => corners.map(([x, y]): Corners[number] => [x, -y]).reverse();

/** Builds a symmetric arrow from its upper corners, including its start and end on the center line. */
const symmetric = (upper: Corners): Corners => [...upper, ...mirrored(upper.filter(([, y]) => y !== 0))];

/**
 * Only the upper half is written down. For the simple arrow the four corners are followed by [214,
 * 7], [214, 1.2] and [0, 1.2], which makes seven. The tip at y = 0 isn't mirrored, as it would
 * appear twice. The fletched arrow adds its two feathers as separate shapes that end at x = 22,
 * before its start guide at 24.
 */
const ARROWS: readonly Brush[] = [
  arrow(
    'lib.arrow.simple',
    'Simple Arrow',
    0.02,
    0.85,
    symmetric([
      [0, -1.2],
      [214, -1.2],
      [214, -7],
      [240, 0],
    ]),
  ),
  arrow(
    'lib.arrow.fletched',
    'Fletched Arrow',
    0.1,
    0.86,
    symmetric([
      [14, -0.9],
      [214, -0.9],
      [214, -6],
      [240, 0],
    ]),
    [
      [0, -6],
      [8, -6],
      [22, -0.9],
      [14, -0.9],
    ],
    [
      [0, 6],
      [8, 6],
      [22, 0.9],
      [14, 0.9],
    ],
  ),
  arrow(
    'lib.arrow.tapered',
    'Tapered Arrow',
    0,
    0.82,
    symmetric([
      [0, 0],
      [200, -3],
      [200, -9],
      [240, 0],
    ]),
  ),
  arrow(
    'lib.arrow.double',
    'Double Arrow',
    0.11,
    0.89,
    symmetric([
      [0, 0],
      [24, -7],
      [24, -1.2],
      [216, -1.2],
      [216, -7],
      [240, 0],
    ]),
  ),
];

/**
 * Scatter artwork is drawn around 0, 0 instead of starting there like the stretched artwork.
 */
const DOTS = art(filled(ellipse(0, 0, 4)));
/**
 * Runs from the bottom tip up the left side to the notch and down the right side. The right side
 * mirrors the left, with incoming and outgoing handles swapped because it is passed in the other
 * direction. A change to one side needs the same change on the other to keep the heart even.
 */
const HEART = outline(
  [
    [0, 6],
    [3, 3.5],
    [-3, 3.5],
  ],
  [
    [-6, -1],
    [-6, 2.5],
    [-6, -4],
  ],
  [
    [-3, -5],
    [-5, -5],
    [-1, -5],
  ],
  [
    [0, -2.5],
    [0, -4],
    [0, -4],
  ],
  [
    [3, -5],
    [1, -5],
    [5, -5],
  ],
  [
    [6, -1],
    [6, -4],
    [6, 2.5],
  ],
);

/**
 * The fields come after the shared tints, so an entry can replace them, as the leaves, confetti
 * and hearts do.
 */
const scattered = (id: string, name: string, shapes: BrushArt, fields: Partial<ScatterBrush>): ScatterBrush =>
  brush('scatter', id, name, { art: shapes, colorize: TINTS, ...fields });

/**
 * Ranges for scatter and rotation lie evenly around zero, so copies fall on both sides of the path
 * and turn both ways. From -180 to 180 covers a full turn, while 15 or 35 only tilts a copy.
 * Confetti turns coloring off to keep its three colors. Leaves and hearts use their fill as the
 * key for the hue shift, so both places have to match.
 */
const DECORATIVE_SCATTER: readonly Brush[] = [
  scattered('lib.scatter.dots', 'Dot Trail', DOTS, { spacing: makeBrushRange(160) }),
  scattered('lib.scatter.stars', 'Star Dust', art(filled(star(0, 0, 6, 2.6))), {
    size: random(50, 120),
    spacing: random(90, 200),
    scatter: random(-80, 80),
    rotation: random(-180, 180),
  }),
  scattered('lib.scatter.sparkle', 'Sparkle', art(filled(star(0, 0, 6, 1.2, 4))), {
    size: random(40, 110),
    spacing: random(120, 260),
    scatter: random(-60, 60),
    rotation: random(-15, 15),
  }),
  scattered(
    'lib.scatter.leaves',
    'Leaf Vine',
    art(filled(lens(-10, 10, 0, 4.5, 0.45), '#3f8f3a'), stroked(openLine([-10, 0], [8, 0]), 0.5, '#ffffff')),
    {
      size: random(80, 110),
      spacing: random(70, 90),
      scatter: random(-40, 40),
      rotation: random(-35, 35),
      rotateRelative: 'path',
      colorize: hueShift('#3f8f3a'),
    },
  ),
  scattered('lib.scatter.bubbles', 'Bubbles', art(stroked(ellipse(0, 0, 5), 1)), {
    size: random(40, 140),
    spacing: random(80, 160),
    scatter: random(-90, 90),
  }),
  scattered(
    'lib.scatter.confetti',
    'Confetti',
    art(
      filled(rectangle(-6, -2, -1, 0), '#ff4f7b'),
      filled(ellipse(4, 3, 2), '#2f9bff'),
      filled(polygon([0, -7], [3, -3], [-3, -3]), '#ffc21a'),
    ),
    {
      size: random(70, 140),
      spacing: random(80, 140),
      scatter: random(-100, 100),
      rotation: random(-180, 180),
      colorize: { method: 'none', key: BLACK },
    },
  ),
  scattered('lib.scatter.hearts', 'Hearts', art(filled(HEART, '#e0245e')), {
    size: random(70, 100),
    spacing: makeBrushRange(130),
    rotateRelative: 'path',
    colorize: hueShift('#e0245e'),
  }),
];

/**
 * Starts from the default tile set, so tiles that an entry doesn't mention keep their default. The
 * laurel adds a start and an end, the dotted frame an outer and an inner corner.
 */
const tiles = (side: BrushArt, others: Partial<PatternTiles> = {}): PatternTiles => ({
  ...brushTypeDefaults('pattern').tiles,
  side,
  ...others,
});

const border = (id: string, name: string, tileSet: PatternTiles, fields: Partial<PatternBrush> = {}) =>
  brush('pattern', id, name, { tiles: tileSet, colorize: TINTS, ...fields });

/**
 * One stitch, 12 long. A single handle at each end makes it bulge by about 0.6 beyond 0 and 12.
 */
const STITCH = tiles(
  art(
    filled(
      outline(
        [
          [0, -1.4],
          [-1.4, -1.4],
        ],
        [[12, -1.4]],
        [
          [12, 1.4],
          [13.4, 1.4],
        ],
        [[0, 1.4]],
      ),
    ),
  ),
);
/**
 * Used both as the fill of the leaves and as the key of their hue shift, which have to be the same
 * color.
 */
const LEAF = '#2e7d32';

/**
 * A side tile has to fit its own repetition. The zigzag starts and ends at y = 4, and the stem of
 * the laurel runs the full width at y = 0, so the next tile carries on where the last one stops.
 * The outer corner of the dotted frame reaches from -5.5 to 5.5, the same height as the two rails
 * of its side tile.
 */
const BORDERS: readonly Brush[] = [
  border('lib.pattern.stitch', 'Stitch', STITCH, { spacing: 60 }),
  border(
    'lib.pattern.rope',
    'Rope',
    tiles(
      art(
        filled(polygon([0, 5], [6, -5], [12, -5], [6, 5])),
        filled(polygon([6, 5], [12, -5], [12, -5], [12, 5]), '#7a7a7a'),
      ),
    ),
  ),
  border(
    'lib.pattern.chain',
    'Chain',
    tiles(art(stroked(ellipse(8, 0, 7, 3.6), 1.6), stroked(openLine([15, 0], [20, 0]), 1.6))),
  ),
  border('lib.pattern.zigzag', 'Zigzag', tiles(art(stroked(openLine([0, 4], [5, -4], [10, 4]), 1.2)))),
  border(
    'lib.pattern.scallop',
    'Scallop Edge',
    tiles(
      art(
        filled(
          outline(
            [[0, 4]],
            [[0, 0], null, [0, -5]],
            [
              [12, 0],
              [12, -5],
            ],
            [[12, 4]],
          ),
        ),
      ),
    ),
  ),
  border(
    'lib.pattern.dot-frame',
    'Dotted Frame',
    tiles(
      art(
        filled(ellipse(6, 0, 2.2)),
        filled(rectangle(0, -5.5, 12, -4.6)),
        filled(rectangle(0, 4.6, 12, 5.5)),
      ),
      {
        outer: art(
          filled(rectangle(-5.5, -5.5, 5.5, 5.5)),
          filled(rectangle(-3.5, -3.5, 3.5, 3.5), '#ffffff'),
          filled(ellipse(0, 0, 2.2)),
        ),
        inner: art(filled(polygon([0, -5.5], [5.5, 0], [0, 5.5], [-5.5, 0]))),
      },
    ),
  ),
  border(
    'lib.pattern.laurel',
    'Laurel',
    tiles(
      art(
        stroked(openLine([0, 0], [16, 0]), 0.8),
        filled(lens(2, 12, -3.2, 1.8), LEAF),
        filled(lens(4, 14, 3.2, 1.8), LEAF),
      ),
      {
        start: art(stroked(openLine([2, 0], [10, 0]), 0.8), filled(ellipse(2.5, 0, 2.2))),
        end: art(stroked(openLine([0, 0], [6, 0]), 0.8), filled(lens(4, 14, 0, 2.4, 0.4), LEAF)),
      },
    ),
    { colorize: hueShift(LEAF) },
  ),
  border(
    'lib.pattern.railroad',
    'Rail Track',
    tiles(
      art(
        filled(rectangle(0, -4.5, 14, -3.7)),
        filled(rectangle(0, 3.7, 14, 4.5)),
        filled(rectangle(5.5, -6, 8.5, 6)),
      ),
    ),
  ),
];

/**
 * The labels are the only guide to the order, because the compiler can't tell one number from
 * another. Values may exceed 100, as the length of 140 for the dry fan does.
 */
type Percentages = [length: number, density: number, thickness: number, opacity: number, stiffness: number];

/**
 * The size stays outside the list because it isn't a percentage.
 */
function bristle(
  id: string,
  name: string,
  shape: BristleShape,
  size: number,
  [length, density, thickness, opacity, stiffness]: Percentages,
): BristleBrush {
  return brush('bristle', id, name, { shape, size, length, density, thickness, opacity, stiffness });
}

/**
 * For the soft round brush the list means length 100, density 45, thickness 40, opacity 70 and
 * stiffness 30.
 */
const BRISTLE_PAINT: readonly Brush[] = [
  bristle('lib.bristle.soft-round', 'Soft Round', 'roundPoint', 4, [100, 45, 40, 70, 30]),
  bristle('lib.bristle.blunt-round', 'Blunt Round', 'roundBlunt', 5, [100, 60, 55, 85, 60]),
  bristle('lib.bristle.stiff-flat', 'Stiff Flat', 'flatBlunt', 7, [100, 55, 50, 80, 85]),
  bristle('lib.bristle.angled-flat', 'Angled Flat', 'flatAngle', 6, [100, 50, 45, 75, 60]),
  bristle('lib.bristle.dry-fan', 'Dry Fan', 'fan', 8, [140, 25, 25, 55, 40]),
  bristle('lib.bristle.fine-point', 'Fine Point', 'roundPoint', 2, [160, 30, 35, 85, 70]),
  bristle('lib.bristle.wet-curve', 'Wet Curve', 'roundCurve', 6, [80, 80, 70, 45, 20]),
];

/** The built-in brush libraries. */
export const BRUSH_LIBRARIES: readonly BrushLibrary[] = [
  { id: 'calligraphic-pens', name: 'Calligraphic Pens', brushes: CALLIGRAPHIC_PENS },
  { id: 'ink-charcoal', name: 'Ink and Charcoal', brushes: INK_AND_CHARCOAL },
  { id: 'arrows', name: 'Arrows', brushes: ARROWS },
  { id: 'decorative-scatter', name: 'Decorative Scatter', brushes: DECORATIVE_SCATTER },
  { id: 'borders', name: 'Borders', brushes: BORDERS },
  { id: 'bristle-paint', name: 'Bristle Paint', brushes: BRISTLE_PAINT },
];

/**
 * The library id must exist. A misspelled one raises no error, since spreading undefined adds
 * nothing and leaves an object with only an id.
 */
const fromLibrary = (id: string, libraryId: string): Brush => {
  const brushes = BRUSH_LIBRARIES.flatMap(library => library.brushes);
  // The new id comes last to replace the one from the library. The copy is shallow, so artwork and
  // tiles are shared with the library brush and must not be changed in place.
  return { ...brushes.find(each => each.id === libraryId)!, id };
};

/** The brushes of a document until the user changes them. */
export const DEFAULT_BRUSHES: readonly Brush[] = [
  nib('def.basic', 'Basic', 0, 100, 1),
  nib('def.chisel', 'Chisel Pen', 30, 22, 6),
  fromLibrary('def.ink-taper', 'lib.art.ink-taper'),
  fromLibrary('def.charcoal', 'lib.art.charcoal'),
  fromLibrary('def.dots', 'lib.scatter.dots'),
  fromLibrary('def.stitch', 'lib.pattern.stitch'),
  fromLibrary('def.soft-round', 'lib.bristle.soft-round'),
];
