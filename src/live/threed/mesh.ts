import { addVec3, dotVec3, lengthVec3, normalizeVec3, polygonNormal, scaleVec3, type Vec3 } from './space';

export type FacePart = 'cap' | 'side' | 'bevel' | 'surface';

export interface Face {
  /** Vertex indexes of the outline and its holes, clockwise on screen when seen from outside. */
  rings: number[][];
  part: FacePart;
  /** Whether the face is part of a curved surface. */
  smooth: boolean;
  /** Whether the face is also visible from behind. */
  twoSided: boolean;
}

/** A surface in points, relative to the center of rotation. */
export interface Mesh {
  verts: Vec3[];
  faces: Face[];
  /** Whether the mesh is a closed solid, whose inside is never visible. */
  closed: boolean;
}

export class MeshBuilder {
  readonly verts: Vec3[] = [];
  readonly faces: Face[] = [];

  /** Returns the index of the new vertex. */
  add(place: Vec3): number {
    return this.verts.push(place) - 1;
  }

  /** Adds a face, unless it has no area. Leaves out holes without an area. */
  face(rings: readonly (readonly number[])[], part: FacePart, smooth: boolean, twoSided = false): void {
    const [outline, ...holes] = rings.map(ring => this.cleanRing(ring));
    if (outline)
      this.faces.push({
        rings: [outline, ...holes.flatMap(hole => (hole ? [hole] : []))],
        part,
        smooth,
        twoSided,
      });
  }

  /** Removes consecutive vertices at the same position. Returns null if fewer than three are left. */
  private cleanRing(ring: readonly number[]): number[] | null {
    const clean = ring.filter((corner, i) => !this.areOne(corner, ring.at(i - 1)!));
    return clean.length > 2 ? clean : null;
  }

  private areOne(a: number, b: number): boolean {
    if (a === b) return true;
    const [p, q] = [this.verts[a], this.verts[b]];
    return p.every((value, i) => Math.abs(value - q[i]) < 1e-7);
  }
}

/**
 * Returns vertex normals for smooth shading, or null for flat faces. Only averages faces that meet at less
 * than 40°.
 */
export function smoothCornerNormals({ verts, faces }: Mesh, normals: readonly Vec3[]): (Vec3[] | null)[] {
  const around = new Map<number, number[]>();
  const areas = faces.map(({ rings }) => lengthVec3(polygonNormal(rings[0].map(i => verts[i]))) / 2 + 1e-9);
  faces.forEach(({ smooth, rings }, i) => {
    if (!smooth) return;
    for (const corner of rings[0]) {
      const known = around.get(corner);
      if (known) known.push(i);
      else around.set(corner, [i]);
    }
  });
  return faces.map(({ smooth, rings }, i) => {
    if (!smooth) return null;
    return rings[0].map(corner => {
      let sum: Vec3 = [0, 0, 0];
      for (const other of around.get(corner)!)
        if (dotVec3(normals[other], normals[i]) >= CREASE)
          sum = addVec3(sum, scaleVec3(normals[other], areas[other]));
      return lengthVec3(sum) > 1e-12 ? normalizeVec3(sum) : normals[i];
    });
  });
}

const CREASE = Math.cos((40 * Math.PI) / 180);
