/*
 * Builds one page with three mockups, each a group that holds a photo and, above it, a smaller
 * group with the same label. That inner group carries an envelope that bends the label onto four
 * corners, and an effect that sets how strongly the photo's light acts on it.
 */
import { createImage } from '../../src/core/document/create-node';
import type { Effect } from '../../src/core/document/node';
import type { EnvelopeRecord } from '../../src/live/envelope/envelope-records';
import { perspectiveMesh, type Quad } from '../../src/live/mockup/quad';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, group, words, YELLOW } from './parts';

/**
 * The cast hides the number of places from the compiler, so callers must pass four corners. They
 * run around the shape from the top left, over the right, to the bottom left.
 */
const quad = (...places: readonly (readonly [number, number])[]) =>
  places.map(([x, y]) => ({ x, y })) as unknown as Quad;

/**
 * The corners must yield a mesh, since the exclamation mark would let a null through into the
 * record. `more` comes last and would replace `live` or `effects`.
 */
const art = (on: Quad, strength: number, displace = 0, more: object = {}) => ({
  live: {
    kind: 'envelope',
    mode: 'mesh',
    mesh: perspectiveMesh(on)!,
    options: {},
  } as unknown as EnvelopeRecord,
  effects: [{ type: 'mockupLighting', strength, displace } as Effect],
  ...more,
});

const mockup = { live: { kind: 'mockup', fit: 'perspective' } };
const label = () => [
  box(0, 0, 60, 40, { fill: BLUE }),
  disc(30, 20, 14, { fill: YELLOW }),
  words('Tea', 16, 27, { fill: BLACK }),
];

/** Artwork that lies on photos and takes on their light. */
export const documents: Gallery = {
  mockups: () => [
    group(
      mockup,
      createImage('photo', 120, 80, [0.7, 0, 0, 0.7, 4, 4]),
      group(art(quad([14, 12], [70, 18], [66, 44], [20, 54]), 1), ...label()),
    ),
    group(
      mockup,
      createImage('photo', 120, 80, [0.6, 0.1, -0.1, 0.6, 104, 6]),
      group(art(quad([110, 14], [160, 20], [156, 52], [106, 46]), 0.6, 6, { opacity: 0.8 }), ...label()),
    ),
    group(
      mockup,
      createImage('photo', 120, 80, [0.7, 0, 0, 0.5, 50, 72]),
      group(
        art(quad([60, 78], [120, 76], [124, 106], [56, 108]), 0.5, 0, { blendMode: 'multiply' }),
        ...label(),
      ),
    ),
  ],
};
