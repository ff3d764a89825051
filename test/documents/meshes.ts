/*
 * Builds the gradient mesh page, where a function returns a fresh list of nodes in painting order,
 * the lowest first. The local helper fits a mesh into an outline and colors its points. The entry
 * then combines such meshes with a shadow, transparency, a mask, a clipping group, a blend mode
 * and a radial repeat.
 */
import { ellipseAnchors, roundedRectAnchors } from '../../src/core/geometry/shapes';
import type { Anchor } from '../../src/core/geometry/types';
import { meshFromPath } from '../../src/engines/mesh/mesh-from-path';
import { type MeshNode, makeMeshNode } from '../../src/engines/mesh/mesh-node';
import type { Gallery } from './gallery';
import { BLUE, box, disc, group, solid, WIDTH, YELLOW } from './parts';

/**
 * The helper below takes a remainder by 5, so a shorter list would leave some points with an
 * undefined color.
 */
const COLORS = ['#ffd43b', '#e03131', '#2f9e44', '#1c3d8f', '#f783ac'];

/**
 * Stepping by three gives k = 0 to 4 the colors 0, 3, 1, 4, 2, so points that follow each other in
 * the list differ. `opacity` sets the alpha of single points, while an `opacity` in `extra`
 * belongs to the whole node.
 */
const mesh = (anchors: Anchor[], size: number, extra: Partial<MeshNode> = {}, opacity = (_: number) => 1) => {
  const { rows, cols, points } = meshFromPath(anchors, { rows: size, cols: size });
  const colored = points.map((point, k) => ({ ...point, c: COLORS[(k * 3) % 5], a: opacity(k) }));
  return makeMeshNode(rows, cols, colored, extra);
};

/** What gradient meshes bring. */
export const documents: Gallery = {
  'gradient-meshes': () => [
    box(0, 50, WIDTH, 20, { fill: YELLOW }),
    mesh(ellipseAnchors(5, 5, 70, 50), 3, { effects: [{ type: 'dropShadow', x: 4, y: 4, blur: 3 }] }),
    mesh(roundedRectAnchors(85, 5, 40, 50, 12), 2, { opacity: 0.6 }),
    // Transparent in its middle.
    mesh(roundedRectAnchors(135, 10, 40, 50), 2, {}, k => (k === 4 ? 0 : 1)),
    mesh(ellipseAnchors(5, 65, 60, 50), 2, {
      opacityMask: {
        art: { root: 'mask', nodes: [disc(35, 90, 20, { id: 'mask', fill: solid('#ffffff') })] },
        transform: [1, 0, 0, 1, 0, 0],
        clip: true,
      },
    }),
    group({ clip: true }, mesh(roundedRectAnchors(75, 65, 60, 50), 3), disc(105, 90, 24)),
    box(140, 80, 35, 10, { fill: BLUE }),
    mesh(ellipseAnchors(145, 75, 25, 25), 2, { blendMode: 'multiply' }),
    group(
      { live: { kind: 'repeat', mode: 'radial', count: 8, span: 360, cx: 157, cy: 88 } },
      mesh(ellipseAnchors(152, 65, 10, 12), 1),
    ),
  ],
};
