import type { Editor } from '../../../core/editor/editor';
import type { ToolEvent } from '../../../core/editor/tool-event';
import type { OverlayPainter } from '../../../core/render/canvas-hooks';
import { type Gesture, isDragged, reachOf } from '../../../editing/gestures/gesture';
import { GestureTool } from '../../../editing/gestures/gesture-tool';
import { objectAt } from '../../../editing/gestures/object-at';
import { drawPins, RING } from './draw-pins';
import { PinWarp, pinWarpTargets } from './pin-warp';

/** Hit distances of a pin and its ring in screen pixels. */
const PIN_REACH = 8;
const RING_REACH = 4;

/** The pin under the pointer, or the ring that rotates it. */
interface PinHit {
  part: 'pin' | 'ring';
  index: number;
}

/** Bends the selected artwork with pins. */
export class PinWarpTool extends GestureTool {
  private warp: PinWarp | null = null;
  /** Stops listening to the document and the selection. */
  private unfollow: (() => void) | null = null;
  /** Whether the tool itself is changing the document or the selection. */
  private isBusy = false;

  override activate(): void {
    super.activate();
    if (!this.warp) this.start();
  }

  override deactivate(): void {
    super.deactivate();
    this.stop();
  }

  /** Keeps the current result when another tool or document becomes active. */
  override commit(): void {
    super.commit();
    this.finish();
  }

  override onHover(event: ToolEvent): void {
    const hit = this.pinAt(event);
    const cursor = hit ? { pin: 'move', ring: 'var(--cursor-rotate, crosshair)' }[hit.part] : 'crosshair';
    if (cursor !== this.cursor) this.setCursor(cursor);
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const warp = this.warp ?? this.start();
    if (!warp) {
      this.selectAt(editor, event);
      return;
    }
    const hit = this.pinAt(event);
    if (hit?.part === 'pin' && event.alt) this.removePins(new Set([hit.index]));
    else if (hit) {
      if (event.shift) warp.toggle(hit.index);
      else if (!warp.selected.has(hit.index)) warp.selected = new Set([hit.index]);
      this.drag = this.dragPins(editor, warp, hit, event);
    } else warp.addPin(event);
    this.overlay();
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const { warp } = this;
    if (!warp) return false;
    if (event.key === 'Enter') {
      // During a drag, Enter does nothing.
      if (!this.drag) this.finish();
    } else if (event.key === 'Escape') {
      this.cancel();
      this.change(() => warp.restore());
      this.stop();
    } else if (event.key === 'Delete' || event.key === 'Backspace') {
      // Removes pins, never the pinned artwork.
      this.removePins(warp.selected);
    } else return false;
    return true;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    if (this.warp) drawPins(context, editor, this.warp);
  }

  /** Adds pins to the selected artwork, which doesn't change until a pin is moved. */
  private start(): PinWarp | null {
    const { editor } = this;
    const paths = editor ? pinWarpTargets(editor) : [];
    if (!editor || !paths.length) return null;
    const warp = new PinWarp(editor, paths);
    this.warp = warp;
    const unfollow = [
      editor.on('selection', () => !this.isBusy && !this.drag && this.stop()),
      editor.doc.on('change', ({ undo }) => {
        if (undo || !(this.isBusy || this.drag || warp.isCurrent())) this.stop();
      }),
    ];
    this.unfollow = () => {
      for (const each of unfollow) each();
    };
    this.overlay();
    return warp;
  }

  /** Removes the pins. The artwork keeps its current shape. */
  private stop(): void {
    this.unfollow?.();
    this.unfollow = this.warp = null;
    this.overlay();
  }

  private finish(): void {
    const { warp } = this;
    if (warp) this.change(() => warp.tidy());
    this.stop();
  }

  private selectAt(editor: Editor, event: ToolEvent): void {
    const hit = objectAt(editor, event);
    const target = hit && editor.selectionTarget(hit.id);
    if (!target) return;
    editor.select([target.id]);
    this.start();
  }

  private pinAt(event: ToolEvent): PinHit | null {
    const { warp, editor } = this;
    if (!warp || !editor) return null;
    for (let index = warp.pins.length - 1; index >= 0; index--) {
      const { q } = warp.pins[index];
      const distance = Math.hypot(q.x - event.x, q.y - event.y) * editor.view.zoom;
      if (distance <= reachOf(event, PIN_REACH)) return { part: 'pin', index };
      if (warp.selected.has(index) && Math.abs(distance - RING) <= reachOf(event, RING_REACH))
        return { part: 'ring', index };
    }
    return null;
  }

  /** Removes pins, except if none would be left. */
  private removePins(indexes: ReadonlySet<number>): void {
    const { warp, editor } = this;
    if (!warp || !editor || !indexes.size || indexes.size >= warp.pins.length) return;
    const remove = () => {
      warp.removePins(indexes);
      warp.apply();
    };
    this.beginChange(() => this.change(() => editor.doc.transact('Remove Pin', remove)));
    this.overlay();
  }

  /** Moves the selected pins with the pointer, or rotates them. */
  private dragPins(editor: Editor, warp: PinWarp, { part, index }: PinHit, press: ToolEvent): Gesture | null {
    const label = part === 'pin' ? 'Move Pin' : 'Turn Pin';
    const tx = this.beginChange(() => editor.doc.begin(label));
    if (!tx) return null;
    const { pins, selected } = warp;
    const before = pins.map(pin => ({ ...pin }));
    const { q: center } = before[index];
    const directionTo = ({ x, y }: ToolEvent) => Math.atan2(y - center.y, x - center.x);
    let isMoving = false;
    return {
      move(event) {
        isMoving ||= isDragged(editor, press, event);
        if (!isMoving) return;
        const turn = directionTo(event) - directionTo(press);
        for (const i of selected) {
          const { q, angle } = before[i];
          if (part === 'pin') pins[i].q = { x: q.x + event.x - press.x, y: q.y + event.y - press.y };
          else pins[i].angle = event.shift ? wholeSteps(angle + turn) : angle + turn;
        }
        warp.apply();
      },
      end: () => this.change(() => tx.commit()),
      cancel: () => {
        for (const [i, pin] of pins.entries()) Object.assign(pin, before[i]);
        this.change(() => tx.cancel());
      },
    };
  }

  /** Changes the document without ending the warp. */
  private change(edit: () => void): void {
    this.isBusy = true;
    try {
      edit();
    } finally {
      this.isBusy = false;
      this.warp?.follow();
    }
  }
}

/** Rounds an angle to a multiple of 15 degrees. */
function wholeSteps(angle: number): number {
  const step = Math.PI / 12;
  return Math.round(angle / step) * step;
}
