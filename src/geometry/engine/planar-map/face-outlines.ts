import { joinCubics } from '../../../core/geometry/fit-curves';
import type { Segment, Subpath } from '../../../core/geometry/types';
import type { PlanarFace, PlanarMap } from './planar-types';
import { halfEdgeCubic } from './trace-faces';

/**
 * The border of a face. While paths are dragged, a map is made for every frame; a face whose border is still the same
 * has the same outline in all of them, by which whatever else is known about it is remembered.
 */
export interface FaceOutline {
  /** The curve of each edge, and whether the face runs along it backwards, in the order of the face's cycles. */
  readonly edges: readonly Segment[];
  readonly isBack: readonly boolean[];
  /** Closed, the outer boundary first. */
  readonly subpaths: readonly Subpath[];
}

/** An edge has a face on either side, and a few more while something is dragged to and fro. */
const KEPT = 4;
const known = new WeakMap<Segment, FaceOutline[]>();
const ofFaces = new WeakMap<PlanarFace, FaceOutline>();

export function faceOutline(map: PlanarMap, face: PlanarFace): FaceOutline {
  let outline = ofFaces.get(face);
  if (!outline) ofFaces.set(face, (outline = findOutline(map, face)));
  return outline;
}

function findOutline({ edges }: PlanarMap, { cycles }: PlanarFace): FaceOutline {
  const first = edges[cycles[0][0] >> 1].c;
  const others = known.get(first) ?? [];
  const same = others.find(outline => {
    let at = 0;
    return (
      outline.subpaths.length === cycles.length &&
      cycles.every((halves, i) => {
        const isEqual = halves.every((half, k) => {
          return outline.edges[at + k] === edges[half >> 1].c && outline.isBack[at + k] === !!(half & 1);
        });
        at += halves.length;
        return isEqual && outline.subpaths[i].anchors.length === halves.length;
      })
    );
  });
  if (same) return same;
  const halves = cycles.flat();
  const outline: FaceOutline = {
    edges: halves.map(half => edges[half >> 1].c),
    isBack: halves.map(half => !!(half & 1)),
    subpaths: cycles.map(cycle =>
      subpathThrough(
        cycle.map(half => halfEdgeCubic(edges, half)),
        true,
      ),
    ),
  };
  known.set(first, [outline, ...others.slice(0, KEPT - 1)]);
  return outline;
}

const facesOf = new WeakMap<PlanarMap, ReadonlyMap<FaceOutline, number>>();

/** The number of each face of a map by its outline. */
export function facesByOutline(map: PlanarMap): ReadonlyMap<FaceOutline, number> {
  let faces = facesOf.get(map);
  if (!faces) facesOf.set(map, (faces = new Map(map.faces.map(face => [faceOutline(map, face), face.id]))));
  return faces;
}

/** A subpath through curves that follow each other; a closed one ends where it began. */
export function subpathThrough(cubics: readonly Segment[], closed: boolean): Subpath {
  const anchors = joinCubics(cubics);
  if (closed) {
    const last = anchors.pop()!;
    anchors[0].ix = last.ix;
    anchors[0].iy = last.iy;
  }
  return { anchors, closed };
}
