import { clamp } from '../../base/numbers';
import { IS_MAC } from '../../base/platform';
import type { Point } from '../geometry/types';
import type { Editor } from './editor';
import { followPinch } from './follow-pinch';
import { beginTwoFingerGesture, followTwoFingers, followWheel, type TwoFingerGesture } from './move-view';
import { type PointerSample, sampleOf, type ToolEvent } from './tool-event';
import type { CanvasOwner, ToolInHand } from './tool-in-hand';

/** A one-finger touch reaches its tool this late, so that a second finger can make a gesture of it. */
const TAP_DELAY = 90;
/** A touch that moves further than this reaches its tool at once. */
const TOUCH_SLOP = 4;
const LONG_PRESS = 550;
const LONG_PRESS_SLOP = 8;
export const DOUBLE_CLICK_TIME = 400;
const DOUBLE_CLICK_DISTANCE = 6;
/** The platform's own menu event that follows a long press within this time is ignored. */
const MENU_SUPPRESSION = 1500;
/** So long after a pen was near, a single touch is the hand that holds it. */
const PALM_TIME = 1500;
const ERASER_BUTTON = 5;
const MODIFIERS = new Set(['Shift', 'Alt', 'Control', 'Meta']);

/** A press that waits for a second finger. */
interface PendingTouch {
  event: PointerEvent;
  timer: number;
}

interface Press {
  id: number;
  tool: ToolInHand;
  /** The last move that the tool has seen. */
  last?: PointerEvent;
  /** The second press of a quick pair, which the tool has not seen yet: released here it is a double click. */
  second?: ToolEvent;
  /** Selects again what a touch has deselected that was no press. */
  reselect?(): void;
}

/**
 * Turns pointers and wheel of the canvas area into calls on the current tool. What no tool does itself happens here:
 * panning, zooming, two-finger gestures, double clicks, the long press and temporary tools.
 */
export class PointerInput {
  readonly app: CanvasOwner;
  readonly host: HTMLElement;
  /** The pointers that are down, in window coordinates. */
  readonly pointers = new Map<number, Point & { type: string }>();
  gesture: TwoFingerGesture | null = null;
  /** The tool that has the press, and the pointer that it follows. */
  active: Press | null = null;
  /** What is to be done after the press. */
  private waiting: (() => void) | null = null;
  private lastPen = Number.NEGATIVE_INFINITY;
  /** The pen is held the other way round. */
  private erases = false;
  pan: (Point & { panX: number; panY: number }) | null = null;
  /** Space is held; the application's key handling tells. */
  spaceDown = false;
  tempTool: ToolInHand | null = null;
  /** Its key was released in the midst of a press, at whose end the tool goes. */
  private tempToolEnds = false;

  private lastClick: { time: number; x: number; y: number; tool?: unknown } = { time: 0, x: 0, y: 0 };
  private pendingTouch: PendingTouch | null = null;
  /** Where the finger landed; a drag from there is no long press. */
  private touchStart: Point | null = null;
  private longPressTimer = 0;
  private longPressed = false;
  private lastTouchMenu = Number.NEGATIVE_INFINITY;
  /** A key that opens menus was pressed last, and no pointer. */
  private menuKeyDown = false;

  /** Window coordinates as screen pixels of the active editor's canvas. */
  private readonly toCanvas = (x: number, y: number): Point => {
    const { editor, views } = this.app;
    const { left, top } = ((editor && views.get(editor)?.host) ?? this.host).getBoundingClientRect();
    return { x: x - left, y: y - top };
  };

  /** The `signal` ends what listens to the whole page. */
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
    // Else a quick stroke is a fling to the browser, and the next tap, wherever it is, only stops that.
    host.addEventListener('touchmove', event => event.preventDefault(), { passive: false });
    const page = host.ownerDocument;
    for (const type of ['keydown', 'keyup'] as const)
      page.addEventListener(type, event => this.modifierChanged(event), { signal });
    // A dialog that a press opens lies under the pointer, and gets its release.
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
      button: event.button,
      pointerType: pointer.pointerType || 'mouse',
      pressure: pointer.pressure || 0.5,
      native: event,
    };
  }

  currentTool(): ToolInHand | null {
    return this.tempTool ?? this.app.tool;
  }

  /** Puts a tool in the place of the current one for as long as a key is held; null ends that. */
  setTempTool(tool: ToolInHand | null): void {
    this.tempToolEnds = !!this.active && !tool;
    if (this.active || tool === this.tempTool) return;
    this.tempTool?.deactivate();
    this.tempTool = tool;
    tool?.activate();
    this.showToolCursor();
    this.app.editor?.emit('overlay');
  }

  /** Does something once nothing is being dragged; of several things that wait for it, the last one. */
  afterPress(act: () => void): void {
    if (this.active) this.waiting = act;
    else act();
  }

  /** Gives up what the pressed pointer has done, and what waits for it. Until its release no tool hears of it. */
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

  /** The platform has abandoned the pointer: so does whatever followed it. */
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

  /** Something has taken the pointer away in the middle of a press; after a release it is no longer known. */
  private lostCapture(event: PointerEvent): void {
    if (!this.pointers.has(event.pointerId)) return;
    // Browsers let go of it with every button, also with one that was only pressed during the drag.
    if (event.buttons) this.followAcrossPage(event.pointerId);
    else this.cancel(event);
  }

  /** Hears of the moves of a pressed pointer beside the canvas, too, until it is released. */
  private followAcrossPage(pointerId: number): void {
    const following = new AbortController();
    const follow = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      // A move without a button tells of a release outside of the window.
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
    // A drag has one pointer; only a second finger may end it.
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

  /** Who has just drawn with a pen rests the hand on the screen; two fingers still move the view. */
  private followsPen({ timeStamp }: Event): boolean {
    return timeStamp - this.lastPen < PALM_TIME;
  }

  /** The other end of a pen erases, whatever tool is in hand. */
  private takeEraser({ pointerType, button }: PointerEvent): void {
    const eraser = pointerType === 'pen' && button === ERASER_BUTTON && this.app.getTool?.('eraser');
    if (!eraser) return;
    this.setTempTool(eraser);
    this.erases = true;
  }

  /** After a press: neither the other end of a pen nor a tool whose key is up stays in hand. */
  private layTempToolDown(): void {
    if (this.active || !(this.erases || this.tempToolEnds)) return;
    const { erases } = this;
    this.erases = false;
    this.setTempTool(null);
    // Its hint stands in the status bar again.
    if (erases) this.app.tool?.activate();
  }

  /** Hands a press to the current tool. */
  private deliver(event: PointerEvent): void {
    const tool = this.currentTool();
    if (!tool) return;
    const at = this.toEvent(event);
    const { time, x, y } = this.lastClick;
    const double =
      !tool.pressesApart &&
      // Quick clicks that add to a selection are as many clicks.
      !at.shift &&
      !at.mod &&
      time > 0 &&
      this.lastClick.tool === tool &&
      event.timeStamp - time < DOUBLE_CLICK_TIME &&
      Math.hypot(at.sx - x, at.sy - y) < DOUBLE_CLICK_DISTANCE;
    // After a double click the next press starts afresh.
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

  /** What touches the screen beside a pen is the hand that holds it. */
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
      // The hand beside a pen that pans is none of the pointers that are down.
      if (!down) return;
      const { x, y, panX, panY } = this.pan;
      editor.view.set({ panX: panX + event.clientX - x, panY: panY + event.clientY - y });
      editor.viewChanged();
    } else this.point(event);
  }

  /** A move that is neither gesture nor pan. */
  private point(event: PointerEvent): void {
    const { app } = this;
    const at = this.toEvent(event);
    app.rulers?.setPointer(at);
    app.setPointerStatus?.(at);
    if (this.active?.id === event.pointerId) {
      const { x, y } = this.lastClick;
      const isDrag = Math.hypot(at.sx - x, at.sy - y) >= DOUBLE_CLICK_DISTANCE;
      // A drag is no click, so that another one from the same place is no double click.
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

  /** All that the device has reported since the last move, which browsers hand over once a frame. */
  private samplesUpTo(event: PointerEvent, { sx, sy }: ToolEvent): PointerSample[] {
    const view = this.app.editor!.view;
    const reported = event.getCoalescedEvents?.() ?? [];
    return (reported.length ? reported : [event]).map(each =>
      sampleOf(view.toDoc(sx + each.clientX - event.clientX, sy + each.clientY - event.clientY), each),
    );
  }

  /** What Shift, Alt and Mod do to a drag shows as soon as they are pressed, not only with the next move. */
  private modifierChanged({ type, key, shiftKey, altKey, metaKey, ctrlKey }: KeyboardEvent): void {
    if (type === 'keydown') this.menuKeyDown = key === 'ContextMenu' || (key === 'F10' && shiftKey);
    if (!this.active?.last || !MODIFIERS.has(key)) return;
    const keys = { shift: shiftKey, alt: altKey, mod: IS_MAC ? metaKey : ctrlKey };
    this.active.tool.onPointerMove({ ...this.toEvent(this.active.last), ...keys });
  }

  /** Answers whether the move of a finger that is down goes on to gesture, pan or tool. */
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

  /** Opened by key, the menu is for what is selected, wherever the pointer lies. */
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
      // The pointer is gone already; its cancel or release follows.
    }
  }
}

/** Answers how to select again what is selected now. */
function keepSelection(editor: Editor): () => void {
  const { doc, selectionChanges } = editor;
  const selected = doc.selection?.get();
  return () => {
    if (selected && editor.selectionChanges !== selectionChanges) doc.selection?.set(selected);
  };
}
