import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { CompoundNode, GroupNode, Node, PathNode, StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { subpathsBounds, transformAnchors } from '../../core/geometry/curves';
import { matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { TracedShape, TraceResult } from '../../engines/tracing/trace-result';
import { parseTracePath } from '../../live/trace/parse-trace-path';

/** `contain` shows all of the art inside the rectangle. `cover` fills the whole rectangle. */
export type FitMode = 'contain' | 'cover';

/** The difference up to which two aspect ratios count as equal, since pictures have whole pixels. */
const SAME_PROPORTION = 0.01;

/** Returns the matrix that centers a traced picture in a rectangle. `contain` ignores its empty margins. */
export function fitMatrix(result: TraceResult, rect: Rect, mode: FitMode): Matrix {
  const { x, y, w, h } = (mode === 'contain' && drawnBounds(result)) || {
    x: 0,
    y: 0,
    w: result.w,
    h: result.h,
  };
  const [across, down] = [rect.w / (w || 1), rect.h / (h || 1)];
  const isSame = Math.abs(Math.log(across / down)) < SAME_PROPORTION;
  const scale = Math[mode === 'contain' && !isSame ? 'min' : 'max'](across, down);
  return [
    ...([scale, 0, 0, scale] as const),
    ...([
      rect.x + (rect.w - w * scale) / 2 - x * scale,
      rect.y + (rect.h - h * scale) / 2 - y * scale,
    ] as const),
  ];
}

const drawnBounds = ({ shapes }: TraceResult): Rect | null =>
  subpathsBounds(shapes.flatMap(({ d }) => parseTracePath(d)));

export interface NewArt {
  node: GroupNode;
  descendants: Node[];
}

/** Converts a traced picture to a group of paths that isn't in a document yet. Seams are left out. */
export function tracedArtNodes(
  { shapes }: Pick<TraceResult, 'shapes'>,
  matrix: Matrix,
  extra: Partial<GroupNode> = {},
): NewArt {
  const descendants: Node[] = [];
  const group = createGroup([], extra);
  const children = shapes.flatMap(shape => {
    const made = shapeNode(shape, matrix, descendants);
    if (!made) return [];
    descendants.push({ ...made, parent: group.id });
    return made.id;
  });
  return { node: { ...group, children }, descendants };
}

/** Returns a path or compound path, or null for an empty shape. Adds a compound's paths to `descendants`. */
function shapeNode(shape: TracedShape, matrix: Matrix, descendants: Node[]): PathNode | CompoundNode | null {
  const subpaths = parseTracePath(shape.d).filter(({ anchors }) => anchors.length > 1);
  const style = styleOf(shape, matrixScaleFactor(matrix));
  const [first, ...others] = subpaths;
  if (!first) return null;
  if (!others.length) return createPath(transformAnchors(first.anchors, matrix), first.closed, style);
  const paths = subpaths.map(({ anchors, closed }) => createPath(transformAnchors(anchors, matrix), closed));
  const compound = createCompound(
    paths.map(({ id }) => id),
    style,
    { fillRule: 'evenodd' },
  );
  descendants.push(...paths.map(path => ({ ...path, parent: compound.id })));
  return compound;
}

function styleOf(shape: TracedShape, scale: number): Partial<StyleFields> {
  const paint = (color: string): Paint => ({ type: 'solid', color });
  if ('f' in shape) return { fill: paint(shape.f), stroke: null, strokeWidth: 1 };
  const strokeWidth = Math.max(0.1, (shape.sw ?? 1) * scale);
  return { fill: null, stroke: paint(shape.s), strokeWidth, strokeCap: 'round', strokeJoin: 'round' };
}
