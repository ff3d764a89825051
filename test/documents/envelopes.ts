/*
 * Puts shapes, texts, gradients, patterns, images, blends and meshes into envelopes. An envelope
 * is a group with a `live` record, which holds either a named warp or a mesh, together with
 * options on what is bent along. The two helpers make these records, and the entries spread them
 * into groups, some of them inside other envelopes or clipping groups.
 */
import { createImage } from '../../src/core/document/create-node';
import { ellipseAnchors, lineAnchors } from '../../src/core/geometry/shapes';
import { meshFromPath } from '../../src/engines/mesh/mesh-from-path';
import { makeMeshNode } from '../../src/engines/mesh/mesh-node';
import { patternPaint } from '../../src/engines/paint/pattern-definitions';
import { flatEnvelopeMesh } from '../../src/live/envelope/envelope-meshes';
import type { EnvelopeRecord } from '../../src/live/envelope/envelope-records';
import { meshFromTopObject } from '../../src/live/envelope/top-object';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, gradient, group, RED, shape, solid, words, YELLOW } from './parts';

/**
 * `more` comes after `bend`, so `{ bend: 0.4 }` replaces the 0.5, whereas `{ vertical: true }`
 * keeps it. The cast leaves a misspelt style unnoticed by the type checker.
 */
const warp = (style: string, options = {}, more = {}) => ({
  live: { kind: 'envelope', mode: 'warp', warp: { style, bend: 0.5, ...more }, options } as EnvelopeRecord,
});

/** Contents bent into the shape of an outline. */
const into = (anchors: Parameters<typeof meshFromTopObject>[0], options = {}) => ({
  live: { kind: 'envelope', mode: 'mesh', mesh: meshFromTopObject(anchors), options } as EnvelopeRecord,
});

/** What envelopes make of everything that can be in them. */
export const documents: Gallery = {
  envelopes: () => {
    const mesh = meshFromPath(ellipseAnchors(140, 80, 34, 34), { rows: 2, cols: 2 });
    const colors = ['#ffd43b', '#e03131', '#2f9e44', '#1c3d8f'];
    // The colors go round in fours, so point 5 gets the second one. Points are copied, which
    // leaves those of `mesh` as they were.
    const colored = mesh.points.map((point, k) => ({ ...point, c: colors[k % 4] }));
    // The contents of the ellipse envelope are drawn near the origin, 60 by 40, since the mesh
    // brings its own place and size: 80 by 40 at (95, 5).
    return [
      group(
        warp('flag'),
        box(5, 10, 80, 26, { fill: YELLOW, stroke: BLACK, strokeWidth: 2, dash: [6, 3] }),
        words('Waving', 9, 30, { fill: RED }),
      ),
      group(
        { ...into(ellipseAnchors(95, 5, 80, 40)), opacity: 0.8 },
        box(0, 0, 60, 40, { fill: gradient('linear') }),
        group({ clip: true }, box(5, 5, 60, 10, { fill: BLUE }), disc(20, 15, 12)),
        shape(lineAnchors(0, 20, 60, 20), { fill: null, stroke: solid('#ffffff'), strokeWidth: 3 }, false),
      ),
      group(
        warp('arc', { distortGradients: true }, { bend: 0.4 }),
        box(10, 65, 70, 22, { fill: gradient('linear'), stroke: BLACK, strokeWidth: 2 }),
      ),
      // Blends and warps in a warp.
      group(
        warp('bulge', {}, { vertical: true, distortH: 0.3 }),
        group(
          { blend: { spacing: 'steps', steps: 3 } },
          disc(15, 105, 6, { fill: RED }),
          disc(75, 105, 9, { fill: GREEN }),
        ),
        group(warp('twist'), box(92, 70, 40, 40, { fill: BLUE })),
      ),
      group(warp('fisheye'), makeMeshNode(mesh.rows, mesh.cols, colored)),
    ];
  },

  'clipped-by-live-artwork': () => [
    group(
      { clip: true },
      box(0, 5, 88, 110, { fill: BLUE }),
      group(
        { live: { kind: 'repeat', mode: 'radial', count: 6, span: 360, cx: 44, cy: 60 } },
        disc(44, 30, 12, { stroke: BLACK, strokeWidth: 2 }),
      ),
    ),
    group(
      { clip: true },
      box(90, 5, 88, 110, { fill: RED }),
      group(warp('arc'), words('Warp', 96, 70, {}, { fontSize: 30, fontWeight: 700 })),
    ),
  ],

  'patterns-in-envelopes': () => [
    group(
      warp('flag', { distortPatterns: true }),
      box(5, 15, 75, 40, { fill: patternPaint('patlib-checks', [0.5, 0, 0, 0.5, 3, 4]), stroke: BLACK }),
    ),
    group(
      { ...into(ellipseAnchors(95, 5, 80, 60), { distortPatterns: true }), opacity: 0.7 },
      box(0, 0, 60, 40, { fill: patternPaint('patlib-honeycomb', [0.4, 0.2, -0.2, 0.4, 0, 0]) }),
    ),
    group(warp('arch'), box(30, 85, 120, 25, { fill: patternPaint('patlib-dots', [0.4, 0, 0, 0.4, 0, 0]) })),
  ],

  'images-in-envelopes': () => {
    // The name must be that of the asset that `galleryDocument` adds. The picture has 120 by 80
    // pixels, so a scale of 0.6 makes it 72 by 48.
    const photo = (x: number, y: number, scale: number, more = {}) =>
      createImage('photo', 120, 80, [scale, 0, 0, scale, x, y], more);
    // A single patch, thus four corner points, which the next line takes apart.
    const bent = flatEnvelopeMesh({ x: 100, y: 70, w: 70, h: 45 }, 1, 1);
    const [a, b, c, d] = bent.points;
    // Changes copies of three corners and leaves the first alone: two get other handles, and the
    // last moves 10 to the left. The order must stay, as a mesh knows its points by their position
    // in the list.
    const points = [
      a,
      { ...b, dx: b.dx - 25 },
      { ...c, uy: c.uy - 10, ry: c.ry - 20 },
      { ...d, x: d.x - 10 },
    ];
    // The third group nests envelopes: the photo is arched first, and the result is then waved.
    // The last photo lies at the origin in full size and is fitted into the mesh of 70 by 45.
    return [
      group(warp('flag'), photo(5, 8, 0.6)),
      group(warp('arc', { preserve: 'transparency' }, { bend: 0.6 }), photo(100, 20, 0.5, { opacity: 0.6 })),
      group(warp('wave', {}, { bend: 0.8 }), group(warp('arch'), photo(10, 72, 0.5))),
      group(
        { live: { kind: 'envelope', mode: 'mesh', mesh: { ...bent, points }, options: {} } as never },
        photo(0, 0, 1, { effects: [{ type: 'dropShadow', x: 3, y: 3, blur: 2 }] }),
      ),
    ];
  },
};
