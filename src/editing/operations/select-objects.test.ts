import { beforeEach, describe, expect, test } from 'vitest';
import { createGroup, createPath, createText } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { copyInPlace } from '../gestures/copy-in-place';
import {
  selectAll,
  selectAllOnArtboard,
  selectInverse,
  selectObjects,
  selectSibling,
} from './select-objects';
import { selectSame } from './select-same';

const at = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });
const line = (x: number) => createPath([at(x, 0), at(x + 10, 10)], false);
const red = { type: 'solid', color: '#FF0000' } as const;

let editor: Editor;
let layer: string;

/** Inserts nodes named after their keys and answers the selection by name. */
function insert(nodes: Record<string, Node>, parent = layer): void {
  for (const [name, node] of Object.entries(nodes)) editor.doc.insert({ ...node, name }, parent);
}
const idOf = (name: string) => [...editor.doc.nodes.values()].find(node => node.name === name)!.id;
const select = (...names: string[]) => editor.select(names.map(idOf));
const selected = () => editor.topSelection().map(id => editor.doc.get(id)!.name);
const patch = (name: string, fields: NodePatch) => editor.doc.update(idOf(name), fields);

beforeEach(() => {
  editor = new Editor(Document.create({ width: 100, height: 100 }), new Preferences(null));
  layer = editor.doc.layers[0].id;
  editor.doc.begin('Test');
  insert({ a: line(0), b: line(50), group: createGroup(), c: line(300) });
  insert({ inner: line(0) }, idOf('group'));
});

describe('by place', () => {
  test('all that is visible and unlocked, and its inverse', () => {
    patch('a', { locked: true });
    selectAll(editor);
    expect(selected()).toEqual(['b', 'group', 'c']);
    select('b');
    selectInverse(editor);
    expect(selected()).toEqual(['group', 'c']);
    selectAllOnArtboard(editor);
    expect(selected()).toEqual(['b', 'group']);
    patch('Layer 1', { hidden: true });
    selectAll(editor);
    expect(selected()).toEqual([]);
  });

  test('in isolation only what is isolated', () => {
    editor.isolation = idOf('group');
    selectAll(editor);
    expect(selected()).toEqual(['inner']);
    editor.isolation = idOf('b');
    selectAll(editor);
    expect(selected()).toEqual(['b']);
  });

  test('the neighbor above or below the selection, unless it is locked', () => {
    select('a', 'b');
    selectSibling(editor, 1);
    expect(selected()).toEqual(['group']);
    selectSibling(editor, -1);
    selectSibling(editor, -1);
    selectSibling(editor, -1);
    expect(selected()).toEqual(['a']);
    patch('b', { locked: true });
    selectSibling(editor, 1);
    expect(selected()).toEqual(['a']);
    patch('b', { hidden: true });
    selectSibling(editor, 1);
    expect(selected()).toEqual(['group']);
  });
});

describe('by likeness and kind', () => {
  test('equal fills, in whatever letter case, at any depth', () => {
    patch('a', { fill: red });
    patch('inner', { fill: { ...red, color: '#ff0000' } });
    patch('c', { fill: red, hidden: true });
    select('a');
    selectSame(editor, 'fill');
    expect(selected()).toEqual(['a', 'inner']);
    editor.isolation = idOf('group');
    select('inner');
    selectSame(editor, 'fill');
    expect(selected()).toEqual(['inner']);
    editor.isolation = null;
    patch('a', { stroke: red, strokeWidth: 0.75 });
    patch('b', { stroke: red, strokeWidth: 0.7500000000000002 });
    select('a');
    selectSame(editor, 'strokeWeight');
    expect(selected()).toEqual(['a', 'b']);
    select('group');
    expect(() => selectSame(editor, 'fill')).toThrow('Select an object to match.');
  });

  test('hatchings by their pattern, and lines by their dashes and arrowheads, too', () => {
    patch('a', { fill: { type: 'pattern', id: 'up' } });
    patch('b', { fill: { type: 'pattern', id: 'down' } });
    select('a');
    selectSame(editor, 'fill');
    expect(selected()).toEqual(['a']);
    for (const name of ['a', 'b', 'c']) patch(name, { fill: null, stroke: red, strokeWidth: 1 });
    patch('b', { dash: [4] });
    patch('c', { arrowEnd: { shape: 'triangle' } });
    select('a');
    selectSame(editor, 'appearance');
    expect(selected()).toEqual(['a']);
    // Closed lines show none.
    patch('c', { closed: true });
    selectSame(editor, 'appearance');
    expect(selected()).toEqual(['a', 'c']);
    // Without a stroke nobody sees them.
    for (const name of ['a', 'b', 'c']) patch(name, { fill: red, stroke: null });
    patch('b', { strokeWidth: 7, blendMode: undefined });
    selectSame(editor, 'appearance');
    expect(selected()).toEqual(['a', 'b', 'c']);
  });

  test('text, clipping paths and stray points; nothing found clears the selection', () => {
    insert({ text: createText('Hi', 0, 0), stray: createPath([at(5, 5)], false) });
    patch('group', { clip: true });
    selectObjects(editor, 'text');
    expect(selected()).toEqual(['text']);
    selectObjects(editor, 'clipping');
    expect(selected()).toEqual(['inner']);
    selectObjects(editor, 'stray');
    expect(selected()).toEqual(['stray']);
    patch('stray', { locked: true });
    selectObjects(editor, 'stray');
    expect(selected()).toEqual([]);
    editor.isolation = idOf('group');
    selectObjects(editor, 'text');
    expect(selected()).toEqual([]);
  });
});

test('copies stand just above their originals and are selected', () => {
  copyInPlace(editor, [idOf('a'), 'gone', idOf('group')]);
  expect(editor.doc.children(layer).map(node => node.name)).toEqual(['a', 'a', 'b', 'group', 'group', 'c']);
  expect(editor.topSelection()).toHaveLength(2);
  expect(editor.doc.descendants(editor.topSelection()[1]).map(node => node.name)).toEqual(['inner']);
});
