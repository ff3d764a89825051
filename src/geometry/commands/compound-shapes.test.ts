import { beforeAll, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import '../effects/geometry-effects';
import { replaceNodes } from '../../editing/operations/results';
import { compoundShapeKind } from './compound-shape';
import { expandCompoundShapes, makeCompoundShape, releaseCompoundShapes } from './edit-compound-shapes';
import { combineSelection } from './pathfinder';
import { PATHFINDER_DEFAULTS } from './pathfinder-kinds';

beforeAll(loadEngineFromDisk);

const square = (id: string, x: number) => rectPath(id, x, 0, 10, 10);

function open(...nodes: PathNode[]): { doc: Document; editor: Editor; names(): string[] } {
  const doc = drawing(...nodes);
  const names = () => doc.children('layer').map(({ id, type }) => (id.length > 2 ? type : id));
  return { doc, editor: new Editor(doc, new Preferences(null)), names };
}

test('members go into a compound shape and come back to its place', () => {
  const { doc, editor, names } = open(square('a', 0), square('b', 5), square('c', 20), square('d', 40));
  editor.select(['c', 'a']);
  const id = makeCompoundShape(editor, 'minusBack')!;
  expect([names(), doc.get(id)!.children, compoundShapeKind(doc.get(id))]).toEqual([
    ['b', 'group', 'd'],
    ['a', 'c'],
    'unite',
  ]);
  expect(editor.topSelection()).toEqual([id]);

  expect(makeCompoundShape(editor, 'exclude')).toBe(id);
  expect([compoundShapeKind(doc.get(id)), doc.undoLabel]).toEqual(['exclude', 'Compound Shape Mode']);
  makeCompoundShape(editor, 'exclude');
  expect(doc.undoStack).toHaveLength(2);
  editor.select([id, 'd']);
  const outer = makeCompoundShape(editor, 'intersect')!;
  expect(doc.get(outer)!.children).toEqual([id, 'd']);

  expect(releaseCompoundShapes(editor)).toEqual([id, 'd']);
  editor.select([id]);
  releaseCompoundShapes(editor);
  expect([names(), editor.topSelection()]).toEqual([
    ['b', 'a', 'c', 'd'],
    ['a', 'c'],
  ]);
});

test('expanding leaves the shape that was shown, and never nothing', async () => {
  const { doc, editor, names } = open(square('a', 0), square('b', 5), square('c', 50));
  editor.select(['a', 'b']);
  const id = makeCompoundShape(editor, 'minusFront')!;
  doc.transact('Name', () => doc.update(id, { name: 'Moon' }));
  const [path] = await expandCompoundShapes(editor);
  expect(doc.get(path)).toMatchObject({ type: 'path', name: 'Moon', anchors: { length: 4 } });
  expect(names()).toEqual(['path', 'c']);

  editor.select([path, 'c']);
  makeCompoundShape(editor, 'intersect');
  expect(await expandCompoundShapes(editor)).toEqual([]);
  expect(names()).toEqual(['group']);
});

test('Pathfinder commands combine a compound shape as it is seen', async () => {
  const { doc, editor, names } = open(square('a', 0), square('b', 5), square('c', 20));
  editor.select(['a', 'b']);
  const id = makeCompoundShape(editor, 'minusFront')!;
  editor.select([id, 'c']);
  const { sources, items } = await combineSelection(editor, 'unite', PATHFINDER_DEFAULTS);
  doc.transact('Unite', () => replaceNodes(doc, sources, items));
  expect(names()).toEqual(['compound']);
  const parts = doc.descendants(doc.root.id).filter(node => node.type === 'path');
  expect(parts.flatMap(({ anchors }) => anchors.map(({ x }) => x)).sort((p, q) => p - q)).toEqual([
    0, 0, 5, 5, 20, 20, 30, 30,
  ]);
});
