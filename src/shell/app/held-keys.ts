import { isWriting } from '../../editing/gestures/typed-ahead';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/** No dialog takes longer, in milliseconds; a command that asks the system for a file has none. */
const LONGEST_WAIT = 3000;

const POINTER_EVENTS = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const;

export interface HeldKeys {
  /** Whether keys are waiting, so that the next ones have to wait, too. */
  readonly any: boolean;
  readonly awaitsDialog: boolean;
  hold(event: KeyboardEvent): void;
  /** Keeps keys until the dialog of a running command is open: whoever knows it answers without looking. */
  untilDialog(running: Promise<unknown>): void;
}

/**
 * Keeps keys that nobody knows yet until all features are there, and with them all that is pressed afterwards, on the canvas
 * too, so that nothing overtakes what may choose its tool. Then it is pressed again.
 */
export function heldKeys(app: App): HeldKeys {
  const held: (KeyboardEvent | PointerEvent)[] = [];
  /** Those that were pressed behind a held key, and are still down. */
  const pointers = new Set<number>();
  let isReleasing = false;
  let awaited: Promise<unknown> | null = null;
  /** One after the other, since the first may lead to where the second belongs. */
  const release = (): void => {
    const event = !awaited && held.shift();
    if (!event) return;
    isReleasing = true;
    pressAgain(event, app);
    isReleasing = false;
    setTimeout(release);
  };
  const hasHeld = () => held.length > 0 && !isReleasing;
  const holdPointer = (event: PointerEvent): void => {
    const { type, pointerId } = event;
    if (!hasHeld() || !(type === 'pointerdown' || pointers.has(pointerId))) return;
    if (type === 'pointerdown') pointers.add(pointerId);
    else if (type !== 'pointermove') pointers.delete(pointerId);
    event.stopImmediatePropagation();
    held.push(event);
  };
  for (const type of POINTER_EVENTS)
    app.canvasHost.addEventListener(type, holdPointer, { capture: true, signal: app.ended });
  return {
    get any() {
      return hasHeld();
    },
    get awaitsDialog() {
      return !!awaited;
    },
    hold(event) {
      // Without a connection some stay unknown: they don't wait again.
      if (isReleasing) return;
      event.preventDefault();
      held.push(event);
      if (held.length === 1 && !awaited) app.whenComplete(release);
    },
    untilDialog(running) {
      const wait = Promise.race([running, dialogOpens()]);
      awaited = wait;
      void wait.finally(() => {
        if (awaited !== wait) return;
        awaited = null;
        release();
      });
    },
  };
}

function pressAgain(event: KeyboardEvent | PointerEvent, { canvasHost }: App): void {
  if (event instanceof PointerEvent) {
    canvasHost.dispatchEvent(new PointerEvent(event.type, event));
    return;
  }
  // A press before it may have begun a text.
  const writes = !!canvasHost.querySelector('textarea:focus');
  const place = writes || topDialog() ? document.activeElement : (event.target as Node);
  const target = place?.isConnected ? place : canvasHost;
  const isHandled = !target.dispatchEvent(new KeyboardEvent(event.type, event));
  // Browsers write and press buttons only for keys that they know to be real.
  if (event.type !== 'keydown' || isHandled) return;
  if (writes && isWriting(event) && event.key.length === 1)
    document.execCommand('insertText', false, event.key);
  if (event.key === 'Enter' && target instanceof HTMLButtonElement) target.click();
}

function dialogOpens(): Promise<unknown> {
  let observer: MutationObserver;
  return new Promise<void>(resolve => {
    // Dialogs are put into the page, opened and given the focus at a stretch.
    observer = new MutationObserver(() => topDialog() && resolve());
    observer.observe(document.body, { childList: true });
    setTimeout(resolve, LONGEST_WAIT);
  }).finally(() => observer.disconnect());
}
