import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { stepOpacities, stepStrokeWeights } from './step-mixed-values';

it('objects that differ go on differing when the arrow keys change them', () => {
  const stroke = { type: 'solid', color: '#000000' } as const;
  const doc = drawing(
    [createGroup([], { id: 'g', opacity: 0.5 }), rectPath('a', 0, 0, 9, 9, { stroke, strokeWidth: 3 })],
    rectPath('b', 0, 0, 9, 9, { stroke, strokeWidth: 0.5 }),
    rectPath('c', 0, 0, 9, 9, { stroke: null, strokeWidth: 7 }),
  );
  const editor = new Editor(doc, new Preferences(null));
  editor.select(['g', 'b', 'c']);
  stepStrokeWeights(editor, -1);
  stepOpacities(editor, -10);
  stepOpacities(editor, -10);
  expect(['a', 'b', 'c'].map(id => doc.get(id)!.strokeWidth)).toEqual([2, 0, 7]);
  expect(['g', 'a', 'b'].map(id => doc.get(id)!.opacity)).toEqual([
    expect.closeTo(0.3),
    1,
    expect.closeTo(0.8),
  ]);
  expect(doc.undoStack.map(({ label }) => label)).toEqual(['Stroke Weight', 'Opacity']);
});
