import { addVec3, dotVec3, lengthVec3, normalizeVec3, polygonNormal, scaleVec3, type Vec3 } from './space';

export type FacePart = 'cap' | 'side' | 'bevel' | 'surface';

export interface Face {
  /** Indexes of corners: the outline and its holes. Seen from outside they run clockwise on screen. */
  rings: number[][];
  part: FacePart;
  /** It belongs to a round surface. */
  smooth: boolean;
  /** It can be seen from behind. */
  twoSided: boolean;
}

/** A surface in points around the place about which the object turns. */
export interface Mesh {
  verts: Vec3[];
  faces: Face[];
  /** A solid, of which nothing is seen from inside. */
  closed: boolean;
}

export class MeshBuilder {
  readonly verts: Vec3[] = [];
  readonly faces: Face[] = [];

  /** Answers the corner's index. */
  add(place: Vec3): number {
    return this.verts.push(place) - 1;
  }

  /** Adds a face unless it is no more than a line. Holes that are go missing. */
  face(rings: readonly (readonly number[])[], part: FacePart, smooth: boolean, twoSided = false): void {
    const [outline, ...holes] = rings.map(ring => this.clean(ring));
    if (outline)
      this.faces.push({
        rings: [outline, ...holes.flatMap(hole => (hole ? [hole] : []))],
        part,
        smooth,
        twoSided,
      });
  }

  /** A ring without corners that lie at the place of the one before; null when less than a triangle is left. */
  private clean(ring: readonly number[]): number[] | null {
    const clean = ring.filter((corner, i) => !this.areOne(corner, ring.at(i - 1)!));
    return clean.length > 2 ? clean : null;
  }

  private areOne(a: number, b: number): boolean {
    if (a === b) return true;
    const [p, q] = [this.verts[a], this.verts[b]];
    return p.every((value, i) => Math.abs(value - q[i]) < 1e-7);
  }
}

/** How round surfaces are lit: a direction for each corner of a smooth face, where edges up to 40° are none. */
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
