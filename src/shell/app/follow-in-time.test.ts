/*
 * Checks on a fake clock how often a follower runs its update, during a transaction and after it.
 * A frame is replaced by a timer of 16 ms, so advancing the clock triggers it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { App } from './app';
import { followInTime } from './follow-in-time';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a change is followed now and then, its end on the next frame', () => {
  const doc: { tx: object | null } = { tx: {} };
  const run = vi.fn();
  const follow = followInTime({ editor: { doc } } as unknown as App, 150, run);
  for (let time = 0; time < 200; time += 10) {
    follow();
    vi.advanceTimersByTime(10);
  }
  expect(run).toHaveBeenCalledTimes(2);
  follow();
  // Ending the transaction swaps the update that waits for the pause, due at about 300 ms, for one
  // on the next frame.
  doc.tx = null;
  follow();
  follow();
  vi.advanceTimersByTime(16);
  expect(run).toHaveBeenCalledTimes(3);
  follow();
  follow.now();
  follow.now();
  vi.advanceTimersByTime(1000);
  expect(run).toHaveBeenCalledTimes(4);
});

test('what takes long to follow is followed less often', () => {
  // Each run takes 50 ms, and a tenth of the time is allowed, so runs start about 500 ms apart:
  // near 0, 500 and 1000.
  const run = vi.fn(() => void vi.advanceTimersByTime(50));
  const follow = followInTime({ editor: { doc: { tx: {} } } } as unknown as App, 150, run);
  for (let time = 0; time < 1000; time += 10) {
    follow();
    vi.advanceTimersByTime(10);
  }
  expect(run).toHaveBeenCalledTimes(3);
});
