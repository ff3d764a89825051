import { expect, test } from 'vitest';
import { Document } from '../core/document/document';
import { Preferences } from '../core/document/preferences';
import { Editor } from '../core/editor/editor';
import { addLayerAbove } from './layer-commands';

test('a new layer goes right above the active one, also from inside a sublayer', () => {
  const editor = new Editor(Document.create({ width: 612, height: 792 }), new Preferences(null));
  addLayerAbove(editor);
  const [bottom, top] = editor.doc.root.children;
  expect(editor.activeLayerId).toBe(top);
  const sublayer = editor.doc.transact('Sublayer', () => {
    const { node } = editor.doc.cloneSubtree(top);
    return editor.doc.insert(node, bottom).id;
  });
  editor.activeLayerId = sublayer;
  addLayerAbove(editor);
  expect(editor.doc.root.children).toEqual([bottom, editor.activeLayerId, top]);
});
