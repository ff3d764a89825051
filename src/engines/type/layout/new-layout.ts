import type { TextNode } from '../../../core/document/node';
import { textLayoutBounds } from './layout-bounds';
import type { LineToNode, NodeToLine, TextLayout } from './layout-types';
import { defaultLineMetrics } from './measure-text';

type Mappings = Pick<TextLayout, 'toLocal' | 'fromLocal'>;
type FromLines = 'ascent' | 'descent' | 'leading' | 'bounds';

/** Adds to a layout what follows from its lines. */
export function finishLayout(parts: Omit<TextLayout, FromLines>): TextLayout {
  const { asc, desc, lead } = parts.lines[0] ?? defaultLineMetrics(parts.source);
  const layout = { ...parts, ascent: asc, descent: desc, leading: lead, bounds: { x: 0, y: 0, w: 0, h: 0 } };
  layout.bounds = textLayoutBounds(layout);
  return layout;
}

/** Line space is the node's own for horizontal text; vertical lines start at its anchor and go leftwards. */
export function pointMappings(node: TextNode, vertical: boolean): Mappings {
  return vertical ? turned(node.x, node.y) : UPRIGHT;
}

/** The same for an area frame, whose vertical lines begin at its right edge. */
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
