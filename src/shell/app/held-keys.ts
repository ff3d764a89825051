import { pressAgain } from '../../editing/gestures/press-again';
import type { App } from './app';

export interface HeldKeys {
  /** True while keys are being held. New keys then have to be held, too. */
  readonly any: boolean;
  hold(event: KeyboardEvent): void;
}

/**
 * Holds keys that have no meaning yet, and all that follow, until all features are installed. Then dispatches
 * them again.
 */
export function heldKeys(app: App): HeldKeys {
  const held: KeyboardEvent[] = [];
  let isReleasing = false;
  /** Releases one key at a time, since the first may move the focus for the next. */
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
      // Keys that are still unknown, for example because a module couldn't be loaded, aren't held again.
      if (isReleasing) return;
      event.preventDefault();
      held.push(event);
      if (held.length === 1) app.whenComplete(release);
    },
  };
}
