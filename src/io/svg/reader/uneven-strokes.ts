import type { StyleFields } from '../../../core/document/node';
import { transformAnchors } from '../../../core/geometry/curves';
import { matrixScaleFactor, multiplyMatrix, scaleMatrix } from '../../../core/geometry/matrix';
import type { Subpath } from '../../../core/geometry/types';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import {
  loadedGeometryEngine,
  loadGeometryEngine,
  runGeometrySync,
} from '../../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../../engines/geometry/stroke-params';
import { ellipseAxes } from '../../../engines/paint/placed-gradients';
import type { Steps, SvgSource, WalkContext } from './svg-source';

/** Differences in stroke width that are visible, in points. */
const NOTICED = 0.5;
/**
 * Longer lines, and those of drawings with more elements, remain strokes, since their areas would slow down
 * editing.
 */
const MOST_ANCHORS = 600;
const MOST_ELEMENTS = 5000;

/**
 * Returns the area of a stroke that a transformation visibly stretches or slants, since strokes of the
 * program have the same width in all directions. Returns null if it can remain a stroke. `look` has the width
 * and dashes in points, `outline` is in user space.
 */
export function* unevenStroke(
  { count }: SvgSource,
  { ctm, style, keepsStrokes }: WalkContext,
  look: Partial<StyleFields>,
  outline: () => readonly Subpath[],
): Steps<Subpath[] | null> {
  if (
    !look.stroke ||
    count > MOST_ELEMENTS ||
    keepsStrokes ||
    style['vector-effect'] === 'non-scaling-stroke'
  )
    return null;
  const scale = matrixScaleFactor(ctm);
  const { longest, shortest } = ellipseAxes(ctm);
  if (!(scale > 0) || ((longest - shortest) / scale) * look.strokeWidth! < NOTICED) return null;
  const subpaths = outline().map(({ anchors, closed }) => ({
    anchors: transformAnchors(anchors, scaleMatrix(scale)),
    closed,
  }));
  if (subpaths.reduce((sum, { anchors }) => sum + anchors.length, 0) > MOST_ANCHORS) return null;
  if (!loadedGeometryEngine()) yield loadGeometryEngine().catch(() => {});
  if (!loadedGeometryEngine()) return null;
  const shape = { subpaths, filled: true };
  const matrix = multiplyMatrix(ctm, scaleMatrix(1 / scale));
  const area = runGeometrySync(GeomOp.STROKE, [shape], strokeEngineParams(look)).flatMap(result =>
    result.subpaths.map(({ anchors, closed }) => ({ anchors: transformAnchors(anchors, matrix), closed })),
  );
  return area.length ? area : null;
}
