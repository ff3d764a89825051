import { UserError } from '../../../base/user-error';
import { rectsIntersect } from '../../../core/bounds/rects';
import { signedArea, subpathsBounds } from '../../../core/geometry/curves';
import type { Point, Subpath } from '../../../core/geometry/types';
import { GeomOp, type GeomShape } from '../../../engines/geometry/geometry-codec';
import { TOO_INTRICATE } from '../../../engines/geometry/geometry-engine';
import { runGeometry } from '../../../engines/geometry/run-geometry';
import type { DxfExportItem, ShapeItem } from './collect-items';
import { lineRuns, windingsAround } from './cut-lines';
import { polylineOf } from './flat-lines';
import { findArea, isRedrawn, isWide, linesOf, type Part, partsOf } from './painted-parts';
import { opacitiesFor, sharesOf } from './shares';

/** What is seen of a part with one opacity. */
interface Seen {
  opacity: number;
  area?: Subpath[];
  lines?: Point[][];
}

/** Nothing is said of parts that stay as they are. */
type SeenParts = Map<Part, Seen[]>;

interface Parting {
  /** Whether areas are written as such: only these hide what they cover. */
  fills: boolean;
  warn(sentence: string): void;
}

const SHOWING_THROUGH =
  'Lines, letters and images of half-transparent artwork can let what they cover show through in the DXF file.';

const EXACT = { tol: 0.01 };

const areAlike = (opacity: number, other: number) => Math.abs(opacity - other) < 0.004;

/**
 * A page paints an object, a group or a layer as a whole, and fades it then. Drawings make each area and each line transparent by
 * itself: so that they look the same, what lies over each other in such a whole is parted into areas that don't.
 */
export async function partSeeThrough(
  items: readonly DxfExportItem[],
  parting: Parting,
): Promise<DxfExportItem[]> {
  const parted: DxfExportItem[] = [];
  for (let from = 0; from < items.length; ) {
    const whole = items[from].within.at(0);
    let to = from + 1;
    while (whole && to < items.length && items[to].within[0] === whole) to++;
    const own = items.slice(from, to);
    parted.push(...(whole ? await partWhole(own, parting) : own));
    from = to;
  }
  return parted;
}

async function partWhole(
  items: readonly DxfExportItem[],
  { fills, warn }: Parting,
): Promise<readonly DxfExportItem[]> {
  const partsOfItems = items.map(item => partsOf(item, fills));
  const parts = partsOfItems.flat();
  if (parts.every(({ alone }) => alone === 1)) return items;
  try {
    if (fills) await Promise.all(parts.map(findArea));
    if (parts.some((part, i) => parts.slice(0, i).some(below => showsThrough(part, below))))
      warn(SHOWING_THROUGH);
    const isStacked = parts.findLastIndex(({ area }) => area) > 0;
    if (!isStacked && parts[0].paint !== 'both') return items;
    const seen: SeenParts = new Map();
    for (const [i, part] of parts.entries()) {
      const lines = part.paint === 'stroke' && !part.area && seenLines(part, parts.slice(i + 1));
      if (lines) seen.set(part, lines);
    }
    const areas = parts.filter(({ area }) => area);
    await trimOpaque(areas);
    await findSeenAreas(areas, seen);
    return items.flatMap((item, i) => seenItems(item, partsOfItems[i], seen));
  } catch {
    // What is too intricate to be parted stays as it is.
    warn(SHOWING_THROUGH);
    return items;
  }
}

/** Whether a part lets another one be seen that it covers; where thin lines cross, nobody notices. */
function showsThrough(part: Part, below: Part): boolean {
  const isParted = hidesAll(part)
    ? below.area || below.paint
    : !below.area && below.paint && !isWide(below.item);
  return !isParted && !!part.box && !!below.box && rectsIntersect(part.box, below.box);
}

/** Whether nothing can be seen through a part but for its opacity: only photos without holes are sure to have none. */
const hidesAll = ({ area, item }: Part): boolean => !!area && (item.kind !== 'image' || item.isSolid);

/** Of areas that are opaque but for the whole, only the uppermost are seen: that is found much faster than what all others show. */
async function trimOpaque(parts: readonly Part[]): Promise<void> {
  const opaque = parts.filter(part => {
    const [{ opacity }, ...inner] = part.within;
    return opacity < 1 && hidesAll(part) && [part, ...inner].every(each => each.opacity === 1);
  });
  const results = await runGeometry(GeomOp.TRIM, areasOf(opaque), [], EXACT);
  const left = opaque.map((): Subpath[] => []);
  for (const { owner, subpaths } of results) left[owner].push(...subpaths);
  for (const [i, part] of opaque.entries()) {
    const [before, after] = [part.area!.subpaths, left[i]].map(sizeOf);
    if (before - after < 0.01 * (1 + 0.001 * before)) continue;
    Object.assign(part, {
      area: { subpaths: left[i], filled: true },
      box: subpathsBounds(left[i]),
      isCut: true,
    });
  }
}

/** Beyond this many pairs of parts that may overlap, there are more areas to tell apart than anybody could see. */
const MOST_PAIRS = 20_000;

function haveRoom(parts: readonly Part[]): boolean {
  let pairs = 0;
  return parts.every(({ box }, i) => {
    for (let k = 0; k < i; k++) if (box && parts[k].box && rectsIntersect(box, parts[k].box!)) pairs++;
    return pairs <= MOST_PAIRS;
  });
}

const areasOf = (parts: readonly Part[]) => parts.map(({ area }) => area!);

const sizeOf = (subpaths: GeomShape['subpaths']) =>
  Math.abs(subpaths.reduce((sum, { anchors }) => sum + signedArea(anchors), 0));

/** Finds out what is seen of areas that lie over each other. */
async function findSeenAreas(parts: readonly Part[], seen: SeenParts): Promise<void> {
  if (!haveRoom(parts)) throw new UserError(TOO_INTRICATE);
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
  const solid = covering.filter(hidesAll);
  const opacities = opacitiesFor(sharesOf(solid));
  return covering.map(part => {
    const i = solid.indexOf(part);
    if (i >= 0) return [part, opacities[i] ?? part.alone];
    const above = covering.slice(covering.indexOf(part) + 1).filter(hidesAll);
    return [part, opacitiesFor(sharesOf([part, ...above]))[0] ?? part.alone];
  });
}

/** How far beside a line an area has to reach to cover it, in points: many lines run along the edges of others. */
const BESIDE = 0.1;

/** What is seen of a line beneath areas. */
function seenLines(line: Part, above: readonly Part[]): Seen[] | null {
  const { box, alone, item } = line;
  const covers = above
    .filter(part => hidesAll(part) && box && part.box && rectsIntersect(part.box, box))
    .map(part => ({ part, polygons: part.area!.subpaths.map(({ anchors }) => polylineOf(anchors, true)) }));
  if (!covers.length) return null;
  const seen = new Map<number, Point[][]>();
  const polygons = covers.flatMap(cover => cover.polygons);
  for (const piece of linesOf(item as ShapeItem)) {
    const runs = lineRuns(piece, polygons, ({ x, y }, direction) => {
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
    for (const { points, kind } of runs) seen.set(kind, [...(seen.get(kind) ?? []), points]);
  }
  if (seen.size === 1 && seen.has(alone)) return null;
  return [...seen]
    .map(([opacity, lines]) => ({ opacity, lines }))
    .filter(({ opacity }) => !areAlike(opacity, 0));
}

/** An item as it is, or one for each piece that is seen of it. */
function seenItems(item: DxfExportItem, parts: readonly Part[], seen: SeenParts): DxfExportItem[] {
  if (!parts.some(part => seen.has(part))) return [item];
  return parts.flatMap((part): DxfExportItem[] => {
    const pieces = seen.get(part);
    if (item.kind === 'text') return [item];
    if (item.kind === 'image')
      return pieces!.map(({ opacity, area }) => {
        return { ...item, opacity, clip: area!.map(({ anchors }) => polylineOf(anchors, true)) };
      });
    if (!pieces) return [{ ...item, [part.paint === 'fill' ? 'stroke' : 'fill']: null }];
    const { color } = (part.paint === 'stroke' ? item.stroke : item.fill)!;
    return pieces.map(({ opacity, area, lines }) => {
      const ink = { color, opacity };
      if (area) return { ...item, subpaths: area, filled: undefined, fill: ink, stroke: null };
      return { ...item, subpaths: [], lines, dash: undefined, fill: null, stroke: ink };
    });
  });
}
