/*
 * Covers the repair of raw width points, the smooth or stepped interpolation between them, and the
 * functions that flip, compare and extend a profile. Many expected values come from the presets,
 * so changing the points of a preset used here can break a test.
 */
import { describe, expect, it } from 'vitest';
import {
  flipProfileAcross,
  flipProfileAlong,
  insertWidthPoint,
  isUniformProfile,
  normalizeWidthProfile,
  sameWidthProfile,
  WIDTH_PROFILE_PRESETS,
  widthProfileAt,
  widthProfileMaxFactor,
} from './width-profile';

const at = (t: number, l: number, r = l) => ({ t, l, r });
const profile = (id: string) => WIDTH_PROFILE_PRESETS.find(preset => preset.id === id)!.points!;

describe('a width profile', () => {
  // A missing end copies the nearest point. Of three points at 0.5, the third gives its width to
  // the added end at 1 before it is dropped, so the width 3 survives only there.
  it.each([
    ['nothing', null, [at(0, 1), at(1, 1)]],
    ['one point', [at(0.5, 2)], [at(0, 2), at(0.5, 2), at(1, 2)]],
    [
      'three at one place',
      [at(0.5, 1), at(0.5, 2), at(0.5, 3)],
      [at(0, 1), at(0.5, 1), at(0.5, 2), at(1, 3)],
    ],
    [
      'places and widths out of range',
      [at(1.4, -1), at(Number.NaN, 3), at(0, Infinity)],
      [at(0, 1), at(1, 0)],
    ],
  ])('is mended: %s', (_, given, expected) => {
    expect(normalizeWidthProfile(given)).toEqual(expected);
  });

  it('runs smoothly through its points and never beyond them', () => {
    const lens = widthProfileAt(profile('lens'));
    const widths = Array.from({ length: 101 }, (_, i) => lens(i / 100).l);
    expect([widths[0], widths[50], widths[100]]).toEqual([0, 1, 0]);
    expect(Math.max(...widths)).toBe(1);
    // Straight interpolation would give 0.98 here, so this fails unless the curve flattens near
    // its peak.
    expect(widths[49]).toBeGreaterThan(0.998);
    expect(widthProfileMaxFactor(profile('keel'))).toBe(1.6);
    expect(widthProfileAt(null)(0.3)).toEqual({ l: 1, r: 1 });
  });

  it('may change in a step', () => {
    // The two points at 0.5 split the profile into two runs. The first run includes its end, so
    // exactly 0.5 still gives 1.
    const step = widthProfileAt([at(0, 1), at(0.5, 1), at(0.5, 0.2), at(1, 0.2)]);
    expect([step(0.5).l, step(0.5 + 1e-6).l]).toEqual([1, 0.2]);
  });

  it('can be turned, compared and given more points', () => {
    const keel = profile('keel');
    expect(flipProfileAlong(profile('taper-end'))).toEqual(profile('taper-start'));
    expect(flipProfileAcross(keel)[1]).toEqual(at(0.5, 0.4, 1.6));
    expect([sameWidthProfile(keel, [...keel]), sameWidthProfile(keel, null)]).toEqual([true, false]);
    expect([isUniformProfile([at(0, 1)]), sameWidthProfile(null, [at(0, 1)])]).toEqual([true, true]);
    const { profile: more, index } = insertWidthPoint(keel, 0.25);
    expect([index, more[1].l]).toEqual([1, widthProfileAt(keel)(0.25).l]);
  });
});
