import type { TextNode } from '../../core/document/node';
import { areaCells } from '../../engines/type/layout/area-cells';
import { lineIndexOfChar } from '../../engines/type/layout/caret';
import { layoutText } from '../../engines/type/layout/layout';
import { lineScale } from '../../engines/type/layout/seen-sizes';
import type { App } from '../../shell/app/app';
import { activeTypeSession, typeTargets } from '../../type/attributes/type-targets';
import { storyHead } from '../../type/stories/story-frames';

/** The text that a tab ruler applies to, in text coordinates. */
interface MeasuredText {
  node: TextNode;
  /** The position of 0 on the ruler. */
  origin: number;
  width: number;
  /** The top edge of horizontal text, for the ruler on the canvas. */
  top: number | null;
  vertical: boolean;
}

/** `width` is the displayed width, like the stops and indents on the ruler. */
export interface TabRulerTarget extends MeasuredText {
  /** The displayed size of one point in text coordinates. */
  scale: number;
}

/** The ruler width for text without a frame. */
const PATH_WIDTH = 400;
const LEAST_POINT_WIDTH = 288;
const BEYOND_POINT_TEXT = 72;

export function tabRulerTarget(app: App): TabRulerTarget | null {
  const targets = typeTargets(app);
  const node = editedFrame(app) ?? targets.find(({ kind }) => kind === 'area') ?? targets[0];
  if (!node) return null;
  const measured = measuredText(node);
  const scale = lineScale(storyHead(app.editor!.doc, node));
  return { ...measured, width: measured.width * scale, scale };
}

function measuredText(node: TextNode): MeasuredText {
  const vertical = !!node.vertical;
  if (node.kind === 'area') {
    // Tab positions are relative to the column. All columns have the same width.
    const [cell] = areaCells(node, vertical);
    const width = Math.max(1, cell.w - 2 * cell.inset);
    return vertical
      ? { node, origin: 0, width, top: null, vertical }
      : { node, origin: cell.x + cell.inset, width, top: cell.y, vertical };
  }
  if (node.kind === 'path' || vertical) return { node, origin: 0, width: PATH_WIDTH, top: null, vertical };
  const { bounds } = layoutText(node);
  const width = Math.max(LEAST_POINT_WIDTH, bounds.w + BEYOND_POINT_TEXT);
  return { node, origin: node.x, width, top: bounds.y, vertical };
}

/** Returns the frame of a thread that contains the caret. */
function editedFrame(app: App): TextNode | null {
  const session = activeTypeSession(app);
  const layout = session?.layout;
  if (!session || !layout?.frames) return null;
  const line = layout.lines[lineIndexOfChar(layout, session.caret, session.endsLine)];
  return layout.frames[line?.frame ?? 0];
}
