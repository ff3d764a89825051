import type { TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { ToolInHand } from '../../core/editor/tool-in-hand';
import { type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { layoutText } from '../../engines/type/layout/layout';
import type { App } from '../../shell/app/app';
import type { CanvasWidget } from '../../tools/selection/canvas-widgets';
import type { DirectSelectionPlugin } from '../../tools/selection/direct-selection-hooks';
import { portStates, textPorts } from '../overlay/text-ports';
import { isAreaText } from './thread-commands';
import { THREAD_LINK_CURSOR } from './thread-cursors';
import type { LoadedText } from './thread-tool';

/** Maximum distance from the center of a port, in screen pixels. */
const PORT_REACH = 6;

export interface PressedPort {
  node: TextNode;
  side: LoadedText['side'];
}

/** Returns the port of a selected frame at the pointer. Ports are hidden together with selection edges. */
function portAt(editor: Editor, event: ToolEvent): PressedPort | null {
  if (!editor.viewOptions.edges) return null;
  for (const id of editor.selection) {
    const node = editor.doc.get(id);
    if (!isAreaText(node) || editor.doc.isLocked(id) || editor.doc.isHidden(id)) continue;
    const side = sideAt(editor, node, event);
    if (side) return { node, side };
  }
  return null;
}

/** Returns which port of a frame is at the pointer. */
export function sideAt(editor: Editor, node: TextNode, event: ToolEvent): PressedPort['side'] | null {
  const ports = isAreaText(node) ? textPorts(editor, node) : null;
  if (!ports) return null;
  const reach = reachOf(event, PORT_REACH);
  const isNear = ({ x, y }: { x: number; y: number }) =>
    Math.abs(event.sx - x) <= reach && Math.abs(event.sy - y) <= reach;
  return isNear(ports.outPort) ? 'out' : isNear(ports.inPort) ? 'in' : null;
}

/** Presses on a port that became a drag. They apply to what is below it, usually a corner of the frame. */
const drags = new WeakSet<ToolEvent>();

/** Returns the pressed port. With Shift or Alt, the press applies to what is below it. */
const pressedPort = (editor: Editor | null, event: ToolEvent) =>
  editor && !event.shift && !event.alt && !drags.has(event) ? portAt(editor, event) : null;

/** Lets the Selection tool click a port to continue its text elsewhere. */
export const portWidget = (app: App): CanvasWidget => ({
  hit(editor, event) {
    const port = pressedPort(editor, event);
    return (
      port && {
        id: `port-${port.side}-${port.node.id}`,
        cursor: THREAD_LINK_CURSOR,
        begin: () => pressPort(app, app.input.currentTool()!, event, port),
      }
    );
  },
});

/** Does the same for the Direct Selection tool. Ignores empty ports, which cover the frame's anchors. */
export const portPlugin = (app: App): DirectSelectionPlugin => ({
  hover: ({ editor }, event) => filledPort(editor, event) && THREAD_LINK_CURSOR,
  pointerDown(tool, event) {
    const port = filledPort(tool.editor, event);
    return port && pressPort(app, tool, event, port);
  },
});

function filledPort(editor: Editor | null, event: ToolEvent): PressedPort | null {
  const port = pressedPort(editor, event);
  return port && portStates(editor!, port.node, layoutText(port.node))[port.side] !== 'empty' ? port : null;
}

function pressPort(app: App, tool: ToolInHand, press: ToolEvent, { node, side }: PressedPort): Gesture {
  return {
    move(event) {
      if (!isDragged(app.editor!, press, event)) return;
      drags.add(press);
      tool.onPointerDown(press);
      tool.onPointerMove(event);
    },
    end() {
      app.loadedText = { id: node.id, side, prevTool: app.toolId, time: press.native.timeStamp };
      app.setTool('thread-link');
    },
    cancel() {},
  };
}
