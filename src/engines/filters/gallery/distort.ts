/*
 * Three gallery filters that veil or bend a picture: one mixes a coloured haze into its light
 * areas, the other two fetch each pixel from a shifted position. Patterns and noise come from
 * document positions and the seed instead of plane indices, so they stay in place when the planes
 * cover just part of the image. The two shifting filters state their largest offset three times,
 * in `grow`, `reach` and `run`, and these must agree: an offset beyond `reach` would read rows
 * that a band doesn't have.
 */
import { clamp, lerp } from '../../../base/numbers';
import { hexToRgb01 } from '../../paint/color';
import { docField } from '../filter-context';
import { blurReach, gaussianBlur } from '../gaussian-blur';
import { clamp01, luminance, mapChannels, mapPlane, smoothstep } from '../mix-colors';
import { cellHash, fractalNoise, noiseAlong } from '../noise';
import { slopes } from '../relief';
import { remapPlanes } from '../sampling';
import { check, color, defineFilter, length, number, select } from './gallery-filter';

const GLASS = { blocks: 'Blocks', frosted: 'Frosted', tinyLens: 'Tiny Lens', canvas: 'Canvas' };

export const DISTORT = {
  diffuseGlow: defineFilter({
    label: 'Diffuse Glow',
    params: {
      grain: number('Graininess', 0, 10, 6),
      glow: number('Glow Amount', 0, 20, 10),
      clear: number('Clear Amount', 0, 20, 15),
      color: color('Glow Color', '#ffffff'),
    },
    reach: (_, k) => blurReach(2.5 * k),
    run(planes, { grain, glow, clear, color }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      // Luminance turns into glow between `start - 0.25` and `start + 0.15`. The default of 15
      // gives 0.7, so the glow sets in at 0.45 and is full at 0.85. Higher values keep more of the
      // picture clear.
      const start = 0.25 + (clear / 20) * 0.6;
      const light = mapPlane(luminance(planes), value => smoothstep(start - 0.25, start + 0.15, value));
      const soft = gaussianBlur(light, w, h, 2.5 * k);
      const roughness = (grain / 10) * 0.6;
      const haze = docField(planes, context, (X, Y, x, y) => {
        const amount = clamp01((0.8 * soft[y * w + x] * glow) / 10);
        // Grains get denser with the haze, and there are none where it is 0. With the defaults,
        // full light gives an amount of 0.8 and roughness 0.36, so about 29% of the cells are
        // grains.
        const isGrain = cellHash(Math.floor(X), Math.floor(Y), seed) < roughness * amount;
        return clamp01(amount + (isGrain ? 0.6 : 0));
      });
      const tint = hexToRgb01(color);
      return mapChannels(planes, (value, i, c) => lerp(value, tint[c], haze[i]));
    },
  }),

  glass: defineFilter({
    label: 'Glass',
    params: {
      distortion: length('Distortion', 0, 20, 5),
      smoothness: number('Smoothness', 1, 15, 3),
      texture: select('Texture', GLASS, 'frosted'),
      scaling: number('Scaling', 50, 200, 100, { unit: '%' }),
      invert: check('Invert', false),
    },
    grow: ({ distortion }) => distortion * 0.5,
    // The larger of the two distances is enough, not their sum: the blur only smooths the
    // generated surface, while the offset reads the picture.
    reach: ({ distortion, smoothness }, k) =>
      Math.max(blurReach(0.2 * smoothness * k), Math.ceil((distortion / 2) * k)) + 1,
    run(planes, { distortion, smoothness, texture, scaling, invert }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      const surface = docField(planes, context, (X, Y) => {
        const height = glassTexture(texture, X, Y, scaling / 100, seed);
        return invert ? 1 - height : height;
      });
      const { gx, gy } = slopes(gaussianBlur(surface, w, h, 0.2 * smoothness * k), w, h);
      // Slopes are measured between pixels and get flatter as `k` grows. One factor `k` makes up
      // for that, the other converts the offset from points to pixels.
      const strength = distortion * k * k * 12;
      // This limit is what makes `grow` and `reach` hold, however steep the surface is.
      const most = (distortion / 2) * k;
      return remapPlanes(planes, (x, y, way) => {
        const i = y * w + x;
        way.x = -clamp(gx[i] * strength, -most, most);
        way.y = -clamp(gy[i] * strength, -most, most);
      });
    },
  }),

  oceanRipple: defineFilter({
    label: 'Ocean Ripple',
    params: {
      size: number('Ripple Size', 1, 15, 9),
      magnitude: number('Ripple Magnitude', 0, 20, 9),
    },
    grow: ({ magnitude }) => magnitude * 0.35,
    reach: ({ magnitude }, k) => Math.ceil(magnitude * 0.35 * k) + 1,
    run(planes, { size, magnitude }, { k, ox, oy, seed }) {
      const r = size * 0.6 + 1.2;
      const reach = magnitude * 0.35 * k;
      const [sideways, upwards] = [noiseAlong(seed), noiseAlong(seed + 3)];
      return remapPlanes(planes, (x, y, way) => {
        const [X, Y] = [(x + ox + 0.5) / k, (y + oy + 0.5) / k];
        const across = sideways(X / r, Y / r) - 0.5;
        const along = upwards(X / r + 17.3, Y / r - 4.1) - 0.5;
        const wave = 0.3 * Math.sin(((X + 0.6 * Y) / r) * 1.3 * Math.PI + 4 * across);
        // For noise from 0 to 1 the sum stays within 1.4 * 0.5 + 0.3 = 1, so an offset can't
        // exceed `reach`. Raising either weight would break that.
        way.x = (1.4 * across + wave) * reach;
        way.y = (1.4 * along + wave) * reach;
      });
    },
  }),
};

/** Returns the height of a glass surface, from 0 to 1. `s` scales its pattern. */
function glassTexture(kind: keyof typeof GLASS, X: number, Y: number, s: number, seed: number): number {
  // The height rises where both sines have the same sign and falls where they differ, which gives
  // a weave of raised and sunken squares, each 2.5 points wide at 100%.
  if (kind === 'canvas') {
    const [a, b] = [Math.sin((Math.PI * X) / (2.5 * s)), Math.sin((Math.PI * Y) / (2.5 * s))];
    return 0.5 + 0.25 * (a * Math.sign(b) + b * Math.sign(a));
  }
  if (kind === 'frosted') return fractalNoise(X / (2.5 * s), Y / (2.5 * s), seed, 3);
  const cell = (kind === 'blocks' ? 12 : 6) * s;
  const fx = X / cell - Math.floor(X / cell);
  const fy = Y / cell - Math.floor(Y / cell);
  if (kind === 'blocks') return Math.min(fx, 1 - fx, fy, 1 - fy) * 2;
  // A dome in each cell: 1 in the middle and 0 from half a cell outwards. In the corners the
  // doubled distance reaches 1.41, and without the inner `Math.min` the root would be NaN.
  return Math.sqrt(1 - Math.min(1, 2 * Math.hypot(fx - 0.5, fy - 0.5)) ** 2);
}
