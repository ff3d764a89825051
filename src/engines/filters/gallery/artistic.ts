/*
 * Defines filters that imitate paint, pencil, film and similar materials, as a table of parameters
 * with two functions per filter. `run` calculates new planes from the given ones, usually by
 * smoothing or finding edges first and then mapping each channel with noise or a mask. `reach`
 * tells from how many pixels away a result can be influenced, which must cover all passes of `run`
 * in a row, or pictures divided into bands would show seams. Both get `k`, the pixels per point,
 * so sizes are multiplied by it to look the same at any resolution. Noise depends on document
 * positions and the seed, not on the band. Radii used by both functions partly come from the
 * helpers at the end, and must otherwise be changed in both places.
 */
import { clamp, lerp } from '../../../base/numbers';
import { hexToRgb01 } from '../../paint/color';
import { docField } from '../filter-context';
import { blurReach, gaussianBlur } from '../gaussian-blur';
import {
  clamp01,
  hslToRgb,
  luminance,
  mapChannels,
  mapPlane,
  powerTable,
  rgbToHsl,
  smoothstep,
} from '../mix-colors';
import { cellHash, fractalAlong, noiseAlong, valueNoise } from '../noise';
import { edgesOf, outlined, raised, slopes } from '../relief';
import { blurColor, edgePreservingSmooth, paintReach, unsharpMask } from '../soften';
import { color, defineFilter, length, number, select } from './gallery-filter';

const STROKES = {
  simple: 'Simple',
  lightRough: 'Light Rough',
  darkRough: 'Dark Rough',
  wideSharp: 'Wide Sharp',
  wideBlurry: 'Wide Blurry',
  sparkle: 'Sparkle',
};

export const ARTISTIC = {
  coloredPencil: defineFilter({
    label: 'Colored Pencil',
    params: {
      width: length('Pencil Width', 1, 24, 4),
      pressure: number('Stroke Pressure', 0, 15, 8),
      paper: number('Paper Brightness', 0, 50, 25),
    },
    // The additional pixel is for the edge detection that follows the blur.
    reach: (_, k) => blurReach(0.8 * k) + 1,
    run(planes, { width, pressure, paper }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      const edges = edgesOf(gaussianBlur(outlined(planes, context), w, h, 0.8 * k), w, h, k);
      const light = luminance(planes);
      const force = 0.55 + pressure / 15;
      const s = Math.max(0.5, width / 2);
      // Strokes in one direction, with a second layer across them in dark areas.
      const cover = docField(planes, context, (X, Y, x, y) => {
        // The field is calculated in document coordinates, but the planes are read at `x` and `y`,
        // the pixel within them.
        const i = y * w + x;
        const u = (X + Y) * Math.SQRT1_2;
        const v = (X - Y) * Math.SQRT1_2;
        const dark = 1 - light[i];
        const ink = clamp01(dark * force + edges[i] * 6);
        // The noise changes seven times as slowly along `u` as along `v`, which stretches it to
        // diagonal strokes. More ink lowers the threshold: without ink only noise above 0.88
        // leaves a mark, with full ink everything above 0.12 is covered completely.
        const first = smoothstep(0.88 - ink, 1.12 - ink, valueNoise(v / s, u / (7 * s), seed));
        if (dark <= 0.55) return first;
        // Swapping `u` and `v` turns the strokes by 90 degrees, and another seed keeps the layers
        // independent. The thresholds are 0.55 higher, so this layer stays thinner than the first.
        return Math.max(first, smoothstep(1.43 - ink, 1.67 - ink, valueNoise(u / s, v / (7 * s), seed + 3)));
      });
      // Gives a gray from 0.5 to 1, or 0.75 for the default of 25. It shows wherever no stroke
      // covers the paper.
      const ground = 0.5 + paper / 100;
      return mapChannels(planes, (value, i) => lerp(ground, value * 0.92, cover[i]));
    },
  }),

  cutout: defineFilter({
    label: 'Cutout',
    params: {
      levels: number('Number of Levels', 2, 8, 4),
      simplicity: number('Edge Simplicity', 0, 10, 4),
      fidelity: number('Edge Fidelity', 1, 3, 2),
    },
    reach: (values, k) => blurReach(cutoutBlur(values) * k),
    run(planes, { levels, simplicity, fidelity }, { k }) {
      const result = blurColor(planes, cutoutBlur({ simplicity, fidelity }) * k);
      const { r, g, b } = result;
      // Rounding is necessary because blurred flat colors have small errors, which could put them on both
      // sides of a step.
      const whole = (value: number) => Math.round(value * 255) / 255;
      for (let i = 0; i < r.length; i++) {
        const [hue, saturation, light] = rgbToHsl(whole(r[i]), whole(g[i]), whole(b[i]));
        // Takes the middle of a step, so the result is never quite black or white. With 4 levels,
        // 0.47 falls into step 1 and becomes 0.375. A lightness of 1 would be step 4, which the
        // minimum brings back to 3, or 0.875.
        const l = (Math.min(levels - 1, Math.floor(light * levels + 1e-6)) + 0.5) / levels;
        // Saturations below a third become gray, those below two thirds 0.45, and the rest 0.8.
        const s = [0, 0.45, 0.8][Math.min(2, Math.floor(3 * saturation + 1e-6))];
        // Hues are rounded to twelfths. The remainder turns 12 into 0, because both ends of the
        // scale are the same red.
        [r[i], g[i], b[i]] = hslToRgb((Math.round(12 * hue) % 12) / 12, s, l);
      }
      return result;
    },
  }),

  dryBrush: defineFilter({
    label: 'Dry Brush',
    params: {
      size: length('Brush Size', 0, 10, 2),
      detail: number('Brush Detail', 0, 10, 8),
      texture: number('Texture', 1, 3, 1),
    },
    reach({ size }, k) {
      // Has to be the same radius as in `run`. The two distances are added because the sharpening
      // reads pixels that the smoothing has already mixed from others.
      const radius = Math.max(1, (size + 1) * 0.8 * k);
      return paintReach(radius) + blurReach(Math.max(1, 0.6 * radius));
    },
    run(planes, { size, detail, texture }, context) {
      const { k, seed } = context;
      const radius = Math.max(1, (size + 1) * 0.8 * k);
      const painted = unsharpMask(
        edgePreservingSmooth(planes, radius),
        Math.max(1, 0.6 * radius),
        detail / 12,
      );
      const steps = 5 + detail;
      const strength = ((texture - 1) / 2) * 0.22 + 0.04;
      const s = 2.5 * Math.max(1, size + 2);
      const noise = noiseAlong(seed);
      // The noise changes quickly across the diagonal and slowly along it, which gives long
      // bristle marks. Their strength goes from 0.04 to 0.26 with the texture.
      const bristles = docField(
        planes,
        context,
        (X, Y) => (noise((X - Y) * 0.7, (X + Y) / s) - 0.5) * strength,
      );
      // Bristles are added before rounding, so they make the borders between color steps ragged.
      // With 13 steps, 0.5 becomes 7/13, but with a bristle of -0.02 it becomes 6/13.
      return mapChannels(painted, (value, i) => Math.round((value + bristles[i]) * steps) / steps);
    },
  }),

  filmGrain: defineFilter({
    label: 'Film Grain',
    params: {
      grain: number('Grain', 0, 20, 4),
      highlight: number('Highlight Area', 0, 20, 0),
      intensity: number('Intensity', 0, 10, 10),
    },
    reach: (_, k) => blurReach(2 * k),
    run(planes, { grain, highlight, intensity }, context) {
      const { w } = planes;
      const { k, seed } = context;
      const light = luminance(planes);
      const strength = (grain / 20) * 0.45;
      const speckles = docField(planes, context, (X, Y, x, y) => {
        // Rounding down gives one grain per unit of the document, however many pixels it covers.
        // The sum of two hashes makes weak grains more frequent than strong ones.
        const two =
          cellHash(Math.floor(X), Math.floor(Y), seed) + cellHash(Math.floor(X), Math.floor(Y), seed + 1);
        // Grain is strongest in middle tones. In black and white only 40 percent of it remains.
        return (two - 1) * strength * (1 - Math.abs(2 * light[y * w + x] - 1) * 0.6);
      });
      // Without highlights the blur isn't needed. The same speckle goes to all channels, so grain
      // changes the brightness and not the hue.
      if (!highlight) return mapChannels(planes, (value, i) => value + speckles[i]);
      const glow = blurColor({ ...planes, r: light, g: light, b: light }, 2 * k).r;
      // The larger the area, the darker the tones where highlights begin: at 0.86 for a value of
      // 4, and at 0.3 for 20. They mix in at most 70 percent white.
      const start = 1 - (highlight / 20) * 0.7;
      return mapChannels(planes, (value, i) =>
        lerp(value + speckles[i], 1, smoothstep(start, start + 0.2, glow[i]) * (intensity / 10) * 0.7),
      );
    },
  }),

  neonGlow: defineFilter({
    label: 'Neon Glow',
    params: {
      size: length('Glow Size', -24, 24, 5),
      brightness: number('Glow Brightness', 0, 50, 15),
      color: color('Glow Color', '#3d8cff'),
    },
    reach: ({ size }, k) => blurReach(glowSoftness(size) * k),
    run(planes, { size, brightness, color }, { k }) {
      const { w, h } = planes;
      const light = luminance(planes);
      // A negative size inverts the lightness, so that the glow comes from dark areas instead of
      // light ones.
      const mask = mapPlane(light, value => smoothstep(0.35, 0.95, size < 0 ? 1 - value : value));
      const glow = gaussianBlur(mask, w, h, glowSoftness(size) * k);
      const tint = hexToRgb01(color);
      // Screens the tinted glow over a dimmed gray picture, so the glow can only lighten it. The
      // original colors are dropped. At the default brightness of 15, a glow of 0.8 already gives
      // the full tint.
      return mapChannels(
        planes,
        (_, i, c) => 1 - (1 - light[i] * 0.55) * (1 - tint[c] * clamp01((glow[i] * brightness) / 12)),
      );
    },
  }),

  paintDaubs: defineFilter({
    label: 'Paint Daubs',
    params: {
      size: length('Brush Size', 1, 50, 8),
      sharpness: number('Sharpness', 0, 40, 7),
      brush: select('Brush Type', STROKES, 'simple'),
    },
    reach({ size }, k) {
      // Uses the factor of the wide brushes, 0.8, for all of them, and adds the last blur, which
      // only Wide Blurry needs. The sum is therefore an upper limit for the others.
      const radius = Math.max(1, size * 0.8 * k);
      return paintReach(radius) + blurReach(Math.max(1, radius / 2)) + blurReach(Math.max(0.8, radius / 4));
    },
    run(planes, { size, sharpness, brush }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      const isWide = brush === 'wideSharp' || brush === 'wideBlurry';
      const radius = Math.max(1, size * (isWide ? 0.8 : 0.5) * k);
      const amount = (sharpness / 10) * (brush === 'wideSharp' ? 1.6 : 1);
      const painted = unsharpMask(edgePreservingSmooth(planes, radius), Math.max(1, radius / 2), amount);
      if (brush === 'wideBlurry') return blurColor(painted, Math.max(0.8, radius / 4));
      if (brush === 'simple' || isWide) return painted;
      const chance = docField(planes, context, (X, Y) => cellHash(Math.floor(X), Math.floor(Y), seed));
      // Subtracting 0.3 instead of 0.5 makes the roughness lighten more than it darkens, from
      // -0.054 to 0.126.
      if (brush === 'lightRough') return mapChannels(painted, (value, i) => value + (chance[i] - 0.3) * 0.18);
      const light = luminance(painted);
      // About 1.5 percent of the cells sparkle in black areas, and 4.5 percent in white ones.
      if (brush === 'sparkle')
        return mapChannels(painted, (value, i) => value + (chance[i] > 0.985 - light[i] * 0.03 ? 0.5 : 0));
      // Only Dark Rough gets here. Edges take away up to 60 percent of a color, and a quarter of
      // the cells another 12 percent.
      const edges = edgesOf(light, w, h, k);
      return mapChannels(
        painted,
        (value, i) => value * (1 - clamp01(edges[i] * 5) * 0.6 - (chance[i] < 0.25 ? 0.12 : 0)),
      );
    },
  }),

  plasticWrap: defineFilter({
    label: 'Plastic Wrap',
    params: {
      strength: number('Highlight Strength', 0, 20, 15),
      detail: number('Detail', 1, 15, 9),
      smoothness: number('Smoothness', 1, 15, 7),
    },
    reach: ({ smoothness }, k) => blurReach((smoothness * 0.45 + 0.6) * k) + 1,
    run(planes, { strength, detail, smoothness }, context) {
      const { w, h } = planes;
      const { k } = context;
      const { gx, gy } = slopes(
        gaussianBlur(raised(planes, context), w, h, (smoothness * 0.45 + 0.6) * k),
        w,
        h,
      );
      // Slopes are measured per pixel, so the same shape is `k` times flatter when it has `k`
      // times as many pixels. Multiplying by `k` makes up for that.
      const steep = k * (6 + 3 * detail);
      const gloss = 6 + 2 * detail;
      const toLight = Math.hypot(0.45, 0.55, 1.7);
      const shining = powerTable(gloss);
      const shine = mapPlane(gx, (slope, i) => {
        const nx = -slope * steep;
        const ny = -gy[i] * steep;
        // The cosine of the angle between the surface and a light from the upper left. The light
        // isn't a unit vector, hence the division by its length. A flat surface gets 0.92 and so
        // has a weak shine too.
        const facing = (-0.45 * nx - 0.55 * ny + 1.7) / (Math.sqrt(nx * nx + ny * ny + 1) * toLight);
        return (shining(clamp01(facing)) * strength) / 20;
      });
      // Darkens the picture a little to leave room for the shine.
      return mapChannels(planes, (value, i) => value * 0.9 + shine[i]);
    },
  }),

  posterEdges: defineFilter({
    label: 'Poster Edges',
    params: {
      thickness: number('Edge Thickness', 0, 10, 2),
      intensity: number('Edge Intensity', 0, 10, 1),
      levels: number('Posterization', 0, 6, 2),
    },
    reach: ({ thickness }, k) => blurReach(0.6 * k) + 1 + blurReach(thickness * 0.25 * k),
    run(planes, { thickness, intensity, levels }, context) {
      const { w, h } = planes;
      const { k } = context;
      const light = outlined(blurColor(planes, 0.6 * k), context);
      const edges = gaussianBlur(edgesOf(light, w, h, k), w, h, thickness * 0.25 * k);
      // Rounding to `steps` parts gives one more value than that: the default of 2 leaves 0, 1/3,
      // 2/3 and 1. With 0, each channel is either off or full.
      const steps = levels + 1;
      const strength = (intensity + 1) * 3;
      // Subtracting 0.15 hides weak edges. With the default strength of 6, those below 0.025 leave
      // no mark.
      return mapChannels(
        planes,
        (value, i) => (Math.round(value * steps) / steps) * (1 - clamp01(edges[i] * strength - 0.15)),
      );
    },
  }),

  sponge: defineFilter({
    label: 'Sponge',
    params: {
      size: length('Brush Size', 0, 10, 2),
      definition: number('Definition', 0, 25, 12),
      smoothness: number('Smoothness', 1, 15, 5),
    },
    // Not the picture but the noise is blurred. It is calculated for the given rows only, so it
    // lacks neighbors at their borders just the same.
    reach: ({ smoothness }, k) => blurReach(smoothness * 0.12 * k),
    run(planes, { size, definition, smoothness }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      const s = size * 0.8 + 1.2;
      const pores = fractalAlong(seed, 3);
      const noise = docField(planes, context, (X, Y) => pores(X / s, Y / s));
      const soft = gaussianBlur(noise, w, h, smoothness * 0.12 * k);
      const depth = definition / 25;
      const holes = mapPlane(soft, value => smoothstep(0.42, 0.62, value));
      return mapChannels(
        planes,
        (value, i) =>
          lerp(value, value * value * (3 - 2 * value), depth) * (1 - holes[i] * depth * 0.65) +
          (1 - holes[i]) * depth * 0.08,
      );
    },
  }),

  watercolor: defineFilter({
    label: 'Watercolor',
    params: {
      detail: number('Brush Detail', 1, 14, 9),
      shadow: number('Shadow Intensity', 0, 10, 1),
      texture: number('Texture', 1, 3, 1),
    },
    reach: ({ detail }, k) => paintReach(watercolorRadius(detail, k)) + blurReach(0.5 * k) + blurReach(2 * k),
    run(planes, { detail, shadow, texture }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      const radius = watercolorRadius(detail, k);
      const painted = blurColor(edgePreservingSmooth(planes, radius), 0.5 * k);
      const light = outlined(painted, context);
      const around = gaussianBlur(light, w, h, 2 * k);
      const darken = powerTable(1 + shadow * 0.14);
      const roughness = 2 * ((texture - 1) * 0.05 + 0.02);
      const hollows = fractalAlong(seed, 3);
      // Pigment collects in areas darker than their surroundings, and in the hollows of the paper.
      const pigment = docField(planes, context, (X, Y, x, y) => {
        const i = y * w + x;
        const paper = 1 - (hollows(X / 3, Y / 3) - 0.5) * roughness;
        // Only areas darker than their surroundings are changed: 0.4 within 0.5 gives a factor of
        // 0.65, while lighter ones keep 1.
        return (1 + Math.min(0, light[i] - around[i]) * 3.5) * paper;
      });
      const { r, g, b } = painted;
      return mapChannels(painted, (value, i) => {
        const gray = (r[i] + g[i] + b[i]) / 3;
        // Moves the channels 25 percent further away from their average, which makes colors more
        // vivid. This can leave the range from 0 to 1, so it is clamped before darkening.
        return darken(clamp01(gray + (value - gray) * 1.25)) * pigment[i];
      });
    },
  }),
};

/** Returns the blur radius of the glow, in points. */
function glowSoftness(size: number): number {
  // The sign only matters for the mask, so -24 and 24 both give 12.5. A size of 0 still has a soft
  // edge of 0.5.
  return Math.abs(size) * 0.5 + 0.5;
}

/** Returns the blur radius before colors are reduced, in points. */
function cutoutBlur({ simplicity, fidelity }: { simplicity: number; fidelity: number }): number {
  // Less fidelity means more blur. The defaults give 2 + 0.4 = 2.4 points, and only a simplicity
  // of 0 with a fidelity of 3 gives none.
  return simplicity * 0.5 + (3 - fidelity) * 0.4;
}

/** Returns the stroke width for watercolors, in pixels. */
function watercolorRadius(detail: number, k: number): number {
  return clamp(((15 - detail) * 0.3 + 0.5) * k, 1, 30);
}
