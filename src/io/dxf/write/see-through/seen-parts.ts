import { rectsIntersect } from '../../../../core/bounds/rects';
import { subpathsBounds } from '../../../../core/geometry/curves';
import type { Point, Subpath } from '../../../../core/geometry/types';
import { GeomOp, type GeomShape } from '../../../../engines/geometry/geometry-codec';
import { runGeometry } from '../../../../engines/geometry/run-geometry';
import { sizeOf } from '../areas';
import type { ShapeItem } from '../collect-items';
import { lineRuns, windingsAround } from '../cut-lines';
import { polylineOf } from '../flat-lines';
import { lightThrough } from './area-masks';
import { neighboursOf } from './near-parts';
import { hasDashes, isRedrawn, linesOf, type Part, staysLine } from './painted-parts';
import { opacitiesFor, type PaintedWhole, sharesOf } from './shares';

/** What is seen of a part with one opacity. */
export interface Seen {
  opacity: number;
  area?: Subpath[];
  lines?: Point[][];
}

/** Nothing is said of parts that stay as they are. */
export type SeenParts = Map<Part, Seen[]>;

const EXACT = { tol: 0.01 };

const areAlike = (opacity: number, other: number) => Math.abs(opacity - other) < 0.004;

/** Whether nothing can be seen through a part but for its opacity: only photos without holes are sure to have none. */
export const hidesAll = ({ area, item }: Part): boolean => !!area && (item.kind !== 'image' || item.isSolid);

/** Of areas that are opaque but for the whole, only the uppermost are seen: that is found much faster than what all others show. */
export async function trimOpaque(parts: readonly Part[], areOthersBetween: boolean): Promise<void> {
  const opaque = parts.filter(part => {
    const [outermost, ...inner] = part.within;
    const isOpaque = part.opacity === 1 && inner.every(whole => whole.opacity === 1 && !whole.mask);
    // What hides others may itself be hidden there by what is half-transparent.
    const staysSeen = !part.within.some(({ knockout }) => knockout);
    return outermost?.opacity < 1 && hidesAll(part) && isOpaque && staysSeen;
  });
  await reshape(opaque, GeomOp.TRIM, areasOf(opaque));
  if (!areOthersBetween && opaque.length === parts.length) await joinCut(opaque);
}

/** Gives parts the areas that an operation leaves of theirs. */
async function reshape(parts: readonly Part[], operation: number, shapes: GeomShape[]): Promise<void> {
  const left = parts.map((): Subpath[] => []);
  for (const { owner, subpaths } of await runGeometry(operation, shapes, [], EXACT))
    left[owner].push(...subpaths);
  for (const [i, part] of parts.entries()) {
    const [before, after] = [part.area!.subpaths, left[i]].map(sizeOf);
    if (Math.abs(before - after) < 0.01 * (1 + 0.001 * before)) continue;
    const area = { subpaths: left[i], filled: true };
    Object.assign(part, { area, box: subpathsBounds(left[i]), isCut: true });
  }
}

/** What is left of parts is one with what covers them in the same color: many programs show a hairline where two areas meet. */
async function joinCut(parts: readonly Part[]): Promise<void> {
  const neighbours = neighboursOf(parts, mostPairs(parts));
  const leads = parts.map((_, i) => i);
  const firstOf = (i: number): number => {
    while (leads[i] !== i) i = leads[i] = leads[leads[i]];
    return i;
  };
  const together = new Set<number>();
  for (const [i, part] of parts.entries()) {
    const color = colorOf(part);
    if (!part.isCut || !color) continue;
    for (const above of neighbours[i].above.filter(each => colorOf(parts[each]) === color)) {
      leads[firstOf(i)] = firstOf(above);
      together.add(i).add(above);
    }
  }
  const joined = [...together].sort((a, b) => a - b);
  const shapes = joined.map(i => ({ ...parts[i].area!, key: firstOf(i) }));
  if (shapes.length)
    await reshape(
      joined.map(i => parts[i]),
      GeomOp.MERGE,
      shapes,
    );
}

/** The color of an area; none of lines, which stay what they are. */
function colorOf(part: Part): string | undefined {
  const { item, paint } = part;
  if (item.kind !== 'shape' || staysLine(part)) return undefined;
  return (paint === 'stroke' ? item.stroke : item.fill)?.color;
}

/** Beyond this many pairs of parts that may overlap, there are more areas to tell apart than anybody could see. */
const mostPairs = (parts: readonly Part[]): number => 20_000 + 10 * parts.length;

const areasOf = (parts: readonly Part[]) => parts.map(({ area }) => area!);

/** Finds out what is seen of areas that lie over each other. */
export async function findSeenAreas(parts: readonly Part[], seen: SeenParts): Promise<void> {
  // Fails before the engine begins on what it would take minutes for.
  neighboursOf(parts, mostPairs(parts));
  const faces = new Map(parts.map(part => [part, [] as { opacity: number; shapes: GeomShape[] }[]]));
  for (const { cover, subpaths } of await runGeometry(GeomOp.DIVIDE, areasOf(parts), [], EXACT)) {
    const covering = cover.map(i => parts[i]);
    for (const [part, opacity] of opacitiesAt(covering)) {
      const own = faces.get(part)!;
      const shape = { subpaths, filled: true };
      const alike = own.find(each => areAlike(each.opacity, opacity));
      if (alike) alike.shapes.push(shape);
      else own.push({ opacity, shapes: [shape] });
    }
  }
  const shapes: GeomShape[] = [];
  const united: Seen[] = [];
  for (const [part, own] of faces) {
    if (part.masks || staysLine(part)) continue;
    if (!isRedrawn(part) && own.every(({ opacity }) => areAlike(opacity, part.alone))) continue;
    seen.set(part, []);
    for (const { opacity, shapes: pieces } of own) {
      if (areAlike(opacity, 0)) continue;
      const piece = { opacity, area: [...pieces[0].subpaths] };
      seen.get(part)!.push(piece);
      if (pieces.length < 2) continue;
      shapes.push(...pieces.map(shape => ({ ...shape, key: united.length })));
      united.push(piece);
    }
  }
  for (const { owner, subpaths } of await runGeometry(GeomOp.UNITE_GROUPS, shapes, [], EXACT))
    united[shapes[owner].key!].area = subpaths;
}

/** With which opacities parts have to be painted at a place, given all that is there. */
function opacitiesAt(covering: readonly Part[]): [Part, number][] {
  const painted = covering.filter(({ masks }) => !masks);
  const lights = new Map<PaintedWhole, number>();
  for (const whole of new Set(painted.flatMap(({ within }) => within))) {
    const shapes = covering.filter(({ masks }) => masks === whole);
    if (whole.mask) lights.set(whole, lightThrough(whole.mask, shapes));
  }
  const solid = painted.filter(hidesAll);
  const opacities = opacitiesFor(sharesOf(solid, lights));
  return painted.map((part, i) => {
    const known = solid.indexOf(part);
    if (known >= 0) return [part, opacities[known] ?? part.alone];
    const above = painted.slice(i + 1).filter(hidesAll);
    return [part, opacitiesFor(sharesOf([part, ...above], lights))[0] ?? part.alone];
  });
}

/** How far beside a line an area has to reach to cover it, in points: many lines run along the edges of others. */
const BESIDE = 0.1;

/** Areas as polygons: each may lie over many lines. */
const flattened = new WeakMap<GeomShape, Point[][]>();

function polygonsOf(area: GeomShape): Point[][] {
  let polygons = flattened.get(area);
  if (!polygons)
    flattened.set(area, (polygons = area.subpaths.map(({ anchors }) => polylineOf(anchors, true))));
  return polygons;
}

/** What is seen of a line beneath areas, which opacity masks may belong to; null where it stays whole. */
export function seenLines(line: Part, above: readonly Part[]): Seen[] | null {
  const { box, alone, item, within } = line;
  const covers = above
    .filter(part => hidesAll(part) && box && part.box && rectsIntersect(part.box, box))
    .map(part => ({ part, polygons: polygonsOf(part.area!) }));
  // The gaps between dashes have to lie where they are in what is covered.
  const areDashes = !!line.area && hasDashes(item);
  if (!covers.length && !areDashes && !within.some(({ mask }) => mask)) return null;
  const seen = new Map<number, Point[][]>();
  const areas = covers.map(({ polygons }) => polygons);
  for (const piece of linesOf(item as ShapeItem)) {
    const runs = lineRuns(piece, areas, ({ x, y }, direction) => {
      const step = BESIDE / Math.hypot(direction.x, direction.y);
      const sides = [step, -step].map(by => ({ x: x - direction.y * by, y: y + direction.x * by }));
      const covering = covers.filter(cover =>
        sides.every(side => {
          const windings = windingsAround(cover.polygons, side);
          return cover.part.area!.evenodd ? windings % 2 : windings;
        }),
      );
      const [[, opacity]] = opacitiesAt([line, ...covering.map(({ part }) => part)]);
      return areAlike(opacity, alone) ? alone : opacity;
    });
    for (const { points, kind } of runs) {
      const alike = seen.get(kind);
      if (alike) alike.push(points);
      else seen.set(kind, [points]);
    }
  }
  if (seen.size === 1 && seen.has(alone) && !areDashes) return null;
  return [...seen]
    .map(([opacity, lines]) => ({ opacity, lines }))
    .filter(({ opacity }) => !areAlike(opacity, 0));
}
