import type { CompoundNode, PathNode } from '../document/node';
import { isOpaquePaint } from './paint-style';
import { tracedPath } from './trace-path';

/** Lines with more anchors are stroked in pieces. */
const LONG_LINE = 2000;
const PIECE = 500;

/**
 * A long line in pieces to be stroked one after the other, or null where they would show: only round ends and corners
 * join without a trace, and only opaque paint may lie twice. For a line of ten thousand anchors that crosses itself,
 * browsers need several times as long when they get it whole.
 */
export function strokePieces(node: PathNode | CompoundNode): Path2D[] | null {
  if (node.type !== 'path' || node.closed || node.anchors.length <= LONG_LINE) return null;
  const { anchors, stroke, strokeCap, strokeJoin, dash, opacity = 1 } = node;
  if (strokeCap !== 'round' || strokeJoin !== 'round' || dash?.length) return null;
  if (stroke?.type !== 'solid' || !isOpaquePaint(stroke) || opacity !== 1) return null;
  const pieces: Path2D[] = [];
  for (let start = 0; start < anchors.length - 1; start += PIECE)
    pieces.push(tracedPath([{ anchors: anchors.slice(start, start + PIECE + 1), closed: false }]));
  return pieces;
}
