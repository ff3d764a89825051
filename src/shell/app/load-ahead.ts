import type { App } from './app';

/**
 * Fetches the tools and panels that load on first use one after the other, each when `idle` says so, so that hardly
 * anybody ever waits for one. What can't be fetched now is tried again when it is needed.
 */
export async function loadAhead(app: App, idle: () => Promise<unknown> = untilIdle): Promise<void> {
  for (const each of [...app.toolClasses.values(), ...app.panelClasses]) {
    if (!each.load) continue;
    await idle();
    if (app.ended.aborted) return;
    await each.load().catch(() => {});
  }
}

function untilIdle(): Promise<unknown> {
  return new Promise(resolve => {
    // Not every browser has idle callbacks.
    if ('requestIdleCallback' in window) requestIdleCallback(resolve);
    else setTimeout(resolve, 200);
  });
}
