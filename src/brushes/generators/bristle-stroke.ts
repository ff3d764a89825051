/*
 * Paints a path as a bundle of thin translucent strokes. The measures that all bristles share are
 * derived once from the brush and the stroke weight; each spine of the path then gets its own
 * helpers for placing points and measuring spread. Every bristle samples its course along the
 * spine, shifts the samples sideways and fits curves through them. One seeded random source serves
 * all bristles in turn, so adding, dropping or reordering a call to it changes the look of
 * everything drawn afterwards. An open path that crosses itself has its bristles cut into pieces,
 * so that paint can darken where it overlaps.
 */
import { clamp } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import { fitCurves } from '../../core/geometry/fit-curves';
import type { Point } from '../../core/geometry/types';
import type { BristleBrush, BristleShape, StyledItem } from '../model/brush';
import type { ValueAt } from '../model/smooth-values';
import { widthProfileAt, widthProfileMaxFactor } from '../model/width-profile';
import { type BesidePath, besidePath } from './beside-path';
import { brushRandom, sampleProfile } from './brush-values';
import type { GenerateStroke } from './generate-stroke';
import { arcLengthSpine, type Spine, type SpineSampler } from './spine';
import { strokeSpines, strokeWeight } from './stroke-attributes';

interface ShapeParams {
  flat: boolean;
  /** How much later a bristle sets in, by its place across the brush from -1 to 1, as a share of the taper's length. */
  taper(place: number): number;
  /**
   * Factor on half the brush's width; 1.7 makes a brush of half width 10 reach 17 to each side.
   */
  fan: number;
}

const shapeOf = (flat: boolean, taper: ShapeParams['taper'], fan = 1): ShapeParams => ({ flat, taper, fan });
const pointed = (place: number) => place * place;
const curved = (place: number) => Math.abs(place);
/**
 * Rises from 0 at one edge to 1 at the other, unlike the other tapers, which are symmetric.
 */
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

/** What all bristles of a stroke have in common. */
interface BrushHead extends ShapeParams {
  count: number;
  /** Half of the brush's width, and how wide a bristle is. */
  half: number;
  width: number;
  /** How much the bristles stray, from 0 to 1. */
  looseness: number;
  opacity: number;
  taperLength: number;
}

/**
 * With the defaults and a weight of 1, density 40 gives round(6 + 0.4 * 54) = 28 bristles, the
 * diameter is 3, a bristle is 0.5 * 3 * 1.4 / √28 ≈ 0.4 wide and the taper is 4.8 long. Dividing
 * by the root of the count makes bristles thinner as they get denser, but less than in proportion.
 */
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

/** A bundle of thin translucent strokes beside each other. */
export const bristleBrushStroke: GenerateStroke<BristleBrush> = (subpaths, attributes, brush, options) => {
  const { stroke, widthProfile } = attributes;
  if (!stroke) return [];
  const head = headOf(brush, strokeWeight(attributes));
  const random = brushRandom(options.seed ?? 1);
  const pressureAt = options.pressure?.length ? sampleProfile(options.pressure) : null;
  const widthsAt = widthProfileAt(widthProfile);
  // The 1.6 is what `spreadAt` reaches at a pressure of 1 (0.4 + 1.2). Change both together, or
  // the path helper is built for too small a reach.
  const widest = head.half * widthProfileMaxFactor(widthProfile) * (pressureAt ? 1.6 : 1);

  return strokeSpines(subpaths).flatMap(({ spine }) => {
    const { length } = spine;
    const follower: BristlePath = {
      beside: besidePath(spine, widest),
      path: arcLengthSpine(spine),
      spreadAt(s, nx, ny) {
        const { l, r } = widthsAt(s / length);
        // A pressure of 0.5 is neutral: 0.4 + 1.2 * 0.5 = 1, the same as without pressure.
        const pressed = pressureAt ? 0.4 + 1.2 * pressureAt(s / length) : 1;
        return (head.flat ? flatSpread(head.half, nx, ny) : head.half) * pressed * ((l + r) / 2);
      },
      pieceLength: piecesOf(spine, head),
    };
    const items: StyledItem[] = [];
    for (let i = 0; i < head.count; i++)
      items.push(...bristle(i, head, follower, random, stroke, pressureAt));
    return items;
  });
};

interface BristlePath {
  beside: BesidePath;
  path: SpineSampler;
  /** How far the brush reaches to both sides at a place, across a unit vector. */
  spreadAt(s: number, nx: number, ny: number): number;
  /** Bristles are cut into such pieces where paint is to build up on paint; 0 for none. */
  pieceLength: number;
}

/** A brush that is flat reaches less far across its edge, which rises to the right. */
function flatSpread(half: number, nx: number, ny: number): number {
  // Splits the direction into its parts along and across the edge. For a horizontal path the unit
  // vector is (0, -1), which gives about 0.71 and 0.21 of `half`, together 0.74.
  const along = (half * (nx - ny)) / Math.SQRT2;
  const across = (0.3 * half * (nx + ny)) / Math.SQRT2;
  return Math.sqrt(along * along + across * across);
}

function bristle(
  index: number,
  head: BrushHead,
  { beside, path, spreadAt, pieceLength }: BristlePath,
  random: () => number,
  stroke: Paint,
  pressureAt: ValueAt | null,
): StyledItem[] {
  const { count, flat } = head;
  const { length, closed } = path;
  // Each bristle has a slot of width 2 / count and strays at most 0.8 / count from its middle.
  // Even the outermost ones therefore stay between -1 and 1: with 28 bristles, the first lies
  // between about -0.993 and -0.936.
  const place = -1 + (2 * (index + 0.5)) / count + ((random() - 0.5) * 1.6) / count;
  // The sine crowds the bristles of a round brush towards its edges: place 0.5 moves to 0.71.
  const across = flat ? place : Math.sin((place * Math.PI) / 2);
  const [start, end] = closed ? [0, length] : bristleEnds(place, head, length, random);
  // Drops bristles too short to see. This also keeps a path of length 0 away from the divisions by
  // length below.
  if (end - start < 0.5) return [];
  const stray = bristleWobble(random);
  const straying = head.looseness * head.half * 0.35;
  // Samples lie 1 to 4 units apart: 2 on a path of 240, and no more than 4 however long it is.
  const step = clamp(length / 120, 1, 4);
  const steps = Math.max(2, Math.ceil((end - start) / step));
  const points: Point[] = [];
  for (let j = 0; j <= steps; j++) {
    const s = start + ((end - start) * j) / steps;
    const { tx, ty } = path.at(s);
    points.push(beside.place(s, across * spreadAt(s, ty, -tx) + straying * stray(s)));
  }
  const opacity = head.opacity * (0.45 + random() * 0.45);
  const strokeWidth = head.width * (0.7 + random() * 0.6);
  // A piece length of 6 on a bristle 240 long with 120 steps gives 3 steps per piece. Without
  // pieces, the loop below runs once over the whole bristle.
  const pieceSteps = pieceLength ? Math.max(2, Math.round((pieceLength / (end - start)) * steps)) : steps;
  const items: StyledItem[] = [];
  for (let from = 0; from < steps; from += pieceSteps) {
    // The slice includes the point at `to`, where the next piece starts, so neighbouring pieces
    // meet without a gap.
    const to = Math.min(steps, from + pieceSteps);
    const middle = start + ((end - start) * (from + to)) / (2 * steps);
    // Pressure is read once per piece, at its middle, because an item has a single opacity. Again
    // 0.5 is neutral: 0.55 + 0.9 * 0.5 = 1.
    const pressed = pressureAt ? 0.55 + 0.9 * pressureAt(middle / length) : 1;
    // Cut pieces end bluntly, since round caps would overlap at every joint and show as darker
    // spots in translucent paint.
    items.push({
      subpaths: [{ anchors: fitCurves(points.slice(from, to + 1), 0.05), closed: false }],
      fill: null,
      ...translucent(stroke, Math.min(1, opacity * pressed)),
      strokeWidth,
      strokeCap: pieceSteps < steps ? 'butt' : 'round',
      strokeJoin: 'round',
    });
  }
  return items;
}

/** Where a bristle touches the paper and where it leaves it. */
function bristleEnds(
  place: number,
  { taper, taperLength }: BrushHead,
  length: number,
  random: () => number,
): [start: number, end: number] {
  const reach = Math.min(length / 2, taperLength);
  // The limits of 0.45 and 0.55 leave at least a tenth of the path to every bristle, however long
  // the taper is.
  const start = Math.min(0.45 * length, reach * taper(clamp(place, -1, 1)) + random() * reach * 0.15);
  // The place is mirrored here, so a slanted brush that sets in first at one edge also lifts first
  // at that edge, and both ends slant the same way. Symmetric shapes are not affected.
  const end = Math.max(0.55 * length, length - reach * taper(clamp(-place, -1, 1)) - random() * reach * 0.15);
  return [start, end];
}

/** Three waves of different lengths, together from -1 to 1. */
function bristleWobble(random: () => number): ValueAt {
  const waves = [1, 2, 3].map(k => ({
    frequency: (0.02 + random() * 0.05) * k,
    phase: random() * 2 * Math.PI,
    height: 1 / k,
  }));
  return s => {
    let sum = 0;
    for (const { frequency, phase, height } of waves) sum += height * Math.sin(s * frequency + phase);
    // The heights add up to 1 + 1/2 + 1/3 ≈ 1.83.
    return sum / 1.83;
  };
}

function translucent(stroke: Paint, opacity: number): Pick<StyledItem, 'stroke' | 'opacity'> {
  // Only a solid paint takes the opacity itself, multiplied by its own: 0.5 and 0.6 become 0.3.
  // For other paints it is set on the item.
  if (stroke.type !== 'solid') return { stroke, opacity };
  return { stroke: { ...stroke, opacity: (stroke.opacity ?? 1) * opacity } };
}

function piecesOf(spine: Spine, { half }: BrushHead): number {
  const { length, closed } = spine;
  // A single path paints its own crossing only once; separate items add up there. The check uses
  // the brush's full width as radius and ignores the stretch of two widths just behind, which is
  // always near.
  const isCrossed = !closed && spineSelfOverlaps(arcLengthSpine(spine), length, 2 * half, 4 * half);
  // The share of the length keeps long paths from being cut into ever more pieces.
  return isCrossed ? Math.max(4 * half, length / 40) : 0;
}

/** Whether a path comes back within `radius` of itself, leaving out what lies less than `gap` behind. */
export function spineSelfOverlaps(
  { at }: SpineSampler,
  length: number,
  radius: number,
  gap: number,
): boolean {
  // Cells are as wide as the radius, so any point within reach lies in the same cell or one of its
  // eight neighbours. The minimum avoids dividing by 0.
  const size = Math.max(radius, 0.001);
  const cells = new Map<number, { x: number; y: number; s: number }[]>();
  // Two samples per radius, but no more than about 600 in total, so long paths are checked more
  // coarsely.
  const step = Math.max(radius / 2, length / 600);
  for (let s = 0; s <= length; s += step) {
    const { x, y } = at(s);
    const [column, row] = [Math.floor(x / size), Math.floor(y / size)];
    for (let dx = -1; dx <= 1; dx++)
      for (let dy = -1; dy <= 1; dy++)
        for (const other of cells.get(cellKey(column + dx, row + dy)) ?? [])
          if (s - other.s > gap && Math.hypot(x - other.x, y - other.y) < radius) return true;
    const key = cellKey(column, row);
    const cell = cells.get(key);
    if (cell) cell.push({ x, y, s });
    else cells.set(key, [{ x, y, s }]);
  }
  return false;
}

/** A number for each cell of a grid with two million rows on both sides of the origin. */
const cellKey = (column: number, row: number) => column * 2 ** 22 + row;
