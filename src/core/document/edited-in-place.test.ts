import { afterEach, expect, it } from 'vitest';
import { plug } from '../../base/plug';
import { Editor } from '../editor/editor';
import { createGroup, createLayer } from './create-node';
import { Document } from './document';
import type { DocumentView } from './document-view';
import { asDrawn, editsHere, editsInPlace, followEdits, leftOut } from './edited-in-place';
import type { Node } from './node';
import { Preferences } from './preferences';

const cleanup: (() => void)[] = [];
afterEach(() => {
  for (const end of cleanup.splice(0)) end();
});

/** Creates a document in which the group `art` replaces `stand-in` while it is edited. */
function edited() {
  const doc = Document.create();
  const layer = doc.layers[0].id;
  doc.transact('Draw', () => doc.insert(createGroup([], { id: 'stand-in' }), layer));
  const edit = (view: DocumentView) => (view.has('art') ? [{ id: 'art', insteadOf: 'stand-in' }] : []);
  cleanup.push(plug(editsInPlace, edit));
  const editor = new Editor(doc, new Preferences());
  const art: Node = { ...createGroup([], { id: 'art' }), parent: layer };
  return { doc, editor, layer, art };
}

it('shows here what is edited here, and never in files', () => {
  const { doc, layer, art } = edited();
  expect(asDrawn(doc)).toBe(doc);
  doc.transact('Edit', () => doc.insert(art, layer));
  expect([...leftOut(doc)]).toEqual(['stand-in']);
  expect([doc.isHidden('stand-in'), doc.isHidden('art')]).toEqual([true, false]);
  const file = asDrawn(doc);
  expect(file.get(layer)!.children).toEqual(['stand-in']);
  expect(file.get('art')).toBe(doc.get('art'));
  const copied = (id: string) => doc.exportSubtree(id).nodes.map(node => [node.id, node.children]);
  expect(copied(layer)).toEqual([
    [layer, ['stand-in']],
    ['stand-in', []],
  ]);
  expect(copied('art')).toEqual([['art', []]]);
  doc.undo();
  expect([leftOut(doc).size, editsHere(doc)]).toEqual([0, []]);
  doc.redo();
  expect(editsHere(doc)).toHaveLength(1);
});

it('leaves out what a collaborator edits, whatever is done here meanwhile', () => {
  const { doc, layer, art } = edited();
  const container = doc.get(layer)!;
  doc.applyRemote(
    new Map([
      ['art', art],
      [layer, { ...container, children: [...container.children!, 'art'] } as Node],
    ]),
  );
  doc.transact('Draw', () => doc.insert(createGroup(), layer));
  expect([[...leftOut(doc)], editsHere(doc)]).toEqual([['art'], []]);
  expect(asDrawn(doc).get(layer)!.children).not.toContain('art');
});

it('keeps out of files what a collaborator edits, and in them what is edited here', () => {
  const { doc, layer } = edited();
  doc.transact('Edit', () =>
    doc.insert({ ...createLayer('Pattern'), id: 'art', children: ['tile'] }, 'root', undefined, [
      createGroup([], { id: 'tile', parent: 'art' }),
    ]),
  );
  const saved = (each: Document) => {
    const state = each.beginSave();
    each.endSave(state);
    return state.nodes.map(({ id, children }) => [id, children ?? []]);
  };
  const own = [
    ['root', [layer, 'art']],
    [layer, ['stand-in']],
    ['stand-in', []],
  ];
  expect(saved(doc).slice(0, 3)).toEqual(own);
  expect(saved(doc)).toHaveLength(5);
  const opened = Document.fromJSON(doc.toJSON());
  followEdits(opened, true);
  expect(saved(opened)).toEqual([['root', [layer]], ...own.slice(1)]);
});

it('has new artwork drawn below the layer in which a collaborator edits something', () => {
  const { doc, layer } = edited();
  doc.transact('Edit', () => doc.insert({ ...createLayer('Pattern'), id: 'art' }, 'root'));
  const opened = Document.fromJSON(doc.toJSON());
  followEdits(opened, true);
  const editor = new Editor(opened, new Preferences());
  expect([editor.targetLayer()?.id, editor.canDrawInTarget()]).toEqual([layer, true]);
  expect([editor.joinEdit('art'), editor.joinEdit('art'), opened.isHidden('art')]).toEqual([
    true,
    false,
    false,
  ]);
});

it('leaves templates within other layers out of files, but not out of copies', () => {
  const doc = Document.create();
  const [{ id: layer }] = doc.layers;
  doc.transact('Trace', () => doc.insert({ ...createLayer('Photo'), id: 'photo', template: true }, layer));
  const hidden = (view: DocumentView) => !!view.get('photo')!.hidden;
  expect([hidden(asDrawn(doc)), hidden(asDrawn(asDrawn(doc))), hidden(doc)]).toEqual([true, true, false]);
  expect(doc.exportSubtree(layer).nodes.map(node => !!node.hidden)).toEqual([false, false]);
  doc.transact('No template', () => doc.update('photo', { template: false }));
  expect(asDrawn(doc)).toBe(doc);
});
