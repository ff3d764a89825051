/*
 * Redraws a picture as a drawing or print. Most filters here reduce it to one plane of values,
 * where 0 is ink and 1 is paper, and let `twoColorMap` colour it; the chrome filter writes grey to
 * the channels instead. The usual path is to blur the brightness or a height map, combine it with
 * a pattern tied to document positions, and limit the result to 0 to 1. Blur radii are in points
 * and are multiplied by `k`. They appear in both `reach` and `run`, so change them together.
 */
import { lerp } from '../../../base/numbers';
import { cellReach } from '../cells';
import { docField, wholePicture } from '../filter-context';
import { blurReach, gaussianBlur } from '../gaussian-blur';
import { clamp01, luminance, mapChannels, mapPlane, smoothstep, twoColorMap } from '../mix-colors';
import { fractalAlong, valueNoise } from '../noise';
import { edgesOf, LIGHT_DIRECTIONS, outlined, raised, reliefShade } from '../relief';
import { sampleClamped } from '../sampling';
import { color, defineFilter, length, number, select } from './gallery-filter';

const inkPaperParams = { ink: color('Ink Color', '#1a1a1a'), paper: color('Paper Color', '#ffffff') };

/**
 * Unit vectors along the strokes. `y` points down, so the right diagonal rises to the right.
 * `select` only uses the labels, and the graphic pen reads the vectors. They need a length of 1 to
 * keep the stroke sizes in points.
 */
const DIRECTIONS = {
  rightDiagonal: { label: 'Right Diagonal', x: Math.SQRT1_2, y: -Math.SQRT1_2 },
  horizontal: { label: 'Horizontal', x: 1, y: 0 },
  leftDiagonal: { label: 'Left Diagonal', x: Math.SQRT1_2, y: Math.SQRT1_2 },
  vertical: { label: 'Vertical', x: 0, y: 1 },
};

export const SKETCH = {
  basRelief: defineFilter({
    label: 'Bas Relief',
    params: {
      detail: number('Detail', 1, 15, 13),
      smoothness: number('Smoothness', 1, 15, 3),
      light: select('Light', LIGHT_DIRECTIONS, 'bottom'),
      ...inkPaperParams,
    },
    reach: (values, k) => blurReach(reliefSoftness(values) * k) + 1,
    run(planes, { detail, smoothness, light, ink, paper }, context) {
      const { w, h } = planes;
      const { k } = context;
      const height = gaussianBlur(raised(planes, context), w, h, reliefSoftness({ detail, smoothness }) * k);
      const shade = reliefShade(height, w, h, k, light, 0.4 + 0.12 * detail);
      // Raises the contrast around middle grey: 0.5 stays and 0.7 becomes 0.82.
      return twoColorMap(
        planes,
        mapPlane(shade, value => (value - 0.5) * 1.6 + 0.5),
        ink,
        paper,
      );
    },
  }),

  charcoal: defineFilter({
    label: 'Charcoal',
    params: {
      thickness: number('Charcoal Thickness', 1, 7, 1),
      detail: number('Detail', 0, 5, 5),
      balance: number('Light/Dark Balance', 0, 100, 50),
      ...inkPaperParams,
    },
    reach: ({ detail }, k) => blurReach(0.3 * (5 - detail) * k) + 1,
    run(planes, { thickness, detail, balance, ink, paper }, context) {
      const { w, h } = planes;
      const { k, seed } = context;
      // The highest detail of 5 gives no blur, and 0 gives 1.5 points.
      const softness = 0.3 * (5 - detail) * k;
      const light = gaussianBlur(luminance(planes), w, h, softness);
      const edges = edgesOf(gaussianBlur(outlined(planes, context), w, h, softness), w, h, k);
      const s = 0.5 + 0.35 * thickness;
      const values = docField(planes, context, (X, Y, x, y) => {
        const i = y * w + x;
        // The noise changes eight times more slowly along `X + Y` than across it, which makes
        // diagonal strokes. It shifts the brightness by up to 0.275 either way.
        const grain = (valueNoise((X - Y) / s, (X + Y) / (8 * s), seed) - 0.5) * 0.55;
        // A balance of 50 is neutral, and 100 adds 0.5 towards paper. Edges are subtracted and so
        // become ink, with a weight of 7 at full detail.
        return smoothstep(0.38, 0.62, light[i] + (balance - 50) / 100 - edges[i] * (2 + detail) + grain);
      });
      return twoColorMap(planes, values, ink, paper);
    },
  }),

  chrome: defineFilter({
    label: 'Chrome',
    params: { detail: number('Detail', 0, 10, 4), smoothness: number('Smoothness', 0, 10, 7) },
    reach: ({ smoothness }, k) => blurReach((0.35 * smoothness + 0.5) * k) + 1,
    run(planes, { detail, smoothness }, context) {
      const { w, h } = planes;
      const { k } = context;
      const height = gaussianBlur(raised(planes, context), w, h, (0.35 * smoothness + 0.5) * k);
      const shade = reliefShade(height, w, h, k, 'topLeft', 1.5);
      // The number of half waves between heights 0 and 1. The default detail of 4 gives 3.5, so
      // the surface alternates between bright and dark several times, like a reflection.
      const bands = 1.5 + 0.5 * detail;
      return mapChannels(planes, (_, i) => {
        // The shade moves the phase by up to 2 radians, which bends the bands along slopes.
        const s = 0.5 + 0.5 * Math.cos(height[i] * Math.PI * bands + (shade[i] - 0.5) * 4);
        // The cubic steepens the change between bright and dark. The weights add up to 1, so the
        // result stays between 0 and 1.
        return s * s * (3 - 2 * s) * 0.85 + 0.15 * shade[i];
      });
    },
  }),

  graphicPen: defineFilter({
    label: 'Graphic Pen',
    params: {
      length: length('Stroke Length', 1, 15, 15),
      balance: number('Light/Dark Balance', 0, 100, 50),
      direction: select('Stroke Direction', DIRECTIONS, 'rightDiagonal'),
      ...inkPaperParams,
    },
    reach: (_, k) => blurReach(0.3 * k),
    run(planes, { length, balance, direction, ink, paper }, context) {
      const { w, h } = planes;
      const light = gaussianBlur(luminance(planes), w, h, 0.3 * context.k);
      const { x: dx, y: dy } = DIRECTIONS[direction];
      const strokes = docField(planes, context, (X, Y, x, y) => {
        // The first coordinate runs across the strokes, in steps of 0.55 points, and the second
        // along them. A length of 15 stretches the noise over 9.5 points.
        const noise = valueNoise(
          (Y * dx - X * dy) / 0.55,
          (X * dx + Y * dy) / (0.6 * length + 0.5),
          context.seed,
        );
        // The noise acts as a threshold, so darker areas get more strokes while each pixel is
        // either pure ink or pure paper.
        return light[y * w + x] + (balance - 50) / 100 > noise ? 1 : 0;
      });
      return twoColorMap(planes, strokes, ink, paper);
    },
  }),

  halftonePattern: defineFilter({
    label: 'Halftone Pattern',
    params: {
      size: length('Size', 1, 12, 1),
      contrast: number('Contrast', 0, 50, 5),
      pattern: select('Pattern Type', { dot: 'Dot', circle: 'Circle', line: 'Line' }, 'dot'),
      ...inkPaperParams,
    },
    // This grid isn't rotated, so the centre of a dot is at most half a cell above or below a
    // pixel.
    reach: ({ size }, k) => cellReach((size + 1) * 1.5 * k, 0.5),
    run(planes, { size, contrast, pattern, ink, paper }, context) {
      const { w, h } = planes;
      const { k, ox, bounds } = context;
      const { top, oy } = wholePicture(planes, context);
      const cell = (size + 1) * 1.5;
      const light = mapPlane(luminance(planes), value => clamp01((value - 0.5) * (1 + contrast / 10) + 0.5));
      // The centre of the object in document points. Circles are drawn around it, so it must come
      // out the same for every band; hence `oy` of the whole picture.
      const center = { x: (bounds.x + bounds.w / 2 + ox) / k, y: (bounds.y + bounds.h / 2 + oy) / k };
      /** Returns how far a position is inside the ink, in points. */
      const depth = (X: number, Y: number, x: number, y: number) => {
        if (pattern === 'dot') {
          const e = (Math.floor(X / cell) + 0.5) * cell;
          const f = (Math.floor(Y / cell) + 0.5) * cell;
          // Brightness is read at the centre of the cell, so all pixels of a dot agree on its
          // size. Reading it at the pixel itself would distort the dots.
          const dark = 1 - sampleClamped(light, w, h, e * k - ox - 0.5, f * k - oy - 0.5 - top);
          return cell * Math.sqrt(clamp01(dark) / 2) - Math.hypot(X - e, Y - f);
        }
        const q = (pattern === 'line' ? Y : Math.hypot(X - center.x, Y - center.y)) / cell;
        // Ink spreads from the middle of each band to both sides. A brightness of 0.4 gives 0.3
        // cells either way, so 60% of the band is inked.
        return ((1 - light[y * w + x]) / 2 - Math.abs(q - Math.floor(q) - 0.5)) * cell;
      };
      const values = docField(planes, context, (X, Y, x, y) => 1 - clamp01(depth(X, Y, x, y) * k + 0.5));
      return twoColorMap(planes, values, ink, paper);
    },
  }),

  photocopy: defineFilter({
    label: 'Photocopy',
    params: {
      detail: number('Detail', 1, 24, 7),
      darkness: number('Darkness', 1, 50, 8),
      ...inkPaperParams,
    },
    reach: ({ detail }, k) => blurReach((0.25 * detail + 0.5) * k),
    run(planes, { detail, darkness, ink, paper }, context) {
      const light = outlined(planes, context);
      const around = gaussianBlur(light, planes.w, planes.h, (0.25 * detail + 0.5) * context.k);
      // Only places darker than their surroundings get ink, so even areas stay paper. At darkness
      // 8, a difference of 0.1 gives 0.72 - 0.02 = 0.7 ink. The small deduction drops faint
      // differences.
      const values = mapPlane(light, (value, i) => 1 - clamp01((around[i] - value) * darkness * 0.9 - 0.02));
      return twoColorMap(planes, values, ink, paper);
    },
  }),

  stamp: defineFilter({
    label: 'Stamp',
    params: {
      balance: number('Light/Dark Balance', 0, 50, 25),
      smoothness: number('Smoothness', 1, 50, 5),
      ...inkPaperParams,
    },
    reach: ({ smoothness }, k) => blurReach(0.12 * smoothness * k),
    run(planes, { balance, smoothness, ink, paper }, { k }) {
      const light = gaussianBlur(luminance(planes), planes.w, planes.h, 0.12 * smoothness * k);
      const border = balance / 50;
      // Nearly a hard threshold: the default balance of 25 puts it at 0.5, and the narrow ramp of
      // 0.03 only softens the edge.
      const values = mapPlane(light, value => smoothstep(border - 0.015, border + 0.015, value));
      return twoColorMap(planes, values, ink, paper);
    },
  }),

  tornEdges: defineFilter({
    label: 'Torn Edges',
    params: {
      balance: number('Image Balance', 0, 50, 25),
      smoothness: number('Smoothness', 1, 15, 11),
      contrast: number('Contrast', 1, 25, 17),
      ...inkPaperParams,
    },
    reach: ({ smoothness }, k) => blurReach((0.1 * smoothness + 1) * k),
    run(planes, { balance, smoothness, contrast, ink, paper }, context) {
      const { w, h, a } = planes;
      const { k, seed } = context;
      // Uses a white background, so that the outline is torn as well.
      const onPaper = mapPlane(luminance(planes), (value, i) => lerp(1, value, a[i]));
      const light = gaussianBlur(onPaper, w, h, (0.1 * smoothness + 1) * k);
      // Smoother edges get less noise: the default of 11 gives 0.48, which moves the border by up
      // to 0.24 in brightness, while 1 gives about 1.01.
      const tear = ((20 - smoothness) / 15) * 0.8;
      const fibres = fractalAlong(seed, 4);
      const values = docField(planes, context, (X, Y, x, y) => {
        const noise = (fibres(X / 4, Y / 4) - 0.5) * tear;
        // The border is where brightness plus noise equals `balance / 50`. At contrast 17 the
        // factor is 15.3, so a difference of 0.033 is enough for pure ink or paper.
        return clamp01((light[y * w + x] + noise - balance / 50) * contrast * 0.9 + 0.5);
      });
      return twoColorMap(planes, values, ink, paper);
    },
  }),
};

/** Returns the blur radius of the height map, in points. */
function reliefSoftness({ detail, smoothness }: { detail: number; smoothness: number }): number {
  // At the highest detail of 15 only the smoothness counts. The defaults of 13 and 3 give 0.16 +
  // 0.6 = 0.76 points.
  return 0.2 * smoothness + 0.08 * (15 - detail);
}
