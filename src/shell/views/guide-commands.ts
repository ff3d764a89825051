import { unionRect } from '../../core/bounds/rects';
import { createPath } from '../../core/document/create-node';
import type { Guide, Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { lineAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';

/** Maximum deviation of a vertical or horizontal line, in points. */
const STRAIGHT = 0.000001;

/** Length of released guides beyond the artboards, in points. */
const OVERHANG = 200;

/** Converts the selected vertical and horizontal lines to guides. Ignores all others. */
export function makeGuides(editor: Editor): void {
  const { doc } = editor;
  const lines = editor.selectedNodes().filter(isLine).filter(guideOf);
  if (!lines.length) return;
  doc.transact('Make Guides', () => {
    doc.updateRoot({ guides: [...(doc.root.guides ?? []), ...lines.map(line => guideOf(line)!)] });
    doc.removeAll(lines.map(({ id }) => id));
  });
}

const isLine = (node: Node): node is PathNode => node.type === 'path' && node.anchors.length === 2;

function guideOf({ anchors: [a, b] }: PathNode): Guide | null {
  if (Math.abs(a.x - b.x) < STRAIGHT) return { axis: 'x', pos: a.x };
  return Math.abs(a.y - b.y) < STRAIGHT ? { axis: 'y', pos: a.y } : null;
}

/** Converts all guides to black lines across all artboards and selects them. */
export function releaseGuides(editor: Editor): void {
  const { doc } = editor;
  const boards = doc.artboards.reduce<Rect | null>(unionRect, null) ?? { x: 0, y: 0, w: 0, h: 0 };
  const [left, top] = [boards.x - OVERHANG, boards.y - OVERHANG];
  const [right, bottom] = [boards.x + boards.w + OVERHANG, boards.y + boards.h + OVERHANG];
  doc.transact('Release Guides', () => {
    const lines = (doc.root.guides ?? []).map(({ axis, pos }) => {
      const ends = axis === 'x' ? lineAnchors(pos, top, pos, bottom) : lineAnchors(left, pos, right, pos);
      const style = { fill: null, stroke: { type: 'solid' as const, color: '#000000' }, strokeWidth: 1 };
      return editor.insertDrawn(createPath(ends, false, style));
    });
    doc.updateRoot({ guides: [] });
    editor.select(lines);
  });
}
