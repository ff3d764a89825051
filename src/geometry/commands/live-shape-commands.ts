import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { addToStep, selectedPathItems, type UndoStep } from './edit-paths';
import { recogniseShape } from './recognise-shape';

/**
 * Converts selected paths to live shapes where they match one, so that their size and corners can be edited.
 */
export function convertToShapes(app: App): boolean {
  const { editor } = app;
  if (!editor) return false;
  const shapes = selectedPaths(editor).flatMap(path => {
    const shape = path.shape ? null : recogniseShape(path.anchors, path.closed);
    return shape ? { id: path.id, shape } : [];
  });
  if (!shapes.length) {
    app.notify('The selection has no paths that can become live shapes.');
    return false;
  }
  editor.doc.transact('Convert to Shapes', () => {
    for (const { id, shape } of shapes) editor.doc.update(id, { shape });
  });
  editor.emit('selection');
  return true;
}

/** Converts the selected live shapes to plain paths. Returns whether there were any. */
export function expandShape(editor: Editor, step: UndoStep = { label: 'Expand Shape' }): boolean {
  const shapes = selectedPaths(editor).filter(({ shape }) => shape);
  if (!shapes.length) return false;
  addToStep(editor.doc, step, () => {
    for (const { id } of shapes) editor.doc.update(id, { shape: undefined });
  });
  editor.emit('selection');
  return true;
}

function selectedPaths(editor: Editor): PathNode[] {
  return selectedPathItems(editor).filter(item => item.type === 'path');
}
