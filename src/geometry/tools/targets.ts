import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { pathsInRect } from '../../tools/base/paths-in-rect';
import { clipsItsGroup } from '../../tools/base/placement';
import { isPathItem, type PathItem, pathfinderLeaves } from '../engine/engine-shapes';

/** The paths and compound paths in reach whose boxes meet a rectangle, bottom to top. */
export function pathItemsInRect(editor: Editor, rect: Rect): PathItem[] {
  const items = pathsInRect(editor, rect).map(path => {
    const parent = editor.doc.parentOf(path.id);
    return parent?.type === 'compound' ? parent : path;
  });
  return [...new Set(items.filter(isPathItem))];
}

/**
 * What a tool that cuts or erases works on inside a rectangle: the selected paths, or all in reach when nothing is
 * selected. A path that clips its group counts only when it is selected itself.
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
