import {
  createCompound,
  createGroup,
  createImage,
  createPath,
  createText,
} from '../../src/core/document/create-node';
import { Document } from '../../src/core/document/document';
import type { Node } from '../../src/core/document/node';
import { ellipseAnchors, roundedRectAnchors } from '../../src/core/geometry/shapes';

const RED = { type: 'solid', color: '#ff0000' } as const;
const GRADIENT = {
  type: 'linear',
  angle: 0,
  stops: [
    { offset: 0, color: '#ffffff' },
    { offset: 1, color: '#000000', opacity: 0.5 },
  ],
} as const;

/** A small drawing with one of everything that a document can hold. */
export function sampleDocument(): Document {
  const doc = Document.create({ name: 'Sample', artboards: 3 });
  const layer = doc.layers[0].id;
  const path = (x: number, extra = {}) =>
    createPath(roundedRectAnchors(x, 10, 40, 30, 5), true, { fill: { ...RED } }, extra);
  const nested = (container: Node, ...children: Node[]): [Node, Node[]] => [
    { ...container, children: children.map(child => child.id) } as Node,
    children.map(child => ({ ...child, parent: container.id }) as Node),
  ];
  doc.assets.set('img1', { mime: 'image/png', data: 'data:image/png;base64,iVBORw0KGgo=' });
  doc.transact('Fill', () => {
    const shape = { kind: 'rect', cx: 20, cy: 25, w: 40, h: 30, radii: 5 } as const;
    const effects = [{ type: 'blur', radius: 3 }];
    const appearance = [{ type: 'fill', fill: RED } as const, { type: 'contents' } as const];
    const mask = path(0);
    const opacityMask = {
      art: { root: mask.id, nodes: [mask] },
      transform: [1, 0, 0, 1, 0, 0] as [number, number, number, number, number, number],
    };
    const leaves = [
      path(0, { shape }),
      path(50, { fill: GRADIENT, effects, opacityMask }),
      path(100, { appearance }),
      createPath(ellipseAnchors(0, 100, 50, 50), true, { dash: [4, 2], stroke: { ...RED } }),
      createText('Hello world', 10, 200, { runs: [{ len: 5, fontWeight: 700 }] }),
      createText('Area', 10, 250, { kind: 'area', width: 100, height: 50 }),
      createImage('img1', 20, 20),
    ];
    for (const leaf of leaves) doc.insert(leaf, layer);
    const groups = [
      nested(createGroup(), path(200), path(220)),
      nested(createGroup([], { clip: true }), path(240), path(250)),
      nested(createCompound(), path(260), path(270)),
    ];
    for (const [group, children] of groups) doc.insert(group, layer, undefined, children);
    doc.updateRoot({ guides: [{ axis: 'x', pos: 40 }] });
  });
  return doc;
}
