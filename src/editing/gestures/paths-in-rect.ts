import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point, Rect } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { childTable } from '../../core/render/child-table';

/**
 * Returns the editable paths whose bounding boxes meet a rectangle, bottom to top, including members of
 * compound paths. `pointer` limits the search to objects near that point, which is faster.
 */
export function pathsInRect(
  { doc, isolation }: Editor,
  rect: Rect,
  { pointer }: { pointer?: Point } = {},
): PathNode[] {
  const paths: PathNode[] = [];
  const search = (node: Node | undefined): void => {
    if (!node || node.hidden || node.locked) return;
    if (node.type === 'path') paths.push(node);
    const table = liveGeneratorOf(node)?.ownSpace ? null : childTable(doc, node);
    if (!table) return;
    const { boxes, nodes } = table;
    const slots = pointer && table.slotsAround(pointer.x, pointer.y);
    const count = (slots ?? nodes).length;
    for (let i = 0; i < count; i++) {
      const slot = slots ? slots[i] : i;
      const k = 4 * slot;
      if (boxes[k] > rect.x + rect.w || boxes[k + 2] < rect.x) continue;
      if (boxes[k + 1] > rect.y + rect.h || boxes[k + 3] < rect.y) continue;
      search(nodes[slot]);
    }
  };
  if (isolation) search(doc.get(isolation));
  else for (const layer of doc.layers) search(layer);
  return paths;
}
