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

/** How the contents were turned and stretched since the envelope was made. They are measured without it. */
export function envelopeFrame({ live: { frame } }: Pick<EnvelopeNode, 'live'>): Matrix {
  return frame && frame.length >= 4 ? [frame[0], frame[1], frame[2], frame[3], 0, 0] : [...IDENTITY_MATRIX];
}

/** The record after a transform, which the contents follow by themselves. */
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

/** Where an envelope takes a point of its contents, which fill `bounds` in their own frame; null for empty contents. */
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
    // The points of a mesh are where they belong already.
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

/** The size of the smallest cell of a mesh on the contents: it may be bent by itself. */
export function smallestBend(live: EnvelopeRecord, { w, h }: Rect): number | undefined {
  if (live.mode !== 'mesh' || !live.mesh) return undefined;
  const { cols, rows } = surfaceOf(live.mesh);
  const narrowest = (stops: readonly number[]) =>
    stops.slice(1).reduce((least, stop, i) => Math.min(least, stop - stops[i]), 1);
  return Math.min(narrowest(cols) * w, narrowest(rows) * h) * matrixScaleFactor(envelopeFrame({ live }));
}

/** How far bent outlines of artwork of a size may be off, in points. */
export function envelopeTolerance(fidelity: number, size: number): number {
  return Math.max(0.004, clamp(size * 0.0005, 0.02, 0.25) * 4 ** ((50 - fidelity) / 50));
}

/** The corners of the contents' box where they lie in the document. */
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
