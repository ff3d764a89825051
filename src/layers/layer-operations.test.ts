import { expect, test } from 'vitest';
import { rectPath } from '../../test/fixtures/drawing';
import { plug } from '../base/plug';
import { createGroup, createLayer } from '../core/document/create-node';
import { Document } from '../core/document/document';
import { editsInPlace, followEdits } from '../core/document/edited-in-place';
import type { LayerNode, Node } from '../core/document/node';
import { otherLayersAllHave } from './layer-flags';
import {
  collectInNewLayer,
  deleteLayers,
  duplicateNodes,
  flattenArtwork,
  hasHiddenArtwork,
  mergeLayers,
  releaseToLayers,
  reverseOrder,
  toggleOtherLayers,
} from './layer-operations';
import { nextLayerName } from './new-layer';

type Outline = { [name: string]: Outline | null };

/** A document from nested names: a record is a layer, or a group where its name starts with "group". */
function build(outline: Outline, fields: Record<string, Partial<LayerNode>> = {}): Document {
  const doc = Document.create();
  doc.nodes.delete(doc.layers[0].id);
  doc.nodes.set('root', { ...doc.root, children: [] });
  const add = (parentId: string, entries: Outline): void => {
    for (const [name, inner] of Object.entries(entries)) {
      const extra = { id: name, name, ...fields[name] };
      const node = !inner
        ? rectPath(name, 0, 0, 10, 10, extra as object)
        : name.startsWith('group')
          ? createGroup([], extra as object)
          : { ...createLayer(name), ...extra };
      doc.insert(node as Node, parentId);
      add(name, inner ?? {});
    }
  };
  doc.transact('Build', () => add('root', outline));
  return doc;
}

/** The names in a container, each followed by what it holds. */
function read(doc: Document, id = 'root'): string {
  return doc
    .children(id)
    .map(node => (node.children ? `${node.name}(${read(doc, node.id)})` : node.name))
    .join(' ');
}

const edit = (doc: Document, run: () => unknown): string => {
  doc.transact('Edit', run);
  return read(doc);
};

test('the first free layer name counts sublayers too', () => {
  expect(nextLayerName(build({ 'Layer 1': {}, 'Layer 3': {}, 'Layer 4': {} }))).toBe('Layer 2');
  expect(nextLayerName(build({ 'Layer 1': { 'Layer 2': {} } }))).toBe('Layer 3');
});

test('a copy stands right above its source and, as a layer, says that it is one', () => {
  const doc = build({ Art: { a: null }, Top: {} });
  expect(edit(doc, () => duplicateNodes(doc, ['Art']))).toBe('Art(a) Art copy(a) Top()');
});

test('the last layer of a document is never deleted', () => {
  const doc = build({ A: { Inner: {} }, B: {} });
  let removed = 0;
  expect(edit(doc, () => (removed = deleteLayers(doc, ['A', 'B'])))).toBe('B()');
  expect(removed).toBe(1);
});

test('what layers do to all of their artwork stays with it when they are merged or flattened', () => {
  const outline: Outline = {
    Woods: { w: null },
    Roads: { r: null, Lanes: { l: null } },
    Trails: { t: null },
  };
  const dashed = { appearance: [{ type: 'stroke' as const, dash: [4, 2] }] };
  const looks = { Woods: { opacity: 0.5 }, Lanes: { opacity: 0.8 }, Trails: dashed };
  const merged = build(outline, looks);
  const layers = ['Woods', 'Roads', 'Lanes', 'Trails'];
  expect(edit(merged, () => mergeLayers(merged, layers, 'Trails'))).toBe(
    'Trails(Woods(w) r Lanes(l) Trails(t))',
  );
  const [woods, , lanes, trails] = merged.children('Trails');
  expect([woods, lanes, trails]).toMatchObject([
    { type: 'group', ...looks.Woods },
    { type: 'group', ...looks.Lanes },
    { type: 'group', ...dashed },
  ]);
  expect(merged.get('Trails')!.appearance).toBeUndefined();

  const flat = build(outline, { Roads: { opacity: 0.5 } });
  expect(edit(flat, () => flattenArtwork(flat, 't'))).toBe('Trails(w Roads(r Lanes(l)) t)');
  expect(flat.get('r')!.parent).toBe(flat.children('Trails')[1].id);
  expect(flat.children('Trails')[1]).toMatchObject({ type: 'layer', opacity: 0.5 });
});

test('while the art of a pattern is edited in a layer, the drawing keeps its own layers as they are', () => {
  const doc = build({ A: { a: null }, B: { b: null }, Tile: { t: null } });
  const unplug = plug(editsInPlace, () => [{ id: 'Tile', insteadOf: ['A', 'B'] }]);
  followEdits(doc);
  expect(edit(doc, () => flattenArtwork(doc, 't'))).toBe('A(a) B(b) Tile(t)');
  expect(edit(doc, () => deleteLayers(doc, ['Tile']))).toBe('A(a) B(b) Tile(t)');
  edit(doc, () => toggleOtherLayers(doc, ['t'], 'hidden'));
  expect(doc.layers.some(({ hidden }) => hidden)).toBe(false);
  unplug();
});

test('what a collaborator edits in a layer of its own is none of the layers', () => {
  const doc = build({ A: { a: null }, B: { b: null }, Tile: { t: null } });
  const end = plug(editsInPlace, view => (view.has('Tile') ? [{ id: 'Tile' }] : []));
  followEdits(doc, true);
  expect(edit(doc, () => toggleOtherLayers(doc, ['A'], 'hidden'))).toContain('Tile(t)');
  expect(doc.layers.map(({ hidden }) => hidden)).toEqual([false, true, false]);
  expect(edit(doc, () => toggleOtherLayers(doc, ['A'], 'hidden') ?? flattenArtwork(doc, 'a'))).toBe(
    'A(a b) Tile(t)',
  );
  expect(edit(doc, () => deleteLayers(doc, ['A']))).toBe('A(a b) Tile(t)');
  end();
});

test.each(['Notes', 'Map'])('artwork of a hidden layer stays hidden when it is merged into %s', target => {
  const doc = build({ Map: { m: null }, Notes: { n: null } }, { Notes: { hidden: true } });
  edit(doc, () => mergeLayers(doc, ['Map', 'Notes'], target));
  expect([doc.isHidden('m'), doc.isHidden('n')]).toEqual([false, true]);
});

test('merged layers keep the stacking of their artwork', () => {
  const apart = build({ A: { a: null }, X: { x: null }, B: { b: null } });
  expect(edit(apart, () => mergeLayers(apart, ['B', 'A'], 'B'))).toBe('X(x) B(a b)');
  const nested = build({ Target: { t: null }, Outer: { low: null, Inner: { mid: null }, high: null } });
  expect(edit(nested, () => mergeLayers(nested, ['Outer', 'Inner', 'Target'], 'Target'))).toBe(
    'Target(t low mid high)',
  );
});

test('flattening deletes what is hidden, also in the receiving layer, and leaves templates alone', () => {
  const layers = { A: { a: null }, Hidden: { h: null }, Trace: { t: null }, B: { b: null } };
  const flags = { Hidden: { hidden: true }, Trace: { template: true, hidden: true } };
  const doc = build(layers, flags);
  expect(hasHiddenArtwork(doc, 'b')).toBe(true);
  expect(edit(doc, () => flattenArtwork(doc, 'b'))).toBe('Trace(t) B(a b)');

  const into = build(layers, flags);
  expect(edit(into, () => flattenArtwork(into, 'Hidden'))).toBe('Hidden(a b) Trace(t)');
  expect(into.isHidden('a')).toBe(false);
  expect(hasHiddenArtwork(into, 'Hidden')).toBe(false);
});

test('collecting puts the new layer where the topmost object is', () => {
  const doc = build({ A: { a: null, group: { b: null }, c: null }, B: { d: null } });
  expect(edit(doc, () => collectInNewLayer(doc, ['b', 'a']))).toBe('A(Layer 1(a b) c) B(d)');
  expect(edit(doc, () => collectInNewLayer(doc, ['B', 'A']))).toBe('Layer 2(A(Layer 1(a b) c) B(d))');
});

test('objects are released to layers one by one or building up', () => {
  const art = { A: { below: null, group: { a: null, b: null, c: null }, above: null } };
  const sequence = build(art);
  expect(edit(sequence, () => releaseToLayers(sequence, 'group', 'sequence'))).toBe(
    'A(below group 1(a) group 2(b) group 3(c) above)',
  );
  const frames = build(art);
  expect(edit(frames, () => releaseToLayers(frames, 'group', 'build'))).toBe(
    'A(below group 1(a) group 2(a b) group 3(a b c) above)',
  );
  const unnamed = build(art, { group: { name: '' } });
  edit(unnamed, () => releaseToLayers(unnamed, 'group', 'build'));
  expect(unnamed.children('A').map(({ name }) => name)).toContain('Group 1');
  for (const look of [{ effects: [{ type: 'dropShadow' }] }, { opacity: 0.5 }]) {
    const whole = build(art, { group: look });
    expect(edit(whole, () => releaseToLayers(whole, 'group', 'sequence'))).toBe(
      'A(below group(group 1(a) group 2(b) group 3(c)) above)',
    );
    expect(whole.children('A')[1]).toMatchObject(look);
  }
  const clipped = build({ A: { group: { a: null, mask: null } } }, { group: { clip: true } as object });
  expect(edit(clipped, () => releaseToLayers(clipped, 'group', 'sequence'))).toBe(
    'A(group 1(group(a mask)))',
  );
  const bent = build(art, { group: { effects: [{ type: 'roundCorners', radius: 2 }] } });
  expect(edit(bent, () => releaseToLayers(bent, 'group', 'sequence'))).toBe(
    'A(below group 1(group(a b c)) above)',
  );
  const layer = build({ A: { a: null, Sub: {}, b: null } });
  expect(edit(layer, () => releaseToLayers(layer, 'A', 'sequence'))).toBe('A(A 1(a) Sub() A 2(b))');
});

test('reversing keeps the places of the others and the path that clips', () => {
  const doc = build({ A: { a: null, x: null, b: null, c: null } });
  expect(edit(doc, () => reverseOrder(doc, ['a', 'b', 'c']))).toBe('A(c x b a)');
  const clip = build({ A: { group: { a: null, b: null, mask: null } } }, { group: { clip: true } as object });
  expect(edit(clip, () => reverseOrder(clip, ['a', 'b', 'mask']))).toBe('A(group(b a mask))');
});

test('the others are hidden first, and then everything shows again', () => {
  const doc = build({ A: { a: null }, B: {}, C: {} }, { B: { hidden: true } });
  const hidden = () => doc.layers.filter(layer => layer.hidden).map(layer => layer.id);
  edit(doc, () => toggleOtherLayers(doc, ['a'], 'hidden'));
  expect(hidden()).toEqual(['B', 'C']);
  expect(otherLayersAllHave(doc, ['a'], 'hidden')).toBe(true);
  doc.transact('Hide', () => doc.update('A', { hidden: true }));
  edit(doc, () => toggleOtherLayers(doc, ['a'], 'hidden'));
  expect(hidden()).toEqual([]);
});
