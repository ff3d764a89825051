import { beforeAll, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { artworkReady } from '../../base/artwork-modules';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import {
  createCompound,
  createGroup,
  createImage,
  createPath,
  createText,
} from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { childRecords } from '../../core/document/document-view';
import type { AppearanceItem, Node, PathNode, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { rotateMatrix, scaleMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, lineAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import { makeEffect } from '../../core/live/effect-types';
import { expandLiveToNodes } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { isMesh } from '../../engines/mesh/mesh-node';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { checkNode } from '../../files/format/check-nodes';
import { registerNodeCheck } from '../../files/format/node-checks';
import { storyFrames } from '../../type/stories/story-frames';
import { textWrapsFor } from '../../type/wrap/text-wraps';
import '../../effects/distort-effects';
import { withSoundEnvelope } from './check-envelope';
import { envelopeContentsBounds } from './envelope-artwork';
import { registerEnvelopes } from './envelope-kind';
import {
  deleteEnvelopeColumn,
  flatEnvelopeMesh,
  insertEnvelopeColumn,
  insertEnvelopeRow,
  meshFromWarp,
  regridEnvelopeMesh,
} from './envelope-meshes';
import {
  expandEnvelope,
  makeEnvelope,
  releaseEnvelope,
  resetWithMesh,
  resetWithWarp,
  setEnvelopeMesh,
  setEnvelopeOptions,
} from './envelope-operations';
import { type EnvelopeMesh, type EnvelopeNode, normalizeEnvelopeOptions } from './envelope-records';
import { envelopeMeshPoint } from './mesh-surface';
import { isUsableTopObject, singleSelectedEnvelope } from './selected-envelopes';
import { meshFromTopObject } from './top-object';

registerEnvelopes();
registerNodeCheck('group', withSoundEnvelope);
beforeAll(artworkReady);

const [RED, BLUE] = ['#e03131', '#1c7ed6'];
const red = { type: 'solid' as const, color: '#e03131' };
const change = <T>(doc: Document, edit: () => T) => doc.transact('Edit', edit);
const editorOf = (doc: Document) => new Editor(doc, new Preferences(null));
const envelope = (doc: Document, id: string) => doc.get(id) as EnvelopeNode;
const artworkOf = (doc: Document, id: string) => generateLive(doc, doc.get(id)!);
const rounded = (node: Node | null | undefined, doc: Document) => {
  const { x, y, w, h } = geometricBounds(doc, node)!;
  return [x, y, w, h].map(value => Math.round(value));
};

/** An envelope around the given nodes. */
function made(nodes: Node[], options: Parameters<typeof makeEnvelope>[2] = {}) {
  const doc = drawing(...nodes);
  const ids = nodes.map(({ id }) => id);
  const id = change(doc, () => makeEnvelope(editorOf(doc), ids, options))!;
  return { doc, id };
}

const PLACES = [0, 0.1, 0.25, 0.4, 0.62, 0.9, 1].flatMap(u => [0, 0.3, 0.5, 0.77, 1].map(v => [u, v]));

function expectSameSurface(mesh: EnvelopeMesh, other: EnvelopeMesh, digits = 6) {
  for (const [u, v] of PLACES) {
    const [a, b] = [envelopeMeshPoint(mesh, u, v), envelopeMeshPoint(other, u, v)];
    expect(a.x).toBeCloseTo(b.x, digits);
    expect(a.y).toBeCloseTo(b.y, digits);
  }
}

const box = { x: 100, y: 50, w: 200, h: 80 };

test('lines of a grid come and go without moving the contents', () => {
  const mesh = meshFromWarp({ style: 'flag', bend: 0.6 }, box, 2, 4);
  const finer = insertEnvelopeRow(insertEnvelopeColumn(mesh, 0, 0.25), 1, 0.7);
  expect(finer.colStops).toEqual([0, 0.0625, 0.25, 0.5, 0.75, 1]);
  expect([finer.rows, finer.cols, finer.points.length]).toEqual([3, 5, 24]);
  expectSameSurface(finer, mesh);
  expectSameSurface(deleteEnvelopeColumn(finer, 1), insertEnvelopeRow(mesh, 1, 0.7), 4);
  expect(deleteEnvelopeColumn(mesh, 0)).toBe(mesh);

  const regular = regridEnvelopeMesh(finer, 8, 12);
  expect(regular.colStops).toBeUndefined();
  expectSameSurface(regular, mesh, 0);
  expect(regridEnvelopeMesh(mesh, 2, 4)).toBe(mesh);
});

test('a bend between two lines reaches a side that runs straight through all of them', () => {
  const { doc, id } = made([rectPath('a', 0, 0, 400, 100)], { mode: 'mesh' });
  const mesh = envelope(doc, id).live.mesh!;
  expect(artworkOf(doc, id).items[0]).toMatchObject({ anchors: { length: 4 } });
  // Only handles move: the points, a quarter apart, stay on the side.
  const points = mesh.points.map((point, k) => (k === 1 || k === 2 ? { ...point, ry: -40, ly: -40 } : point));
  change(doc, () => setEnvelopeMesh(doc, id, { ...mesh, points }));
  expect(rounded(doc.get(id), doc)[1]).toBe(-30);
});

test('an envelope keeps its shape when it is turned and stretched', () => {
  for (const mode of ['warp', 'mesh'] as const) {
    const { doc, id } = made([rectPath('a', 100, 100, 200, 50)], {
      mode,
      warp: { style: 'arch', bend: 0.8 },
    });
    if (mode === 'mesh') change(doc, () => resetWithWarp(doc, id, { style: 'arch', bend: 0.8 }));
    if (mode === 'mesh') change(doc, () => resetWithMesh(doc, id, 2, 4));
    const before = rounded(doc.get(id), doc);
    expect(before).toEqual([100, 70, 200, 80]);
    change(doc, () => transformNodes(doc, [id], rotateMatrix(90, 200, 125)));
    expect(rounded(doc.get(id), doc)).toEqual([175, 25, 80, 200]);
    expect(envelope(doc, id).live.frame).toBeDefined();
    change(doc, () => transformNodes(doc, [id], rotateMatrix(-90, 200, 125)));
    expect(rounded(doc.get(id), doc)).toEqual(before);
    expect(envelope(doc, id).live.frame).toBeUndefined();
    change(doc, () => transformNodes(doc, [id], scaleMatrix(2, 0.5, 100, 70)));
    expect(rounded(doc.get(id), doc)).toEqual([100, 70, 400, 40]);
    expect(envelopeContentsBounds(doc, envelope(doc, id))!.w).toBeCloseTo(200);
  }
});

test('strokes grow with the area, paths keep their type, and a line is bent too', () => {
  const line = createPath(lineAnchors(0, 0, 100, 0), false, { strokeWidth: 2 }, { id: 'line' });
  const { doc, id } = made([line], { warp: { style: 'arch' } });
  const [bent] = artworkOf(doc, id).items as PathNode[];
  expect(bent).toMatchObject({ type: 'path', closed: false, source: id });
  expect(rounded(doc.get(id), doc)[2]).toBe(100);
  expect(geometricBounds(doc, doc.get(id))!.h).toBeGreaterThan(0.3);

  const large = made([rectPath('a', 0, 0, 100, 100, { stroke: red, strokeWidth: 2, dash: [4] })], {
    mode: 'mesh',
  });
  const mesh = flatEnvelopeMesh({ x: 0, y: 0, w: 300, h: 300 }, 1, 1);
  change(large.doc, () => setEnvelopeMesh(large.doc, large.id, mesh));
  const style = () => artworkOf(large.doc, large.id).items[0];
  expect(style().strokeWidth).toBeCloseTo(6);
  expect(style().dash![0]).toBeCloseTo(12);
  change(large.doc, () => setEnvelopeOptions(large.doc, large.id, { distortAppearance: false }));
  expect(style().strokeWidth).toBe(2);
});

test('images get a grid as fine as the fidelity says, also in an envelope within another', () => {
  const image = createImage('photo', 200, 100, [1, 0, 0, 1, 0, 0], { id: 'image' });
  const { doc, id } = made([image], { warp: { style: 'arc' } });
  expect(artworkOf(doc, id).items[0]).toMatchObject({
    type: 'warpedImage',
    nu: 19,
    nv: 10,
    preserve: 'clip',
  });
  const outer = change(doc, () => makeEnvelope(editorOf(doc), [id], { warp: { style: 'flag' } }))!;
  const [group] = artworkOf(doc, outer).items;
  expect(artworkOf(doc, outer).extra.get(group.children![0])).toMatchObject({ type: 'warpedImage', nu: 19 });
});

test('a clipping path with a stack of paints and copies keeps the line that is seen of it', () => {
  const appearance: AppearanceItem[] = [{ type: 'stroke', base: true }];
  const effects = [{ ...makeEffect('transform')!, moveH: 9, copies: 1 }];
  const clip = rectPath('clip', 10, 10, 50, 50, { stroke: red, strokeWidth: 4, appearance, effects });
  const doc = drawing([createGroup([], { id: 'clipped', clip: true }), rectPath('a', 0, 0, 99, 99), clip]);
  const id = change(doc, () => makeEnvelope(editorOf(doc), ['clipped'], { mode: 'mesh' }))!;
  const { items, vdoc } = artworkOf(doc, id);
  const line = vdoc.get(items[0].children!.at(-1)!);
  expect(line).toMatchObject({ type: 'compound', stroke: red, strokeWidth: 4 });
});

test('a gradient stays as large as it is on a path that an effect reshapes', () => {
  const fill: Paint = {
    type: 'radial',
    angle: 0,
    stops: [RED, BLUE].map((color, offset) => ({ offset, color })),
  };
  const effects = [{ ...makeEffect('zigzag')!, size: 10 }];
  const doc = drawing(rectPath('a', 0, 0, 60, 60, { fill, effects }));
  const id = change(doc, () => makeEnvelope(editorOf(doc), ['a'], { mode: 'mesh' }))!;
  expect(artworkOf(doc, id).items[0].fill).toMatchObject({ x1: 30, x2: 60 });
});

test('a translucent image that is expanded by itself is as translucent as before', () => {
  const image = createImage('photo', 200, 100, [1, 0, 0, 1, 0, 0], { id: 'image', opacity: 0.5 });
  const { doc, id } = made([image], { warp: { style: 'arc' } });
  const { items, vdoc } = generateLive(doc, doc.get(id)!);
  const opacities = expandLiveToNodes(vdoc, items[0]).nodes.map(node => node.opacity ?? 1);
  expect(opacities.reduce((product, opacity) => product * opacity)).toBe(0.5);
});

test('an image whose pixels are missing stays in the document when its envelope is expanded', () => {
  const image = createImage('photo', 200, 100, [1, 0, 0, 1, 30, 40], { id: 'image', name: 'Beach' });
  const { doc, id } = made([image], { mode: 'mesh' });
  const expanded = change(doc, () => expandEnvelope(doc, id))!;
  const [clipped] = childRecords(doc, doc.get(expanded));
  expect(clipped).toMatchObject({ type: 'group', clip: true, name: 'Beach' });
  const [picture, border] = childRecords(doc, clipped);
  expect(picture).toMatchObject({ type: 'image', asset: 'photo', width: 200, height: 100 });
  expect(rounded(picture, doc)).toEqual([30, 40, 200, 100]);
  expect(border).toMatchObject({ type: 'path', fill: null });
  expect(doc.assets.size).toBe(0);
});

test('gradients become bands as far as the shape reaches, and are clipped by it', () => {
  const stops = [
    { offset: 0, color: '#000000' },
    { offset: 1, color: '#ffffff' },
  ];
  const fill = { type: 'linear' as const, angle: 0, stops, x1: 0, y1: 0, x2: 400, y2: 0 };
  const { doc, id } = made([rectPath('a', 0, 0, 100, 50, { fill, stroke: red })], {
    options: { distortGradients: true, fidelity: 0 },
  });
  const { items, vdoc } = artworkOf(doc, id);
  const [clipped, stroke] = items[0].children!.map(child => vdoc.get(child)!);
  expect(clipped).toMatchObject({ clip: true });
  expect(clipped.children).toHaveLength(4 + 1);
  expect(stroke).toMatchObject({ type: 'path', fill: null, stroke: red });
  change(doc, () => setEnvelopeOptions(doc, id, { distortGradients: false }));
  expect(artworkOf(doc, id).items[0]).toMatchObject({ type: 'path', fill: { type: 'linear' } });
});

test('the outline of an object on top becomes the grid', () => {
  const size = ({ rows, cols }: EnvelopeMesh) => [rows, cols];
  expect(size(meshFromTopObject(roundedRectAnchors(0, 0, 50, 30)))).toEqual([1, 1]);
  expect(size(meshFromTopObject(ellipseAnchors(0, 0, 50, 30)))).toEqual([2, 2]);
  const triangle = [...lineAnchors(0, 0, 100, 0), ...lineAnchors(50, 80, 50, 80).slice(0, 1)];
  expect(meshFromTopObject(triangle).points.every(({ x, y }) => Number.isFinite(x + y))).toBe(true);

  const nodes = [
    rectPath('a', 0, 0, 10, 10),
    createPath(ellipseAnchors(100, 100, 80, 80), true, {}, { id: 'top' }),
  ];
  const { doc, id } = made(nodes, { mode: 'top' });
  expect(doc.has('top')).toBe(false);
  expect(envelope(doc, id).live.top).toBe(true);
  expect(rounded(doc.get(id), doc)).toEqual([100, 100, 80, 80]);
  const large = rectPath('large', 0, 0, 90, 90);
  const compound = createCompound([], {}, { id: 'c' });
  const other = drawing([compound, rectPath('small', 0, 0, 10, 10), large]);
  expect(isUsableTopObject(other, other.get('c'))).toBe(true);
  expect(isUsableTopObject(other, createGroup())).toBe(false);
});

test('what shows nothing, or has nothing usable on top, stays where it is', () => {
  const hidden = drawing(rectPath('a', 0, 0, 10, 10, { hidden: true }));
  expect(change(hidden, () => makeEnvelope(editorOf(hidden), ['a'], { mode: 'mesh' }))).toBeNull();
  const image = drawing(rectPath('a', 0, 0, 10, 10), createImage('photo', 5, 5, undefined, { id: 'top' }));
  expect(change(image, () => makeEnvelope(editorOf(image), ['a', 'top'], { mode: 'top' }))).toBeNull();
  // On a straight line nothing would be left of the artwork.
  const line = drawing(
    rectPath('a', 0, 0, 10, 10),
    createPath(lineAnchors(0, 0, 30, 20), false, {}, { id: 'top' }),
  );
  expect(change(line, () => makeEnvelope(editorOf(line), ['a', 'top'], { mode: 'top' }))).toBeNull();
  for (const doc of [hidden, image]) {
    expect(doc.undoStack).toHaveLength(0);
    expect(doc.get('a')!.parent).toBe('layer');
  }
});

test('pictures in an envelope with an effect expand to pictures', () => {
  const { doc, id } = made([createImage('photo', 200, 100, [1, 0, 0, 1, 0, 0], { id: 'image' })]);
  change(doc, () => doc.update(id, { effects: [makeEffect('warp')!] }));
  const types = expandLiveToNodes(doc, doc.get(id)!).nodes.map(({ type }) => type);
  expect(types).toContain('image');
  expect(types).not.toContain('warpedImage');
});

test('a released envelope leaves its contents and above them its shape', () => {
  const release = ({ doc, id }: ReturnType<typeof made>) => {
    const left = change(doc, () => releaseEnvelope(doc, id));
    expect(doc.get('layer')!.children).toEqual(left);
    expect(left[0]).toBe('a');
    return doc.get(left[1])!;
  };
  expect(release(made([rectPath('a', 0, 0, 100, 50)]))).toMatchObject({
    type: 'path',
    fill: { color: '#d4d4d4' },
  });
  expect(isMesh(release(made([rectPath('a', 0, 0, 100, 50)], { mode: 'mesh', rows: 3, cols: 2 })))).toBe(
    true,
  );
  const single = release(made([rectPath('a', 0, 0, 100, 50)], { mode: 'mesh', rows: 1, cols: 1 }));
  expect(single).toMatchObject({ type: 'path', anchors: { length: 4 } });
  const plain = drawing(rectPath('a', 0, 0, 10, 10));
  expect(releaseEnvelope(plain, 'a')).toEqual([]);
});

test('text in an envelope follows what it flows around, and the frames before it', () => {
  const frame = (id: string, text: string, links: Partial<TextNode>) =>
    createText(text, 0, 0, { id, kind: 'area', width: 100, height: 60, ...links });
  const wrap = { textWrap: { offset: 0, invert: false } };
  const doc = drawing(
    frame('first', 'word '.repeat(40), { threadNext: 'second' }),
    frame('second', '', { threadPrev: 'first' }),
    rectPath('disc', 300, 0, 40, 40, wrap),
  );
  TextEngineHooks.wraps = node => textWrapsFor(doc, node);
  TextEngineHooks.story = node => storyFrames(doc, node);
  try {
    const id = change(doc, () => makeEnvelope(editorOf(doc), ['second']))!;
    const results = new Set([artworkOf(doc, id)]);
    for (const [each, patch] of [
      ['first', { height: 30 }],
      ['disc', { anchors: rectPath('', 20, 0, 40, 40).anchors }],
    ] as const) {
      change(doc, () => doc.update(each, patch));
      results.add(artworkOf(doc, id));
    }
    expect(results.size).toBe(3);
    change(doc, () => doc.update('disc', { fill: red }));
    expect(results.has(artworkOf(doc, id))).toBe(true);
  } finally {
    TextEngineHooks.wraps = TextEngineHooks.story = null;
  }
});

test('controls are about the envelope around what is selected, unless it is locked', () => {
  const { doc, id } = made([rectPath('a', 0, 0, 100, 50), rectPath('b', 0, 0, 10, 10)]);
  const editor = editorOf(doc);
  editor.select(['a', 'b']);
  expect(singleSelectedEnvelope(editor)?.id).toBe(id);
  change(doc, () => doc.update(id, { locked: true }));
  expect(singleSelectedEnvelope(editor)).toBeNull();
});

test('files bring only envelopes that are whole', () => {
  const { doc, id } = made([rectPath('a', 0, 0, 100, 50)], { mode: 'mesh' });
  const node = envelope(doc, id);
  const mesh = node.live.mesh!;
  expect(checkNode(node)).toBe(node);
  const broken: object[] = [
    { mode: 'other' },
    { frame: [1, 0, null] },
    { options: 5 },
    { mesh: undefined },
    { mesh: { ...mesh, rows: 9 } },
    { mesh: { ...mesh, colStops: ['0'] } },
    { mesh: { ...mesh, points: mesh.points.with(3, { ...mesh.points[3], ux: Number.NaN }) } },
  ];
  for (const patch of broken) {
    const checked = checkNode({ ...node, live: { ...node.live, ...patch } });
    expect(checked, JSON.stringify(patch)).toMatchObject({ type: 'group', children: ['a'] });
    expect(checked!.live).toBeUndefined();
  }
});

test('options that make no sense are replaced', () => {
  expect(
    normalizeEnvelopeOptions({ fidelity: 150, preserve: 'no', antialias: null, distortGradients: 1 }),
  ).toEqual({
    fidelity: 100,
    distortAppearance: true,
    distortGradients: true,
    distortPatterns: false,
    antialias: true,
    preserve: 'clip',
  });
  expect(normalizeEnvelopeOptions({ fidelity: 'high' }).fidelity).toBe(50);
});
