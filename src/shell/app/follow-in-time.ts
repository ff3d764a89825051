import type { App } from './app';

/** Asks for an update; `now` has it at once, if one is waited for. */
export interface Follower {
  (): void;
  now(): void;
}

/** While somebody drags, updates may take this part of the time. */
const SHARE = 0.1;

/**
 * Has `run` called on the next display frame, however often it is asked for. While a document is being changed, it
 * comes at most every `pause` milliseconds, and later when it takes long; what ends the change doesn't wait for that.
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
