import type { AppearanceItem, Arrowhead, Node, NodePatch, PathNode } from '../../core/document/node';
import {
  cubicDerivative,
  isStraightSegment,
  makeAnchor,
  reverseAnchors,
  segmentAt,
  segmentLength,
  splitCubic,
  tAtLength,
  transformAnchors,
} from '../../core/geometry/curves';
import type { Anchor, Matrix, Subpath } from '../../core/geometry/types';
import { ARROWHEAD_SHAPES, type ArrowheadShape } from './arrowhead-shapes';

export type PathEnd = 'start' | 'end';

/** An end of an open path, with a unit vector that points out of the path. */
export interface EndFrame {
  x: number;
  y: number;
  dx: number;
  dy: number;
}

/** Returns the position and direction of an arrowhead, or null if the path has no direction there. */
export function arrowEndFrame(anchors: readonly Anchor[], end: PathEnd): EndFrame | null {
  if (anchors.length < 2) return null;
  const segment = segmentAt(anchors, end === 'end' ? anchors.length - 2 : 0);
  const [x0, y0, , , , , x1, y1] = segment;
  let { x, y } = cubicDerivative(segment, end === 'end' ? 1 : 0);
  if (Math.hypot(x, y) < 1e-9) [x, y] = [x1 - x0, y1 - y0];
  const length = Math.hypot(x, y);
  if (length < 1e-9) return null;
  return end === 'end'
    ? { x: x1, y: y1, dx: x / length, dy: y / length }
    : { x: x0, y: y0, dx: -x / length, dy: -y / length };
}

/** Returns the closed outlines of an arrowhead at one end of a path. */
function placeArrowhead(
  anchors: readonly Anchor[],
  end: PathEnd,
  arrowhead: Arrowhead | null | undefined,
  strokeWidth: number,
): Subpath[] {
  const shape = shapeOf(arrowhead);
  const frame = shape && arrowEndFrame(anchors, end);
  if (!shape || !frame) return [];
  const unit = Math.max(strokeWidth, 0.0001) * scaleOf(arrowhead);
  const shift = arrowhead?.align === 'end' ? 0 : -shape.attach * unit;
  const { x, y, dx, dy } = frame;
  const place: Matrix = [dx * unit, dy * unit, -dy * unit, dx * unit, x + dx * shift, y + dy * shift];
  return shape.contours.map(contour => ({ anchors: transformAnchors(contour, place), closed: true }));
}

/** Returns the outlines of a node's arrowheads. Fill them with the stroke's paint to complete the stroke. */
export function nodeArrowheadPaths(node: Node): Subpath[] {
  return [...arrowheadPaths(node, 'start'), ...arrowheadPaths(node, 'end')];
}

/** Returns the outlines of one arrowhead, which may have a hole. */
export function arrowheadPaths(node: Node, end: PathEnd): Subpath[] {
  if (!isOpenPath(node) || !(node.strokeWidth > 0) || !node.stroke) return [];
  return placeArrowhead(
    node.anchors,
    end,
    end === 'start' ? node.arrowStart : node.arrowEnd,
    node.strokeWidth,
  );
}

/** For each end of a piece of a path: the path's end that it is, or null where the path was cut. */
export type PieceEnds = Record<PathEnd, PathEnd | null>;

/** Returns the arrowheads that a piece of a path keeps, also those in its appearance. Cut ends have none. */
export function keptArrowheads(path: Node, { start, end }: PieceEnds): NodePatch {
  const keep = ({ arrowStart = null, arrowEnd = null }: Pick<AppearanceItem, 'arrowStart' | 'arrowEnd'>) => {
    const heads = { start: arrowStart, end: arrowEnd };
    return { arrowStart: start && heads[start], arrowEnd: end && heads[end] };
  };
  const { appearance } = path;
  const hasHeads = [path, ...(appearance ?? [])].some(({ arrowStart, arrowEnd }) => arrowStart || arrowEnd);
  if (!hasHeads) return {};
  return {
    ...keep(path),
    ...(appearance && { appearance: appearance.map(item => ({ ...item, ...keep(item) })) }),
  };
}

/** Returns the arrowheads for one of `count` consecutive pieces of a path. */
export function arrowheadsInRow(path: PathNode, index: number, count: number): NodePatch {
  const isOpen = !path.closed;
  return keptArrowheads(path, {
    start: isOpen && index === 0 ? 'start' : null,
    end: isOpen && index === count - 1 ? 'end' : null,
  });
}

/** An end of a certain path. */
export interface EndOfPath {
  path: Node;
  end: PathEnd;
}

/** Returns the arrowheads, including those in the appearance, for a line whose ends come from other paths. */
export function arrowheadsFrom(line: Node, start: EndOfPath, end: EndOfPath): NodePatch {
  const headAt = ({ path, end }: EndOfPath, item?: number) => {
    const stroke = item === undefined ? path : path.appearance?.[item];
    return (end === 'start' ? stroke?.arrowStart : stroke?.arrowEnd) ?? null;
  };
  const heads = (item?: number) => ({ arrowStart: headAt(start, item), arrowEnd: headAt(end, item) });
  const { appearance } = line;
  return {
    ...heads(),
    ...(appearance && { appearance: appearance.map((item, i) => ({ ...item, ...heads(i) })) }),
  };
}

/** Returns how much the line is shortened at each end, for arrowheads whose tip is at the path's end. */
export function arrowheadInsets(node: Node): { start: number; end: number } {
  if (!isOpenPath(node) || !(node.strokeWidth > 0) || !node.stroke) return { start: 0, end: 0 };
  const inset = (arrowhead: Arrowhead | null | undefined) => {
    const shape = arrowhead?.align === 'end' ? shapeOf(arrowhead) : undefined;
    return shape ? -shape.attach * node.strokeWidth * scaleOf(arrowhead) : 0;
  };
  return { start: inset(node.arrowStart), end: inset(node.arrowEnd) };
}

/** Shortens an open path at its last anchor, in place. If it is too short, one anchor remains. */
function trimPathEnd(anchors: Anchor[], length: number): void {
  let rest = length;
  while (anchors.length > 1) {
    const last = anchors.length - 1;
    const segment = segmentAt(anchors, last - 1);
    const run = segmentLength(segment);
    if (run > rest + 1e-9) {
      const before = anchors[last - 1];
      if (isStraightSegment(segment)) {
        const t = (run - rest) / run;
        const [x0, y0, , , , , x1, y1] = segment;
        anchors[last] = makeAnchor(x0 + (x1 - x0) * t, y0 + (y1 - y0) * t);
      } else {
        const [, , ox, oy, ix, iy, x, y] = splitCubic(segment, tAtLength(segment, run - rest))[0];
        anchors[last - 1] = { ...before, ox, oy };
        anchors[last] = makeAnchor(x, y, ix, iy);
      }
      return;
    }
    rest -= run;
    anchors.pop();
    if (anchors.length > 1) {
      const end = anchors[last - 1];
      anchors[last - 1] = { ...end, ox: end.x, oy: end.y };
    }
  }
}

/** Returns a copy of an open path, shortened at both ends. */
export function trimPathEnds(anchors: readonly Anchor[], start: number, end: number): Anchor[] {
  const trimmed = [...anchors];
  if (end > 0) trimPathEnd(trimmed, end);
  if (!(start > 0) || trimmed.length < 2) return trimmed;
  const reversed = reverseAnchors(trimmed);
  trimPathEnd(reversed, start);
  return reverseAnchors(reversed);
}

/** Returns the anchors along which a node's stroke is drawn, or undefined if it has none. */
export function strokeAnchorsOf(node: Node): Anchor[] | undefined {
  if (node.type !== 'path') return 'anchors' in node ? (node.anchors as Anchor[]) : undefined;
  const { start, end } = arrowheadInsets(node);
  return start || end ? trimPathEnds(node.anchors, start, end) : node.anchors;
}

function isOpenPath(node: Node): node is PathNode {
  return node.type === 'path' && !node.closed && node.anchors.length > 1;
}

function shapeOf(arrowhead: Arrowhead | null | undefined): ArrowheadShape | undefined {
  return arrowhead && Object.hasOwn(ARROWHEAD_SHAPES, arrowhead.shape)
    ? ARROWHEAD_SHAPES[arrowhead.shape]
    : undefined;
}

function scaleOf(arrowhead: Arrowhead | null | undefined): number {
  return (arrowhead?.scale ?? 100) / 100;
}
