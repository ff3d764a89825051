import { wrap } from '../../base/plug';
import type { Node } from '../../core/document/node';
import type { Anchor, Subpath } from '../../core/geometry/types';
import { drawHooks } from '../../core/render/draw-hooks';
import { tracedPath } from '../../core/render/trace-path';
import { arrowheadInsets, nodeArrowheadPaths, strokeAnchorsOf } from '../../engines/paint/arrowheads';
import { cornerAlignedDash, type DashPattern, dashPatternOf } from '../../engines/paint/dash-alignment';
import type { App } from '../../shell/app/app';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Closed outlines that are filled with the stroke's paint. */
    arrowheadPaths?: (node: Node) => Subpath[];
    /** The anchors along which the stroke runs. */
    strokeAnchors?: (node: Node) => Anchor[] | undefined;
    dashPattern?: (node: Node) => DashPattern | null;
  }
}

/** Gives drawing, and through the `App` everything that writes strokes, their arrowheads and fitted dashes. */
export function installStrokeShapes(app: App): void {
  app.own(
    wrap(drawHooks, 'arrowheads', () => arrowheadDrawPath),
    wrap(drawHooks, 'strokePath', () => trimmedStrokeDrawPath),
    wrap(drawHooks, 'dashPattern', () => fittedDash),
  );
  app.arrowheadPaths = nodeArrowheadPaths;
  app.strokeAnchors = strokeAnchorsOf;
  app.dashPattern = dashPatternOf;
}

/** All arrowheads of a node as one drawable path in a list, or null. */
const arrowheadDrawPath = perRecord(node => {
  const outlines = nodeArrowheadPaths(node);
  return outlines.length ? [tracedPath(outlines)] : null;
});

/** The line that is left between arrowheads whose tips sit on the ends of the path; null when it is all of it. */
export const trimmedStrokeDrawPath = perRecord(node => {
  const { start, end } = arrowheadInsets(node);
  return start || end ? tracedPath([{ anchors: strokeAnchorsOf(node)!, closed: false }]) : null;
});

const fittedDash = perRecord(cornerAlignedDash);

/** Drawing asks on every pass, but the answer depends on nothing but the record. */
function perRecord<T>(compute: (node: Node) => T): (node: Node) => T {
  const known = new WeakMap<Node, { value: T }>();
  return node => {
    let entry = known.get(node);
    if (!entry) known.set(node, (entry = { value: compute(node) }));
    return entry.value;
  };
}
