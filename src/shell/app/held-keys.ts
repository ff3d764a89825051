import type { App } from './app';

/**
 * Keeps keys that nobody knows yet until all features are there, and with them those pressed afterwards, so that none
 * overtakes another. Then they are pressed again.
 */
export function heldKeys(app: App): { readonly any: boolean; hold(event: KeyboardEvent): void } {
  const held: KeyboardEvent[] = [];
  let isReleasing = false;
  const release = (): void => {
    isReleasing = true;
    for (const event of held.splice(0)) {
      const target = (event.target as Node).isConnected ? event.target! : app.canvasHost;
      target.dispatchEvent(new KeyboardEvent(event.type, event));
    }
    isReleasing = false;
  };
  return {
    get any() {
      return held.length > 0;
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
