import { clamp, isFiniteNumber } from '../../base/numbers';
import type { Point, Rect } from '../../core/geometry/types';

export const PERSPECTIVE_PLANES = ['left', 'right', 'floor'] as const;
export type PerspectivePlane = (typeof PERSPECTIVE_PLANES)[number];

/** The number of vanishing points. */
export const PERSPECTIVE_TYPES = ['one', 'two', 'three'] as const;
export type PerspectiveType = (typeof PERSPECTIVE_TYPES)[number];

export const PLANE_LABELS: Readonly<Record<PerspectivePlane | 'none', string>> = {
  left: 'Left Plane',
  right: 'Right Plane',
  floor: 'Horizontal Plane',
  none: 'No Active Plane',
};

export const PERSPECTIVE_TYPE_LABELS: Readonly<Record<PerspectiveType, string>> = {
  one: 'One Point Perspective',
  two: 'Two Point Perspective',
  three: 'Three Point Perspective',
};

export type PlaneColors = Readonly<Record<PerspectivePlane, string>>;

export const PLANE_COLORS: PlaneColors = Object.freeze({
  left: '#4a78f0',
  right: '#f08a3c',
  floor: '#3aa66a',
});

/** The perspective grid of a document, in page points. All planes meet at the ground point (`ox`, `oy`). */
export interface PerspectiveGrid {
  type: PerspectiveType;
  ox: number;
  oy: number;
  /** The y coordinate of the eye level on the page. */
  horizon: number;
  /** The distance between grid lines at the ground point. */
  cell: number;
  /** The lengths of the drawn planes from the corner. */
  extent: { left: number; right: number; height: number };
  /** The offsets of the planes: left along the right axis, right along the left axis, floor upward. */
  planes: Record<PerspectivePlane, number>;
  colors: PlaneColors;
  /** The opacity of grid lines, from 0 to 1. */
  opacity: number;
  units: string;
  /** The number of scene units for one page unit. */
  scale: number;
  /** The distance between grid lines in scene units. */
  every: number;
  /** The name of the applied preset, or empty. */
  name: string;
  /** One-point grids only: the vanishing point, and the distance between the viewer and the page. */
  vx?: number;
  dist?: number;
  /**
   * Two-point and three-point grids only: the station point and the vanishing points to its left and right.
   */
  px?: number;
  vl?: number;
  vr?: number;
  v3?: Point;
}

/** The settings of a grid as shown in dialogs, independent of its position on the page. */
export interface PerspectiveSettings {
  type: PerspectiveType;
  cell: number;
  /** The distance between the viewer and the page. */
  distance: number;
  horizonHeight: number;
  /** The angle between the line of sight and the left vanishing point, in degrees. */
  angle: number;
  units: string;
  scale: number;
  every: number;
  colors: Partial<PlaneColors>;
  opacity: number;
  name: string;
  /** The third vanishing point relative to the ground point. */
  third?: Point;
}

/** The settings of a new grid. */
export const NEW_GRID = {
  type: 'two',
  cell: 30,
  distance: 480,
  horizonHeight: 250,
  angle: 45,
  units: 'pt',
  scale: 1,
  opacity: 0.5,
} as const;

const DEFAULT_ARTBOARD: Rect = { x: 0, y: 0, w: 612, h: 792 };

/** Converts a value to a number within limits. Returns the fallback if it isn't a number. */
export function clampOr(value: unknown, min: number, max: number, fallback: number): number {
  const number = value === null || value === '' || typeof value === 'boolean' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? clamp(number, min, max) : fallback;
}

/** Creates a grid from settings. Keeps the position, extent and plane offsets of `previous`. */
export function gridFromSettings(
  settings: Partial<PerspectiveSettings>,
  artboard: Rect = DEFAULT_ARTBOARD,
  previous?: PerspectiveGrid,
): PerspectiveGrid {
  const type = isPerspectiveType(settings.type) ? settings.type : NEW_GRID.type;
  const cell = clampOr(settings.cell, 1, 10_000, NEW_GRID.cell);
  const distance = clampOr(settings.distance, 10, 1_000_000, NEW_GRID.distance);
  const middle = previous?.ox ?? artboard.x + artboard.w / 2;
  const oy = previous?.oy ?? artboard.y + 0.7 * artboard.h;
  const grid: PerspectiveGrid = {
    type,
    ox: middle,
    oy,
    horizon: oy - clampOr(settings.horizonHeight, -100_000, 100_000, NEW_GRID.horizonHeight),
    cell,
    extent: previous ? { ...previous.extent } : { left: 16 * cell, right: 16 * cell, height: 12 * cell },
    planes: { left: 0, right: 0, floor: 0, ...previous?.planes },
    colors: { ...PLANE_COLORS, ...(settings.colors ?? previous?.colors) },
    opacity: clampOr(settings.opacity, 0, 1, previous?.opacity ?? NEW_GRID.opacity),
    units: settings.units ?? previous?.units ?? NEW_GRID.units,
    scale: clampOr(settings.scale, 1e-6, 1e6, previous?.scale ?? NEW_GRID.scale),
    every: settings.every ?? previous?.every ?? cell,
    name: settings.name ?? '',
  };
  if (type === 'one') {
    const ox = previous?.ox ?? artboard.x + 0.72 * artboard.w;
    const center = artboard.x + artboard.w / 2;
    // Directly above the corner, the vanishing point would show the wall edge-on.
    const aside = Math.abs(ox - center) < cell ? ox - 0.22 * artboard.w : center;
    const kept = previous?.type === 'one' && isFiniteNumber(previous.vx) ? previous.vx : null;
    return { ...grid, ox, vx: kept ?? aside, dist: distance };
  }
  const angle = (clampOr(settings.angle, 1, 89, NEW_GRID.angle) * Math.PI) / 180;
  const px = previous && previous.type !== 'one' && isFiniteNumber(previous.px) ? previous.px : middle;
  const [vl, vr] = [px - distance * Math.tan(angle), px + distance / Math.tan(angle)];
  if (type === 'two') return { ...grid, px, vl, vr };
  const third = { x: 0, y: 2.5 * distance, ...settings.third };
  return {
    ...grid,
    px,
    vl,
    vr,
    v3: { x: clampOr(middle + third.x, vl + 1, vr - 1, middle), y: oy + third.y },
  };
}

/** Returns the settings that describe a grid. */
export function settingsFromGrid(grid: PerspectiveGrid): PerspectiveSettings {
  const { type, cell, ox, oy, horizon, units, scale, every, colors, opacity, name, dist, v3 } = grid;
  const settings: PerspectiveSettings = {
    type,
    cell,
    units,
    scale,
    every,
    opacity,
    name,
    horizonHeight: oy - horizon,
    colors: { ...PLANE_COLORS, ...colors },
    distance: dist ?? NEW_GRID.distance,
    angle: NEW_GRID.angle,
  };
  if (type === 'one') return settings;
  const { left, right, station } = horizonPoints(grid);
  settings.distance = Math.sqrt(Math.max(1, (station - left) * (right - station)));
  settings.angle = (Math.atan2(station - left, settings.distance) * 180) / Math.PI;
  if (type === 'three' && v3) settings.third = { x: v3.x - ox, y: v3.y - oy };
  return settings;
}

export function defaultPerspectiveGrid(type: PerspectiveType = 'two', artboard?: Rect): PerspectiveGrid {
  return gridFromSettings({ type }, artboard);
}

/** Returns the vanishing points on the horizon and the station point, always at least 1 pt apart. */
export function horizonPoints({ vl = 0, vr = 0, px }: PerspectiveGrid): {
  left: number;
  right: number;
  station: number;
} {
  const left = Math.min(vl, vr - 2);
  const right = Math.max(vr, left + 2);
  return { left, right, station: clampOr(px, left + 1, right - 1, (left + right) / 2) };
}

/** Replaces invalid values of a stored grid with defaults. */
export function normalizePerspectiveGrid(stored: unknown, artboard?: Rect): PerspectiveGrid {
  const given = (stored ?? {}) as Partial<PerspectiveGrid>;
  if (!isPerspectiveType(given.type)) return defaultPerspectiveGrid('two', artboard);
  const usual = defaultPerspectiveGrid(given.type, artboard);
  const grid: PerspectiveGrid = {
    ...usual,
    ...given,
    cell: clampOr(given.cell, 1, 10_000, usual.cell),
    extent: soundNumbers(given.extent, usual.extent, 1, 1e6),
    planes: soundNumbers(given.planes, usual.planes, -1e6, 1e6),
    colors: { ...usual.colors, ...given.colors },
    opacity: clampOr(given.opacity, 0, 1, usual.opacity),
    scale: clampOr(given.scale, 1e-6, 1e6, usual.scale),
  };
  for (const key of ['ox', 'oy', 'horizon'] as const) if (!isFiniteNumber(grid[key])) grid[key] = usual[key];
  if (grid.type === 'one') {
    if (!isFiniteNumber(grid.vx)) grid.vx = usual.vx;
    if (!(isFiniteNumber(grid.dist) && grid.dist > 0)) grid.dist = usual.dist;
    return grid;
  }
  if (!isFiniteNumber(grid.vl) || !isFiniteNumber(grid.vr) || grid.vr - grid.vl < 2)
    [grid.vl, grid.vr] = [usual.vl, usual.vr];
  if (!isFiniteNumber(grid.px)) grid.px = (grid.vl! + grid.vr!) / 2;
  const hasThird = isFiniteNumber(grid.v3?.x) && isFiniteNumber(grid.v3?.y);
  if (grid.type === 'three' && !hasThird) grid.v3 = usual.v3;
  return grid;
}

/** Returns the grid moved by a distance on the page. */
export function movedGrid(grid: PerspectiveGrid, dx: number, dy: number): PerspectiveGrid {
  const moved = { ...grid, ox: grid.ox + dx, oy: grid.oy + dy, horizon: grid.horizon + dy };
  for (const key of ['px', 'vl', 'vr', 'vx'] as const) {
    const x = moved[key];
    if (x !== undefined) moved[key] = x + dx;
  }
  if (grid.v3) moved.v3 = { x: grid.v3.x + dx, y: grid.v3.y + dy };
  return moved;
}

export function isPerspectiveType(value: unknown): value is PerspectiveType {
  return PERSPECTIVE_TYPES.includes(value as PerspectiveType);
}

export function isPerspectivePlane(value: unknown): value is PerspectivePlane {
  return PERSPECTIVE_PLANES.includes(value as PerspectivePlane);
}

function soundNumbers<K extends string>(
  given: Partial<Record<K, number>> | undefined,
  usual: Record<K, number>,
  min: number,
  max: number,
): Record<K, number> {
  const entries = Object.entries(usual) as [K, number][];
  return Object.fromEntries(
    entries.map(([key, fallback]) => [key, clampOr(given?.[key], min, max, fallback)]),
  ) as Record<K, number>;
}
