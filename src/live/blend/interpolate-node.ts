/*
 * Builds functions that produce the objects between two others. Two paths are interpolated anchor
 * by anchor, containers with equally many children are paired child by child through recursion,
 * and all else becomes a fitted copy of the nearer object. Matching and gradient preparation
 * happen once, and the returned closure then runs for each step, with `t` for geometry and
 * `colorT` for colors and opacity. A step is returned to the caller, while its descendants go into
 * the shared `extra` map.
 */
import { lerp } from '../../base/numbers';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNode } from '../../core/bounds/transform-nodes';
import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { CompoundNode, GroupNode, Node, PathNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { applyLiveCorners } from '../../core/geometry/corners';
import { IDENTITY_MATRIX, multiplyMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import { isPlainGroup } from '../../core/live/live-kinds';
import { absoluteGradient, hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';
import { changeNodePaints, nodePaints } from '../../engines/paint/node-paints';
import { transformPaint } from '../../engines/paint/transform-paint';
import { isBlend } from './blend-options';
import { lerpAnchors, matchAnchors } from './match-anchors';
import { type ColorMode, interpolateStyle } from './mix-style';

/** Creates the node at `t` between two objects, with the colors at `colorT`. Adds descendants to `extra`. */
export type NodeInterpolator = (t: number, colorT: number, extra: Map<string, Node>) => Node;

const BASE = 'blend';

/**
 * Returns the interpolator between two objects. Everything that is the same for all steps, such as matching
 * anchors, is computed here once.
 */
export function nodeInterpolator(
  doc: DocumentView,
  a: Node,
  b: Node,
  mode: ColorMode = 'rgb',
): NodeInterpolator {
  // Both paths need an anchor, because padding repeats the last one of a list and an empty list
  // has none to repeat.
  if (a.type === 'path' && b.type === 'path' && a.anchors.length && b.anchors.length)
    return betweenPaths(doc, a, b, mode);
  // A count of 0 is treated like a missing list, so two empty groups go to `nearerCopy` instead of
  // matching as 0 === 0.
  const count = a.children?.length;
  if (count && count === b.children?.length) {
    if (a.type === 'compound' && b.type === 'compound') return betweenContainers(doc, a, b, mode);
    if (a.type === 'group' && b.type === 'group' && haveLikeContents(a, b))
      return betweenContainers(doc, a, b, mode);
  }
  return nearerCopy(doc, a, b, mode);
}

/** Other live groups have fields, such as a center, that can't be interpolated. */
function haveLikeContents(a: GroupNode, b: GroupNode): boolean {
  const isOpen = (group: GroupNode) => !group.live && (isBlend(group) || isPlainGroup(group));
  // The clip setting has to agree because each step takes over the fields of `a`, `clip` included,
  // even close to `b`.
  return isOpen(a) && isOpen(b) && a.clip === b.clip;
}

function betweenPaths(doc: DocumentView, a: PathNode, b: PathNode, mode: ColorMode): NodeInterpolator {
  // Live corners become ordinary anchors first, so that rounded corners take part in the matching.
  const outline = ({ anchors, closed }: PathNode) => ({ anchors: applyLiveCorners(anchors, closed), closed });
  const [from, to] = matchAnchors(outline(a), outline(b));
  const [styleA, styleB] = withLikeGradients(doc, a, b);
  // This needs the same `styleA` and `styleB` that `interpolateStyle` gets below, since paints are
  // recognized by object identity.
  const withPaintsAt = paintsAlong(doc, styleA, styleB);
  // The step gets anchors of its own, so the `shape` and `source` of the first path aren't carried
  // over.
  const { shape: _, source: __, ...kept } = a;
  return (t, colorT) => {
    const step = {
      ...kept,
      ...interpolateStyle(styleA, styleB, t, colorT, mode),
      id: newVirtualId(BASE),
      anchors: lerpAnchors(from, to, t),
      closed: (t < 0.5 ? a : b).closed,
    } as PathNode;
    return withMaskAt(doc, a, withPaintsAt(step, t), b, t);
  };
}

function betweenContainers(
  doc: DocumentView,
  a: CompoundNode | GroupNode,
  b: CompoundNode | GroupNode,
  mode: ColorMode,
): NodeInterpolator {
  // Children are paired by their index. A pair with a child that the document doesn't have is left
  // out, and a child hidden on either side is hidden in each step.
  const pairs = a.children.flatMap((id, i) => {
    const [from, to] = [doc.get(id), doc.get(b.children[i])];
    return from && to
      ? { hidden: from.hidden || to.hidden, make: nodeInterpolator(doc, from, to, mode) }
      : [];
  });
  // Groups mix nothing but their opacity here, so only compounds need comparable gradients.
  const [styleA, styleB] = a.type === 'compound' ? withLikeGradients(doc, a, b) : [a, b];
  const withPaintsAt = paintsAlong(doc, styleA, styleB);
  const { source: _, ...kept } = a;
  return (t, colorT, extra) => {
    // The id is made before the children because each of them stores it as its parent.
    const id = newVirtualId(BASE);
    const children = pairs.map(({ hidden, make }) => {
      // An interpolator adds only descendants to `extra`, so the child itself has to be added
      // here, after it has its final parent.
      const child = { ...make(t, colorT, extra), parent: id, hidden } as Node;
      extra.set(child.id, child);
      return child.id;
    });
    const style =
      a.type === 'compound'
        ? interpolateStyle(styleA, styleB, t, colorT, mode)
        : { opacity: lerp(a.opacity ?? 1, b.opacity ?? 1, colorT) };
    return withMaskAt(doc, a, withPaintsAt({ ...kept, ...style, id, children } as Node, t), b, t);
  };
}

/** Creates steps as copies of the nearer object, for objects without a common structure. */
function nearerCopy(doc: DocumentView, a: Node, b: Node, mode: ColorMode): NodeInterpolator {
  const boxes = [geometricBounds(doc, a), geometricBounds(doc, b)] as const;
  const isStyled = (node: Node) => node.type === 'path' || node.type === 'compound' || node.type === 'text';
  // If either object is of another type, no style is mixed and the copy isn't given one.
  const mixes = isStyled(a) && isStyled(b);
  const [styleA, styleB] = withLikeGradients(doc, a, b);
  const withPaintsAt = paintsAlong(doc, styleA, styleB);
  return (t, colorT, extra) => {
    const [node, own] = t < 0.5 ? [a, boxes[0]] : [b, boxes[1]];
    // The copy is fitted to the interpolated box. With widths 10 and 30 at `t` = 0.25 the box is
    // 15 wide, so a copy of `a` is scaled by 1.5. If either object has no bounds, the copy stays
    // in place.
    const matrix =
      own && boxes[0] && boxes[1] ? fitMatrix(own, rectBetween(boxes[0], boxes[1], t)) : IDENTITY_MATRIX;
    // Spreading `false` adds nothing, so without mixing the patch only clears `source`.
    const patch = { source: undefined, ...(mixes && interpolateStyle(styleA, styleB, t, colorT, mode)) };
    return withPaintsAt(transformIntoVirtual(doc, node, matrix, extra, { base: BASE, patch }), t);
  };
}

/** Moves the opacity mask of the first object to the position of the step. */
function withMaskAt(doc: DocumentView, a: Node, step: Node, b: Node, t: number): Node {
  if (!a.opacityMask) return step;
  const [from, to] = [geometricBounds(doc, a), geometricBounds(doc, b)];
  if (!from || !to) return step;
  // The whole object is transformed just to read the moved mask from its patch; the other changes
  // are dropped, as the step has its own geometry.
  const moved = transformNode(doc, a, fitMatrix(from, rectBetween(from, to, t))).get(a.id)?.opacityMask;
  return moved ? ({ ...step, opacityMask: moved } as Node) : step;
}

/**
 * Gradients that can't be mixed are copied from one of the objects. Returns a function that places them on a
 * step as they were on that object.
 */
function paintsAlong(doc: DocumentView, a: Node, b: Node): (step: Node, t: number) => Node {
  const boxes = [geometricBounds(doc, a), geometricBounds(doc, b)] as const;
  const [from, to] = boxes;
  // The paint objects themselves are the keys. `interpolatePaint` returns one of its inputs when
  // it can't mix them, which is found here; a mixed gradient is a new object, isn't found and
  // stays where its own interpolation put it.
  const owners = new Map<Paint, Rect>();
  for (const [i, node] of [a, b].entries())
    for (const paint of nodePaints(node)) if (boxes[i] && liesSomewhere(paint)) owners.set(paint, boxes[i]);
  if (!owners.size || !from || !to) return step => step;
  return (step, t) => {
    const place = rectBetween(from, to, t);
    const follow = (paint: Paint) => {
      const box = owners.get(paint);
      return box ? transformPaint(paint, fitMatrix(box, place)) : paint;
    };
    return { ...step, ...changeNodePaints([step], follow).get(step.id) } as Node;
  };
}

const liesSomewhere = (paint: Paint) =>
  hasVector(paint) || (paint.type === 'freeform' && paint.frame !== undefined);

/** Gives gradients explicit positions, so that they can be interpolated even if an object is flipped. */
function withLikeGradients(doc: DocumentView, a: Node, b: Node): [Node, Node] {
  // Shallow copies, so that replacing a paint below doesn't write to the document's nodes.
  const styles = [{ ...a }, { ...b }] as [Node, Node];
  for (const key of ['fill', 'stroke'] as const) {
    const paints = [a[key], b[key]];
    // Nothing is converted if one paint isn't a gradient or if both already have a vector. One
    // missing vector is enough to convert, because `mixGradients` interpolates the end points only
    // if both have them.
    if (!paints.every(isGradientPaint) || paints.every(hasVector)) continue;
    for (const node of styles) {
      const bounds = geometricBounds(doc, node === styles[0] ? a : b);
      const paint = node[key];
      if (bounds && isGradientPaint(paint)) node[key] = absoluteGradient(paint, bounds);
    }
  }
  return styles;
}

function hasVector(paint: Paint | null | undefined): boolean {
  return isGradientPaint(paint) && hasGradientVector(paint);
}

function rectBetween(a: Rect, b: Rect, t: number): Rect {
  return { x: lerp(a.x, b.x, t), y: lerp(a.y, b.y, t), w: lerp(a.w, b.w, t), h: lerp(a.h, b.h, t) };
}

/** Returns the matrix that moves and scales one box to another. Sides without length aren't scaled. */
function fitMatrix(from: Rect, to: Rect): Matrix {
  const [cx, cy] = [from.x + from.w / 2, from.y + from.h / 2];
  // A horizontal line has a height of 0, and dividing by it would give an infinite or NaN scale.
  const scale = (own: number, wanted: number) => (own <= 1e-9 ? 1 : wanted / own);
  // Scaling about the center of `from` keeps that center in place, so the move is simply from
  // center to center. From x 0, width 10 to x 25, width 15, the left edge goes to -2.5 and then by
  // 27.5 to 25.
  return multiplyMatrix(
    translateMatrix(to.x + to.w / 2 - cx, to.y + to.h / 2 - cy),
    scaleMatrix(scale(from.w, to.w), scale(from.h, to.h), cx, cy),
  );
}
