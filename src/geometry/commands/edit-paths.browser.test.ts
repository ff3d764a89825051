import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp } from '../../../test/fixtures/open-app';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { nodesFromSubpaths } from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import { editPaths, replaceInPlace, selectedPathItems } from './edit-paths';

let app: App;
let editor: Editor;
/** Lets the engine of the edit under way answer. */
let answer: () => void;

beforeEach(async () => {
  app = await openApp(() => {});
  editor = app.addDocument(drawing(...['a', 'b', 'c'].map(id => rectPath(id, 0, 0, 10, 10))));
  editor.select(['b']);
});
afterEach(() => app.destroy());

/** Replaces the selected path by a copy of it that is named "new". */
function edit() {
  const { doc } = editor;
  const [source] = selectedPathItems(editor) as PathNode[];
  return editPaths(app, editor, {
    label: 'Copy',
    sources: [source],
    compute: () => new Promise<void>(resolve => (answer = resolve)),
    apply: () => replaceInPlace(doc, source, [nodesFromSubpaths([source], {}, { name: 'new' })!]),
  });
}

const names = () => editor.doc.children('layer').map(({ id, name }) => name || id);

test('a result takes the exact place of its source and is selected, in one step', async () => {
  const edited = edit();
  answer();
  const ids = await edited;
  expect(names()).toEqual(['a', 'new', 'c']);
  expect(editor.topSelection()).toEqual(ids);
  editor.doc.undo();
  expect([names(), editor.topSelection()]).toEqual([['a', 'b', 'c'], ['b']]);
});

test('what somebody has selected meanwhile stays selected', async () => {
  const edited = edit();
  editor.select(['c']);
  answer();
  await edited;
  expect([names(), editor.topSelection()]).toEqual([['a', 'new', 'c'], ['c']]);
});

test('a source that was edited meanwhile stays as it is', async () => {
  const edited = edit();
  editor.doc.transact('Rename', () => editor.doc.update('b', { name: 'edited' }));
  answer();
  expect(await edited).toBeNull();
  expect([names(), editor.doc.undoStack.length]).toEqual([['a', 'edited', 'c'], 1]);
});
