import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { Node, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';
import { addSwatch, deleteSwatches, updateSwatch } from '../../engines/paint/swatches';
import {
  applyStyleToNode,
  applyStyleToSelection,
  commonStyleValue,
  paintTargets,
  setPaintKind,
  swapFillStroke,
} from './apply-paint';
import { paintStyleHooks } from './paint-style-hooks';

const solid = (color: string): Paint => ({ type: 'solid', color });
const [RED, BLUE] = [solid('#ff0000'), solid('#0000ff')];

let editor: Editor;
const edit = (...nodes: Parameters<typeof drawing>) => {
  editor = new Editor(drawing(...nodes), new Preferences(null));
  return editor;
};
const node = (id: string) => editor.doc.get(id) as TextNode;
const group = (id: string, type: string, more = {}) =>
  ({ id, type, name: '', children: [], ...more }) as unknown as Node;
const path = (id: string, fill: Paint | null = RED) => rectPath(id, 0, 0, 10, 10, { fill });

afterEach(() => {
  paintStyleHooks.length = 0;
});

test('paint reaches what is painted: compound paths whole, clip groups without their clipping path', () => {
  edit(
    [group('compound', 'compound'), path('inner')],
    [group('clip', 'group', { clip: true }), path('seen'), path('mask')],
  );
  editor.select(['inner', 'clip']);
  expect(paintTargets(editor).map(each => each.id)).toEqual(['compound', 'seen']);
  applyStyleToSelection(editor, { fill: BLUE });
  expect(node('mask').fill).toEqual(RED);
  editor.doc.transact('All', () => applyStyleToNode(editor.doc, node('clip'), { fill: BLUE }));
  expect(node('mask').fill).toEqual(BLUE);
});

describe('one path', () => {
  beforeEach(() => edit(path('a'), path('b', BLUE)).select(['a']));

  test('that looks the way already makes no undo step, but new artwork follows', () => {
    applyStyleToSelection(editor, { fill: solid('#ff0000'), dash: [] });
    expect([editor.doc.canUndo, editor.style.fill]).toEqual([false, RED]);
    applyStyleToSelection(editor, { fill: null }, 'Fill', 'drag');
    expect([editor.doc.undoLabel, node('a').fill]).toEqual(['Fill', null]);
  });

  test('and another have a value in common, or none', () => {
    expect(commonStyleValue(editor, 'fill')).toEqual(RED);
    editor.select(['b'], { add: true });
    expect(commonStyleValue(editor, 'fill')).toBe(MIXED);
    expect(commonStyleValue(editor, 'opacity')).toBe(1);
  });

  test('and new artwork get their paints back together, but for those that were chosen since', () => {
    const before = editor.style;
    setPaintKind(editor, 'none');
    expect(editor.style.fill).toBeNull();
    editor.doc.undo();
    expect(editor.style).toEqual(before);
    editor.doc.redo();
    expect(editor.style.fill).toBeNull();
    editor.select([]);
    applyStyleToSelection(editor, { fill: BLUE });
    // What comes late for a step brings nothing into it that was chosen since.
    editor.doc.undoStack.at(-1)!.coalesce = 'late';
    editor.doc.continueStep('late');
    editor.doc.undo();
    expect([node('a').fill, editor.style.fill]).toEqual([RED, BLUE]);
  });

  test('remembers its color while it has a gradient', () => {
    setPaintKind(editor, 'gradient');
    expect(node('a').fill).toMatchObject({ type: 'linear' });
    setPaintKind(editor, 'color');
    expect(node('a').fill).toEqual(RED);
    setPaintKind(editor, 'none');
    expect(node('a').fill).toBeNull();
  });

  test('comes back in its ink while that is there, in the color that this has by then', () => {
    const { doc } = editor;
    const id = doc.transact('Ink', () => addSwatch(doc, { name: 'Foil', paint: BLUE, spot: true }));
    applyStyleToSelection(editor, { fill: { ...BLUE, swatchId: id } as Paint });
    setPaintKind(editor, 'none');
    doc.transact('Green', () => updateSwatch(doc, id, { paint: solid('#00ff00') }));
    setPaintKind(editor, 'color');
    expect(node('a').fill).toEqual({ ...solid('#00ff00'), swatchId: id });
    setPaintKind(editor, 'none');
    doc.transact('Delete', () => deleteSwatches(doc, [id]));
    setPaintKind(editor, 'color');
    expect(node('a').fill).toEqual(solid('#00ff00'));
  });

  test('may belong to a feature that answers for it', () => {
    paintStyleHooks.push({
      of: 'regions',
      applyStyle: (_editor, patch) => 'fill' in patch,
      commonStyle: (_editor, key) => (key === 'fill' ? null : undefined),
    });
    applyStyleToSelection(editor, { fill: BLUE });
    expect([node('a').fill, commonStyleValue(editor, 'fill'), commonStyleValue(editor, 'opacity')]).toEqual([
      RED,
      null,
      1,
    ]);
  });

  test('exchanges the paints that the controls show, also those that a feature keeps', () => {
    const given: unknown[] = [];
    paintStyleHooks.push({
      of: 'regions',
      applyStyle: (_editor, patch) => given.push(patch) > 0,
      commonStyle: (_editor, key) => (key === 'fill' ? BLUE : undefined),
    });
    swapFillStroke(editor);
    expect([given, node('a').fill]).toEqual([[{ fill: node('a').stroke ?? null, stroke: BLUE }], RED]);
  });
});

test('without a selection the controls follow the style of new artwork', () => {
  edit(path('a'));
  expect(commonStyleValue(editor, 'fill')).toEqual(editor.style.fill);
  editor.setStyle({ fill: BLUE, stroke: RED });
  expect(commonStyleValue(editor, 'fill')).toEqual(BLUE);
  swapFillStroke(editor);
  expect([commonStyleValue(editor, 'fill'), editor.doc.canUndo]).toEqual([RED, false]);
});

describe('text whose words look different', () => {
  beforeEach(() => {
    const text = {
      ...path('t'),
      type: 'text',
      transform: [1, 0, 0, 1, 0, 0],
      text: 'one two',
      char: { fontSize: 12 },
      runs: [{ len: 3, fill: BLUE, fontSize: 20 }, { len: 4 }],
    };
    edit(text as unknown as Node).select(['t']);
  });

  test('takes one fill everywhere and keeps the rest', () => {
    applyStyleToSelection(editor, { fill: RED });
    expect(node('t').runs).toEqual([{ len: 3, fontSize: 20 }, { len: 4 }]);
  });

  test('takes characters’ attributes beside those that it has', () => {
    applyStyleToSelection(editor, { char: { fontWeight: 700, fontSize: 9 } });
    expect(node('t')).toMatchObject({
      char: { fontSize: 9, fontWeight: 700 },
      runs: [{ len: 3, fill: BLUE }, { len: 4 }],
    });
  });

  test('exchanges fill and stroke in each of them', () => {
    swapFillStroke(editor);
    expect(node('t')).toMatchObject({ fill: null, stroke: RED });
    expect(node('t').runs![0]).toEqual({ len: 3, stroke: BLUE, fontSize: 20 });
  });
});
