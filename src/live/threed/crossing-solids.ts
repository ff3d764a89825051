import { cut, type Plane, planeOf, type SpaceFace } from './face-order';
import { type Box, boxOf } from './separate-bodies';
import { crossVec3, dotVec3, lengthVec3, type Vec3 } from './space';

/**
 * Cuts faces where those of other solids go through them, as a stroke does through its fill. Each piece then lies before
 * the others or behind them, and the line between two solids is as smooth as these are.
 */
export function cutWhereSolidsCross(faces: readonly SpaceFace[], tolerance: number): readonly SpaceFace[] {
  const boxes = faces.map(({ points }) => boxOf(points));
  const planes = faces.map(planeOf);
  const byLeft = faces.map((_, i) => i).sort((a, b) => boxes[a].least[0] - boxes[b].least[0]);
  const cutters = new Map<number, number[]>();
  for (let i = 0; i < byLeft.length; i++) {
    const a = byLeft[i];
    const right = boxes[a].most[0] - tolerance;
    for (let j = i + 1; j < byLeft.length; j++) {
      const b = byLeft[j];
      if (boxes[b].least[0] >= right) break;
      if (faces[a].entry === faces[b].entry) continue;
      if (isApart(boxes[a], boxes[b], 1, tolerance) || isApart(boxes[a], boxes[b], 2, tolerance)) continue;
      if (!doCross(faces[a], planes[a], faces[b], planes[b], tolerance)) continue;
      // One of the two is enough. Caps are large and may have holes.
      const isCut = faces[b].part === 'cap' || (faces[a].part !== 'cap' && faces[a].entry > faces[b].entry);
      const [cutter, target] = isCut ? [b, a] : [a, b];
      const known = cutters.get(target);
      if (known) known.push(cutter);
      else cutters.set(target, [cutter]);
    }
  }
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

function isApart(a: Box, b: Box, axis: number, tolerance: number): boolean {
  return a.least[axis] >= b.most[axis] - tolerance || b.least[axis] >= a.most[axis] - tolerance;
}

/** Whether two faces have a line in common that runs through both. */
function doCross(a: SpaceFace, planeA: Plane, b: SpaceFace, planeB: Plane, tolerance: number): boolean {
  const along = crossVec3(planeA.normal, planeB.normal);
  const length = lengthVec3(along);
  if (length < 1e-6) return false;
  const ofA = stretchIn(a.points, planeB, along, tolerance);
  const ofB = ofA && stretchIn(b.points, planeA, along, tolerance);
  return !!ofB && Math.min(ofA[1], ofB[1]) - Math.max(ofA[0], ofB[0]) > tolerance * length;
}

/** From where to where along a line a face lies in a plane; null when it doesn't reach to both sides of it. */
function stretchIn(
  points: readonly Vec3[],
  { normal, distance }: Plane,
  along: Vec3,
  tolerance: number,
): [number, number] | null {
  const heights = points.map(point => dotVec3(normal, point) - distance);
  if (Math.max(...heights) <= tolerance || Math.min(...heights) >= -tolerance) return null;
  let [from, to] = [Infinity, -Infinity];
  heights.forEach((height, i) => {
    const j = (i + 1) % points.length;
    if (height > 0 === heights[j] > 0) return;
    const t = height / (height - heights[j]);
    const place = (1 - t) * dotVec3(along, points[i]) + t * dotVec3(along, points[j]);
    from = Math.min(from, place);
    to = Math.max(to, place);
  });
  return [from, to];
}
