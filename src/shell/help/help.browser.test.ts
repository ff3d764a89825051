/*
 * Checks the byte formatter at its rounding limits, and the system report in a browser whose
 * graphics context and storage estimate are made to fail.
 */
import { expect, test, vi } from 'vitest';
import { formatBytes } from '../../base/format-bytes';
import type { App } from '../app/app';
import { collectSystemInfo, formatSystemInfo, probeGraphics } from './system-info';

test('byte counts are short', () => {
  // 10239 bytes is 9.999 KB and still gets a decimal, 10240 does not; 1048575 is one byte short of
  // 1 MB and rounds up to 1024 KB.
  expect([1023, 1024, 10239, 10240, 1048575, 2621440].map(formatBytes)).toEqual([
    '1023 B',
    '1.0 KB',
    '10.0 KB',
    '10 KB',
    '1024 KB',
    '2.5 MB',
  ]);
});

test('the report is complete, also where the browser tells nothing', async () => {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  vi.spyOn(navigator.storage, 'estimate').mockRejectedValue(new Error('no'));
  expect(probeGraphics()).toEqual({ webgl: false });
  const prefs = { get: () => 'dark' };
  const sections = await collectSystemInfo({
    env: 'web',
    user: { username: 'ada' },
    editors: [],
    prefs,
  } as unknown as App);
  const report = formatSystemInfo(sections);
  expect(report).toMatch(/^Application\n {2}Environment: Web browser\n {2}Signed in: Yes \(ada\)\n/);
  expect(report).toContain(
    '\n\nGraphics\n  WebGL: Not available\n  GPU: Not shared by the browser\n  Max texture size: Unknown\n',
  );
  expect(report).toContain('  Site storage: Unknown\n');
  // Over all sections, no row may have an empty value: a fact that can't be had must appear as
  // words.
  expect(sections.flatMap(({ rows }) => rows).filter(([, value]) => !value)).toEqual([]);
  vi.restoreAllMocks();
});
