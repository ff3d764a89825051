import type { CompoundNode, PathNode } from '../document/node';
import { isOpaquePaint } from './paint-style';
import { tracedPath } from './trace-path';

/** Lines with more anchors are stroked in pieces. */
const LONG_LINE = 2000;
const PIECE = 500;

/**
 * Splits a long line into pieces that are stroked one after another. Browsers take several times as long for
 * a line of ten thousand anchors that crosses itself. Returns null if the joints would be visible: only round
 * caps and joins hide them, and only an opaque paint may overlap.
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
