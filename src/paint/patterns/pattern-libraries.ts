/*
 * Generates the built-in pattern libraries from code. Shape helpers produce anchors, `filled` and
 * `stroked` pair them with a look, and `libraryPattern` turns the pairs into path nodes inside a
 * swatch. Three functions list the patterns by theme, and `builtinPatternLibraries` wraps them as
 * swatch libraries on its first call and keeps the result. Scattered patterns draw from a seeded
 * generator, so the order of their random calls is part of their design.
 */
import { createPath } from '../../core/document/create-node';
import { makeAnchor, transformAnchors } from '../../core/geometry/curves';
import { multiplyMatrix, rotateMatrix, translateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, polygonAnchors, roundedRectAnchors, starAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import {
  PATTERN_DEFAULTS,
  type PatternOptions,
  type PatternSwatch,
  patternPaint,
} from '../../engines/paint/pattern-definitions';
import type { SwatchLibrary } from '../libraries/library-swatch';

/**
 * The built-in patterns, defined by simple shapes in points, with y pointing down. They are the same every
 * time.
 */

type Shape = readonly [anchors: Anchor[], closed: boolean];

const closed = (anchors: Anchor[]): Shape => [anchors, true];
const rectangle = (x: number, y: number, w: number, h: number) => closed(roundedRectAnchors(x, y, w, h));
const circle = (x: number, y: number, r: number) => closed(ellipseAnchors(x - r, y - r, 2 * r, 2 * r));
const polyline = (...points: [number, number][]): Shape => [points.map(([x, y]) => makeAnchor(x, y)), false];
/**
 * Takes over the anchors of a polyline and marks them closed, so the first point isn't repeated at
 * the end.
 */
const polygon = (...points: [number, number][]) => closed(polyline(...points)[0]);

interface Look {
  fill?: string;
  stroke?: string;
  width?: number;
  cap?: 'butt' | 'round';
  join?: 'miter' | 'round';
}

type Piece = readonly [shape: Shape, look: Look];

const filled = (fill: string, ...shapes: Shape[]): Piece[] => shapes.map(shape => [shape, { fill }]);
/**
 * `look` is spread last, so it can add a cap or join and even replace the color or width.
 */
const stroked = (stroke: string, width: number, shapes: Shape[], look: Look = {}): Piece[] =>
  shapes.map(shape => [shape, { stroke, width, ...look }]);

/**
 * Pieces become paths in list order, so later ones lie on top. Node ids join the pattern's id and
 * the index, such as "patlib-checks-1", and so depend on the order of the pieces.
 */
function libraryPattern(
  id: string,
  name: string,
  options: Partial<PatternOptions>,
  pieces: readonly Piece[],
): PatternSwatch {
  const solid = (color?: string) => (color ? ({ type: 'solid', color } as const) : null);
  // A piece without a stroke color gets width 0. With a color but no width, it gets 1.
  const nodes = pieces.map(([[anchors, isClosed], look], i) =>
    createPath(
      anchors,
      isClosed,
      {
        fill: solid(look.fill),
        stroke: solid(look.stroke),
        strokeWidth: look.stroke ? (look.width ?? 1) : 0,
        strokeCap: look.cap ?? 'butt',
        strokeJoin: look.join ?? 'miter',
      },
      { id: `${id}-${i}`, parent: null },
    ),
  );
  // Options override the defaults, and every node is also a root because the pieces aren't
  // grouped.
  return { ...PATTERN_DEFAULTS, ...options, id, name, art: { roots: nodes.map(node => node.id), nodes } };
}

const size = (width: number, height = width) => ({ width, height });
const bricks = (width: number, height = width) =>
  ({ ...size(width, height), tileType: 'brickRow', brickOffset: '1/2' }) as const;

const R3 = Math.sqrt(3);

/**
 * Shapes that cross a tile edge must continue on the opposite side. The stripes do this with two
 * polygons: one covers x + y from 8 to 16, the other from 24 to 32, exactly one tile width of 16
 * further. The honeycomb's radius is reduced by 1 to leave a gap between cells.
 */
const geometricPatterns = () => [
  libraryPattern('patlib-dots', 'Polka Dots', bricks(20), filled('#2f5d8a', circle(10, 10, 4))),
  libraryPattern(
    'patlib-checks',
    'Checkerboard',
    size(20),
    filled('#1f1f1f', rectangle(0, 0, 10, 10), rectangle(10, 10, 10, 10)),
  ),
  libraryPattern(
    'patlib-stripes',
    'Bias Stripes',
    size(16),
    filled('#c0392b', polygon([0, 8], [8, 0], [16, 0], [0, 16]), polygon([8, 16], [16, 8], [16, 16])),
  ),
  libraryPattern(
    'patlib-triangles',
    'Triangle Rows',
    bricks(24, 12 * R3),
    filled('#e0a526', polygon([0, 12 * R3], [12, 0], [24, 12 * R3])),
  ),
  libraryPattern('patlib-honeycomb', 'Honeycomb', { ...size(24, 48 / R3), tileType: 'hexRow' }, [
    [
      closed(polygonAnchors(12, 24 / R3, 24 / R3 - 1, 6)),
      { fill: '#f6d365', stroke: '#b07d1a', width: 1.5, join: 'round' },
    ],
  ]),
  libraryPattern(
    'patlib-chevron',
    'Chevron',
    size(24, 12),
    stroked('#2d6a4f', 2.5, [polyline([0, 9], [6, 3], [12, 9], [18, 3], [24, 9])]),
  ),
  libraryPattern(
    'patlib-diamonds',
    'Diamonds',
    bricks(16, 12),
    filled('#7b5ea7', polygon([8, 0], [16, 6], [8, 12], [0, 6])),
  ),
];

/**
 * Fish scales are meant to overlap: the circle is 20 high in a tile of 10, so `overlapV` decides
 * which row lies on top.
 */
const naturePatterns = () => [
  libraryPattern('patlib-scales', 'Fish Scales', { ...bricks(20, 10), overlapV: 'bottom' }, [
    [circle(10, 10, 10), { fill: '#3d9970', stroke: '#245c43' }],
  ]),
  libraryPattern(
    'patlib-waves',
    'Waves',
    size(40, 16),
    stroked('#1e6fa8', 2, [[waveAnchors(40, 16, 6), false]], { cap: 'round' }),
  ),
  libraryPattern('patlib-confetti', 'Confetti', size(60), confetti()),
  libraryPattern(
    'patlib-leaves',
    'Leaves',
    bricks(30),
    filled('#6a994e', closed(leafAnchors(15, 15, 22, 8, 35))),
  ),
  libraryPattern(
    'patlib-pebbles',
    'Pebbles',
    { ...size(24, 20), tileType: 'hexColumn' },
    filled('#a8a29e', closed(ellipseAnchors(4, 4, 16, 12))),
  ),
  libraryPattern('patlib-stars', 'Starfield', size(50), stars()),
];

/**
 * Graph paper puts the stronger lines last, above the fine ones. In the basketweave, each t adds
 * one strip to each of the four 12 by 12 quarters, so three values fill them all, alternating
 * horizontal and vertical.
 */
const lineAndGridPatterns = () => [
  libraryPattern('patlib-pinstripe', 'Pinstripe', size(8), filled('#555555', rectangle(0, 0, 1, 8))),
  libraryPattern('patlib-graph', 'Graph Paper', size(20), [
    ...[5, 10, 15].flatMap(t =>
      filled('#c6d8ec', rectangle(t - 0.15, 0, 0.3, 20), rectangle(0, t - 0.15, 20, 0.3)),
    ),
    ...filled('#7fa7d1', rectangle(0, 0, 0.6, 20), rectangle(0, 0, 20, 0.6)),
  ]),
  libraryPattern('patlib-dotgrid', 'Dot Grid', size(12), filled('#777777', circle(6, 6, 0.9))),
  libraryPattern(
    'patlib-crosshatch',
    'Crosshatch',
    size(12),
    stroked('#444444', 0.6, [polyline([0, 0], [12, 12]), polyline([12, 0], [0, 12])]),
  ),
  libraryPattern(
    'patlib-herringbone',
    'Herringbone',
    { ...size(16), tileType: 'brickColumn', brickOffset: '1/2' },
    filled('#9c6644', herringboneBrick(45, 4), herringboneBrick(-45, 12)),
  ),
  libraryPattern(
    'patlib-basketweave',
    'Basketweave',
    size(24),
    [0, 4, 8]
      .flatMap(t => [
        rectangle(0, t, 12, 4),
        rectangle(12 + t, 0, 4, 12),
        rectangle(t, 12, 4, 12),
        rectangle(12, 12 + t, 12, 4),
      ])
      .map(shape => [shape, { fill: '#c8a165', stroke: '#8b6b3d', width: 0.5 }]),
  ),
];

/**
 * The brick is centered on the origin so that it turns about its own middle before it moves to (x,
 * 8).
 */
function herringboneBrick(angle: number, x: number): Shape {
  const [brick] = rectangle(-2, -8, 4, 16);
  return closed(transformAnchors(brick, multiplyMatrix(translateMatrix(x, 8), rotateMatrix(angle))));
}

/** A wave that ends at the height where it starts, so that adjacent tiles join. */
function waveAnchors(w: number, h: number, a: number): Anchor[] {
  // For 40, 16 and 6, the middle is at 8, k is 5.5 and the handles lie at heights 2 and 14. The
  // last anchor equals the first one shifted by the width, handles included, so the direction also
  // continues across the seam.
  const m = h / 2;
  const k = (0.55 * w) / 4;
  return [
    makeAnchor(0, m, -k, m + a, k, m - a),
    makeAnchor(w / 2, m, w / 2 - k, m - a, w / 2 + k, m + a),
    makeAnchor(w, m, w - k, m + a, w + k, m - a),
  ];
}

/**
 * Two anchors at the tips form the leaf, and `bulge` moves their handles sideways. The curve
 * reaches three quarters of that distance, so a bulge of 8 gives 6 on each side before rotation.
 */
function leafAnchors(cx: number, cy: number, length: number, bulge: number, angle: number): Anchor[] {
  const [tip, side] = [length / 2, length / 6];
  const leaf = [
    makeAnchor(cx, cy - tip, cx - bulge, cy - side, cx + bulge, cy - side),
    makeAnchor(cx, cy + tip, cx + bulge, cy + side, cx - bulge, cy + side),
  ];
  return transformAnchors(leaf, rotateMatrix(angle, cx, cy));
}

function confetti(): Piece[] {
  const palette = ['#e4572e', '#29335c', '#f3a712', '#a8c686', '#669bbc', '#d16ba5'];
  const next = patternLibraryRandom(7);
  return Array.from({ length: 14 }, (_, k) => {
    // Centers stay between 4 and 56 in a tile of 60. Circles reach at most 3 and bars about 3.2
    // from there, so nothing crosses the edge. Each piece takes three random numbers: x, y, then
    // radius or angle.
    const [x, y] = [4 + 52 * next(), 4 + 52 * next()];
    const shape =
      k % 2
        ? circle(x, y, 1.6 + 1.4 * next())
        : closed(transformAnchors(rectangle(x - 3, y - 1, 6, 2)[0], rotateMatrix(180 * next(), x, y)));
    return [shape, { fill: palette[k % 6] }];
  });
}

function stars(): Piece[] {
  const next = patternLibraryRandom(21);
  return Array.from({ length: 6 }, () => {
    // The radius is drawn before the position, and swapping them would change the pattern. It
    // stays below 5 and centers lie between 6 and 44, so the stars fit in the tile of 50.
    const r = 1.5 + 3.5 * next();
    const [x, y] = [6 + 38 * next(), 6 + 38 * next()];
    return [closed(starAnchors(x, y, r, 0.45 * r)), { fill: '#f4d35e' }];
  });
}

/**
 * Returns a random number generator for 0 to 1. Don't change it: the scattered patterns depend on its
 * numbers.
 */
function patternLibraryRandom(seed: number): () => number {
  let x = seed;
  return () => {
    // `Math.imul` multiplies in 32 bits and `>>> 0` makes the sum unsigned, so the result is at
    // least 0 and below 1. Seed 7 first gives about 0.239, which puts the first confetti piece at
    // x = 16.4.
    x = (Math.imul(1664525, x) + 1013904223) >>> 0;
    return x / 2 ** 32;
  };
}

let libraries: readonly SwatchLibrary[] | null = null;

export function builtinPatternLibraries(): readonly SwatchLibrary[] {
  // The paint refers to its pattern only by id, so each swatch carries the pattern itself in
  // `needs`.
  const library = (id: string, name: string, patterns: readonly PatternSwatch[]) => ({
    id,
    name,
    swatches: patterns.map(each => ({
      name: each.name,
      paint: patternPaint(each.id),
      needs: { patterns: [each] },
    })),
  });
  // The right side runs only while the cache is null, so later calls return the same objects. The
  // order must match the library names in the installer, which picks by index.
  libraries ??= [
    library('patterns-geometric', 'Patterns: Geometric', geometricPatterns()),
    library('patterns-nature', 'Patterns: Nature', naturePatterns()),
    library('patterns-lines', 'Patterns: Lines and Grids', lineAndGridPatterns()),
  ];
  return libraries;
}
