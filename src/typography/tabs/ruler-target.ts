import type { TextNode } from '../../core/document/node';
import { areaCells } from '../../engines/type/layout/area-cells';
import { lineIndexOfChar } from '../../engines/type/layout/caret';
import { layoutText } from '../../engines/type/layout/layout';
import { lineScale } from '../../engines/type/layout/seen-sizes';
import type { App } from '../../shell/app/app';
import { activeTypeSession, typeTargets } from '../../type/attributes/type-targets';
import { storyHead } from '../../type/stories/story-frames';

/** What a tab ruler measures, in the text's own space. */
interface MeasuredText {
  node: TextNode;
  /** Where positions count from. */
  origin: number;
  width: number;
  /** The upper edge of horizontal text that a ruler can stand above. */
  top: number | null;
  vertical: boolean;
}

/** The width is told as it is seen, like the stops and indents that stand on the ruler. */
export interface TabRulerTarget extends MeasuredText {
  /** How many points of the ruler one of the text's own measures. */
  scale: number;
}

/** Text without a frame has no width of its own. */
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
    // Tabs count from the edge of the column that they stand in; all columns are as wide.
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

/** The frame of a thread in which the caret stands. */
function editedFrame(app: App): TextNode | null {
  const session = activeTypeSession(app);
  const layout = session?.layout;
  if (!session || !layout?.frames) return null;
  const line = layout.lines[lineIndexOfChar(layout, session.caret, session.endsLine)];
  return layout.frames[line?.frame ?? 0];
}
