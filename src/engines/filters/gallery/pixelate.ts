/*
 * Rebuilds a picture from flat shapes: printed dots, crystals, grains or paint spots. The halftone
 * splits the colours into four inks, lets `screened` turn each into a rotated grid of dots and
 * multiplies the results. The two cell filters get a site for each pixel from `voronoiCells` and
 * one colour for each site from `sampleSites`, then look colours up through `site`. The mezzotint
 * compares each channel with a threshold pattern. Sizes are in points and are multiplied by `k`
 * for pixels, and `reach` has to use the same cell size as `run`.
 */
import { lerp } from '../../../base/numbers';
import type { Rect } from '../../../core/geometry/types';
import { hexToRgb01 } from '../../paint/color';
import { cellReach, sampleSites, voronoiCells } from '../cells';
import { docField, type FilterContext, wholePicture } from '../filter-context';
import { clamp01, mapChannels, mapPlane } from '../mix-colors';
import { cellHash, valueNoise } from '../noise';
import type { PixelPlanes } from '../pixel-planes';
import { sampleClamped } from '../sampling';
import { color, defineFilter, length, number, select } from './gallery-filter';

const MEZZOTINTS = {
  fineDots: 'Fine Dots',
  mediumDots: 'Medium Dots',
  grainyDots: 'Grainy Dots',
  coarseDots: 'Coarse Dots',
  shortLines: 'Short Lines',
  mediumLines: 'Medium Lines',
  longLines: 'Long Lines',
  shortStrokes: 'Short Strokes',
  mediumStrokes: 'Medium Strokes',
  longStrokes: 'Long Strokes',
};
/**
 * How many points the noise is stretched along a line or stroke. `mezzotintThreshold` treats a
 * type that is in neither table as dots.
 */
const LINES: Partial<Record<string, number>> = { shortLines: 4, mediumLines: 10, longLines: 24 };
const STROKES: Partial<Record<string, number>> = { shortStrokes: 3, mediumStrokes: 7, longStrokes: 14 };

const angle = (label: string, def: number) => number(label, -360, 360, def, { unit: '°' });

export const PIXELATE = {
  colorHalftone: defineFilter({
    label: 'Color Halftone',
    params: {
      radius: length('Max. Radius', 2, 64, 4),
      angle1: angle('Cyan Angle', 108),
      angle2: angle('Magenta Angle', 162),
      angle3: angle('Yellow Angle', 90),
      angle4: angle('Black Angle', 45),
    },
    // Dots are two radii apart. As the grid is rotated, the centre of a pixel's cell can be half a
    // diagonal away, which is 0.71 cells.
    reach: ({ radius }, k) => cellReach(2 * radius * k, Math.SQRT1_2),
    run(planes, { radius, ...angles }, context) {
      // `screened` asks for rows of the whole picture, and subtracting `top` turns them into rows
      // of these planes.
      const { top } = wholePicture(planes, context);
      const { w, h, r, g, b } = planes;
      const black = mapPlane(r, (red, i) => 1 - Math.max(red, g[i], b[i]));
      // Takes the black out of an ink and rescales the rest. For red 0.2 and a brightest channel
      // of 0.6, black is 0.4 and cyan (1 - 0.2 - 0.4) / 0.6 = 0.67. For pure black the divisor
      // would be 0, so 1 is used and the ink is 0.
      const plate = (channel: Float32Array) =>
        mapPlane(channel, (value, i) => (1 - value - black[i]) / (1 - black[i] || 1));
      const dots = (ink: Float32Array, turn: number) =>
        screened(planes, context, 2 * radius, (turn * Math.PI) / 180, (x, y) =>
          sampleClamped(ink, w, h, x, y - top),
        );
      const inks = [
        dots(plate(r), angles.angle1),
        dots(plate(g), angles.angle2),
        dots(plate(b), angles.angle3),
      ];
      const dark = dots(black, angles.angle4);
      return mapChannels(planes, (_, i, c) => (1 - inks[c][i]) * (1 - dark[i]));
    },
  }),

  crystallize: defineFilter({
    label: 'Crystallize',
    params: { size: length('Cell Size', 3, 300, 10) },
    grow: ({ size }, bounds) => crystalSize(size, bounds),
    // The bounds are in pixels here but in points in `grow`. They are converted first, so that
    // `crystalSize` finds the same limit as in `run`.
    reach: ({ size }, k, { bounds }) =>
      cellReach(crystalSize(size, { ...bounds, w: bounds.w / k, h: bounds.h / k }) * k, Math.SQRT2),
    run(planes, { size }, context) {
      const { k, seed, bounds } = context;
      const object = { ...bounds, w: bounds.w / k, h: bounds.h / k };
      const cells = voronoiCells(planes, context, crystalSize(size, object), seed, 0.9);
      const { colors, alpha } = sampleSites(planes, cells);
      const { site } = cells;
      const result = mapChannels(planes, (_, i, c) => colors[c][site[i]]);
      // Opacity is taken from the site too, so the outline of the object follows whole crystals.
      // This is why the filter has to grow.
      result.a = mapPlane(planes.a, (_, i) => alpha[site[i]]);
      return result;
    },
  }),

  mezzotint: defineFilter({
    label: 'Mezzotint',
    params: { type: select('Type', MEZZOTINTS, 'mediumDots') },
    reach: () => 0,
    run(planes, { type }, context) {
      // Each channel has its own seed. With a shared one, all three would switch at the same
      // threshold and grey areas would only yield black and white.
      const thresholds = [0, 31, 62].map(more =>
        docField(planes, context, (X, Y, x, y) =>
          mezzotintThreshold(type, X, Y, x + context.ox, y + context.oy, context.seed + more),
        ),
      );
      return mapChannels(planes, (value, i, c) => (value > thresholds[c][i] ? 1 : 0));
    },
  }),

  pointillize: defineFilter({
    label: 'Pointillize',
    params: { size: length('Cell Size', 3, 300, 6), background: color('Background', '#ffffff') },
    reach: ({ size }, k) => cellReach(size * k, 2),
    run(planes, { size, background }, context) {
      const { k, seed } = context;
      // In pixels, from 0.5 to 0.75 cells. It depends only on the cell's indices, so `radii` below
      // repeats exactly the values that `voronoiCells` gets from this function.
      const radius = (i: number, j: number) =>
        Math.max(0.75, size * k) * (0.5 + 0.25 * cellHash(i, j, seed + 11));
      const cells = voronoiCells(planes, context, size, seed, 1, radius);
      const { colors } = sampleSites(planes, cells);
      const { site, d1, cols, i0, j0 } = cells;
      // Evaluates a function for each cell, turning its position in the list back into grid
      // indices. With 10 columns, cell 23 is in column 3 + `i0` and row 2 + `j0`.
      const ofCells = (value: (i: number, j: number) => number) =>
        cells.sx.map((_, cell) => value((cell % cols) + i0, Math.floor(cell / cols) + j0));
      const radii = ofCells(radius);
      const tones = ofCells((i, j) => (cellHash(i, j, seed + 5) - 0.5) * 0.12);
      // `d1` counts in radii, so 1 is the rim, where the coverage is 0.5. Multiplying by the
      // radius gives pixels and makes the soft edge one pixel wide for dots of any size.
      const cover = mapPlane(d1, (distance, i) => clamp01((1 - distance) * radii[site[i]] + 0.5));
      const ground = hexToRgb01(background);
      return mapChannels(planes, (_, i, c) => {
        const dot = site[i];
        return lerp(ground[c], colors[c][dot] + tones[dot], cover[i]);
      });
    },
  }),
};

/** Limits the size of crystals to a quarter of the object, as all of them could miss it otherwise. */
function crystalSize(size: number, bounds: Rect | null): number {
  // An object of 100 by 20 points limits the size to 5. The lower bound of 3 wins for objects
  // narrower than 12 points.
  return bounds ? Math.max(3, Math.min(size, Math.min(bounds.w, bounds.h) / 4)) : size;
}

/**
 * Returns the coverage of an ink that is printed as halftone dots. The dots are `cell` points apart and
 * rotated by `turn`.
 */
function screened(
  size: PixelPlanes,
  context: FilterContext,
  cell: number,
  turn: number,
  inkAt: (x: number, y: number) => number,
): Float32Array {
  const { k, ox } = context;
  const { oy } = wholePicture(size, context);
  const [c, s] = [Math.cos(turn), Math.sin(turn)];
  // Adjacent pixels usually belong to the same dot, so its radius is cached.
  let [column, row, radius] = [Number.NaN, 0, 0];
  return docField(size, context, (X, Y) => {
    // Rotates the position into the grid of the screen. The centre of the cell is rotated back
    // below to find the pixel whose ink sets the size of the dot.
    const p = X * c + Y * s;
    const q = Y * c - X * s;
    const [i, j] = [Math.floor(p / cell), Math.floor(q / cell)];
    const hp = (i + 0.5) * cell;
    const hq = (j + 0.5) * cell;
    if (i !== column || j !== row) {
      [column, row] = [i, j];
      const x = (hp * c - hq * s) * k - ox - 0.5;
      const y = (hp * s + hq * c) * k - oy - 0.5;
      // Full ink gives a radius of 0.71 cells, which reaches the corners and leaves no gap. At
      // half ink the radius is half a cell, so neighbouring dots just touch.
      radius = cell * Math.sqrt(clamp01(inkAt(x, y)) / 2);
    }
    return clamp01((radius - Math.sqrt((p - hp) ** 2 + (q - hq) ** 2)) * k + 0.5);
  });
}

/** Returns the threshold for a channel at a position. */
function mezzotintThreshold(
  type: string,
  X: number,
  Y: number,
  gx: number,
  gy: number,
  seed: number,
): number {
  const line = LINES[type];
  if (line) {
    const row = Math.floor(Y / 0.9);
    // Each row is 0.9 points high and is shifted by its own random amount, so that the ends of
    // lines in neighbouring rows don't align.
    return valueNoise(X / line + cellHash(row, 0, seed) * 50, 3.7 * row, seed);
  }
  const stroke = STROKES[type];
  if (stroke) {
    // The same rows turned by 45 degrees: `X - Y` selects the row and `X + Y` runs along it.
    const row = Math.floor(((X - Y) * Math.SQRT1_2) / 0.9);
    return valueNoise(((X + Y) * Math.SQRT1_2) / stroke + cellHash(row, 1, seed) * 50, 3.7 * row, seed);
  }
  // Uses pixel positions, so these dots are one pixel in size at any `k`, unlike the patterns
  // measured in points.
  if (type === 'fineDots') return cellHash(gx, gy, seed);
  if (type === 'grainyDots') return lerp(cellHash(gx, gy, seed), valueNoise(X / 1.5, Y / 1.5, seed), 0.6);
  const size = type === 'coarseDots' ? 2.6 : 1.2;
  return cellHash(Math.floor(X / size), Math.floor(Y / size), seed);
}
