import {
  createCompound,
  createGroup,
  createImage,
  createPath,
  createText,
} from '../../src/core/document/create-node';
import { Document } from '../../src/core/document/document';
import type { Node, RootRecord } from '../../src/core/document/node';
import type { Paint } from '../../src/core/document/paint-types';
import { ellipseAnchors, roundedRectAnchors } from '../../src/core/geometry/shapes';
import { defaultPerspectiveGrid } from '../../src/live/perspective/perspective-grid';

const RED = { type: 'solid', color: '#ff0000' } as const;
const GRADIENT: Paint = {
  type: 'linear',
  angle: 0,
  stops: [
    { offset: 0, color: '#ffffff' },
    { offset: 1, color: '#000000', opacity: 0.5 },
  ],
};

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

/** Every kind of thing that a document keeps in its root beside the artwork. */
export function settingsOfEverything(): Partial<RootRecord> {
  const spot = { id: 'ink', name: 'Ink', paint: { ...RED, swatch: 'ink', tint: 50 } };
  return {
    swatches: [{ ...spot, global: true, spot: true, spotCmyk: { c: 0, m: 100, y: 90, k: 0 }, group: 'warm' }],
    swatchGroups: [{ id: 'warm', name: 'Warm' }],
    spotColors: { definition: 'cmyk' },
    colorProfile: 'srgb',
    graphicStyles: [
      { id: 'loud', name: 'Loud', style: { fill: GRADIENT, appearance: [{ type: 'fill', fill: RED }] } },
    ],
    paraStyles: [
      { id: 'normal', name: 'Normal', basedOn: null, attrs: { align: 'left' } },
      { id: 'head', name: 'Head', basedOn: 'normal', attrs: { fontSize: 30, spaceBefore: 10 } },
    ],
    charStyles: [{ id: 'strong', name: 'Strong', basedOn: null, attrs: { fontWeight: 700 } }],
    slices: [
      {
        id: 'part',
        name: '',
        type: 'image',
        kind: 'user',
        x: 5,
        y: 5,
        w: 60,
        h: 40,
        export: { format: 'png8' },
      },
      {
        id: 'words',
        name: '',
        type: 'html',
        kind: 'user',
        x: 70,
        y: 5,
        w: 60,
        h: 40,
        html: 'Hello',
        bg: '#ffffff',
      },
    ],
    exportAssets: [{ id: 'logo', name: 'Logo', ids: ['layer'] }],
    assetExportSettings: [{ scale: 2, suffix: '@2x', format: 'png' }],
    savedSelections: [{ id: 'some', name: 'Some', ids: ['layer'] }],
    views: [{ id: 'near', name: 'Near', zoom: 2, cx: 50, cy: 50 }],
    typeOptions: { smallCaps: 70 },
    printTiling: { x: 0, y: 0 },
    rasterOptions: { colorModel: 'rgb', background: 'white', antialias: true, padding: 2 },
    transparencyGrid: { size: 8, color1: '#ffffff', color2: '#cccccc', simulatePaper: true },
    guides: [{ axis: 'x', pos: 40 }],
    perspective: defaultPerspectiveGrid('two'),
    variables: [
      { id: 'name', name: 'Name', type: 'text' },
      { id: 'shown', name: 'Shown', type: 'visibility' },
    ],
    dataSets: [{ id: 'ann', name: 'Ann', values: { name: 'Ann', shown: true } }],
    svgFilters: [{ id: 'soft', name: 'Soft', markup: '<filter><feGaussianBlur stdDeviation="3"/></filter>' }],
  };
}
