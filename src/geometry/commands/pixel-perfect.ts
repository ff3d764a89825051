import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Document } from '../../core/document/document';
import { childRecords } from '../../core/document/document-view';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import { isStraightSegment, segmentAt, segmentCount } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { Anchor, RectShape } from '../../core/geometry/types';
import { isPathItem, type PathItem } from '../../engines/geometry/engine-shapes';
import type { App } from '../../shell/app/app';

/** Has the edges of the selected paths fall between pixels, so that they are sharp on screen. */
export function makeSelectionPixelPerfect(app: App): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const done = doc.transact('Make Pixel Perfect', () => makePixelPerfect(doc, editor.topSelection()));
  if (!done.length) app.notify('Select paths to align to the pixel grid.');
}

/** Answers the paths that it has looked after. Changes the document inside a transaction of the caller. */
export function makePixelPerfect(doc: Document, ids: readonly string[]): string[] {
  return ids.flatMap(id => {
    const node = doc.get(id);
    if (!node || node.locked) return [];
    if (node.type === 'layer' || (node.type === 'group' && !node.live))
      return makePixelPerfect(doc, node.children);
    if (!isPathItem(node)) return [];
    alignToPixels(doc, node);
    return id;
  });
}

function alignToPixels(doc: Document, node: PathItem): void {
  const { stroke, strokeWidth = 0, strokeAlign = 'center' } = node;
  const width = stroke && strokeWidth > 0 ? Math.max(1, Math.round(strokeWidth)) : 0;
  // The middle of a line that is one pixel wide lies in the middle of a pixel.
  const half = width % 2 === 1 && strokeAlign === 'center';
  const shape = node.type === 'path' ? node.shape : undefined;
  if (shape?.kind === 'rect' && !shape.angle) {
    const aligned = alignedRect(shape, half);
    doc.update(node.id, { shape: aligned, anchors: liveShapeOutline(aligned)! } as NodePatch);
  } else if ((shape && shape.kind !== 'line') || isDot(doc, node)) {
    const bounds = geometricBounds(doc, node);
    if (bounds) {
      const [dx, dy] = [bounds.x, bounds.y].map(at => snapToPixel(at, half) - at);
      transformNodes(doc, [node.id], translateMatrix(dx, dy));
    }
  } else {
    const paths = node.type === 'path' ? [node] : childRecords(doc, node).filter(isPath);
    const aligned = alignedEdges(paths, half);
    for (const [i, { id }] of paths.entries())
      doc.update(id, { anchors: aligned[i], ...(shape && { shape: undefined }) } as NodePatch);
  }
  if (width) doc.update(node.id, { strokeWidth: width });
}

/** Icons have dots that are lines of next to no length with round ends: no edge says where these belong. */
function isDot(doc: Document, node: PathItem): boolean {
  const bounds = node.type === 'path' && node.stroke ? geometricBounds(doc, node) : null;
  return !!bounds && Math.max(bounds.w, bounds.h) < 0.1;
}

const isPath = (node: Node): node is PathNode => node.type === 'path';

function snapToPixel(value: number, half: boolean): number {
  return half ? Math.floor(value) + 0.5 : Math.round(value);
}

function alignedRect(shape: RectShape, half: boolean): RectShape {
  const [w, h] = [shape.w, shape.h].map(side => Math.max(1, Math.round(side)));
  return {
    ...{ ...shape, w, h },
    cx: snapToPixel(shape.cx - shape.w / 2, half) + w / 2,
    cy: snapToPixel(shape.cy - shape.h / 2, half) + h / 2,
  };
}

/** A straight edge along an axis: where it lies across that, from where to where it runs, and in which direction. */
interface Edge {
  at: number;
  from: number;
  to: number;
  forward: boolean;
}

/** An edge and where it will lie. */
interface Stop {
  at: number;
  target: number;
}

/** Edges whose places differ by less are one. */
const SAME = 1e-3;
/** Whoever has to move further than this belongs to details finer than pixels, which can't be sharp. */
const FURTHEST = 1.5;

/**
 * The anchors of paths whose level and upright edges lie on pixels. Curves and slanted edges go along with the edges
 * beside them, so that letters keep their forms.
 */
function alignedEdges(paths: readonly PathNode[], half: boolean): Anchor[][] {
  const alongX = moverFor(stopsOf(edgesOf(paths, 'x', 'y'), half));
  const alongY = moverFor(stopsOf(edgesOf(paths, 'y', 'x'), half));
  return paths.map(({ anchors }) =>
    anchors.map(anchor => ({
      ...anchor,
      ...{ x: alongX(anchor.x), ix: alongX(anchor.ix), ox: alongX(anchor.ox) },
      ...{ y: alongY(anchor.y), iy: alongY(anchor.iy), oy: alongY(anchor.oy) },
    })),
  );
}

function edgesOf(paths: readonly PathNode[], across: 'x' | 'y', along: 'x' | 'y'): Edge[] {
  const edges: Edge[] = [];
  for (const { anchors, closed } of paths)
    for (let i = 0; i < segmentCount(anchors, closed); i++) {
      const [a, b] = [anchors[i], anchors[(i + 1) % anchors.length]];
      const [from, to] = [a[along], b[along]];
      if (Math.abs(a[across] - b[across]) > SAME || Math.abs(from - to) < SAME) continue;
      if (!isStraightSegment(segmentAt(anchors, i))) continue;
      edges.push({
        ...{ at: a[across], from: Math.min(from, to), to: Math.max(from, to) },
        forward: from < to,
      });
    }
  return edges.sort((a, b) => a.at - b.at);
}

/** Each edge goes to the nearest pixel, but what lies between two of them stays at least one wide. */
function stopsOf(edges: readonly Edge[], half: boolean): Stop[] {
  const stops: Stop[] = [];
  for (const [i, edge] of edges.entries()) {
    let target = snapToPixel(edge.at, half);
    for (let j = i - 1; j >= 0 && edge.at - edges[j].at < 2 * FURTHEST; j--) {
      const other = edges[j];
      const isOpposite = other.forward !== edge.forward && other.from < edge.to && edge.from < other.to;
      const isApart = isOpposite && edge.at - other.at > SAME;
      target = Math.max(target, stops[j].target + (isApart ? 1 : 0));
    }
    if (target - edge.at > FURTHEST) return [];
    stops.push({ at: edge.at, target });
  }
  // Of edges at one place the last has gone as far as all of them have to.
  return stops.filter(({ at }, i) => !(stops[i + 1]?.at - at < SAME));
}

/** Where a place between the edges comes to lie. */
function moverFor(stops: readonly Stop[]): (at: number) => number {
  if (!stops.length) return at => at;
  const [first, last] = [stops[0], stops.at(-1)!];
  return at => {
    if (at <= first.at) return at + first.target - first.at;
    if (at >= last.at) return at + last.target - last.at;
    const next = stops.findIndex(stop => stop.at >= at);
    const [a, b] = [stops[next - 1], stops[next]];
    return a.target + ((at - a.at) / (b.at - a.at)) * (b.target - a.target);
  };
}
