import { pressAgain } from '../../editing/gestures/press-again';
import type { App } from './app';

export interface HeldKeys {
  /** Whether keys are waiting, so that the next ones have to wait, too. */
  readonly any: boolean;
  hold(event: KeyboardEvent): void;
}

/**
 * Keeps keys that nobody knows yet until all features are there, and with them those that are pressed afterwards. Then they
 * are pressed again.
 */
export function heldKeys(app: App): HeldKeys {
  const held: KeyboardEvent[] = [];
  let isReleasing = false;
  /** One after the other, since the first may lead to where the second belongs. */
  const release = (): void => {
    const event = held.shift();
    if (!event) return;
    const target = event.target as Element;
    isReleasing = true;
    pressAgain(event, target.isConnected ? target : app.canvasHost);
    isReleasing = false;
    setTimeout(release);
  };
  return {
    get any() {
      return held.length > 0 && !isReleasing;
    },
    hold(event) {
      // Without a connection some stay unknown: they don't wait again.
      if (isReleasing) return;
      event.preventDefault();
      held.push(event);
      if (held.length === 1) app.whenComplete(release);
    },
  };
}
