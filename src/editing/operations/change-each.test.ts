/*
 * Checks relative edits on selections whose objects have different values. Each test builds a
 * drawing, selects objects, applies steps through `changeEach` and compares the values of every
 * object, including group members and text runs.
 */
import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createText } from '../../core/document/create-node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { changeEach, eachValue } from './change-each';

it('objects that differ go on differing when the arrow keys change them', () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const doc = drawing(
    [createGroup([], { id: 'g', opacity: 0.5 }), rectPath('a', 0, 0, 9, 9, { stroke, strokeWidth: 3 })],
    rectPath('b', 0, 0, 9, 9, { stroke, strokeWidth: 0.5 }),
    rectPath('c', 0, 0, 9, 9, { stroke: null, strokeWidth: 7 }),
  );
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['g', 'b', 'c']);
  changeEach(editor, 'strokeWeight', { by: -1 }, 'Stroke Weight');
  // Opacity steps are in percent and belong to the group itself: g goes from 0.5 to 0.3, while its
  // member a stays at 1. The stroke step above did reach a, and stopped at 0 for b, where 0.5 - 1
  // would be negative.
  for (const by of [-10, -10]) changeEach(editor, 'opacity', { by }, 'Opacity');
  expect(['a', 'b', 'c'].map(id => doc.get(id)!.strokeWidth)).toEqual([2, 0, 6]);
  expect(['g', 'a', 'b'].map(id => doc.get(id)!.opacity)).toEqual([
    expect.closeTo(0.3),
    1,
    expect.closeTo(0.8),
  ]);
  // The two opacity steps share a default merge key, so they leave one undo entry.
  expect(doc.undoStack.map(({ label }) => label)).toEqual(['Stroke Weight', 'Opacity']);
});

it('the letters of a text keep their own strokes, each of them heavier', () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const text = createText('Bold word', 0, 0, {
    id: 't',
    stroke,
    strokeWidth: 1,
    runs: [{ len: 4, strokeWidth: 3 }],
  });
  const doc = drawing(text, rectPath('a', 0, 0, 9, 9, { stroke, strokeWidth: 5 }));
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['t', 'a']);
  // The run covers "Bold" with width 3, and the other letters use the text's own width of 1.
  expect(eachValue(editor, 'strokeWidth')).toEqual([3, 1, 5]);
  changeEach(editor, 'strokeWeight', { by: 1 }, 'Stroke Weight');
  expect(eachValue(editor, 'strokeWidth')).toEqual([4, 2, 6]);
});
