import { applyLiveCorners, hasCornerRadii, liveCornerRadii } from './corners';
import type { Anchor, Point, Subpath } from './types';

/** As near as the geometry engine gives back an anchor, in points. */
const SAME_PLACE = 0.01;

/** A live corner as it is drawn: from one anchor to the next. */
interface Rounding {
  corner: Anchor;
  /** How much it takes of its edges. */
  d: number;
  from: Anchor;
  to: Anchor;
}

/**
 * Gives what was cut out of the outlines of paths those of their live corners that are whole in it. It is drawn the same, and
 * they can still be changed.
 */
export function liveCornersOf(sources: readonly Subpath[]): (piece: Subpath) => Subpath {
  const roundings = sources.flatMap(roundingsOf);
  if (!roundings.length) return piece => piece;
  const byPlace = new Map<string, Rounding[]>();
  for (const rounding of roundings)
    for (const { x, y } of [rounding.from, rounding.to]) {
      const known = byPlace.get(cellOf(x, y));
      if (known) known.push(rounding);
      else byPlace.set(cellOf(x, y), [rounding]);
    }
  const drawnAs = (a: Anchor, b: Anchor) =>
    [...cellsAround(a)].flatMap(cell => byPlace.get(cell) ?? []).find(rounding => isDrawnAs(rounding, a, b));
  return piece => withRoundings(piece, drawnAs);
}

const cellOf = (x: number, y: number): string => `${Math.round(x)} ${Math.round(y)}`;

/** Where the engine may have moved a place to. */
const cellsAround = ({ x, y }: Point): Set<string> =>
  new Set([-1, 1].flatMap(i => [-1, 1].map(j => cellOf(x + i * SAME_PLACE, y + j * SAME_PLACE))));

function withRoundings(piece: Subpath, drawnAs: (a: Anchor, b: Anchor) => Rounding | undefined): Subpath {
  const { anchors, closed } = piece;
  const found = new Map<number, Rounding>();
  anchors.forEach((anchor, i) => {
    const next = anchors[i + 1] ?? (closed ? anchors[0] : undefined);
    const rounding = next && drawnAs(anchor, next);
    if (rounding) found.set(i, rounding);
  });
  while (found.size) {
    const kept = [...anchors.keys()].filter(i => !found.has((i || anchors.length) - 1));
    const live = kept.map(i => found.get(i)?.corner ?? anchors[i]);
    const room = liveCornerRadii(live, closed);
    // Where an edge was cut off too near, the corner would shrink.
    const tight = kept.filter((i, k) => found.has(i) && room[k].d < found.get(i)!.d - 1e-6);
    if (!tight.length) return { anchors: live, closed };
    for (const i of tight) found.delete(i);
  }
  return piece;
}

function roundingsOf({ anchors, closed }: Subpath): Rounding[] {
  if (!hasCornerRadii(anchors)) return [];
  const drawn = applyLiveCorners(anchors, closed);
  let before = 0;
  return liveCornerRadii(anchors, closed).flatMap(({ d }, i) => {
    if (!(d > 0)) return [];
    const [from, to] = drawn.slice(i + before, i + before + 2);
    before++;
    return { corner: anchors[i], d, from, to };
  });
}

/** Whether two anchors are a rounding between straight edges, in whichever direction it is passed. */
function isDrawnAs({ from, to }: Rounding, a: Anchor, b: Anchor): boolean {
  if (!isSame(a, { x: a.ix, y: a.iy }) || !isSame(b, { x: b.ox, y: b.oy })) return false;
  const [out, back] = [
    { x: a.ox, y: a.oy },
    { x: b.ix, y: b.iy },
  ];
  const [leaving, arriving] = [
    { x: from.ox, y: from.oy },
    { x: to.ix, y: to.iy },
  ];
  return (
    (isSame(a, from) && isSame(b, to) && isSame(out, leaving) && isSame(back, arriving)) ||
    (isSame(a, to) && isSame(b, from) && isSame(out, arriving) && isSame(back, leaving))
  );
}

const isSame = (a: Point, b: Point): boolean =>
  Math.abs(a.x - b.x) < SAME_PLACE && Math.abs(a.y - b.y) < SAME_PLACE;
