/*
 * Builds one page of shapes and text that are extruded, inflated, revolved or rotated. The depth
 * comes from an effect on ordinary flat nodes, which a helper wraps so that it can be spread into
 * their properties.
 */
import type { Effect } from '../../src/core/document/node';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, group, RED, words, YELLOW } from './parts';

/**
 * Returns a whole `effects` list, so spreading it replaces effects given earlier in the same
 * literal. The extruded group gets it directly, which puts the effect on the group and not on the
 * box inside.
 */
const threeD = (kind: string, more: object = {}): { effects: Effect[] } => ({
  effects: [{ type: 'threeD', kind, ...more }],
});

/** Artwork with depth. */
export const documents: Gallery = {
  solids: () => [
    words(
      'Go',
      8,
      38,
      { fill: RED, ...threeD('extrude', { depth: 10, bevel: 'chamfer', bevelWidth: 1 }) },
      { fontSize: 34 },
    ),
    disc(95, 24, 15, { fill: null, stroke: BLUE, strokeWidth: 6, ...threeD('extrude', { depth: 14 }) }),
    group(
      threeD('extrude', { depth: 8, rotX: -20, rotY: 30, perspective: 60, material: 'unlit' }),
      box(130, 8, 30, 30, { fill: YELLOW, stroke: BLACK, strokeWidth: 3 }),
    ),
    disc(25, 85, 16, { fill: GREEN, ...threeD('inflate', { volume: 1, shadow: true, detail: 'low' }) }),
    box(80, 68, 10, 34, { fill: YELLOW, ...threeD('revolve', { offset: 4, shading: 'banded', steps: 5 }) }),
    box(50, 72, 16, 22, {
      fill: { type: 'solid', color: '#e03131', opacity: 0.5 },
      ...threeD('extrude', { depth: 12 }),
    }),
    box(125, 65, 36, 36, {
      fill: BLUE,
      ...threeD('rotate', { rotY: 40, perspective: 50, material: 'satin' }),
    }),
  ],
};
