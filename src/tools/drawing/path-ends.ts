import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { walkEditable } from './anchor-editing';

/** How near the pointer has to be to the end of a path, in screen pixels. */
export const END_REACH = 6;

/** An open path and that one of its ends which the pointer is at. */
export interface PathEnd {
  path: PathNode;
  end: 'start' | 'end';
}

/** Whether two document points are at most `reach` screen pixels apart. */
export function isNear({ view }: Editor, a: Point, b: Point, reach = END_REACH): boolean {
  return Math.hypot(a.x - b.x, a.y - b.y) * view.zoom <= reach;
}

/** The end of an open path at a screen point; `exclude` is a path that doesn't count. */
export function findOpenPathEnd(
  editor: Editor,
  sx: number,
  sy: number,
  exclude: string | null,
  reach = END_REACH,
): PathEnd | null {
  const at = editor.view.toDoc(sx, sy);
  let found: PathEnd | null = null;
  walkEditable(editor, node => {
    if (found) return false;
    if (node.type !== 'path' || node.closed || !node.anchors.length || node.id === exclude) return true;
    if (isNear(editor, at, node.anchors[0], reach)) found = { path: node, end: 'start' };
    else if (isNear(editor, at, node.anchors.at(-1)!, reach)) found = { path: node, end: 'end' };
    return true;
  });
  return found;
}
