import { inflateRect, pointsBounds, rectsIntersect } from '../../core/bounds/rects';
import type { Rect, Subpath } from '../../core/geometry/types';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { loadedGeometryEngine, runGeometrySync } from '../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import { strokeStyle } from '../pdf/read/paint-styles';
import type { PostScriptInterpreter } from './interpreter';

/** The estimated work for finding out where two parts of a line cross, and for each point of the area. */
const CROSSING = 1000;
const POINT = 200;

/** Replaces the path with the area that its stroke covers. Keeps the path if that area can't be computed. */
export function strokePath(ps: PostScriptInterpreter): void {
  const { gs } = ps;
  const { subpaths, texts } = gs.path;
  if (!subpaths.length || !loadedGeometryEngine() || texts.some(({ hasOutlines }) => !hasOutlines)) return;
  const style = strokeStyle(gs);
  chargeCrossings(ps, subpaths, style.strokeWidth ?? 0);
  const shapes = runGeometrySync(GeomOp.STROKE, [{ subpaths }], strokeEngineParams(style));
  const areas = shapes.flatMap(shape => shape.subpaths);
  ps.charge(POINT * areas.reduce((sum, { anchors }) => sum + anchors.length, 0));
  gs.path.take();
  gs.path.subpaths = areas;
}

/** Counts in advance how many parts of a line may cross, since scribbles could take minutes. */
function chargeCrossings(ps: PostScriptInterpreter, subpaths: readonly Subpath[], width: number): void {
  const parts: Rect[] = [];
  for (const { anchors } of subpaths)
    for (const [i, { ox, oy, x, y }] of anchors.entries()) {
      const to = anchors[(i + 1) % anchors.length];
      const points = [{ x, y }, { x: ox, y: oy }, { x: to.ix, y: to.iy }, to];
      parts.push(inflateRect(pointsBounds(points), width / 2));
    }
  parts.sort((a, b) => a.x - b.x);
  for (const [i, part] of parts.entries())
    for (let k = i + 1; k < parts.length && parts[k].x <= part.x + part.w; k++)
      ps.charge(rectsIntersect(part, parts[k]) ? CROSSING : 1);
}
