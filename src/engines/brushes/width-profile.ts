import { getOrMake } from '../../base/get-or-make';
import { clamp, isFiniteNumber, roundTo } from '../../base/numbers';
import { smoothValues, type ValueAt } from './smooth-values';

/**
 * The width of a stroke at the position `t` along its path, from 0 to 1. `l` and `r` are factors for half the
 * stroke weight on the left and right side, as seen in the direction of the path.
 */
export interface WidthPoint {
  t: number;
  l: number;
  r: number;
}

/** Width points in ascending order from 0 to 1. Two at the same position mark an abrupt change. Immutable. */
export type WidthProfile = readonly WidthPoint[];

export interface WidthProfilePreset {
  id: string;
  name: string;
  /** Null for a uniform width. */
  points: WidthProfile | null;
}

/** The width factors at one position. */
export interface SideWidths {
  l: number;
  r: number;
}

const UNIFORM: SideWidths = Object.freeze({ l: 1, r: 1 });

/** Validates a width profile and returns a new list. */
export function normalizeWidthProfile(profile: unknown): WidthPoint[] {
  const given = Array.isArray(profile) ? (profile as (Partial<WidthPoint> | null)[]) : [];
  const width = (value: unknown) => (isFiniteNumber(value) ? Math.max(0, value) : 1);
  const points: WidthPoint[] = [];
  for (const point of given)
    if (isFiniteNumber(point?.t))
      points.push({ t: clamp(roundTo(point.t, 5), 0, 1), l: width(point.l), r: width(point.r) });
  if (!points.length) return [0, 1].map(t => ({ t, ...UNIFORM }));
  points.sort((a, b) => a.t - b.t);
  if (points[0].t > 0) points.unshift({ ...points[0], t: 0 });
  if (points.at(-1)!.t < 1) points.push({ ...points.at(-1)!, t: 1 });
  // More than two points at the same position have no effect.
  return points.filter(({ t }, i) => points[i - 2]?.t !== t);
}

/** Whether a profile doesn't change the width of a stroke. */
export function isUniformProfile(profile: WidthProfile | null | undefined): boolean {
  return !profile?.length || profile.every(({ l, r }) => Math.abs(l - 1) <= 1e-6 && Math.abs(r - 1) <= 1e-6);
}

export function sameWidthProfile(
  a: WidthProfile | null | undefined,
  b: WidthProfile | null | undefined,
): boolean {
  if (isUniformProfile(a) || isUniformProfile(b)) return isUniformProfile(a) === isUniformProfile(b);
  const near = (one: number, other: number) => Math.abs(one - other) <= 1e-4;
  return (
    a!.length === b!.length &&
    a!.every(({ t, l, r }, i) => near(t, b![i].t) && near(l, b![i].l) && near(r, b![i].r))
  );
}

/** Returns the profile reversed along the path. The sides aren't swapped. */
export function flipProfileAlong(profile: WidthProfile | null | undefined): WidthPoint[] {
  return normalizeWidthProfile(
    normalizeWidthProfile(profile)
      .reverse()
      .map(point => ({ ...point, t: 1 - point.t })),
  );
}

/** Returns the profile with its sides swapped. */
export function flipProfileAcross(profile: WidthProfile | null | undefined): WidthPoint[] {
  return normalizeWidthProfile(profile).map(({ t, l, r }) => ({ t, l: r, r: l }));
}

/**
 * Inserts a point and returns its index. Without explicit widths, the shape of the profile doesn't change.
 */
export function insertWidthPoint(
  profile: WidthProfile | null | undefined,
  t: number,
): { profile: WidthPoint[]; index: number } {
  const { l, r } = widthProfileAt(profile)(t);
  const points = normalizeWidthProfile(profile);
  const after = points.findIndex(point => point.t > t);
  const index = after < 0 ? points.length : after;
  return { profile: points.toSpliced(index, 0, { t, l, r }), index };
}

export type WidthEvaluator = (t: number) => SideWidths;

const evaluators = new WeakMap<WidthProfile, WidthEvaluator>();

/**
 * Returns a function that interpolates a profile smoothly, without exceeding the widths of neighboring
 * points.
 */
export function widthProfileAt(profile: WidthProfile | null | undefined): WidthEvaluator {
  if (!profile || isUniformProfile(profile)) return () => UNIFORM;
  return getOrMake(evaluators, profile, () => makeEvaluator(normalizeWidthProfile(profile)));
}

/** Returns the maximum width factor of either side. */
export function widthProfileMaxFactor(profile: WidthProfile | null | undefined): number {
  // Interpolated widths never exceed those of the points.
  return isUniformProfile(profile)
    ? 1
    : Math.max(...normalizeWidthProfile(profile).flatMap(({ l, r }) => [l, r]));
}

/** The smooth part between two abrupt changes. */
interface SmoothRun {
  end: number;
  l: ValueAt;
  r: ValueAt;
}

function makeEvaluator(points: readonly WidthPoint[]): WidthEvaluator {
  const parts: WidthPoint[][] = [];
  for (const point of points) {
    const last = parts.at(-1);
    if (last && point.t - last.at(-1)!.t >= 1e-9) last.push(point);
    else parts.push([point]);
  }
  const runs = parts.map((part): SmoothRun => {
    const places = part.map(({ t }) => t);
    const side = (key: 'l' | 'r') =>
      smoothValues(
        places,
        part.map(point => point[key]),
      );
    return { end: places.at(-1)!, l: side('l'), r: side('r') };
  });
  return t => {
    // At an abrupt change, the widths before it apply.
    const { l, r } = runs.find(({ end }) => end + 1e-12 >= t) ?? runs[runs.length - 1];
    return { l: Math.max(0, l(t)), r: Math.max(0, r(t)) };
  };
}

const preset = (id: string, name: string, ...points: [t: number, l: number, r?: number][]) => ({
  id,
  name,
  points: points.length ? points.map(([t, l, r = l]) => ({ t, l, r })) : null,
});

export const WIDTH_PROFILE_PRESETS: readonly WidthProfilePreset[] = Object.freeze([
  preset('uniform', 'Uniform'),
  preset('lens', 'Lens', [0, 0], [0.5, 1], [1, 0]),
  preset('taper-end', 'Taper End', [0, 1], [1, 0]),
  preset('taper-start', 'Taper Start', [0, 0], [1, 1]),
  preset('waist', 'Waist', [0, 1], [0.5, 0.25], [1, 1]),
  preset('teardrop', 'Teardrop', [0, 0.1], [0.28, 1], [1, 0]),
  preset('brush-swell', 'Brush Swell', [0, 0], [0.15, 0.85], [0.6, 1], [1, 0]),
  preset('ripple', 'Ripple', [0, 0.35], [0.25, 1], [0.5, 0.35], [0.75, 1], [1, 0.35]),
  preset('keel', 'Keel', [0, 0], [0.5, 1.6, 0.4], [1, 0]),
  preset('blade', 'Blade', [0, 1, 0], [1, 0, 0]),
]);
