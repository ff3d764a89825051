import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import { isPathOrCompound } from '../../core/document/appearance';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { pathsInRect } from '../../editing/gestures/paths-in-rect';
import { type PathItem, pathfinderLeaves } from '../../editing/operations/engine-shapes';
import { cuttableOperands, type Operand } from '../commands/operands';

/**
 * Returns the editable paths and compound paths whose bounding boxes intersect a rectangle, bottom to top.
 */
export function pathItemsInRect(editor: Editor, rect: Rect): PathItem[] {
  const items = pathsInRect(editor, rect).map(path => {
    const parent = editor.doc.parentOf(path.id);
    return parent?.type === 'compound' ? parent : path;
  });
  return [...new Set(items.filter(isPathOrCompound))];
}

/**
 * Returns the paths to cut or erase in a rectangle: the selected ones, or all editable ones if nothing is
 * selected. Clipping paths count only if they are selected themselves.
 */
export function targetsInRect(editor: Editor, rect: Rect): PathItem[] {
  const { doc, selection } = editor;
  const items = selection.size
    ? pathfinderLeaves(doc, editor.topSelection()).filter(item => {
        const bounds = sharedBounds(doc, item, 'painted');
        return !!bounds && rectsIntersect(bounds, rect) && !doc.isLocked(item.id) && !doc.isHidden(item.id);
      })
    : pathItemsInRect(editor, rect);
  return items.filter(({ id }) => selection.has(id) || !clipsItsGroup(doc, id));
}

/**
 * Like `targetsInRect`, but returns shapes as they appear. A live group, such as a compound shape, is cut as
 * a whole.
 */
export function operandsInRect(editor: Editor, rect: Rect): Promise<Operand[]> {
  const { doc, selection, isolation } = editor;
  const isReached = ({ id }: Node) =>
    selection.size ? selection.has(id) : editor.inIsolation(id) && id !== isolation;
  return cuttableOperands(doc, () => targetsInRect(editor, rect), isReached);
}
