/*
 * Replaces a picture by its blurred, brightened color edges, and extends its opacity so that the
 * glow also shows around the outline of transparent areas.
 */
import { blurReach, gaussianBlur } from '../gaussian-blur';
import { clamp01, mapChannels, mapPlane, multiplyPlanes } from '../mix-colors';
import { edgesOf } from '../relief';
import { blurColor } from '../soften';
import { defineFilter, number } from './gallery-filter';

export const STYLIZE = {
  glowingEdges: defineFilter({
    label: 'Glowing Edges',
    params: {
      width: number('Edge Width', 1, 14, 2),
      brightness: number('Edge Brightness', 0, 20, 6),
      smoothness: number('Smoothness', 1, 15, 5),
    },
    grow: ({ width }) => width * 0.3,
    // Smoothing, edge detection and spreading follow each other, so their distances add up.
    reach: ({ width, smoothness }, k) => blurReach(0.1 * smoothness * k) + 1 + blurReach(0.18 * width * k),
    run(planes, { width, brightness, smoothness }, { k }) {
      const { w, h, a } = planes;
      const soft = blurColor(planes, 0.1 * smoothness * k);
      const { r, g, b } = soft;
      const spread = (edges: Float32Array) => gaussianBlur(edges, w, h, 0.18 * width * k);
      const outline = edgesOf(a, w, h, k);
      const strength = (brightness + 1) * 0.35;
      // Multiplying by the opacity makes the picture's outline count as an edge, and hides colors
      // of fully transparent pixels.
      const glows = [r, g, b].map(channel => spread(edgesOf(multiplyPlanes(channel, a), w, h, k)));
      const result = mapChannels(planes, (_, i, c) => glows[c][i] * strength);
      const around = spread(outline);
      // Never lowers the opacity, only raises it near the outline.
      const alpha = mapPlane(a, (value, i) => Math.max(value, clamp01(6 * around[i])));
      return { ...result, a: alpha };
    },
  }),
};
