import type { TextNode } from '../../../core/document/node';
import { textLayoutBounds } from './layout-bounds';
import type { LineToNode, NodeToLine, TextLayout } from './layout-types';
import { defaultLineMetrics } from './measure-text';

type Mappings = Pick<TextLayout, 'toLocal' | 'fromLocal'>;
type FromLines = 'ascent' | 'descent' | 'leading' | 'bounds';

/** Adds the values that are derived from the lines of a layout. */
export function finishLayout(parts: Omit<TextLayout, FromLines>): TextLayout {
  const { asc, desc, lead } = parts.lines[0] ?? defaultLineMetrics(parts.source);
  const layout = { ...parts, ascent: asc, descent: desc, leading: lead, bounds: { x: 0, y: 0, w: 0, h: 0 } };
  layout.bounds = textLayoutBounds(layout);
  return layout;
}

/**
 * Returns the mappings between line coordinates and the node's own. They are equal for horizontal text.
 * Vertical lines start at the anchor and continue to the left.
 */
export function pointMappings(node: TextNode, vertical: boolean): Mappings {
  return vertical ? turned(node.x, node.y) : UPRIGHT;
}

/** Returns the mappings for an area frame, whose vertical lines start at its right edge. */
export function areaMappings(frame: TextNode, vertical: boolean): Mappings {
  return vertical ? turned(frame.x + frame.width, frame.y) : UPRIGHT;
}

const toLocal: LineToNode = (u, v) => ({ x: u, y: v });
const fromLocal: NodeToLine = (x, y) => ({ u: x, v: y });
const UPRIGHT: Mappings = { toLocal, fromLocal };

const turned = (right: number, top: number): Mappings => ({
  toLocal: (u, v) => ({ x: right - v, y: top + u }),
  fromLocal: (x, y) => ({ u: y - top, v: right - x }),
});
