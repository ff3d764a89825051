import { clamp } from '../../base/numbers';
import { IS_MAC } from '../../base/platform';
import type { Point } from '../geometry/types';
import type { Editor } from './editor';
import { followPinch } from './follow-pinch';
import { beginTwoFingerGesture, followTwoFingers, followWheel, type TwoFingerGesture } from './move-view';
import { type PointerSample, sampleOf, type ToolEvent } from './tool-event';
import type { CanvasOwner, ToolInHand } from './tool-in-hand';

/**
 * Milliseconds by which a one-finger touch is delayed, so that a second finger can turn it into a gesture.
 */
const TAP_DELAY = 90;
/** A touch that moves further than this, in pixels, reaches its tool at once. */
const TOUCH_SLOP = 4;
const LONG_PRESS = 550;
const LONG_PRESS_SLOP = 8;
export const DOUBLE_CLICK_TIME = 400;
const DOUBLE_CLICK_DISTANCE = 6;
/** Milliseconds after a long press for which the browser's own menu event is ignored. */
const MENU_SUPPRESSION = 1500;
/** Milliseconds after pen input for which a single touch counts as the hand that holds the pen. */
const PALM_TIME = 1500;
const ERASER_BUTTON = 5;
const MODIFIERS = new Set(['Shift', 'Alt', 'Control', 'Meta']);

/** A touch that waits for a possible second finger. */
interface PendingTouch {
  event: PointerEvent;
  timer: number;
}

interface Press {
  id: number;
  tool: ToolInHand;
  /** The last move that was passed to the tool. */
  last?: PointerEvent;
  /**
   * The second press of a quick pair, not passed to the tool yet. If it is released without a drag, it is a
   * double click.
   */
  second?: ToolEvent;
  /** Restores the selection if a touch turns out not to be a press. */
  reselect?(): void;
}

/**
 * Passes pointer and wheel events of the canvas area to the current tool. Handles what is the same for all
 * tools: panning, zooming, two-finger gestures, double clicks, long presses and temporary tools.
 */
export class PointerInput {
  readonly app: CanvasOwner;
  readonly host: HTMLElement;
  /** The pressed pointers, in window coordinates. */
  readonly pointers = new Map<number, Point & { type: string }>();
  gesture: TwoFingerGesture | null = null;
  /** The current press, with its tool and pointer. */
  active: Press | null = null;
  /** Called after the press. */
  private waiting: (() => void) | null = null;
  private lastPen = Number.NEGATIVE_INFINITY;
  /** The eraser end of the pen is in use. */
  private erases = false;
  pan: (Point & { panX: number; panY: number }) | null = null;
  /** Space is held. Set by the key handler of the application. */
  spaceDown = false;
  tempTool: ToolInHand | null = null;
  /** The key of the temporary tool was released during a press, so the tool ends with the press. */
  private tempToolEnds = false;

  private lastClick: { time: number; x: number; y: number; tool?: unknown } = { time: 0, x: 0, y: 0 };
  private pendingTouch: PendingTouch | null = null;
  /** Where the finger landed. A long press may not move away from there. */
  private touchStart: Point | null = null;
  private longPressTimer = 0;
  private longPressed = false;
  private lastTouchMenu = Number.NEGATIVE_INFINITY;
  /** The last input was a key that opens menus, not a pointer. */
  private menuKeyDown = false;

  /** Converts window coordinates to screen pixels of the active editor's canvas. */
  private readonly toCanvas = (x: number, y: number): Point => {
    const { editor, views } = this.app;
    const { left, top } = ((editor && views.get(editor)?.host) ?? this.host).getBoundingClientRect();
    return { x: x - left, y: y - top };
  };

  /** `signal` removes the listeners on the whole page. */
  constructor(app: CanvasOwner, host: HTMLElement, signal?: AbortSignal) {
    this.app = app;
    this.host = host;
    host.style.touchAction = 'none';
    host.addEventListener('pointerdown', event => this.press(event));
    host.addEventListener('pointermove', event => this.move(event));
    host.addEventListener('pointerup', event => this.release(event));
    host.addEventListener('pointercancel', event => this.cancel(event));
    host.addEventListener('lostpointercapture', event => this.lostCapture(event));
    host.addEventListener('pointerleave', () => this.leave());
    host.addEventListener('wheel', event => this.wheel(event), { passive: false });
    host.addEventListener('contextmenu', event => this.contextMenu(event));
    followPinch(host, (factor, { clientX, clientY }) => {
      const { editor } = app;
      if (!editor || this.pointers.size) return;
      const at = this.toCanvas(clientX, clientY);
      editor.view.zoomAt(editor.view.zoom * factor, at.x, at.y);
      editor.viewChanged();
    });
    // Otherwise the browser takes a quick stroke for a fling, and the next tap anywhere only stops that.
    host.addEventListener('touchmove', event => event.preventDefault(), { passive: false });
    const page = host.ownerDocument;
    for (const type of ['keydown', 'keyup'] as const)
      page.addEventListener(type, event => this.modifierChanged(event), { signal });
    // A dialog that a press has opened lies under the pointer and gets its release.
    const beside = (hear: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (this.pointers.has(event.pointerId) && this.isBeside(event)) hear(event);
    };
    const options = { capture: true, signal };
    page.addEventListener(
      'pointerup',
      beside(event => this.release(event)),
      options,
    );
    page.addEventListener(
      'pointercancel',
      beside(event => this.cancel(event)),
      options,
    );
  }

  toEvent(event: PointerEvent | MouseEvent): ToolEvent {
    const { x: sx, y: sy } = this.toCanvas(event.clientX, event.clientY);
    const at = this.app.editor?.view.toDoc(sx, sy) ?? { x: sx, y: sy };
    const pointer = event as Partial<PointerEvent>;
    return {
      x: at.x,
      y: at.y,
      sx,
      sy,
      shift: event.shiftKey,
      alt: event.altKey,
      mod: IS_MAC ? event.metaKey : event.ctrlKey,
      pointerType: pointer.pointerType || 'mouse',
      pressure: pointer.pressure || 0.5,
      native: event,
    };
  }

  currentTool(): ToolInHand | null {
    return this.tempTool ?? this.app.tool;
  }

  /** Replaces the current tool while a key is held. Null restores it. */
  setTempTool(tool: ToolInHand | null): void {
    this.tempToolEnds = !!this.active && !tool;
    if (this.active || tool === this.tempTool) return;
    this.tempTool?.deactivate();
    this.tempTool = tool;
    tool?.activate();
    this.showToolCursor();
    this.app.editor?.emit('overlay');
  }

  /** Runs a function as soon as nothing is being dragged. If several are waiting, only the last one runs. */
  afterPress(act: () => void): void {
    if (this.active) this.waiting = act;
    else act();
  }

  /** Cancels the current press and what waits for its end. No tool gets further events of that press. */
  giveUp(): void {
    this.waiting = null;
    this.cancelTool();
  }

  private goOn(): void {
    if (this.active) return;
    const { waiting } = this;
    this.waiting = null;
    waiting?.();
  }

  /** Cancels everything that follows a pointer, since the browser has canceled it. */
  cancel(event: PointerEvent): void {
    if (this.pendingTouch?.event.pointerId === event.pointerId) this.dropPendingTouch();
    this.stopLongPress();
    this.longPressed = false;
    this.touchStart = null;
    if (this.pointers.delete(event.pointerId)) this.endPan();
    if (this.active?.id === event.pointerId) this.cancelTool();
    if (this.pointers.size < 2) this.gesture = null;
    this.layTempToolDown();
    this.goOn();
  }

  /** Handles the loss of a pointer during a press. After a release the pointer is no longer in `pointers`. */
  private lostCapture(event: PointerEvent): void {
    if (!this.pointers.has(event.pointerId)) return;
    // Browsers end the capture when any button is released, even if another one is still pressed.
    if (event.buttons) this.followAcrossPage(event.pointerId);
    else this.cancel(event);
  }

  /** Follows the moves of a pressed pointer outside the canvas, too, until it is released. */
  private followAcrossPage(pointerId: number): void {
    const following = new AbortController();
    const follow = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      // A move without a pressed button means that it was released outside the window.
      if (!event.buttons && this.pointers.has(pointerId)) this.release(event);
      if (!this.pointers.has(pointerId)) following.abort();
      else if (this.isBeside(event)) this.move(event);
    };
    window.addEventListener('pointermove', follow, { capture: true, signal: following.signal });
  }

  private isBeside({ target }: Event): boolean {
    return !this.host.contains(target as Node);
  }

  leave(): void {
    this.app.rulers?.setPointer(null);
    const { editor } = this.app;
    if (!editor?.hover || this.active) return;
    editor.hover = null;
    editor.emit('overlay');
  }

  startPan(event: PointerEvent): void {
    const view = this.app.editor?.view;
    if (!view) return;
    this.pan = { x: event.clientX, y: event.clientY, panX: view.panX, panY: view.panY };
    this.app.setCanvasCursor('grabbing');
  }

  startGesture(): void {
    const view = this.app.editor?.view;
    if (view) this.gesture = beginTwoFingerGesture(view, this.pointers.values());
  }

  contextMenu(event: MouseEvent): void {
    event.preventDefault();
    if (!this.app.editor || this.gesture || this.active || this.pan) return;
    if (event.timeStamp - this.lastTouchMenu < MENU_SUPPRESSION) return;
    if ((event as Partial<PointerEvent>).pointerType === 'touch' && this.followsPen(event)) return;
    if (this.menuKeyDown) this.openMenuBesideSelection(event);
    else this.openMenu(event);
  }

  private press(event: PointerEvent): void {
    const { editor } = this.app;
    this.menuKeyDown = false;
    if (!editor) return;
    this.host.focus({ preventScroll: true });
    const touch = event.pointerType === 'touch';
    if (touch && this.isDown('pen')) return;
    if (event.pointerType === 'pen') this.forgetTouches();
    // A drag follows one pointer. Only a second finger may end it.
    else if (this.active && !(touch && this.isDown('touch'))) return;
    this.pointers.set(event.pointerId, { x: event.clientX, y: event.clientY, type: event.pointerType });
    if (touch && this.pointers.size === 2) {
      this.dropPendingTouch();
      this.stopLongPress();
      this.cancelTool();
      this.startGesture();
      return;
    }
    if (this.pointers.size > 2) return;
    this.capture(event.pointerId);
    if (event.button === 1 || (event.button === 0 && this.spaceDown && !this.tempTool)) {
      event.preventDefault();
      this.startPan(event);
    } else if (event.button === 2) return;
    else if (touch) {
      if (!this.followsPen(event)) this.holdBack(event);
    } else {
      this.takeEraser(event);
      this.deliver(event);
    }
  }

  /**
   * Whether a touch is probably the hand of somebody who has just used a pen. Two fingers still move the
   * view.
   */
  private followsPen({ timeStamp }: Event): boolean {
    return timeStamp - this.lastPen < PALM_TIME;
  }

  /** Switches to the eraser when the other end of a pen is used, whatever the current tool is. */
  private takeEraser({ pointerType, button }: PointerEvent): void {
    const eraser = pointerType === 'pen' && button === ERASER_BUTTON && this.app.getTool?.('eraser');
    if (!eraser) return;
    this.setTempTool(eraser);
    this.erases = true;
  }

  /** After a press, removes the eraser of a pen, or a temporary tool whose key was released. */
  private layTempToolDown(): void {
    if (this.active || !(this.erases || this.tempToolEnds)) return;
    const { erases } = this;
    this.erases = false;
    this.setTempTool(null);
    // Shows the hint of the current tool in the status bar again.
    if (erases) this.app.tool?.activate();
  }

  private deliver(event: PointerEvent): void {
    const tool = this.currentTool();
    if (!tool) return;
    const at = this.toEvent(event);
    const { time, x, y } = this.lastClick;
    const double =
      !tool.pressesApart &&
      // Quick clicks that add to a selection are separate clicks.
      !at.shift &&
      !at.mod &&
      time > 0 &&
      this.lastClick.tool === tool &&
      event.timeStamp - time < DOUBLE_CLICK_TIME &&
      Math.hypot(at.sx - x, at.sy - y) < DOUBLE_CLICK_DISTANCE;
    // The press after a double click can't complete another one.
    this.lastClick = { time: double ? 0 : event.timeStamp, x: at.sx, y: at.sy, tool };
    this.cancelTool();
    this.active = { id: event.pointerId, tool };
    this.app.editor!.activateArtboardAt(at);
    if (event.pointerType === 'touch') this.active.reselect = keepSelection(this.app.editor!);
    if (double) this.active.second = at;
    else tool.onPointerDown(at);
  }

  private isDown(type: string): boolean {
    return [...this.pointers.values()].some(pointer => pointer.type === type);
  }

  /** Ignores touches while a pen is used, since they come from the hand that holds it. */
  private forgetTouches(): void {
    this.dropPendingTouch();
    this.stopLongPress();
    this.touchStart = null;
    this.gesture = null;
    for (const [id, { type }] of this.pointers) {
      if (type !== 'touch') continue;
      this.pointers.delete(id);
      if (this.active?.id === id) this.cancelTool();
    }
  }

  private holdBack(event: PointerEvent): void {
    this.longPressed = false;
    this.touchStart = { x: event.clientX, y: event.clientY };
    this.pendingTouch = { event, timer: window.setTimeout(() => this.releasePendingTouch(), TAP_DELAY) };
    this.stopLongPress();
    this.longPressTimer = window.setTimeout(() => this.longPress(event), LONG_PRESS);
  }

  private releasePendingTouch(): void {
    const pending = this.pendingTouch;
    this.dropPendingTouch();
    if (pending && this.pointers.has(pending.event.pointerId)) this.deliver(pending.event);
  }

  private dropPendingTouch(): void {
    window.clearTimeout(this.pendingTouch?.timer);
    this.pendingTouch = null;
  }

  private longPress(event: PointerEvent): void {
    this.longPressTimer = 0;
    const alone = this.pointers.size === 1 && this.pointers.has(event.pointerId);
    if (!alone || this.gesture || !this.app.editor) return;
    this.dropPendingTouch();
    this.cancelTool();
    this.longPressed = true;
    this.lastTouchMenu = performance.now();
    this.openMenu(event);
  }

  private stopLongPress(): void {
    window.clearTimeout(this.longPressTimer);
    this.longPressTimer = 0;
  }

  private move(event: PointerEvent): void {
    const { editor } = this.app;
    if (event.pointerType === 'pen') this.lastPen = event.timeStamp;
    if (!editor) return;
    const down = this.pointers.get(event.pointerId);
    if (down) {
      down.x = event.clientX;
      down.y = event.clientY;
      if (down.type === 'touch' && !this.touchMoved(event)) return;
    }
    if (this.gesture) {
      const pointers = this.pointers.values();
      if (followTwoFingers(editor.view, this.gesture, pointers, this.toCanvas)) editor.viewChanged();
    } else if (this.pan) {
      // While a pen pans, the hand beside it isn't among the pressed pointers.
      if (!down) return;
      const { x, y, panX, panY } = this.pan;
      editor.view.set({ panX: panX + event.clientX - x, panY: panY + event.clientY - y });
      editor.viewChanged();
    } else this.point(event);
  }

  /** Handles a move that is neither a gesture nor a pan. */
  private point(event: PointerEvent): void {
    const { app } = this;
    const at = this.toEvent(event);
    app.rulers?.setPointer(at);
    app.setPointerStatus?.(at);
    if (this.active?.id === event.pointerId) {
      const { x, y } = this.lastClick;
      const isDrag = Math.hypot(at.sx - x, at.sy - y) >= DOUBLE_CLICK_DISTANCE;
      // A drag can't be the first click of a double click.
      if (isDrag) this.lastClick.time = 0;
      const { tool, second } = this.active;
      if (second) {
        if (!isDrag) return;
        this.active.second = undefined;
        tool.onPointerDown(second);
      }
      this.active.last = event;
      this.active.tool.onPointerMove({ ...at, samples: this.samplesUpTo(event, at) });
    } else if (!this.active && event.pointerType !== 'touch') this.currentTool()?.onHover(at);
  }

  /**
   * Returns all positions that the device has reported since the last move. Browsers deliver them once per
   * frame.
   */
  private samplesUpTo(event: PointerEvent, { sx, sy }: ToolEvent): PointerSample[] {
    const view = this.app.editor!.view;
    const reported = event.getCoalescedEvents?.() ?? [];
    return (reported.length ? reported : [event]).map(each =>
      sampleOf(view.toDoc(sx + each.clientX - event.clientX, sy + each.clientY - event.clientY), each),
    );
  }

  /** Applies Shift, Alt and Mod to a drag as soon as they are pressed, not only with the next move. */
  private modifierChanged({ type, key, shiftKey, altKey, metaKey, ctrlKey }: KeyboardEvent): void {
    if (type === 'keydown') this.menuKeyDown = key === 'ContextMenu' || (key === 'F10' && shiftKey);
    if (!this.active?.last || !MODIFIERS.has(key)) return;
    const keys = { shift: shiftKey, alt: altKey, mod: IS_MAC ? metaKey : ctrlKey };
    this.active.tool.onPointerMove({ ...this.toEvent(this.active.last), ...keys });
  }

  /** Whether the move of a pressed finger should reach gesture, pan or tool. */
  private touchMoved(event: PointerEvent): boolean {
    if (this.longPressed) return false;
    const start = this.touchStart;
    const distance = start ? Math.hypot(event.clientX - start.x, event.clientY - start.y) : 0;
    if (distance > LONG_PRESS_SLOP) this.stopLongPress();
    if (distance > TOUCH_SLOP) this.releasePendingTouch();
    return !this.pendingTouch;
  }

  private release(event: PointerEvent): void {
    if (event.pointerType === 'touch') {
      this.stopLongPress();
      if (this.longPressed) {
        this.longPressed = false;
        this.pointers.delete(event.pointerId);
        return;
      }
      if (this.pendingTouch?.event.pointerId === event.pointerId) this.releasePendingTouch();
      this.touchStart = null;
    }
    if (this.pointers.delete(event.pointerId)) this.endPan();
    if (this.pointers.size < 2) this.gesture = null;
    if (this.active?.id === event.pointerId) this.finishPress(event, this.active);
    if (event.pointerType === 'pen') this.lastPen = event.timeStamp;
    this.layTempToolDown();
    this.goOn();
  }

  private finishPress(event: PointerEvent, { tool, second }: Press): void {
    this.active = null;
    if (!this.app.editor) tool.cancel();
    else if (second) tool.onDoubleClick(second);
    else tool.onPointerUp(this.toEvent(event));
  }

  private wheel(event: WheelEvent): void {
    event.preventDefault();
    const { editor, prefs } = this.app;
    if (!editor) return;
    followWheel(editor.view, event, prefs, this.toCanvas);
    editor.viewChanged();
  }

  private openMenu(event: MouseEvent): void {
    const { editor } = this.app;
    const hit = this.active ? null : this.currentTool()?.hitAt?.(this.toEvent(event));
    const target = hit && editor?.selectionTarget(hit.id);
    if (editor && target && !editor.selection.has(target.id)) editor.select([target.id]);
    this.app.showContextMenu(event.clientX, event.clientY);
  }

  /**
   * Opens the context menu next to the selection. Used by the keyboard, since the pointer may be anywhere.
   */
  private openMenuBesideSelection({ clientX, clientY }: MouseEvent): void {
    const { editor } = this.app;
    const bounds = editor?.selectionBounds();
    if (!editor || !bounds) {
      this.app.showContextMenu(clientX, clientY);
      return;
    }
    const { left, top, right, bottom } = this.host.getBoundingClientRect();
    const at = editor.view.toScreen(bounds.x + bounds.w, bounds.y);
    this.app.showContextMenu(clamp(left + at.x, left, right), clamp(top + at.y, top, bottom));
  }

  private cancelTool(): void {
    const press = this.active;
    this.active = null;
    if (!press || press.second) return;
    press.tool.cancel();
    press.reselect?.();
  }

  private endPan(): void {
    if (!this.pan) return;
    this.pan = null;
    this.showToolCursor();
  }

  private showToolCursor(): void {
    this.app.setCanvasCursor(this.currentTool()?.cursor || 'default');
  }

  private capture(pointerId: number): void {
    try {
      this.host.setPointerCapture(pointerId);
    } catch {
      // The pointer is already gone. Its cancel or release event follows.
    }
  }
}

/** Returns a function that restores the current selection. */
function keepSelection(editor: Editor): () => void {
  const { doc, selectionChanges } = editor;
  const selected = doc.selection?.get();
  return () => {
    if (selected && editor.selectionChanges !== selectionChanges) doc.selection?.set(selected);
  };
}
