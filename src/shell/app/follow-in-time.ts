import type { App } from './app';

/** Requests an update. `now` runs a pending update immediately. */
export interface Follower {
  (): void;
  now(): void;
}

/** The maximum share of time for updates during a drag. */
const SHARE = 0.1;

/**
 * Returns a function that schedules `run` for the next frame. During a transaction, `run` is called at most
 * every `pause` milliseconds, and less often if it is slow.
 */
export function followInTime(app: App, pause: number, run: () => void): Follower {
  let waiting: 'pause' | 'frame' | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let next = Number.NEGATIVE_INFINITY;
  const update = (): void => {
    waiting = null;
    const start = performance.now();
    run();
    next = start + Math.max(pause, (performance.now() - start) / SHARE);
  };
  const follow = (): void => {
    const isLive = !!app.editor?.doc.tx;
    if (waiting === 'frame' || (waiting && isLive)) return;
    clearTimeout(timer);
    waiting = isLive ? 'pause' : 'frame';
    if (isLive) timer = setTimeout(update, Math.max(0, next - performance.now()));
    else requestAnimationFrame(() => waiting === 'frame' && update());
  };
  const now = (): void => {
    clearTimeout(timer);
    if (waiting) update();
  };
  return Object.assign(follow, { now });
}
