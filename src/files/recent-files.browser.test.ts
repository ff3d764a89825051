/*
 * Tests the list of recent files along with the age texts and thumbnails that go with it. The list
 * runs on preferences and a cache in memory; sharing both between two instances imitates a later
 * start of the program. Ages and expiry are checked right at their limits, with a fixed or faked
 * current time.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { Preferences } from '../core/document/preferences';
import { RecentFiles, recentFileKey } from './recent-files';
import { relativeTime } from './relative-time';
import { renderThumbnail } from './render-thumbnail';
import { makeMemoryBackend } from './store/storage-backend';

const MINUTE = 60_000;

it('keeps the newest files with their pictures and forgets the oldest', async () => {
  const cache = makeMemoryBackend();
  const prefs = new Preferences(null);
  const recent = new RecentFiles(prefs, cache);
  const picture = (i: number) => `data:image/png,${i}`;
  const add = (i: number) =>
    recent.add({ kind: 'cirrane', path: `/a/${i}`, name: `${i}`, thumb: picture(i) });
  // Adds 21 files, one more than the usual limit of 20, so /a/0 drops out. Adding 5 again only
  // moves it to the front.
  for (let i = 0; i <= 20; i++) await add(i);
  await add(5);
  const paths = recent.list().map(entry => entry.path);
  expect([paths.length, paths[0], paths[1], paths.includes('/a/0')]).toEqual([20, '/a/5', '/a/20', false]);
  expect(await cache.list('thumbs')).toHaveLength(20);

  const [entry] = recent.list();
  // Starts without thumbnails in memory, so this one has to come from the cache.
  const later = new RecentFiles(prefs, cache);
  expect(await later.thumb(entry)).toBe(picture(5));
  // The first has the key of another file, as after a hash collision; the second is an SVG
  // picture, which isn't accepted. Each is read by a new instance, since one that knows the
  // thumbnail wouldn't look in the cache.
  for (const wrong of [
    { key: 'cirrane:/other', thumb: picture(5) },
    { key: 'cirrane:/a/5', thumb: 'data:image/svg+xml,<svg/>' },
  ]) {
    await cache.writeJSON(recent.thumbPath(entry), wrong);
    expect(await new RecentFiles(prefs, cache).thumb(entry)).toBe(null);
  }
  expect(recentFileKey({ kind: 'local', path: null, name: 'a', handleId: 'h1' })).toBe('local:h1');
});

it('asks again for a file that was not seen for five minutes', async () => {
  // Only Date is faked, so promises and timers run as usual. The file is confirmed at 1000.
  vi.useFakeTimers({ toFake: ['Date'], now: 1000 });
  onTestFinished(() => void vi.useRealTimers());
  const recent = new RecentFiles(new Preferences(null), makeMemoryBackend());
  await recent.add({ kind: 'cirrane', path: '/a', name: 'a' });
  const asked: string[] = [];
  const stat = async (path: string) => {
    asked.push(path);
    throw { code: 'not_found' };
  };
  // 299,000 ms after the confirmation is still below the 300,000 of the limit; at 301,000 the
  // limit is reached exactly and the file is asked for.
  vi.setSystemTime(300_000);
  expect([await recent.validate(stat), asked]).toEqual([[], []]);
  vi.setSystemTime(301_000);
  expect(await recent.validate(stat)).toHaveLength(1);
  expect(recent.list()).toEqual([]);
});

// 0 and 'abc' aren't greater than 0 and give the usual limit, 80 is cut to the maximum and 7.6 is
// rounded.
it.each([
  [0, 20],
  ['abc', 20],
  [80, 50],
  [7.6, 8],
])('a limit of %s means %d', (max, limit) => {
  const prefs = new Preferences(null);
  prefs.set('recentFilesMax', max as number);
  expect(new RecentFiles(prefs, makeMemoryBackend()).limit).toBe(limit);
});

it('says how long ago something was', () => {
  const now = new Date(2026, 5, 15, 12).getTime();
  const ago = (milliseconds: number) => relativeTime(now - milliseconds, now);
  // Units are rounded down: 1439 minutes are one short of a day and still give 23 hours.
  expect([59_999, MINUTE, 1439 * MINUTE, 1440 * MINUTE].map(ago)).toEqual([
    'Just now',
    '1 min ago',
    '23 h ago',
    'Yesterday',
  ]);
  // The year appears after 365 days but not after two.
  expect([ago(2880 * MINUTE), ago(365 * 1440 * MINUTE)].map(text => /202\d/.test(text))).toEqual([
    false,
    true,
  ]);
});

it('a thumbnail shows the artboard on white, 256 pixels along its longer side', async () => {
  const doc = drawing(rectPath('a', 0, 0, 300, 400, { fill: { type: 'solid', color: '#ff0000' } }));
  const image = new Image();
  image.src = (await renderThumbnail(doc))!;
  await image.decode();
  expect([image.width, image.height]).toEqual([256, 171]);
  // A canvas is 300 by 150 by default, so row 80 lies inside it although the picture is taller.
  const context = document.createElement('canvas').getContext('2d')!;
  context.drawImage(image, 0, 0);
  const pixel = (x: number) => [...context.getImageData(x, 80, 1, 1).data];
  expect([pixel(60), pixel(200)]).toEqual([
    [255, 0, 0, 255],
    [255, 255, 255, 255],
  ]);
});
