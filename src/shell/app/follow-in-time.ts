import type { App } from './app';

/** Asks for an update; `now` has it at once, if one is waited for. */
export interface Follower {
  (): void;
  now(): void;
}

/**
 * Has `run` called on the next display frame, however often it is asked for. While a document is being changed, it
 * comes at most every `pause` milliseconds; what ends the change doesn't wait for that.
 */
export function followInTime(app: App, pause: number, run: () => void): Follower {
  let waiting: 'pause' | 'frame' | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last = Number.NEGATIVE_INFINITY;
  const update = (): void => {
    waiting = null;
    last = performance.now();
    run();
  };
  const follow = (): void => {
    const isLive = !!app.editor?.doc.tx;
    if (waiting === 'frame' || (waiting && isLive)) return;
    clearTimeout(timer);
    waiting = isLive ? 'pause' : 'frame';
    if (isLive) timer = setTimeout(update, Math.max(0, pause - (performance.now() - last)));
    else requestAnimationFrame(() => waiting === 'frame' && update());
  };
  const now = (): void => {
    clearTimeout(timer);
    if (waiting) update();
  };
  return Object.assign(follow, { now });
}
