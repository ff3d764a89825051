import type { Point2, Ring } from './rings';
import { polygonArea2D } from './rings';
import { dotVec3, eulerMatrix, mat3MulVec3, normalizeVec3, scaleVec3, subVec3, type Vec3 } from './space';
import type { ThreeDEffect } from './threed-effect';

/** Projects points in space onto the page. */
export interface Projection {
  /** The position of the viewer, or null at infinite distance. */
  eye: Vec3 | null;
  project(place: Vec3): Point2;
  /** Returns the direction from a point to the viewer. */
  viewDir(place: Vec3): Vec3;
}

const TOWARDS_VIEWER: Vec3 = [0, 0, 1];

/** Creates a projection. `radius` is the size of the object around its center, which is drawn at `origin`. */
export function threeDProjection(perspective: number, radius: number, [ox, oy]: Point2): Projection {
  if (perspective <= 0)
    return {
      eye: null,
      project: ([x, y]) => [ox + x, oy + y],
      viewDir: () => TOWARDS_VIEWER,
    };
  const distance = radius * (1.15 + 1 / Math.tan((Math.min(perspective, 170) / 2) * (Math.PI / 180)));
  const eye: Vec3 = [0, 0, distance];
  return {
    eye,
    project([x, y, z]) {
      const scale = distance / Math.max(0.02 * distance, distance - z);
      return [ox + x * scale, oy + y * scale];
    },
    viewDir: place => normalizeVec3(subVec3(eye, place)),
  };
}

export interface Shadow {
  rings: Ring[];
  opacity: number;
}

/**
 * Casts the shadow of faces on a plane below or behind the object. Each face is an outline with its holes.
 */
export function castShadow(
  faces: readonly (readonly (readonly Vec3[])[])[],
  effect: ThreeDEffect,
  toLight: Vec3,
  { project }: Projection,
  { places, radius }: { places: readonly Vec3[]; radius: number },
): Shadow | null {
  const normal: Vec3 =
    effect.shadowPlane === 'behind' ? TOWARDS_VIEWER : mat3MulVec3(eulerMatrix(effect.rotX), [0, -1, 0]);
  const slope = dotVec3(normal, toLight);
  if (slope < 0.05) return null;
  const lowest = places.reduce((least, place) => Math.min(least, dotVec3(normal, place)), Infinity);
  const plane = lowest - effect.shadowDistance;
  const cast = (place: Vec3): Point2 => {
    const way = Math.min(6 * radius, (dotVec3(normal, place) - plane) / slope);
    return project(subVec3(place, scaleVec3(toLight, way)));
  };
  const rings = faces.flatMap(face => {
    const shadows = face.map(ring => ring.map(cast));
    const area = polygonArea2D(shadows[0]);
    if (Math.abs(area) < 5e-10) return [];
    // Holes run in the opposite direction to their outline, so that they stay open in the shadow.
    return area > 0 ? shadows : shadows.map(ring => ring.toReversed());
  });
  return rings.length ? { rings, opacity: effect.shadowOpacity } : null;
}
