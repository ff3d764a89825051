import type { Node } from '../../core/document/node';

/** Edges that deviate by less count as horizontal or vertical. */
const STRAIGHT = 1e-6;

/** Returns whether a node is an upright rectangle. Live rectangles may have rounded corners. */
export function isPlainRectangle(node: Node): boolean {
  if (node.type !== 'path' || !node.closed) return false;
  if (node.shape?.kind === 'rect' && !node.shape.angle) return true;
  const { anchors } = node;
  return (
    anchors.length === 4 &&
    anchors.every((anchor, i) => {
      const next = anchors[(i + 1) % 4];
      const isSharp =
        anchor.ix === anchor.x && anchor.iy === anchor.y && anchor.ox === anchor.x && anchor.oy === anchor.y;
      return isSharp && (Math.abs(anchor.x - next.x) <= STRAIGHT || Math.abs(anchor.y - next.y) <= STRAIGHT);
    })
  );
}
