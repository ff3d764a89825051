import { clamp } from '../../base/numbers';
import { seededRandom } from '../../base/random';
import type { Paint } from '../../core/document/paint-types';
import { fitCurves } from '../../core/geometry/fit-curves';
import type { BristleBrush, BristleShape, StyledItem } from './brush';
import { sampleProfile } from './brush-values';
import type { GenerateStroke } from './generate-stroke';
import type { ValueAt } from './smooth-values';
import { arcLengthSpine, type SpinePoint, type SpineSampler } from './spine';
import { strokeSpines, strokeWeight } from './stroke-attributes';
import { widthProfileAt } from './width-profile';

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

const SHAPES: Readonly<Record<BristleShape, ShapeParams>> = {
  roundPoint: shapeOf(false, pointed),
  roundBlunt: shapeOf(false, place => 0.15 * Math.abs(place)),
  roundCurve: shapeOf(false, curved),
  roundAngle: shapeOf(false, slanted),
  flatPoint: shapeOf(true, pointed),
  flatBlunt: shapeOf(true, place => 0.1 * Math.abs(place)),
  flatCurve: shapeOf(true, curved),
  flatAngle: shapeOf(true, slanted),
  fan: shapeOf(true, place => 0.4 * (1 - Math.abs(place)), 1.7),
};

/** Returns the properties of a brush's shape. Files may name shapes that don't exist. */
export const bristleShape = ({ shape }: BristleBrush): ShapeParams => SHAPES[shape] ?? SHAPES.roundPoint;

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
  const { density, size, thickness, stiffness, opacity, length } = brush;
  const shape = bristleShape(brush);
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
  const random = seededRandom(options.seed ?? 1);
  const pressureAt = options.pressure?.length ? sampleProfile(options.pressure) : null;
  const widthsAt = widthProfileAt(widthProfile);
  return strokeSpines(subpaths).flatMap(({ spine }) => {
    const { length } = spine;
    const spreadAt = (s: number) => {
      const { l, r } = widthsAt(s / length);
      return head.half * (pressureAt ? 0.4 + 1.2 * pressureAt(s / length) : 1) * ((l + r) / 2);
    };
    const sampler = arcLengthSpine(spine);
    const cuts = spine.closed ? [] : overlapCuts(sampler, 2 * head.half, 4 * head.half);
    const path = { sampler, spreadAt, cuts };
    return Array.from({ length: head.count }, (_, i) =>
      bristle(i, head, path, random, stroke, pressureAt),
    ).flat();
  });
};

/** A path with the data shared by all bristles. */
interface BristlePath {
  sampler: SpineSampler;
  /** Returns half the width of the brush at a position along the path. */
  spreadAt: ValueAt;
  /** Positions where bristles are split, so that overlapping paint becomes darker. */
  cuts: readonly number[];
}

/** The maximum squared deviation of a bristle from its points. */
const TOLERANCE = 0.05;

/** The thickness of flat brushes, relative to their width. */
const THICKNESS = 0.3;

/** Returns how wide a flat brush paints along a unit vector: its edge rises to the right at 45 degrees. */
function flatSpread(x: number, y: number): number {
  return Math.hypot(x - y, THICKNESS * (x + y)) * Math.SQRT1_2;
}

function bristle(
  index: number,
  head: BrushHead,
  { sampler, spreadAt, cuts }: BristlePath,
  random: () => number,
  stroke: Paint,
  pressureAt: ValueAt | null,
): StyledItem[] {
  const { count, flat, half } = head;
  const { length, closed } = sampler;
  const place = -1 + (2 * (index + 0.5)) / count + ((random() - 0.5) * 1.6) / count;
  const across = flat ? place : Math.sin((place * Math.PI) / 2);
  const [start, end] = closed ? [0, length] : bristleEnds(place, head, length, random);
  if (end - start < 0.5) return [];
  const wobble = bristleWobble(random);
  const looseness = head.looseness * half * 0.35;
  const steps = Math.max(2, Math.ceil((end - start) / clamp(length / 120, 1, 4)));
  const points = Array.from({ length: steps + 1 }, (_, i) => {
    const s = start + ((end - start) * i) / steps;
    const { x, y, tx, ty } = sampler.at(s);
    const away = across * spreadAt(s) * (flat ? flatSpread(ty, -tx) : 1) + looseness * wobble(s);
    return { x: x + ty * away, y: y - tx * away, s };
  });
  const opacity = head.opacity * (0.45 + random() * 0.45);
  const strokeWidth = head.width * (0.7 + random() * 0.6);
  const stops = cuts.map(cut => points.findIndex(({ s }) => s >= cut));
  const items: StyledItem[] = [];
  let from = 0;
  for (const to of [...stops, steps]) {
    if (to <= from) continue;
    const middle = (points[from].s + points[to].s) / 2;
    const pressed = pressureAt ? 0.55 + 0.9 * pressureAt(middle / length) : 1;
    items.push({
      subpaths: [{ anchors: fitCurves(points.slice(from, to + 1), TOLERANCE), closed: false }],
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

/** Returns the sum of three waves, from -1 to 1. */
function bristleWobble(random: () => number): ValueAt {
  const waves = [1, 2, 3].map(k => ({
    frequency: (0.02 + random() * 0.05) * k,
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
