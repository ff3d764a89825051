import { joinPieces } from './join-pieces';
import type { FacePart } from './mesh';
import type { Projection } from './projection';
import { dotVec3, lerpVec3, normalizeVec3, type Vec3 } from './space';

/** A face in 3D space, after rotation. */
export interface SpaceFace {
  points: readonly Vec3[];
  /** The normal of each point on smooth surfaces. */
  normals: readonly Vec3[] | null;
  holes: readonly (readonly Vec3[])[];
  normal: Vec3;
  /** Index of the solid that the face belongs to. */
  entry: number;
  part: FacePart;
  /** The face that this one was cut from. */
  whole?: SpaceFace;
}

/** Above this number of pieces, the remaining faces are sorted by distance only. */
const MOST_PIECES = 20_000;

/**
 * Sorts faces from back to front, so that each can be painted over the previous ones. Faces are cut by the
 * planes of others to find the order, and joined again where nothing lies between the pieces.
 */
export function orderFaces(
  faces: readonly SpaceFace[],
  projection: Projection,
  tolerance: number,
): SpaceFace[] {
  const isCap = ({ part }: SpaceFace) => part === 'cap';
  const capsFirst = [...faces.filter(isCap), ...faces.filter(face => !isCap(face))];
  return joinPieces(orderByCutting(capsFirst, projection.eye, tolerance), projection);
}

/** Sorts faces from back to front and cuts them. `eye` is null for a viewer at infinite distance. */
function orderByCutting(faces: readonly SpaceFace[], eye: Vec3 | null, tolerance: number): SpaceFace[] {
  const ordered: SpaceFace[] = [];
  // A stack with the farthest list on top. `isOrdered` marks lists that are already sorted.
  const waiting: { faces: readonly SpaceFace[]; isOrdered: boolean }[] = [{ faces, isOrdered: false }];
  let pieces = faces.length;
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (next.isOrdered || next.faces.length < 2) {
      for (const face of next.faces) ordered.push(face);
      continue;
    }
    if (pieces > MOST_PIECES) {
      for (const face of byDistance(next.faces, eye)) ordered.push(face);
      continue;
    }
    const splitter = next.faces[chooseSplitter(next.faces, tolerance)];
    const plane = planeOf(splitter);
    const [on, front, back]: SpaceFace[][] = [[], [], []];
    for (const face of next.faces) {
      const side = face === splitter ? ON : sideOf(face, plane, tolerance);
      if (side === ON) on.push(face);
      if (side & FRONT) front.push(...(side === BOTH ? cut(face, plane, 1, tolerance) : [face]));
      if (side & BACK) back.push(...(side === BOTH ? cut(face, plane, -1, tolerance) : [face]));
    }
    pieces += on.length + front.length + back.length - next.faces.length;
    const seesFront = eye ? dotVec3(plane.normal, eye) > plane.distance : plane.normal[2] > 0;
    const [near, far] = seesFront ? [front, back] : [back, front];
    waiting.push(
      { faces: near, isOrdered: false },
      { faces: on, isOrdered: true },
      { faces: far, isOrdered: false },
    );
  }
  return ordered;
}

interface Plane {
  normal: Vec3;
  distance: number;
}

/** Positions of a face relative to a plane, whose normal points to the front. */
const [ON, FRONT, BACK, BOTH] = [0, 1, 2, 3];

function planeOf({ normal, points }: SpaceFace): Plane {
  return { normal, distance: dotVec3(normal, centroidOf(points)) };
}

export function centroidOf(points: readonly Vec3[]): Vec3 {
  let [x, y, z] = [0, 0, 0];
  for (const point of points) {
    x += point[0];
    y += point[1];
    z += point[2];
  }
  return [x / points.length, y / points.length, z / points.length];
}

function sideOf({ points }: SpaceFace, { normal, distance }: Plane, tolerance: number): number {
  let side = ON;
  for (const point of points) {
    const height = dotVec3(normal, point) - distance;
    if (height > tolerance) side |= FRONT;
    else if (height < -tolerance) side |= BACK;
  }
  return side;
}

const MOST_CANDIDATES = 5;
const MOST_SAMPLES = 60;

/**
 * Returns the index of a face that cuts few others and has about as many on both sides. Caps come first,
 * since they must not be cut.
 */
function chooseSplitter(faces: readonly SpaceFace[], tolerance: number): number {
  if (faces.length < 3 || faces[0].part === 'cap') return 0;
  const stride = Math.ceil(faces.length / MOST_SAMPLES);
  let best = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let k = 0; k < MOST_CANDIDATES; k++) {
    const index = Math.floor((k * faces.length) / MOST_CANDIDATES);
    const plane = planeOf(faces[index]);
    const counts = [0, 0, 0, 0];
    for (let i = 0; i < faces.length; i += stride) counts[sideOf(faces[i], plane, tolerance)]++;
    const cost = 4 * counts[BOTH] + Math.abs(counts[FRONT] - counts[BACK]);
    if (cost >= least) continue;
    least = cost;
    best = index;
  }
  return best;
}

/** Returns the part of a face on one side of a plane. */
function cut(face: SpaceFace, { normal, distance }: Plane, side: 1 | -1, tolerance: number): SpaceFace[] {
  const heightOf = (point: Vec3): number => {
    const height = side * (dotVec3(normal, point) - distance);
    return Math.abs(height) <= tolerance ? 0 : height;
  };
  const cutRing = (points: readonly Vec3[], normals: readonly Vec3[] | null) => {
    const kept: Vec3[] = [];
    const keptNormals: Vec3[] = [];
    points.forEach((point, i) => {
      const j = (i + 1) % points.length;
      const [from, to] = [heightOf(point), heightOf(points[j])];
      if (from >= 0) {
        kept.push(point);
        if (normals) keptNormals.push(normals[i]);
      }
      if (from * to >= 0) return;
      const t = from / (from - to);
      kept.push(lerpVec3(point, points[j], t));
      if (normals) keptNormals.push(normalizeVec3(lerpVec3(normals[i], normals[j], t)));
    });
    return { points: kept, normals: normals && keptNormals };
  };
  const { points, normals } = cutRing(face.points, face.normals);
  if (points.length < 3) return [];
  const holes = face.holes.map(hole => cutRing(hole, null).points).filter(hole => hole.length > 2);
  return [{ ...face, points, normals, holes, whole: face.whole ?? face }];
}

/** Sorts faces from back to front by the distance of their centers. */
function byDistance(faces: readonly SpaceFace[], eye: Vec3 | null): SpaceFace[] {
  const far = ({ points }: SpaceFace): number => {
    const [x, y, z] = centroidOf(points);
    return eye ? Math.hypot(x - eye[0], y - eye[1], z - eye[2]) : -z;
  };
  return faces
    .map(face => ({ face, distance: far(face) }))
    .sort((a, b) => b.distance - a.distance)
    .map(({ face }) => face);
}
