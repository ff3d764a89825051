import type { App } from '../../shell/app/app';
import { isCompactWindow } from '../../shell/app/compact-window';
import { hitCommentPin } from './comment-pins';
import { leaveFocus } from './leave-focus';
import './press-pins.css';

/** Tools with which a finger pans the view, even when it starts on a pin. Only a tap opens the pin. */
const MOVING_TOOLS = new Set(['hand', 'comment']);
const TAP_TIME = 500;
const TAP_SLOP = 8;

/** Opens a thread when its pin is pressed, before any tool gets the event. */
export function pressCommentPins(app: App): void {
  const host = app.canvasHost;
  const listening = { capture: true, signal: app.ended };
  let tap: PointerEvent | null = null;

  const pinAt = (event: PointerEvent): string | undefined => {
    const { editor, input } = app;
    if (!editor || !app.comments) return undefined;
    return hitCommentPin(app, editor, input.toEvent(event))?.thread.id;
  };
  const open = (thread: string): void => {
    leaveFocus(host);
    // On a phone, the panel could cover the pin.
    app.comments!.open(thread, { reveal: isCompactWindow() });
  };

  const press = (event: PointerEvent): void => {
    tap = null;
    if (event.button !== 0 || app.input.spaceDown || app.tool?.isDrawing?.()) return;
    const thread = pinAt(event);
    if (!thread) return;
    if (event.pointerType === 'touch' && MOVING_TOOLS.has(app.toolId)) {
      if (event.isPrimary) tap = event;
      return;
    }
    event.stopPropagation();
    open(thread);
  };
  const release = (event: PointerEvent): void => {
    const began = tap;
    tap = null;
    if (!began || event.pointerId !== began.pointerId) return;
    const moved = Math.hypot(event.clientX - began.clientX, event.clientY - began.clientY);
    if (moved > TAP_SLOP || event.timeStamp - began.timeStamp > TAP_TIME) return;
    const thread = pinAt(began);
    if (thread) open(thread);
  };
  const hover = (event: PointerEvent): void => {
    if (!event.buttons) host.classList.toggle('over-comment-pin', !!pinAt(event));
  };
  host.addEventListener('pointerdown', press, listening);
  host.addEventListener('pointerup', release, listening);
  host.addEventListener('pointermove', hover, listening);
}
