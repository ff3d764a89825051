import { getOrMake } from '../../base/get-or-make';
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
    /** Returns the closed outlines of a node's arrowheads, which are filled with the stroke's paint. */
    arrowheadPaths?: (node: Node) => Subpath[];
    /** Returns the path that the stroke follows, shortened for arrowheads. */
    strokeAnchors?: (node: Node) => Anchor[] | undefined;
    dashPattern?: (node: Node) => DashPattern | null;
  }
}

/** Adds arrowheads and corner-aligned dashes to the canvas and, through the `App`, to exports. */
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

/** Returns all arrowheads of a node as one path in a list, or null. */
const arrowheadDrawPath = perRecord(node => {
  const outlines = nodeArrowheadPaths(node);
  return outlines.length ? [tracedPath(outlines)] : null;
});

/** Returns the line shortened by its arrowheads, or null if it isn't shortened. */
export const trimmedStrokeDrawPath = perRecord(node => {
  const { start, end } = arrowheadInsets(node);
  return start || end ? tracedPath([{ anchors: strokeAnchorsOf(node)!, closed: false }]) : null;
});

const fittedDash = perRecord(cornerAlignedDash);

/** Caches a result per node record, because drawing requests it for every frame. */
function perRecord<T>(compute: (node: Node) => T): (node: Node) => T {
  const known = new WeakMap<Node, { value: T }>();
  return node => {
    const entry = getOrMake(known, node, () => ({ value: compute(node) }));
    return entry.value;
  };
}
