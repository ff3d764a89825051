import type { Transaction } from '../../core/document/history';
import type { NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { constrainTo45, formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { clearFeedback, DRAG_THRESHOLD, reachOf } from '../../editing/gestures/gesture';
import { Tool } from '../../editing/gestures/tool';
import { createFlare } from './create-flare';
import { openFlareOptions } from './flare-options';
import { type FlareNode, flareHandles, flareSettings } from './flare-record';
import { flareColor, selectedFlares } from './flare-style';

interface FlareDrag {
  kind: 'new' | 'end' | 'center';
  /** The flare when it was pressed, or null before a new one is created. */
  flare: FlareNode | null;
  from: Point;
  fromScreen: Point;
  tx: Transaction | null;
}

/**
 * Draws flares: a drag creates the flare and the next click places its rings. Also drags the handles of
 * selected flares.
 */
export class FlareTool extends Tool {
  /**
   * The second of two quick clicks can start a new flare, so double-clicks must be handled as separate
   * clicks.
   */
  override readonly pressesApart = true;
  private drag: FlareDrag | null = null;
  /** Id of the new flare that still needs an end point. */
  private pending: string | null = null;

  override deactivate(): void {
    this.cancel();
    this.pending = null;
  }

  override commit(): void {
    this.deactivate();
  }

  override claimsKey(): boolean {
    return !!this.drag;
  }

  override onHover(event: ToolEvent): void {
    this.setCursor(this.handleAt(event) ? 'move' : 'crosshair');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const press = { from: { x: event.x, y: event.y }, fromScreen: { x: event.sx, y: event.sy }, tx: null };
    const handle = this.handleAt(event);
    const pending = selectedFlares(editor).find(({ id }) => id === this.pending);
    if (handle) this.drag = { ...press, ...handle };
    else if (pending) {
      this.drag = { ...press, kind: 'end', flare: pending };
      this.changeFlare(editor, this.drag, event, 'Flare');
    } else {
      this.pending = null;
      if (this.mayDraw(editor)) this.drag = { ...press, kind: 'new', flare: null };
    }
  }

  override onPointerMove(event: ToolEvent): void {
    const { editor, drag } = this;
    if (!editor || !drag) return;
    if (drag.kind !== 'new') this.changeFlare(editor, drag, event, 'Edit Flare');
    else if (
      drag.tx ||
      Math.hypot(event.sx - drag.fromScreen.x, event.sy - drag.fromScreen.y) >= DRAG_THRESHOLD
    )
      this.drawNew(editor, drag, event);
  }

  override onPointerUp(event: ToolEvent): void {
    const { drag } = this;
    this.drag = null;
    if (!drag) return;
    clearFeedback(this.editor);
    if (drag.kind === 'new' && !drag.tx) {
      void this.createByOptions(drag.from);
      return;
    }
    drag.tx?.commit();
    if (drag.kind === 'new') this.pending = drag.flare!.id;
    else if (drag.kind === 'end') this.pending = null;
    this.onHover(event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const { editor } = this;
    if (event.key === 'Escape' && (this.drag || this.pending)) {
      this.cancel();
      this.pending = null;
      return true;
    }
    if (this.drag || !editor || !this.isEnterOnCanvas(event)) return false;
    const { view } = editor;
    if (this.mayDraw(editor)) void this.createByOptions(view.center);
    return true;
  }

  override cancel(): void {
    const { drag } = this;
    this.drag = null;
    if (!drag) return;
    drag.tx?.cancel();
    clearFeedback(this.editor);
  }

  override openOptions(): unknown {
    return openFlareOptions(this.app, this.editor && selectedFlares(this.editor)[0]);
  }

  private handleAt(event: ToolEvent): { kind: 'end' | 'center'; flare: FlareNode } | null {
    const { editor } = this;
    if (!editor) return null;
    for (const flare of selectedFlares(editor)) {
      const handles = flareHandles(flare);
      for (const kind of ['end', 'center'] as const) {
        const at = editor.view.toScreen(handles[kind].x, handles[kind].y);
        if (Math.hypot(at.x - event.sx, at.y - event.sy) <= reachOf(event, 6)) return { kind, flare };
      }
    }
    return null;
  }

  /** Moves the end of the rings or the whole flare to the pointer. */
  private changeFlare(editor: Editor, drag: FlareDrag, event: ToolEvent, label: string): void {
    const { flare, from } = drag;
    drag.tx ??= this.beginChange(() => editor.doc.begin(label));
    if (!flare || !drag.tx) {
      this.drag = null;
      return;
    }
    const { cx, cy, ex, ey } = flare;
    if (drag.kind === 'center') {
      const [dx, dy] = [event.x - from.x, event.y - from.y];
      editor.doc.update(flare.id, { cx: cx + dx, cy: cy + dy, ex: ex + dx, ey: ey + dy } as NodePatch);
      return;
    }
    const end = event.shift ? constrainTo45(cx, cy, event.x, event.y) : event;
    editor.doc.update(flare.id, { ex: end.x, ey: end.y } as NodePatch);
    const text = `Path: ${formatDocLength(editor, Math.hypot(end.x - cx, end.y - cy))}`;
    editor.feedback = { sx: event.sx, sy: event.sy, text };
  }

  /** Draws a flare whose halo reaches the pointer. */
  private drawNew(editor: Editor, drag: FlareDrag, event: ToolEvent): void {
    const { x, y } = drag.from;
    const { color: _, ...settings } = flareSettings(this.app.prefs.get('flareOptions'));
    const reach = Math.hypot(event.x - x, event.y - y);
    const diameter = Math.max(1, (2 * reach) / (1 + (settings.halo.growth * 4) / 100));
    const center = { ...settings.center, diameter };
    drag.tx ??= this.beginChange(() => editor.doc.begin('Flare'));
    if (!drag.tx) {
      this.drag = null;
      return;
    }
    if (drag.flare) editor.doc.update(drag.flare.id, { center } as NodePatch);
    else drag.flare = this.insert(editor, drag.from, { ...settings, center });
    editor.feedback = { sx: event.sx, sy: event.sy, text: `Diameter: ${formatDocLength(editor, diameter)}` };
  }

  private insert(editor: Editor, { x, y }: Point, settings: Parameters<typeof createFlare>[2]): FlareNode {
    const color = flareColor(editor.doc, editor.style.fill);
    const id = editor.insertDrawn(createFlare(x, y, settings, color));
    editor.select([id]);
    return editor.doc.get(id) as FlareNode;
  }

  private async createByOptions(at: Point): Promise<void> {
    const { editor } = this;
    const settings = await openFlareOptions(this.app);
    if (!settings || !editor) return;
    this.beginChange(() => editor.doc.transact('Flare', () => this.insert(editor, at, settings)));
  }
}
