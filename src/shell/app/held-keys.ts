import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/** No dialog takes longer, in milliseconds; a command that asks the system for a file has none. */
const LONGEST_WAIT = 3000;

export interface HeldKeys {
  /** Whether keys are waiting, so that the next ones have to wait, too. */
  readonly any: boolean;
  readonly awaitsDialog: boolean;
  hold(event: KeyboardEvent): void;
  /** Keeps keys until the dialog of a running command is open: whoever knows it answers without looking. */
  untilDialog(running: Promise<unknown>): void;
}

/**
 * Keeps keys that nobody knows yet until all features are there, and with them those pressed afterwards, so that none
 * overtakes another. Then they are pressed again.
 */
export function heldKeys(app: App): HeldKeys {
  const held: KeyboardEvent[] = [];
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
  return {
    get any() {
      return held.length > 0 && !isReleasing;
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

function pressAgain(event: KeyboardEvent, { canvasHost }: App): void {
  const place = topDialog() ? document.activeElement : (event.target as Node);
  const target = place?.isConnected ? place : canvasHost;
  const isHandled = !target.dispatchEvent(new KeyboardEvent(event.type, event));
  // Browsers press buttons only for keys that they know to be real.
  const presses = event.type === 'keydown' && event.key === 'Enter' && !isHandled;
  if (presses && target instanceof HTMLButtonElement) target.click();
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
