import { cut, type Plane, planeOf, type SpaceFace } from './face-order';
import { eachNearPair } from './near-pairs';
import { boxOf } from './separate-bodies';
import { crossVec3, dotVec3, lengthVec3, type Vec3 } from './space';

/**
 * Cuts faces where those of other solids go through them, as a stroke does through its fill. Each piece then lies before
 * the others or behind them, and the line between two solids is as smooth as these are.
 */
export function cutWhereSolidsCross(faces: readonly SpaceFace[], tolerance: number): readonly SpaceFace[] {
  const boxes = faces.map(({ points }) => boxOf(points));
  const planes = faces.map(planeOf);
  const cutters = new Map<number, number[]>();
  eachNearPair(boxes, tolerance, (a, b) => {
    if (faces[a].entry === faces[b].entry) return;
    if (!doCross(faces[a], planes[a], faces[b], planes[b], tolerance)) return;
    // One of the two is enough. Caps are large and may have holes.
    const isCut = faces[b].part === 'cap' || (faces[a].part !== 'cap' && faces[a].entry > faces[b].entry);
    const [cutter, target] = isCut ? [b, a] : [a, b];
    const known = cutters.get(target);
    if (known) known.push(cutter);
    else cutters.set(target, [cutter]);
  });
  if (!cutters.size) return faces;
  return faces.flatMap((face, i) =>
    (cutters.get(i) ?? []).reduce(
      (pieces, cutter) =>
        pieces.flatMap(piece =>
          doCross(piece, planes[i], faces[cutter], planes[cutter], tolerance)
            ? [...cut(piece, planes[cutter], 1, tolerance), ...cut(piece, planes[cutter], -1, tolerance)]
            : [piece],
        ),
      [face],
    ),
  );
}

/** Whether two faces have a line in common that runs through both. */
function doCross(a: SpaceFace, planeA: Plane, b: SpaceFace, planeB: Plane, tolerance: number): boolean {
  if (!isCutBy(a.points, planeB, tolerance) || !isCutBy(b.points, planeA, tolerance)) return false;
  const along = crossVec3(planeA.normal, planeB.normal);
  const length = lengthVec3(along);
  if (length < 1e-6) return false;
  const ofA = stretchIn(a.points, planeB, along);
  const ofB = stretchIn(b.points, planeA, along);
  return Math.min(ofA[1], ofB[1]) - Math.max(ofA[0], ofB[0]) > tolerance * length;
}

/** Whether there are points on both sides of a plane. */
function isCutBy(points: readonly Vec3[], { normal, distance }: Plane, tolerance: number): boolean {
  let [isBefore, isBehind] = [false, false];
  for (const point of points) {
    const height = dotVec3(normal, point) - distance;
    if (height > tolerance) isBefore = true;
    else if (height < -tolerance) isBehind = true;
    if (isBefore && isBehind) return true;
  }
  return false;
}

/** From where to where along a line a face lies in a plane. */
function stretchIn(
  points: readonly Vec3[],
  { normal, distance }: Plane,
  along: Vec3,
): [from: number, to: number] {
  let [from, to] = [Infinity, -Infinity];
  let last = points[points.length - 1];
  let before = dotVec3(normal, last) - distance;
  for (const point of points) {
    const height = dotVec3(normal, point) - distance;
    if (height > 0 !== before > 0) {
      const t = before / (before - height);
      const place = (1 - t) * dotVec3(along, last) + t * dotVec3(along, point);
      from = Math.min(from, place);
      to = Math.max(to, place);
    }
    [last, before] = [point, height];
  }
  return [from, to];
}
