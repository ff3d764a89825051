import { clamp } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import { fitCurves } from '../../core/geometry/fit-curves';
import type { Anchor } from '../../core/geometry/types';
import { type BesidePath, besidePath } from './beside-path';
import type { BristleBrush, BristleShape, StyledItem } from './brush';
import { brushRandom, sampleProfile } from './brush-values';
import type { GenerateStroke } from './generate-stroke';
import { removeOffsetLoops, type SidePoint } from './offset-loops';
import type { ValueAt } from './smooth-values';
import { arcLengthSpine, type Spine, type SpinePoint, type SpineSampler } from './spine';
import { strokeSpines, strokeWeight } from './stroke-attributes';
import { widthProfileAt, widthProfileMaxFactor } from './width-profile';

interface ShapeParams {
  flat: boolean;
  /**
   * Returns the delay of a bristle's start as a share of the taper length, by its position across the brush
   * from -1 to 1.
   */
  taper(place: number): number;
  fan: number;
}

const shapeOf = (flat: boolean, taper: ShapeParams['taper'], fan = 1): ShapeParams => ({ flat, taper, fan });
const pointed = (place: number) => place * place;
const curved = (place: number) => Math.abs(place);
const slanted = (place: number) => (place + 1) / 2;

export const BRISTLE_SHAPE_PARAMS: Readonly<Record<BristleShape, ShapeParams>> = Object.freeze({
  roundPoint: shapeOf(false, pointed),
  roundBlunt: shapeOf(false, place => 0.15 * Math.abs(place)),
  roundCurve: shapeOf(false, curved),
  roundAngle: shapeOf(false, slanted),
  flatPoint: shapeOf(true, pointed),
  flatBlunt: shapeOf(true, place => 0.1 * Math.abs(place)),
  flatCurve: shapeOf(true, curved),
  flatAngle: shapeOf(true, slanted),
  fan: shapeOf(true, place => 0.4 * (1 - Math.abs(place)), 1.7),
});

/** The common properties of all bristles in a stroke. */
interface BrushHead extends ShapeParams {
  count: number;
  /** Half the width of the brush, and the width of a bristle. */
  half: number;
  width: number;
  /** How much the bristles deviate, from 0 to 1. */
  looseness: number;
  opacity: number;
  taperLength: number;
}

function headOf(brush: BristleBrush, weight: number): BrushHead {
  const { density = 40, size = 3, thickness = 50, stiffness = 50, opacity = 75, length = 100 } = brush;
  const shape = BRISTLE_SHAPE_PARAMS[brush.shape] ?? BRISTLE_SHAPE_PARAMS.roundPoint;
  const count = Math.round(6 + (clamp(density, 1, 100) / 100) * 54);
  const diameter = Math.max(0.1, size) * weight;
  return {
    ...shape,
    count,
    half: (diameter / 2) * shape.fan,
    width: Math.max(0.12, ((thickness / 100) * diameter * 1.4) / Math.sqrt(count)),
    looseness: 1 - clamp(stiffness, 1, 100) / 100,
    opacity: clamp(opacity / 100, 0.01, 1),
    taperLength: ((diameter * length) / 100) * 1.6,
  };
}

/** Paints a bundle of thin translucent strokes. */
export const bristleBrushStroke: GenerateStroke<BristleBrush> = (subpaths, attributes, brush, options) => {
  const { stroke, widthProfile } = attributes;
  if (!stroke) return [];
  const head = headOf(brush, strokeWeight(attributes));
  const random = brushRandom(options.seed ?? 1);
  const pressureAt = options.pressure?.length ? sampleProfile(options.pressure) : null;
  const widthsAt = widthProfileAt(widthProfile);
  const widest = head.half * widthProfileMaxFactor(widthProfile) * (pressureAt ? 1.6 : 1);

  return strokeSpines(subpaths).flatMap(({ spine }) => {
    const { length } = spine;
    const spreadAt = (s: number) => {
      const { l, r } = widthsAt(s / length);
      return head.half * (pressureAt ? 0.4 + 1.2 * pressureAt(s / length) : 1) * ((l + r) / 2);
    };
    const follower = bristlePath(spine, widest, spreadAt, head);
    const items: StyledItem[] = [];
    for (let i = 0; i < head.count; i++)
      items.push(...bristle(i, head, follower, random, stroke, pressureAt));
    return items;
  });
};

/** A point of the path with half the width of the brush there. */
interface BrushPlace extends SpinePoint {
  spread: number;
  /** Whether bristles simply run parallel to the path here. */
  free: boolean;
}

/** A path with the data shared by all bristles. */
interface BristlePath {
  length: number;
  closed: boolean;
  beside: BesidePath;
  at(s: number): BrushPlace;
  /** Evenly spaced points from start to end. */
  places: readonly BrushPlace[];
  /** Positions of the anchors of a curve along the path. Most bristles use the same ones. */
  anchorsAt: readonly number[];
  /** Positions where bristles are split, so that overlapping paint becomes darker. */
  cuts: readonly number[];
}

function bristlePath(
  spine: Spine,
  reach: number,
  spreadAt: (s: number) => number,
  { half }: BrushHead,
): BristlePath {
  const { length, closed } = spine;
  const path = arcLengthSpine(spine);
  const beside = besidePath(spine, reach);
  const at = (s: number): BrushPlace => {
    const place = path.at(s);
    return { ...place, s, spread: spreadAt(s), free: !beside.isNearCorner(s) };
  };
  const count = Math.max(2, Math.ceil(length / clamp(length / 120, 1, 4)));
  const places = Array.from({ length: count + 1 }, (_, i) => at((length * i) / count));
  const cuts = closed ? [] : overlapCuts(path, 2 * half, 4 * half);
  return { length, closed, beside, at, places, anchorsAt: anchorsAlong(places), cuts };
}

/** The maximum squared deviation of a bristle from its points. */
const TOLERANCE = 0.05;

function anchorsAlong(places: readonly BrushPlace[]): number[] {
  let i = 0;
  return fitCurves(places, TOLERANCE).map(({ x, y }) => {
    while (places[i].x !== x || places[i].y !== y) i++;
    return places[i].s;
  });
}

function fitBristle(points: readonly BristlePoint[], { anchorsAt }: BristlePath): Anchor[] {
  const indices: number[] = [];
  let i = 0;
  for (const s of anchorsAt) {
    while (i < points.length && points[i].s < s) i++;
    if (i > 0 && i < points.length - 1 && i !== indices.at(-1)) indices.push(i);
  }
  return fitCurves(points, TOLERANCE, {}, indices);
}

/**
 * Flat brushes have a fixed angle, with the edge rising to the right. `THICKNESS` is relative to the width.
 */
const EDGE = { x: Math.SQRT1_2, y: -Math.SQRT1_2 };
const THICKNESS = 0.3;

function bristle(
  index: number,
  head: BrushHead,
  path: BristlePath,
  random: () => number,
  stroke: Paint,
  pressureAt: ValueAt | null,
): StyledItem[] {
  const { count, flat } = head;
  const { length, closed, places, cuts } = path;
  const place = -1 + (2 * (index + 0.5)) / count + ((random() - 0.5) * 1.6) / count;
  const across = Math.sin((place * Math.PI) / 2);
  const [start, end] = closed ? [0, length] : bristleEnds(place, head, length, random);
  if (end - start < 0.5) return [];
  const stray = bristleWobble(random, head.half);
  const straying = head.looseness * head.half * 0.35;
  const step = length / (places.length - 1);
  const between = places.slice(Math.floor(start / step + 1.01), Math.ceil(end / step - 0.01));
  const followed = [path.at(start), ...between, path.at(end)];
  const points = flat
    ? flatBristle(followed, place, index % 2 ? 1 : -1, s => straying * stray(s))
    : roundBristle(followed, path, (s, spread) => across * spread + straying * stray(s), head.half);
  const opacity = head.opacity * (0.45 + random() * 0.45);
  const strokeWidth = head.width * (0.7 + random() * 0.6);
  const stops = cuts.map(cut => points.findIndex(({ s }) => s >= cut));
  const items: StyledItem[] = [];
  let from = 0;
  for (const to of [...stops, points.length - 1]) {
    if (to <= from) continue;
    const middle = (points[from].s + points[to].s) / 2;
    const pressed = pressureAt ? 0.55 + 0.9 * pressureAt(middle / length) : 1;
    items.push({
      subpaths: [{ anchors: fitBristle(points.slice(from, to + 1), path), closed: false }],
      fill: null,
      ...translucent(stroke, Math.min(1, opacity * pressed)),
      strokeWidth,
      strokeCap: cuts.length ? 'butt' : 'round',
      strokeJoin: 'round',
    });
    from = to;
  }
  return items;
}

type BristlePoint = Pick<SpinePoint, 'x' | 'y' | 's'>;

/** A flat brush is held at a constant angle, so all bristles move in parallel. */
function flatBristle(
  followed: readonly BrushPlace[],
  along: number,
  side: 1 | -1,
  stray: ValueAt,
): BristlePoint[] {
  const across = side * THICKNESS * Math.sqrt(Math.max(0, 1 - along * along));
  return followed.map(({ x, y, s, tx, ty, spread }) => ({
    x: x + spread * (along * EDGE.x - across * EDGE.y) + ty * stray(s),
    y: y + spread * (along * EDGE.y + across * EDGE.x) - tx * stray(s),
    s,
  }));
}

/** A round brush has no angle, so its bristles keep their distance from the path. */
function roundBristle(
  followed: readonly BrushPlace[],
  { beside }: BristlePath,
  distanceAt: (s: number, spread: number) => number,
  half: number,
): BristlePoint[] {
  const edge = followed.map((at): SidePoint => {
    const { s, tx, ty, spread, free } = at;
    const distance = distanceAt(s, spread);
    const { x, y } = free ? { x: at.x + ty * distance, y: at.y - tx * distance } : beside.place(s, distance);
    return { x, y, s, px: at.x, py: at.y, tx, ty, reach: Math.abs(distance), corner: false };
  });
  // Removes loops in tight bends, where bristles on the inner side would run backward.
  return removeOffsetLoops(edge, 8 * half).edge;
}

/** Returns the positions at which a bristle starts and stops painting. */
function bristleEnds(
  place: number,
  { taper, taperLength }: BrushHead,
  length: number,
  random: () => number,
): [start: number, end: number] {
  const reach = Math.min(length / 2, taperLength);
  const start = Math.min(0.45 * length, reach * taper(clamp(place, -1, 1)) + random() * reach * 0.15);
  const end = Math.max(0.55 * length, length - reach * taper(clamp(-place, -1, 1)) - random() * reach * 0.15);
  return [start, end];
}

/** Returns the sum of three waves, from -1 to 1. Their length scales with the size of the brush. */
function bristleWobble(random: () => number, half: number): ValueAt {
  const waves = [1, 2, 3].map(k => ({
    frequency: ((0.1 + random() * 0.25) * k) / half,
    phase: random() * 2 * Math.PI,
    height: 1 / k,
  }));
  return s => {
    let sum = 0;
    for (const { frequency, phase, height } of waves) sum += height * Math.sin(s * frequency + phase);
    return sum / 1.83;
  };
}

function translucent(stroke: Paint, opacity: number): Pick<StyledItem, 'stroke' | 'opacity'> {
  if (stroke.type !== 'solid') return { stroke, opacity };
  return { stroke: { ...stroke, opacity: (stroke.opacity ?? 1) * opacity } };
}

/**
 * Returns the positions at which bristles are split because the path returns close to itself. No part between
 * two splits overlaps itself, so that paint builds up. Ignores points less than `gap` apart along the path.
 */
function overlapCuts({ at, length }: SpineSampler, radius: number, gap: number): number[] {
  const cuts: number[] = [];
  const size = Math.max(radius, 0.001);
  const cells = new Map<number, SpinePoint[]>();
  const step = Math.max(radius / 2, length / 600);
  for (let s = 0; s <= length; s += step) {
    const place = at(s);
    const [column, row] = [Math.floor(place.x / size), Math.floor(place.y / size)];
    const isNear = (other: SpinePoint) =>
      s - other.s > gap && Math.hypot(place.x - other.x, place.y - other.y) < radius;
    const around = [-1, 0, 1].flatMap(dx => [-1, 0, 1].map(dy => cells.get(cellKey(column + dx, row + dy))));
    if (around.some(cell => cell?.some(isNear))) {
      cuts.push(s);
      cells.clear();
    }
    const key = cellKey(column, row);
    const cell = cells.get(key);
    if (cell) cell.push(place);
    else cells.set(key, [place]);
  }
  return cuts;
}

/** Returns a unique number for each grid cell, for up to two million rows on both sides of the origin. */
const cellKey = (column: number, row: number) => column * 2 ** 22 + row;
