/*
 * Turns a picture into strokes, hatching or spray. Three of the filters first smear the picture
 * with `motionBlur`, then find edges or tone in that smeared copy and use them to darken or
 * lighten it. The fourth only moves pixels. In each filter, `reach` adds up the distances of the
 * steps that `run` chains, so a changed blur size must be changed in both. Random patterns depend
 * on document coordinates and the seed, not on pixel positions alone.
 */
import { lerp } from '../../../base/numbers';
import { docField } from '../filter-context';
import { blurReach, gaussianBlur } from '../gaussian-blur';
import { clamp01, luminance, mapChannels, mapPlane, smoothstep } from '../mix-colors';
import { cellHash, noiseAlong, valueNoise } from '../noise';
import { edgesOf, outlined } from '../relief';
import { remapPlanes } from '../sampling';
import { blurColor, motionBlur, motionBlurReach, unsharpMask } from '../soften';
import { defineFilter, length, number } from './gallery-filter';

export const STROKES = {
  accentedEdges: defineFilter({
    label: 'Accented Edges',
    params: {
      width: number('Edge Width', 1, 14, 2),
      brightness: number('Edge Brightness', 0, 50, 38),
      smoothness: number('Smoothness', 1, 15, 5),
    },
    // The steps read each other's results, so their distances add up. The 1 is for the neighbors
    // that edge detection compares.
    reach: ({ width, smoothness }, k) =>
      motionBlurReach(1.5 * k) + blurReach(smoothness * 0.12 * k) + 1 + blurReach(width * 0.2 * k),
    run(planes, { width, brightness, smoothness }, context) {
      const { w, h } = planes;
      const { k } = context;
      const soft = blurColor(motionBlur(planes, 1, 1.5 * k), smoothness * 0.12 * k);
      const edges = gaussianBlur(edgesOf(outlined(soft, context), w, h, k), w, h, width * 0.2 * k);
      const target = brightness >= 25 ? 1 : 0;
      // 25 is neutral: edges turn white above it and black below it. A brightness of 38 gives
      // white at a strength of 13 / 25 = 0.52.
      const strength = Math.abs(brightness - 25) / 25;
      return mapChannels(soft, (value, i) => lerp(value, target, clamp01(edges[i] * 5) * strength));
    },
  }),

  crosshatch: defineFilter({
    label: 'Crosshatch',
    params: {
      length: length('Stroke Length', 3, 50, 9),
      sharpness: number('Sharpness', 0, 20, 6),
      strength: number('Strength', 1, 3, 1),
    },
    reach: ({ length }, k) => motionBlurReach((length / 2) * k) + blurReach(Math.max(1, k)),
    run(planes, { length, sharpness, strength }, context) {
      const { k, finalK, ox, oy, seed } = context;
      const down = motionBlur(planes, 1, (length / 2) * k);
      const up = motionBlur(planes, -1, (length / 2) * k);
      const noise = noiseAlong(seed);
      // Noise along both diagonals divides the document into patches of one stroke direction. The
      // narrow range from 0.4 to 0.6 keeps the transitions short.
      const share = docField(planes, context, (X, Y) =>
        smoothstep(0.4, 0.6, noise((X + Y) / length, (X - Y) / length)),
      );
      for (const channel of ['r', 'g', 'b'] as const) {
        const [mixed, other] = [down[channel], up[channel]];
        // Writes the mix into the planes of `down`, which holds both directions from here on.
        for (let i = 0; i < mixed.length; i++) mixed[i] += (other[i] - mixed[i]) * share[i];
      }
      const strokes = unsharpMask(down, Math.max(1, k), sharpness / 8);
      const light = luminance(strokes);
      // Lines finer than a pixel would cause a moiré pattern.
      const turn = (2 * Math.PI) / Math.max(2.4, 6 / finalK);
      // All pixels on a diagonal have the same value, so the waves are calculated once per diagonal.
      const { w, h } = planes;
      const wave = (first: number) =>
        Float64Array.from({ length: w + h }, (_, n) => Math.sin(((n + first) / k) * turn));
      // The indexes match the lookups below: `x + y` starts at 0, and `x - y + h` is at least 1.
      // The half pixels of both centers add up to 1 in the sum and cancel out in the difference.
      const [rising, falling] = [wave(ox + oy + 1), wave(ox - oy - h)];
      const hatch = docField(planes, context, (_X, _Y, x, y) => {
        const line = 0.5 + 0.5 * Math.max(rising[x + y], falling[x - y + h]);
        const dark = 0.9 * (1 - light[y * w + x]);
        // Darker tones lower the threshold, so lines get wider. White has a threshold of 1, which
        // no wave exceeds, so it stays free of lines.
        return smoothstep(1 - dark, 1.05 - dark, line) * (strength / 3) * 0.45;
      });
      return mapChannels(strokes, (value, i) => value * (1 - hatch[i]));
    },
  }),

  inkOutlines: defineFilter({
    label: 'Ink Outlines',
    params: {
      length: length('Stroke Length', 1, 50, 4),
      dark: number('Dark Intensity', 0, 50, 20),
      light: number('Light Intensity', 0, 50, 10),
    },
    reach: ({ length }, k) => motionBlurReach(length * 0.4 * k) + blurReach(0.4 * k) + 1,
    run(planes, { length, dark, light }, context) {
      const { w, h } = planes;
      const { k } = context;
      const drawn = motionBlur(planes, -1, length * 0.4 * k);
      const tone = luminance(drawn);
      const edges = edgesOf(gaussianBlur(outlined(drawn, context), w, h, 0.4 * k), w, h, k);
      const [ink, glare] = [dark / 50, light / 50];
      // Edges darken even without ink, by up to 35%. The second factor darkens shadows, by up to
      // half at full ink.
      const shade = mapPlane(
        edges,
        (edge, i) => (1 - clamp01(7 * edge) * (0.35 + 0.65 * ink)) * (1 - (1 - tone[i]) * ink * 0.5),
      );
      return mapChannels(drawn, (value, i) => lerp(value * shade[i], 1, tone[i] * tone[i] * glare * 0.6));
    },
  }),

  spatter: defineFilter({
    label: 'Spatter',
    params: {
      radius: length('Spray Radius', 0, 25, 10),
      smoothness: number('Smoothness', 1, 15, 5),
    },
    grow: ({ radius }) => radius * 0.5,
    reach: ({ radius }, k) => Math.ceil((radius / 2) * k) + 1,
    run(planes, { radius, smoothness }, { k, ox, oy, seed }) {
      const reach = (radius / 2) * k;
      // Shifts would all round to 0.
      if (reach < 0.5) return planes;
      const even = (smoothness - 1) / 14;
      const s = 0.6 + 0.3 * smoothness;
      return remapPlanes(planes, (x, y, way) => {
        const [X, Y] = [(x + ox + 0.5) / k, (y + oy + 0.5) / k];
        const [i, j] = [Math.floor(X), Math.floor(Y)];
        // Blends from a separate value per document unit to smooth noise. Both axes need their own
        // seeds, or pixels would only move along a diagonal.
        const u = lerp(cellHash(i, j, seed), valueNoise(X / s, Y / s, seed + 5), even) - 0.5;
        const v = lerp(cellHash(i, j, seed + 1), valueNoise(X / s, Y / s, seed + 9), even) - 0.5;
        // `u` is within 0.5 of 0, so shifts stay within `reach`: with a reach of 5, a `u` of 0.3
        // moves by 3 pixels.
        way.x = Math.round(2 * u * reach);
        way.y = Math.round(2 * v * reach);
      });
    },
  }),
};
