import { type Mesh, MeshBuilder } from './mesh';
import { type Polyline, type Ring, ringsToPolygons } from './rings';

export interface Revolution {
  /** In degrees, up to 360. */
  angle: number;
  /** Whether partial revolutions have faces at their ends. */
  cap: boolean;
  /** Number of segments in a full revolution. */
  segments: number;
}

/**
 * Revolves outlines around the y axis, from the page towards the viewer. The outlines must be to the right of
 * the axis.
 */
export function revolveMesh(polylines: readonly Polyline[], { angle, cap, segments }: Revolution): Mesh {
  const builder = new MeshBuilder();
  const isWhole = angle >= 360;
  const steps = Math.max(isWhole ? 3 : 1, Math.ceil((segments * angle) / 360));
  const isOpen = !isWhole && !cap;

  /** Returns the vertices of a line at each step. Points on the axis share one vertex. */
  const sweep = (line: Ring): number[][] => {
    const rings = Array.from({ length: isWhole ? steps : steps + 1 }, (): number[] => []);
    for (const [x, y] of line) {
      const onAxis = Math.abs(x) < 1e-9 ? builder.add([0, y, 0]) : null;
      rings.forEach((ring, k) => {
        const turn = ((angle * k) / steps) * (Math.PI / 180);
        ring.push(onAxis ?? builder.add([x * Math.cos(turn), y, x * Math.sin(turn)]));
      });
    }
    return isWhole ? [...rings, rings[0]] : rings;
  };
  const addSides = (rings: number[][], edges: number, twoSided: boolean): void => {
    for (let i = 0; i < edges; i++) {
      for (let k = 0; k < steps; k++) {
        const next = (i + 1) % rings[k].length;
        builder.face(
          [[rings[k][i], rings[k][next], rings[k + 1][next], rings[k + 1][i]]],
          'side',
          true,
          twoSided,
        );
      }
    }
  };

  const polygons = ringsToPolygons(polylines.flatMap(line => (line.closed ? [line.points] : [])));
  for (const { outer, holes } of polygons) {
    const swept = [outer, ...holes].map(sweep);
    for (const rings of swept) addSides(rings, rings[0].length, isOpen);
    if (isWhole || !cap) continue;
    builder.face(
      swept.map(rings => rings[0].toReversed()),
      'cap',
      false,
    );
    builder.face(
      swept.map(rings => rings.at(-1)!),
      'cap',
      false,
    );
  }
  for (const { points, closed } of polylines) if (!closed) addSides(sweep(points), points.length - 1, true);
  const closed = !isOpen && polygons.length > 0 && polylines.every(line => line.closed);
  return { verts: builder.verts, faces: builder.faces, closed };
}
