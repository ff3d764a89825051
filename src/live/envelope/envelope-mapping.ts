import { clamp } from '../../base/numbers';
import {
  applyMatrix,
  IDENTITY_MATRIX,
  invertMatrix,
  matrixScaleFactor,
  multiplyMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { PointMapping } from '../../engines/distortion/distort-subpaths';
import { normalizeWarp, warpMapping } from '../../engines/distortion/warp';
import { transformMeshPoints } from '../../engines/mesh/mesh-node';
import type { EnvelopeNode, EnvelopeRecord } from './envelope-records';
import { surfaceOf } from './mesh-surface';

/** Returns the rotation and scaling since the envelope was created. The contents are measured without it. */
export function envelopeFrame({ live: { frame } }: Pick<EnvelopeNode, 'live'>): Matrix {
  return frame && frame.length >= 4 ? [frame[0], frame[1], frame[2], frame[3], 0, 0] : [...IDENTITY_MATRIX];
}

/** Returns the record of an envelope after a transformation. The contents are transformed separately. */
export function transformEnvelopeLive(live: EnvelopeRecord, matrix: Readonly<Matrix>): EnvelopeRecord {
  const [a, b, c, d] = multiplyMatrix(
    [matrix[0], matrix[1], matrix[2], matrix[3], 0, 0],
    envelopeFrame({ live }),
  );
  const { frame: _, ...rest } = live;
  const moved: EnvelopeRecord = isUnturned([a, b, c, d]) ? rest : { ...rest, frame: [a, b, c, d] };
  if (live.mesh) moved.mesh = { ...live.mesh, points: transformMeshPoints(live.mesh.points, matrix) };
  return moved;
}

/**
 * Returns the function that distorts points of the contents, whose bounds are in the envelope's frame.
 * Returns null for empty bounds.
 */
export function envelopeMapping(live: EnvelopeRecord, bounds: Rect | null): PointMapping | null {
  if (!bounds || !(bounds.w > 0 && bounds.h > 0)) return null;
  const frame = envelopeFrame({ live });
  const bend =
    live.mode === 'mesh' ? meshMapping(live, bounds) : warpMapping(normalizeWarp(live.warp), bounds);
  if (!bend || isUnturned(frame)) return bend;
  const [a, b, c, d] = frame;
  const [ia, ib, ic, id] = invertMatrix(frame);
  return (x, y, to) => {
    bend(ia * x + ic * y, ib * x + id * y, to);
    // Mesh points are already in document coordinates.
    if (live.mode === 'mesh') return;
    const { x: bentX, y: bentY } = to;
    to.x = a * bentX + c * bentY;
    to.y = b * bentX + d * bentY;
  };
}

function meshMapping({ mesh }: EnvelopeRecord, { x: left, y: top, w, h }: Rect): PointMapping | null {
  const surface = mesh && surfaceOf(mesh);
  return surface ? (x, y, to) => surface.place((x - left) / w, (y - top) / h, to) : null;
}

/** Returns the size of the smallest mesh cell on the undistorted contents, or undefined for warps. */
export function smallestBend(live: EnvelopeRecord, { w, h }: Rect): number | undefined {
  if (live.mode !== 'mesh' || !live.mesh) return undefined;
  const { cols, rows } = surfaceOf(live.mesh);
  const narrowest = (stops: readonly number[]) =>
    stops.slice(1).reduce((least, stop, i) => Math.min(least, stop - stops[i]), 1);
  return Math.min(narrowest(cols) * w, narrowest(rows) * h) * matrixScaleFactor(envelopeFrame({ live }));
}

/** Returns the maximum error of distorted outlines, in points. */
export function envelopeTolerance(fidelity: number, size: number): number {
  return Math.max(0.004, clamp(size * 0.0005, 0.02, 0.25) * 4 ** ((50 - fidelity) / 50));
}

/** Returns the corners of the contents' bounds in document coordinates. */
export function contentsCorners(live: EnvelopeRecord, { x, y, w, h }: Rect) {
  const frame = envelopeFrame({ live });
  return [
    applyMatrix(frame, x, y),
    applyMatrix(frame, x + w, y),
    applyMatrix(frame, x + w, y + h),
    applyMatrix(frame, x, y + h),
  ];
}

function isUnturned([a, b, c, d]: readonly number[]): boolean {
  return [a - 1, b, c, d - 1].every(part => Math.abs(part) < 1e-12);
}
