import { eachOverlap, outlineOf } from './cover-order';
import type { SpaceFace } from './face-order';
import type { Projection } from './projection';
import { ringArea } from './rings';
import type { Vec3 } from './space';

/**
 * Sorts faces, which come from the farthest to the nearest, into layers to be painted in that order. The faces of a layer
 * belong to one side of one solid and don't cover each other, unless they are one surface.
 */
export function faceLayers(
  faces: readonly SpaceFace[],
  { project }: Projection,
  tolerance: number,
): SpaceFace[][] {
  const surfaceOf = surfacesOf(faces);
  const surfaces = new Map<number, Surface>();
  faces.forEach((face, i) => {
    const known = surfaces.get(surfaceOf[i]);
    if (known) known.members.push(i);
    else surfaces.set(surfaceOf[i], { face, members: [i], covers: new Set(), coveredBy: 0 });
  });
  const outlines = faces.map(({ points }) => outlineOf(points.map(project)));
  eachOverlap(outlines, tolerance, (below, above, common) => {
    // What bends inwards may seem to overlap in nothing but a line.
    if (Math.abs(ringArea(common)) < tolerance ** 2) return;
    const [lower, upper] = [surfaces.get(surfaceOf[below])!, surfaces.get(surfaceOf[above])!];
    if (lower === upper || upper.covers.has(lower)) return;
    upper.covers.add(lower);
    lower.coveredBy++;
  });

  // From the nearest: what is seen first is then in one piece.
  const left = new Set([...surfaces.values()].sort((a, b) => b.members.at(-1)! - a.members.at(-1)!));
  const layers: SpaceFace[][] = [];
  while (left.size) {
    const free = [...left].filter(({ coveredBy }) => !coveredBy);
    // Those that cover each other in a circle stay in their order.
    const [first] = free.length ? free : left;
    const layer = free.length ? free.filter(({ face }) => isSameSide(face, first.face)) : [first];
    for (const surface of layer) {
      left.delete(surface);
      for (const lower of surface.covers) lower.coveredBy--;
    }
    const members = layer.flatMap(surface => surface.members).sort((a, b) => a - b);
    layers.push(members.map(i => faces[i]));
  }
  return layers.reverse();
}

/** Faces that hang together. */
interface Surface {
  /** One of them. */
  face: SpaceFace;
  members: number[];
  covers: Set<Surface>;
  coveredBy: number;
}

const isSameSide = (a: SpaceFace, b: SpaceFace) => a.entry === b.entry && a.isFar === b.isFar;

/** The number of the surface of each face. Caps are surfaces of their own, since the sides of their holes lie behind them. */
function surfacesOf(faces: readonly SpaceFace[]): number[] {
  const parents = faces.map((_, i) => i);
  const rootOf = (i: number): number => {
    while (parents[i] !== i) i = parents[i] = parents[parents[i]];
    return i;
  };
  const corners = [new Map<Vec3, number>(), new Map<Vec3, number>()];
  faces.forEach(({ points, part, isFar }, i) => {
    if (part === 'cap') return;
    for (const point of points) {
      const other = corners[Number(isFar)].get(point);
      if (other === undefined) corners[Number(isFar)].set(point, i);
      else parents[rootOf(i)] = rootOf(other);
    }
  });
  return parents.map((_, i) => rootOf(i));
}
