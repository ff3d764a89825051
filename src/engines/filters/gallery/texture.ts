/*
 * Covers a picture with a material: cracks, grain, tiles, patches, glass or a woven or rough
 * surface. Most of the filters first calculate one value per pixel with `docField`, from document
 * coordinates and the seed, and then apply it to the colors with `mapChannels`, which limits the
 * results to 0 to 1. Patchwork and stained glass also replace the colors within a cell by a single
 * sample. `grainAt` and `textureSurface` hold the patterns for the two filters that offer a choice
 * of them.
 */
import { clamp, lerp } from '../../../base/numbers';
import { hexToRgb01 } from '../../paint/color';
import { cellReach, sampleSites, voronoiCells } from '../cells';
import { docField, wholePicture } from '../filter-context';
import { blurReach, gaussianBlur } from '../gaussian-blur';
import { clamp01, mapChannels, smoothstep } from '../mix-colors';
import { cellHash, fractalAlong, fractalNoise, valueNoise } from '../noise';
import { unwrittenPlane } from '../plane-memory';
import { LIGHT_DIRECTIONS, reliefShade } from '../relief';
import { sampleClamped } from '../sampling';
import { check, color, defineFilter, length, number, select } from './gallery-filter';

const GRAINS = {
  regular: 'Regular',
  soft: 'Soft',
  sprinkles: 'Sprinkles',
  clumped: 'Clumped',
  contrasty: 'Contrasty',
  enlarged: 'Enlarged',
  stippled: 'Stippled',
  horizontal: 'Horizontal',
  vertical: 'Vertical',
  speckle: 'Speckle',
};
const TEXTURES = { brick: 'Brick', burlap: 'Burlap', canvas: 'Canvas', sandstone: 'Sandstone' };

export const TEXTURE = {
  craquelure: defineFilter({
    label: 'Craquelure',
    params: {
      spacing: length('Crack Spacing', 2, 100, 15),
      depth: number('Crack Depth', 0, 10, 6),
      brightness: number('Crack Brightness', 0, 10, 9),
    },
    reach: () => 0,
    run(planes, { spacing, depth, brightness }, context) {
      const { k, seed } = context;
      const { d1, d2, size } = voronoiCells(planes, context, spacing, seed);
      // In pixels: half a document unit, but at least 0.6, so that cracks don't vanish in small
      // views.
      const width = Math.max(0.6, k / 2);
      const slope = Math.max(1, 0.3 * size);
      const deep = depth / 10;
      const light = 0.55 + 0.045 * brightness;
      const uneven = fractalAlong(seed + 3, 2);
      const shade = docField(planes, context, (X, Y, x, y) => {
        const i = y * planes.w + x;
        // Cracks lie where both distances are equal. The noise shifts this border by up to half
        // the crack width, which makes it ragged.
        const away = (d2[i] - d1[i]) / 2 + (uneven(X / 1.5, Y / 1.5) - 0.5) * width;
        const crack = 1 - smoothstep(0, width, away);
        const bulge = smoothstep(0, slope, away) - 0.5;
        // With the defaults, `light` is 0.955 and `deep` is 0.6. The middle of a crack gets about
        // 0.41, and the inside of a cell about 1.04. At depth 0, cracks and bulges both disappear.
        return light * (1 - 0.85 * crack * deep) + 0.25 * bulge * deep + 0.3 * (1 - light);
      });
      return mapChannels(planes, (value, i) => value * shade[i]);
    },
  }),

  grain: defineFilter({
    label: 'Grain',
    params: {
      intensity: number('Intensity', 0, 100, 40),
      contrast: number('Contrast', 0, 100, 50),
      type: select('Grain Type', GRAINS, 'regular'),
    },
    reach: () => 0,
    run(planes, { intensity, contrast, type }, context) {
      const { w } = planes;
      const { ox, oy, k, seed } = context;
      const amount = intensity / 100;
      const offsets = docField(planes, context, (X, Y) => grainAt(type, X, Y, amount, seed) * 0.6 * amount);
      // A contrast of 50 gives 1, which keeps the contrast. The range is 0.5 to 1.5, around middle
      // gray.
      const steep = 0.5 + contrast / 100;
      return mapChannels(planes, (value, i, c) => {
        let color = value;
        if (type === 'speckle') {
          const X = Math.floor(((i % w) + ox + 0.5) / k);
          const Y = Math.floor((Math.floor(i / w) + oy + 0.5) / k);
          // All three channels test the same hash, so a cell is replaced as a whole. The seed then
          // differs per channel, which gives a random color. At an intensity of 40, this affects
          // about 4.8% of the cells.
          if (cellHash(X, Y, seed) < 0.12 * amount) color = cellHash(X, Y, seed + 1 + c);
        }
        return (color + offsets[i] - 0.5) * steep + 0.5;
      });
    },
  }),

  mosaicTiles: defineFilter({
    label: 'Mosaic Tiles',
    params: {
      size: length('Tile Size', 2, 100, 12),
      grout: number('Grout Width', 1, 15, 3),
      lighten: number('Lighten Grout', 0, 10, 9),
    },
    reach: () => 0,
    run(planes, { size, grout, lighten }, context) {
      const { k, seed } = context;
      const bevel = Math.min(size / 4, 1.5);
      const half = 0.09 * grout;
      // The callback of `docField` below fills this as a side effect, so it must run before the
      // colors are mapped.
      const sides = unwrittenPlane(planes.a.length);
      const joints = docField(planes, context, (X, Y, x, y) => {
        const row = Math.floor(Y / size);
        // Shifts each row by up to 0.3 tiles either way, so that upright joints don't line up.
        const moved = X + (cellHash(row, 0, seed) - 0.5) * 0.6 * size;
        const column = Math.floor(moved / size);
        // Moves each tile by a small random offset.
        const left = moved - column * size + (cellHash(column, row, seed + 1) - 0.5) * half;
        const top = Y - row * size + (cellHash(column, row, seed + 2) - 0.5) * half;
        const [right, bottom] = [size - left, size - top];
        // Lightens the top and left sides and darkens the others, as if lit from the top left.
        // Where they meet, the light side wins.
        sides[y * planes.w + x] =
          left < bevel || top < bevel ? 0.12 : right < bevel || bottom < bevel ? -0.12 : 0;
        // Multiplying by `k` turns the distance into pixels, so the edge of the grout fades over
        // one pixel at any scale.
        return clamp01((half - Math.min(left, right, top, bottom)) * k + 0.5);
      });
      const pale = lighten / 10;
      // Without lightening, grout is the picture at 40%. At 9, it is mostly a light gray of 0.925.
      const light = lerp(0.25, 1, pale);
      return mapChannels(planes, (value, i) =>
        lerp(value * (1 + sides[i]), lerp(0.4 * value, light, pale), joints[i]),
      );
    },
  }),

  patchwork: defineFilter({
    label: 'Patchwork',
    params: { size: number('Square Size', 0, 10, 4), relief: number('Relief', 0, 25, 8) },
    reach: ({ size }, k) => cellReach(1.6 * (size + 1) * k, 0.5),
    run(planes, { size, relief }, context) {
      const { w, h } = planes;
      const { k, ox, seed } = context;
      const { top, oy } = wholePicture(planes, context);
      const square = 1.6 * (size + 1);
      const shade = docField(planes, context, (X, Y) => {
        const [column, row] = [Math.floor(X / square), Math.floor(Y / square)];
        const [fx, fy] = [X / square - column, Y / square - row];
        // The outer 15% of each side form the slanted border of a square.
        const edge = fx < 0.15 || fy < 0.15 ? 0.3 : fx > 0.85 || fy > 0.85 ? -0.3 : 0;
        return 1 + ((edge + (cellHash(column, row, seed) - 0.5) * 0.25) * relief) / 25;
      });
      const channels = [planes.r, planes.g, planes.b];
      // Returns the pixel position of the middle of the square around `at`. With squares of 8
      // pixels and an origin of 0, pixel 10 is in the second square, from 8 to 15, so the result
      // is 11.5.
      const middle = (at: number, origin: number) =>
        (Math.floor((at + origin + 0.5) / k / square) + 0.5) * square * k - origin - 0.5;
      const columns = Float32Array.from({ length: w }, (_, x) => middle(x, ox));
      // These are rows of the whole picture, so that squares continue across its parts. `top` is
      // subtracted again for sampling.
      const rows = Float32Array.from({ length: h }, (_, y) => middle(top + y, oy));
      return mapChannels(
        planes,
        (_, i, c) =>
          sampleClamped(channels[c], w, h, columns[i % w], rows[Math.floor(i / w)] - top) * shade[i],
      );
    },
  }),

  stainedGlass: defineFilter({
    label: 'Stained Glass',
    params: {
      size: length('Cell Size', 2, 50, 10),
      border: number('Border Thickness', 1, 20, 4),
      light: number('Light Intensity', 0, 10, 3),
      lead: color('Border Color', '#1c1c1c'),
    },
    reach: ({ size }, k) => cellReach(size * k, Math.SQRT2),
    run(planes, { size, border, light, lead }, context) {
      const { k, seed, bounds } = context;
      const cells = voronoiCells(planes, context, size, seed);
      const { colors } = sampleSites(planes, cells);
      const { site, d1, d2 } = cells;
      const half = Math.max(0.5, 0.12 * border * k);
      // Prevents a division by 0 if the bounds are empty.
      const radius = Math.hypot(bounds.w, bounds.h) / 2 || 1;
      const [cx, cy] = [bounds.x + bounds.w / 2, bounds.y + bounds.h / 2];
      const { top } = wholePicture(planes, context);
      const glow = docField(
        planes,
        context,
        (_X, _Y, x, y) => (light / 10) * 0.45 * (1 - Math.min(1, Math.hypot(x - cx, top + y - cy) / radius)),
      );
      const gray = colors[0].map((red, cell) => (red + colors[1][cell] + colors[2][cell]) / 3);
      const frame = hexToRgb01(lead);
      return mapChannels(planes, (_, i, c) => {
        const cell = site[i];
        // Moves the color away from its gray by 35%, which makes the glass more vivid, before
        // adding the glow.
        const glass = clamp01(gray[cell] + (colors[c][cell] - gray[cell]) * 1.35 + glow[i]);
        // Shows the border color near equal distances, and fades to glass within 0.6 either side
        // of `half`.
        return lerp(frame[c], glass, smoothstep(half - 0.6, half + 0.6, (d2[i] - d1[i]) / 2));
      });
    },
  }),

  texturizer: defineFilter({
    label: 'Texturizer',
    params: {
      texture: select('Texture', TEXTURES, 'canvas'),
      scaling: number('Scaling', 50, 200, 100, { unit: '%' }),
      relief: number('Relief', 0, 50, 4),
      light: select('Light', LIGHT_DIRECTIONS, 'top'),
      invert: check('Invert', false),
    },
    reach: (_, k) => blurReach(Math.max(0.4, 0.2 * k)) + 1,
    run(planes, { texture, scaling, relief, light, invert }, context) {
      const { w, h } = planes;
      const { k, finalK, seed } = context;
      // Threads finer than a pixel would cause a moiré pattern.
      const least = texture === 'canvas' ? 3 : texture === 'burlap' ? 1.8 : 0;
      // Only enlarges the pattern. For canvas with a `finalK` of 1 and 100% scaling, `s` is 3, so
      // threads are 3.3 units wide instead of 1.1.
      const s = (scaling / 100) * Math.max(1, least / finalK);
      const surface = docField(planes, context, (X, Y) => {
        const height = textureSurface(texture, X, Y, s, seed);
        return invert ? 1 - height : height;
      });
      const soft = gaussianBlur(surface, w, h, Math.max(0.4, 0.2 * k));
      const shade = reliefShade(soft, w, h, k, light, 0.6);
      // A shade of 0.5 is flat and keeps the color. With a relief of 4, a shade of 0.75 brightens
      // it by 5.6%.
      return mapChannels(planes, (value, i) => value * (1 + (((shade[i] - 0.5) * relief) / 50) * 2.8));
    },
  }),
};

/** Returns the change of a color by grain. */
function grainAt(type: keyof typeof GRAINS, X: number, Y: number, amount: number, seed: number): number {
  const [i, j] = [Math.floor(X), Math.floor(Y)];
  switch (type) {
    case 'soft':
      return (valueNoise(X / 0.8, Y / 0.8, seed) - 0.5) * 1.4;
    case 'clumped':
      return (fractalNoise(X / 1.6, Y / 1.6, seed, 3) - 0.5) * 2;
    case 'enlarged':
      return (valueNoise(X / 2.4, Y / 2.4, seed) - 0.5) * 2;
    case 'horizontal':
      // Cells are 5 units long and 1 unit high, which gives streaks.
      return (cellHash(Math.floor(X / 5), j, seed) - 0.5) * 1.6;
    case 'vertical':
      return (cellHash(i, Math.floor(Y / 5), seed) - 0.5) * 1.6;
    case 'speckle':
      return 0;
  }
  const chance = cellHash(i, j, seed);
  // Dark and light grains use opposite ends of the same hash, so they can't overlap. An amount of
  // 0.4 makes about 10% of the cells dark and 3.2% light.
  if (type === 'sprinkles') return chance > 1 - amount / 4 ? -0.8 : chance < 0.08 * amount ? 0.8 : 0;
  if (type === 'contrasty') return chance > 0.5 ? 0.9 : -0.9;
  if (type === 'stippled') return chance < amount / 2 ? -0.9 : 0.15;
  // The sum of two hashes is mostly near 1, so weak grains are more common than strong ones.
  return (chance + cellHash(i, j, seed + 1) - 1) * 1.4;
}

/** Returns the height of a material's surface, from 0 to 1. `s` scales its pattern. */
function textureSurface(kind: keyof typeof TEXTURES, X: number, Y: number, s: number, seed: number): number {
  if (kind === 'sandstone') return fractalNoise(X / (1.2 * s), Y / (1.2 * s), seed, 4);
  if (kind === 'brick') {
    const [high, long] = [6 * s, 14 * s];
    const course = Math.floor(Y / high);
    // Every other course is shifted by half a brick. This includes negative courses, as a
    // remainder of -1 also counts as true.
    const along = X + (course % 2 ? long / 2 : 0);
    const [u, v] = [along - Math.floor(along / long) * long, Y - course * high];
    // The distance to the nearest side of the brick. The height is 0 there and rises within 0.8 *
    // `s`.
    const joint = Math.min(u, long - u, v, high - v);
    return smoothstep(0, 0.8 * s, joint) * (0.85 + 0.15 * fractalNoise(X / (2 * s), Y / (2 * s), seed, 2));
  }
  const thread = (kind === 'burlap' ? 2.2 : 1.1) * s;
  const [x, y] = [(Math.PI * X) / thread, (Math.PI * Y) / thread];
  const [a, b] = [Math.sin(x), Math.sin(y)];
  if (kind === 'canvas') {
    const uneven = cellHash(Math.floor(X / thread), Math.floor(Y / thread), seed) - 0.5;
    // The signs alternate between raised and lowered threads. The result stays between 0.05 and
    // 0.95, so it needs no clamping.
    return 0.5 + 0.2 * (Math.abs(a) * Math.sign(b) + Math.abs(b) * Math.sign(a)) + 0.1 * uneven;
  }
  // Chooses which thread lies on top. The half frequency makes this alternate every two threads in
  // both directions.
  const isAbove = Math.sin(x * 0.5 + 0.5) * Math.sin(y * 0.5 + 0.5) > 0;
  const wool = valueNoise(X / s, Y / (4 * s), seed) - 0.5;
  return clamp(0.5 + 0.35 * Math.abs(isAbove ? b : a) + 0.25 * wool, 0, 1);
}
