/*
 * Draws short black lines beyond the corners of a rectangle, as one group on the target layer. The
 * lines are made first because the group is created from their ids. Group and lines are then
 * inserted and selected within a single transaction. Without an area or a layer, nothing is
 * inserted.
 */
import { createGroup, createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { lineAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';
import { placeInside } from '../gestures/placement';

/** Returns two lines for each corner of a rectangle, at a distance of `offset`. */
function trimMarkLines({ x, y, w, h }: Rect): PathNode[] {
  const offset = 6;
  const length = 18;
  const width = 0.3;
  const line = (x1: number, y1: number, x2: number, y2: number) =>
    createPath(lineAnchors(x1, y1, x2, y2), false, {
      fill: null,
      stroke: { type: 'solid', color: '#000000' },
      strokeWidth: width,
    });
  // Pairs both ends of a side with the direction that leads outwards: a start of 10 and a size of
  // 100 give 10 with -1 and 110 with 1.
  const sides = (start: number, size: number) => [
    { at: start, out: -1 },
    { at: start + size, out: 1 },
  ];
  return sides(x, w).flatMap(across =>
    sides(y, h).flatMap(down => {
      // For a left edge at x = 10, the horizontal line runs from 4 to -14.
      const [near, far] = [offset, offset + length];
      return [
        line(across.at + across.out * near, down.at, across.at + across.out * far, down.at),
        line(across.at, down.at + down.out * near, across.at, down.at + down.out * far),
      ];
    }),
  );
}

/**
 * Draws trim marks around the selection, or around the active artboard if nothing is selected. Returns the id
 * of their group.
 */
export function createTrimMarks(editor: Editor): string | null {
  const { doc } = editor;
  const area = editor.hasSelection() ? editor.selectionBounds(true) : editor.artboard();
  if (!area) return null;
  return doc.transact('Create Trim Marks', () => {
    const layer = editor.targetLayer();
    if (!layer) return null;
    const lines = trimMarkLines(area);
    const group = createGroup(
      lines.map(line => line.id),
      { name: 'Trim Marks' },
    );
    const { parentId, index } = placeInside(layer);
    // The copies keep their ids, which the group already lists.
    const members = lines.map(line => ({ ...line, parent: group.id }));
    doc.insert(group, parentId, index, members);
    editor.select([group.id]);
    return group.id;
  });
}
