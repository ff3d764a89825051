import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { editablePathsNear } from './anchor-editing';

/** Maximum distance of the pointer from the end of a path, in screen pixels. */
export const END_REACH = 6;

/** An open path and one of its ends. */
export interface PathEnd {
  path: PathNode;
  end: 'start' | 'end';
}

/** Returns true if two document points are at most `reach` screen pixels apart. */
export function isNear({ view }: Editor, a: Point, b: Point, reach = END_REACH): boolean {
  return Math.hypot(a.x - b.x, a.y - b.y) * view.zoom <= reach;
}

/** Returns the end of an open path at a screen point. Ignores the path with the id `exclude`. */
export function findOpenPathEnd(
  editor: Editor,
  sx: number,
  sy: number,
  exclude: string | null,
  reach = END_REACH,
): PathEnd | null {
  const at = editor.view.toDoc(sx, sy);
  for (const path of editablePathsNear(editor, at, reach)) {
    const { id, closed, anchors } = path;
    if (closed || !anchors.length || id === exclude) continue;
    if (isNear(editor, at, anchors[0], reach)) return { path, end: 'start' };
    if (isNear(editor, at, anchors.at(-1)!, reach)) return { path, end: 'end' };
  }
  return null;
}
