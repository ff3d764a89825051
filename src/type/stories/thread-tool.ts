import { createText } from '../../core/document/create-node';
import type { Node, PathNode, TextNode } from '../../core/document/node';
import { hitTolerance } from '../../core/editor/measures';
import { DOUBLE_CLICK_TIME } from '../../core/editor/pointer-input';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { drawMarquee } from '../../editing/gestures/drag-outline';
import { dragRect } from '../../editing/gestures/drag-rect';
import { type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { placeAbove } from '../../editing/gestures/placement';
import { areaFrameBounds } from '../../engines/type/layout/layout-bounds';
import { THREAD_COLOR, textPorts } from '../overlay/text-ports';
import { linkStory } from './edit-threads';
import { sideAt } from './press-ports';
import { storyFrames, storyHead } from './story-frames';
import { isAreaText } from './thread-commands';
import { THREAD_LINK_CURSOR, THREAD_LOADED_CURSOR } from './thread-cursors';
import { areaTextFromPath, isClosedShape, lookOf, splitThread } from './thread-operations';

/** The port whose text continues in the next frame that is clicked. */
export interface LoadedText {
  id: string;
  side: 'in' | 'out';
  /** The tool to return to. */
  prevTool: string;
  /** When the port was pressed. A second click soon after that also applies to the port. */
  time?: number;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    loadedText?: LoadedText;
  }
}

/** Minimum size of a dragged frame, in points. */
const SMALLEST_FRAME = 2;

/** Continues a story from the pressed port in a new frame, another frame, or a closed path. */
export class ThreadTextTool extends GestureTool {
  private pointer: ToolEvent | null = null;

  /** The frame whose port was pressed, if it still exists. */
  private get source(): TextNode | null {
    const node = this.doc?.get(this.app.loadedText?.id ?? '');
    return node?.type === 'text' ? node : null;
  }

  override activate(): void {
    // If the tool is activated without pressing a port, it uses the selected frame.
    const [id, ...others] = this.editor?.selection ?? [];
    if (!others.length && isAreaText(this.doc?.get(id ?? '')))
      this.app.loadedText ??= { id, side: 'out', prevTool: 'selection' };
    this.setCursor(THREAD_LOADED_CURSOR);
    this.status();
  }

  override deactivate(): void {
    super.deactivate();
    this.pointer = null;
    this.app.loadedText = undefined;
  }

  /** Returns to the previous tool, and selects a node if `id` is given. */
  finish(id?: string): void {
    const { app, editor } = this;
    const tool = app.loadedText?.prevTool ?? 'selection';
    app.loadedText = undefined;
    this.drag = null;
    app.setTool(tool);
    if (id && editor?.doc.has(id)) editor.select([id]);
  }

  override onHover(event: ToolEvent): void {
    this.pointer = event;
    this.setCursor(this.targetAt(event) ? THREAD_LINK_CURSOR : THREAD_LOADED_CURSOR);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, source } = this;
    const side = editor && source && sideAt(editor, source, event);
    if (!source) this.finish();
    else if (!side) this.drag = this.placeFrame(event);
    else {
      const { time = Number.NEGATIVE_INFINITY } = this.app.loadedText!;
      if (event.native.timeStamp - time < DOUBLE_CLICK_TIME) this.breakThread(source, side);
      this.finish(source.id);
    }
  }

  override onPointerMove(event: ToolEvent): void {
    this.pointer = event;
    super.onPointerMove(event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Escape') return false;
    this.finish(this.source?.id);
    return true;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    const { source, pointer } = this;
    super.drawOverlay(...overlay);
    const ports = source && pointer && textPorts(editor, source);
    if (!ports) return;
    const from = this.app.loadedText?.side === 'in' ? ports.inPort : ports.outPort;
    context.save();
    context.globalAlpha = 0.7;
    context.strokeStyle = THREAD_COLOR;
    context.lineWidth = 1;
    context.beginPath();
    context.moveTo(from.x, from.y);
    context.lineTo(pointer.sx, pointer.sy);
    context.stroke();
    context.restore();
  }

  /** Splits the thread at the pressed port. */
  private breakThread(source: TextNode, side: LoadedText['side']): void {
    const { doc } = this.editor!;
    const frames = storyFrames(doc, source);
    const index = frames.indexOf(source) + (side === 'out' ? 1 : 0);
    if (index > 0 && index < frames.length)
      void this.app.commands.attempt(() => splitThread(doc, source.id, index));
  }

  /**
   * Returns the topmost frame or closed path at the pointer. Returns null if that belongs to the same story,
   * rather than what is below it.
   */
  private targetAt(event: ToolEvent): TextNode | PathNode | null {
    const { editor, source } = this;
    if (!editor || !source) return null;
    const { doc } = editor;
    const own = new Set(storyFrames(doc, source).map(({ id }) => id));
    const fits = (node: Node) => (isAreaText(node) || isClosedShape(node)) && editor.inIsolation(node.id);
    const tolerance = hitTolerance(editor, reachOf(event, 3));
    const hit = hitTestDocument(doc, event.x, event.y, tolerance, { filter: fits });
    return hit && !own.has(hit.id) ? (hit as TextNode | PathNode) : null;
  }

  /**
   * Handles a press. A click links what is at the pointer, or creates a frame as large as the source. A drag
   * creates a frame of any size.
   */
  private placeFrame(start: ToolEvent): Gesture {
    const { editor } = this;
    const target = this.targetAt(start);
    let frame: Rect | null = null;
    return {
      move: event => {
        if (frame || isDragged(editor!, start, event, 4)) frame = dragRect(start, event);
      },
      end: () => {
        const { source } = this;
        if (!source) this.finish();
        else if (!frame && target) this.link(source, target);
        else this.addFrame(source, frame ?? { ...sizeOf(source), x: start.x, y: start.y });
      },
      cancel() {},
      drawOverlay: context => frame && drawMarquee(context, editor!, frame, THREAD_COLOR),
    };
  }

  private link(source: TextNode, target: TextNode | PathNode): void {
    const doc = this.doc!;
    this.thread(source, () =>
      isClosedShape(target) ? areaTextFromPath(doc, target, storyHead(doc, source)) : target.id,
    );
  }

  private addFrame(source: TextNode, { x, y, w, h }: Rect): void {
    const editor = this.editor!;
    const { doc } = editor;
    const place = placeAbove(doc, source.id);
    if (w < SMALLEST_FRAME || h < SMALLEST_FRAME || !place || !this.mayDraw(editor)) {
      this.finish(source.id);
      return;
    }
    const { areaOptions } = source;
    const look = { ...lookOf(storyHead(doc, source)), ...(areaOptions && { areaOptions }) };
    const frame = createText('', x, y, { ...look, kind: 'area', width: w, height: h });
    this.thread(source, () => doc.insert(frame, place.parentId, place.index).id);
  }

  /** Links a frame to the source on the side of the pressed port. */
  private thread(source: TextNode, makeFrame: () => string): void {
    const doc = this.doc!;
    const before = this.app.loadedText?.side === 'in';
    const id = this.beginChange(() =>
      doc.transact('Thread Text', () => {
        const frame = makeFrame();
        linkStory(doc, source.id, frame, { before });
        this.editor!.select([frame]);
        return frame;
      }),
    );
    this.finish(id ?? source.id);
  }
}

const sizeOf = (frame: TextNode) => {
  const { w, h } = areaFrameBounds(frame);
  return { w, h };
};
