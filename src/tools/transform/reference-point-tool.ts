import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Matrix, Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { selectionCenter } from '../../editing/gestures/selection-middle';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints } from '../../editing/gestures/snap-points';
import { TransformSession } from '../../editing/gestures/transform-session';

/** Maximum distance of the pointer from the reference point, in screen pixels. */
const REACH = 7;
const COLOR = '#3b82f6';

/** The state of a drag about a reference point. */
export interface ReferenceDrag {
  origin: Point;
  press: ToolEvent;
  at: ToolEvent;
}

/** A reference point, with a key of the selection that it belongs to. */
interface Reference extends Point {
  key: string;
}

/**
 * A tool that transforms the selection about a reference point. A click sets the point, and it can be
 * dragged.
 */
export abstract class ReferencePointTransformTool extends GestureTool {
  /** The command that opens the dialog for exact values. */
  static readonly dialogCommand: string = '';

  private reference: Reference | null = null;

  /** Returns the transform for a drag and the text beside the pointer. */
  protected abstract transformAt(drag: ReferenceDrag): { matrix: Matrix; text?: string };

  override commit(): void {
    super.commit();
    this.reference = null;
  }

  /** The reference point. Defaults to the center of the selection. */
  get origin(): Point | null {
    const { editor, reference } = this;
    if (!editor?.hasSelection()) return null;
    return reference?.key === selectionKey(editor) ? reference : selectionCenter(editor);
  }

  override onHover(event: ToolEvent): void {
    this.setCursor(this.isOnOrigin(event) ? 'move' : 'crosshair');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, origin } = this;
    if (!editor) return;
    if (!editor.hasSelection()) this.app.notify('Select an object first.');
    else if (event.alt) {
      this.placeOrigin(event);
      void this.openOptions();
    } else if (this.isOnOrigin(event)) this.drag = this.moveOrigin();
    else if (origin) this.drag = this.transform(editor, event, { x: origin.x, y: origin.y });
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (super.onKeyDown(event)) return true;
    if (event.key !== 'Enter' || this.drag || !this.editor?.hasSelection()) return false;
    void this.openOptions();
    return true;
  }

  override async openOptions(): Promise<void> {
    const { origin } = this;
    if (origin) await this.openDialog(origin);
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    super.drawOverlay(...overlay);
    const [context, { view }] = overlay;
    const { origin } = this;
    if (!origin) return;
    const { x, y } = view.toScreen(origin.x, origin.y);
    context.strokeStyle = COLOR;
    context.lineWidth = 1.25;
    context.setLineDash([]);
    context.beginPath();
    context.arc(x, y, 5, 0, 2 * Math.PI);
    context.moveTo(x - 9, y);
    context.lineTo(x + 9, y);
    context.moveTo(x, y - 9);
    context.lineTo(x, y + 9);
    context.stroke();
  }

  private setOrigin({ x, y }: Point): void {
    const { editor } = this;
    if (!editor) return;
    this.reference = { x, y, key: selectionKey(editor) };
    this.overlay();
  }

  /** The reference point snaps like other points, also to the selection: mirrored halves then meet. */
  private placeOrigin({ x, y }: Point): void {
    const { editor } = this;
    if (editor) this.setOrigin(snapPoint(editor, x, y, collectSnapPoints(editor)));
  }

  private isOnOrigin(event: ToolEvent): boolean {
    const { editor, origin } = this;
    return !!editor && !!origin && !isDragged(editor, origin, event, reachOf(event, REACH));
  }

  /**
   * Opens the dialog for exact values. Afterward, the reference point applies to the new selection, which may
   * be copies.
   */
  private async openDialog({ x, y }: Point): Promise<void> {
    const { app, reference } = this;
    const { dialogCommand } = this.constructor as typeof ReferencePointTransformTool;
    await app.commands.run(dialogCommand, { origin: { x, y } });
    if (reference && app.tool === this && this.reference === reference) this.setOrigin(reference);
  }

  private moveOrigin(): Gesture {
    const before = this.reference;
    return {
      move: event => this.placeOrigin(event),
      end() {},
      cancel: () => {
        this.reference = before;
      },
    };
  }

  private transform(editor: Editor, press: ToolEvent, origin: Point): Gesture {
    const before = this.reference;
    let session: TransformSession | null | undefined;
    return {
      move: event => {
        if (session === undefined) {
          if (!isDragged(editor, press, event)) return;
          const duplicate = event.alt;
          session = this.beginChange(
            () => new TransformSession(editor, this.title, { duplicate, points: true }),
          );
        } else session?.setDuplicate(event.alt);
        if (!session) return;
        const { matrix, text } = this.transformAt({ origin, press, at: event });
        session.apply(matrix);
        editor.feedback = text ? { sx: event.sx, sy: event.sy, text } : null;
        // The reference point applies to the current selection, which may have changed to copies or back.
        this.setOrigin(origin);
      },
      end: event => {
        session?.commit();
        if (session === undefined) this.placeOrigin(event);
        else this.setOrigin(origin);
      },
      cancel: () => {
        session?.cancel();
        this.reference = before;
      },
    };
  }
}

/** Returns a string that identifies the selected objects. */
function selectionKey(editor: Editor): string {
  return editor.memo('selection-key', () => [...editor.selection].sort().join(' '));
}
