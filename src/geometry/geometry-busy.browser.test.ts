import { afterEach, expect, test, vi } from 'vitest';
import { geometryBusy, withGeometryBusy } from './geometry-busy';

const app = { root: document.createElement('div') };
const pill = () => document.querySelector('.geometry-pill');
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

afterEach(() => vi.useRealTimers());

test('a short operation shows as busy without words, also when it fails', async () => {
  const work = withGeometryBusy(app, 'Unite', () => wait(20));
  expect([geometryBusy(), app.root.getAttribute('aria-busy')]).toEqual([true, 'true']);
  expect(document.body.classList.contains('geom-busy')).toBe(true);
  await work;
  const failed = withGeometryBusy(app, 'Unite', () => Promise.reject(new Error('No')));
  await expect(failed).rejects.toThrow('No');
  expect([geometryBusy(), app.root.getAttribute('aria-busy'), pill()]).toEqual([false, 'false', null]);
  expect(document.body.classList.contains('geom-busy')).toBe(false);
});

test('long operations that overlap share one notice with the label of the first', async () => {
  const first = withGeometryBusy(app, 'Divide', () => wait(250));
  const second = withGeometryBusy(app, 'Erase', () => wait(400));
  await first;
  expect(pill()?.textContent).toBe('Divide...');
  expect(getComputedStyle(pill()!).pointerEvents).toBe('none');
  await second;
  expect(pill()).toBeNull();
});
