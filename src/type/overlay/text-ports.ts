import type { TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { applyMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { layoutText } from '../../engines/type/layout/layout';
import { areaFrameBounds } from '../../engines/type/layout/layout-bounds';
import type { TextLayout } from '../../engines/type/layout/layout-types';
import { isThreaded, storyFrames } from '../stories/story-frames';

/** Size of a port marker in screen pixels. */
const PORT_SIZE = 8;
const OVERFLOW_COLOR = '#e5242a';
/** Color of lines between threaded frames, and to the pointer while linking. */
export const THREAD_COLOR = '#4f80ff';

/** The ports where text enters and leaves a frame or path, in screen pixels. */
export interface TextPorts {
  layout: TextLayout;
  inPort: Point;
  outPort: Point;
}

export type PortState = 'empty' | 'linked' | 'overflow';

/** Returns the ports of a text, or null for point text. */
export function textPorts({ view }: Editor, node: TextNode): TextPorts | null {
  const toScreen = (x: number, y: number) => {
    const at = applyMatrix(node.transform, x, y);
    return view.toScreen(at.x, at.y);
  };
  if (node.kind === 'area') {
    const { x, y, w, h } = areaFrameBounds(node);
    const [first, last] = node.vertical ? [x + w, x] : [x, x + w];
    return {
      // Computed on demand, since showing the ports shouldn't lay out a long story.
      get layout() {
        return layoutText(node);
      },
      inPort: toScreen(first, y),
      outPort: toScreen(last, y + h),
    };
  }
  const layout = layoutText(node);
  if (layout.path) {
    const { path } = layout;
    const from = node.pathOptions?.start ?? 0;
    const [start, end] = [path.at(from), path.at(path.closed ? from + path.length : path.length)];
    return { layout, inPort: toScreen(start.x, start.y), outPort: toScreen(end.x, end.y) };
  }
  return null;
}

/** Returns the state of both ports. */
export function portStates(
  { doc }: Pick<Editor, 'doc'>,
  node: TextNode,
  { overflow }: TextLayout,
): Record<'in' | 'out', PortState> {
  const end = overflow ? 'overflow' : 'empty';
  if (node.kind === 'path') return { in: 'empty', out: end };
  const frames = storyFrames(doc, node);
  const index = frames.findIndex(({ id }) => id === node.id);
  return { in: index > 0 ? 'linked' : 'empty', out: index < frames.length - 1 ? 'linked' : end };
}

/**
 * Draws the ports of a text, which show where type on a path starts, and where text continues or overflows.
 * Empty ports are hidden while anchors are edited, since they would cover these.
 */
export function drawTextPorts(
  context: CanvasRenderingContext2D,
  editor: Editor,
  node: TextNode,
  color: string,
): void {
  const ports = textPorts(editor, node);
  if (!ports) return;
  const { layout, inPort, outPort } = ports;
  const states = portStates(editor, node, layout);
  const hidesEmpty = editor.toolsInHand().some(tool => tool.selectionMode === 'direct');
  const marker = (at: Point, state: PortState) => {
    if (!hidesEmpty || state !== 'empty') drawPortMarker(context, at, color, state);
  };
  if (layout.path) {
    context.strokeStyle = color;
    context.lineWidth = 1;
    context.beginPath();
    context.arc(inPort.x, inPort.y, 3, 0, 2 * Math.PI);
    context.stroke();
  } else marker(inPort, states.in);
  marker(outPort, states.out);
}

/** Draws lines between the threaded frames of the selected texts. */
export function drawThreadLinks(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, selection, viewOptions } = editor;
  if (!viewOptions.textThreads) return;
  const drawn = new Set<string>();
  context.save();
  context.strokeStyle = THREAD_COLOR;
  context.lineWidth = 1;
  context.beginPath();
  for (const id of selection) {
    const node = doc.get(id);
    if (!isThreaded(node) || drawn.has(id)) continue;
    const frames = storyFrames(doc, node);
    for (const frame of frames) drawn.add(frame.id);
    const ports = frames.map(frame => (doc.isHidden(frame.id) ? null : textPorts(editor, frame)));
    ports.forEach((to, i) => {
      const from = i && ports[i - 1];
      if (!from || !to) return;
      context.moveTo(from.outPort.x, from.outPort.y);
      context.lineTo(to.inPort.x, to.inPort.y);
    });
  }
  context.stroke();
  context.restore();
}

/** Draws a small box on whole pixels, with an arrow for linked text or a red plus sign for overflow. */
function drawPortMarker(
  context: CanvasRenderingContext2D,
  { x, y }: Point,
  color: string,
  state: PortState,
): void {
  context.save();
  context.translate(Math.round(x - PORT_SIZE / 2) + 0.5, Math.round(y - PORT_SIZE / 2) + 0.5);
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, PORT_SIZE, PORT_SIZE);
  context.strokeStyle = state === 'overflow' ? OVERFLOW_COLOR : color;
  context.lineWidth = 1;
  context.strokeRect(0, 0, PORT_SIZE, PORT_SIZE);
  context.beginPath();
  if (state === 'overflow') {
    context.moveTo(2, 4);
    context.lineTo(6, 4);
    context.moveTo(4, 2);
    context.lineTo(4, 6);
    context.stroke();
  } else if (state === 'linked') {
    context.moveTo(2, 1.5);
    context.lineTo(6.5, 4);
    context.lineTo(2, 6.5);
    context.fillStyle = color;
    context.fill();
  }
  context.restore();
}
