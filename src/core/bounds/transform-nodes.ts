/*
 * Works out which fields of nodes change under a matrix and collects them as patches by node id,
 * so that the document is written once at the end. There are two ways in: one walks down from
 * given nodes and reads the current document, the other handles the steps of a drag and starts
 * from records taken at its beginning. Both share the same helpers for containers, leaves, paints
 * and hooks. Patches for the same node are merged, and later fields win. The hooks for linked
 * nodes run after all patches are collected and before they are written.
 */
import { getOrMake } from '../../base/get-or-make';
import { onlyMoves, transformPaint } from '../../engines/paint/transform-paint';
import { mapAppearancePaints } from '../document/appearance';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import { scaledEffects } from '../document/effect-lengths';
import type { CompoundNode, Effect, Node, NodePatch, PathNode } from '../document/node';
import type { Paint } from '../document/paint-types';
import { transformAnchors } from '../geometry/curves';
import { IDENTITY_MATRIX, matrixScaleFactor, multiplyMatrix, rotateMatrix } from '../geometry/matrix';
import { liveShapeOutline } from '../geometry/shapes';
import type { Anchor, LiveShape, Matrix, Rect } from '../geometry/types';
import { liveGeneratorOf } from '../live/live-kinds';
import { VirtualDocument } from '../live/virtual-document';
import { frameAngleOf } from './frame-angle';
import { geometricBounds } from './node-bounds';
import { paintFollower } from './paint-follower';
import { angleThroughMatrix, transformRectBounds, unionRect } from './rects';
import { strokeFactor, transformedFrame } from './stroke-factor';
import { transformedTogether, transformHooks } from './transform-hooks';
import { liveShapeTransform } from './transform-live-shape';
import type { TransformOptions } from './transform-options';

/** Changed fields by node id. */
export type Patches = Map<string, NodePatch>;

/**
 * Adds the changes by which a matrix transforms a node and all its contents to `patches`. Doesn't modify the
 * document. Ignores matrices with invalid numbers.
 */
export function transformNode(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions = {},
  patches: Patches = new Map(),
): Patches {
  if (!matrix.every(Number.isFinite)) return patches;
  // Only patterns move in this mode. Geometry stays, and no transform hooks run.
  if (options.transformObjects === false) {
    if (options.transformPatterns !== false) movePatterns(doc, node, matrix, patches);
    return patches;
  }
  if (node.type === 'group' || node.type === 'layer') {
    const inner = transformContainer(doc, node, matrix, options, patches);
    for (const id of node.children) {
      const child = doc.get(id);
      // `inner` is null unless the group's live kind hands out matrices of its own. Otherwise
      // children get the same matrix as their parent.
      if (child) transformNode(doc, child, inner?.(id) ?? matrix, options, patches);
    }
  } else if (node.type === 'compound') {
    // Paints and strokes are taken from the compound itself, while its outline is in its member
    // paths. So members only get new anchors, and any live shape on them is cleared; that spread
    // must come last to override the shape from `pathPatch`.
    addPatch(patches, node, paintedPatch(doc, node, matrix, options));
    for (const id of node.children) {
      const child = doc.get(id);
      if (child?.type === 'path')
        addPatch(patches, child, { ...pathPatch(child, matrix, options), ...withoutShape(child) });
    }
  } else {
    addPatch(patches, node, leafPatch(doc, node, matrix, options));
  }
  applyHooks(doc, node, matrix, options, patches);
  return patches;
}

/** Transforms nodes inside an open transaction, by one matrix or one for each. */
export function transformNodes(
  doc: Document,
  ids: Iterable<string>,
  matrix: Matrix | ((id: string) => Matrix | null),
  options: TransformOptions = {},
): void {
  const patches: Patches = new Map();
  for (const id of ids) {
    const node = doc.get(id);
    const own = typeof matrix === 'function' ? matrix(id) : matrix;
    // All patches are computed from the unchanged document. A node that is reached twice, by its
    // own id and through its group, is therefore not transformed twice by the same matrix.
    if (node && own) transformNode(doc, node, own, options, patches);
  }
  // Must run before the update, as these hooks get the document in its old state and may still
  // change the patches.
  for (const settle of transformedTogether) settle(doc, patches);
  doc.updateAll(patches);
}

/** The fields that earlier previews of a drag have changed, by its start records. */
const previewedFields = new WeakMap<ReadonlyMap<string, Node>, Set<string>>();

/**
 * Transforms the nodes of a drag, at each of its steps. `matrix` is relative to `start`: the records of all
 * dragged nodes at the start of the drag, parents before their children. Restores fields that only earlier
 * steps have changed.
 */
export function transformSubtreePaints(
  doc: Document,
  start: ReadonlyMap<string, Node>,
  matrix: Matrix,
  options: TransformOptions = {},
): void {
  if (!matrix.every(Number.isFinite)) return;
  const patches: Patches = new Map();
  if (options.transformObjects === false) {
    if (options.transformPatterns === false) return;
    for (const node of start.values()) addPatch(patches, node, patternPatch(node, matrix));
    doc.updateAll(patches);
    return;
  }
  // The document already contains the result of earlier steps, while the matrix is relative to the
  // start. Reading the start records keeps steps from adding up.
  const view = new VirtualDocument(doc, start);
  // Matrices for children that differ from the common one. This relies on parents coming before
  // their children in `start`: an entry set after its child was visited would have no effect.
  const handedDown = new Map<string, Matrix>();
  for (const node of start.values()) {
    const own = handedDown.get(node.id) ?? matrix;
    let inner: ((child: string) => Matrix) | null = null;
    if (node.type === 'group' || node.type === 'layer') {
      inner = transformContainer(view, node, own, options, patches);
    } else if (node.type === 'compound') {
      addPatch(
        patches,
        node,
        paintedPatch(view, node, own, options, () => membersBounds(view, node)),
      );
    } else {
      // `node` is the start record here. The view is only passed on for the parameters of live
      // kinds.
      addPatch(patches, node, leafPatch(doc, node, own, options, view));
    }
    // Nothing is stored while the common matrix applies. Once a live group has handed out another
    // one, plain groups inside pass it on to their own children.
    if (inner || own !== matrix) for (const id of node.children ?? []) handedDown.set(id, inner?.(id) ?? own);
    applyHooks(view, node, own, options, patches);
  }
  for (const settle of transformedTogether) settle(view, patches);
  // Has to follow the hooks, since a field counts as unchanged only if no patch contains it in the
  // end.
  restoreEarlierFields(doc, start, patches);
  doc.updateAll(patches);
}

/** Returns the given nodes with all descendants, without duplicates, parents first. */
export function collectSubtree(doc: DocumentView, ids: Iterable<string>): Map<string, Node> {
  const records = new Map<string, Node>();
  const collect = (id: string) => {
    const node = doc.get(id);
    // Besides removing duplicates, this check ends the recursion if a node is met again.
    if (!node || records.has(id)) return;
    records.set(id, node);
    for (const child of node.children ?? []) collect(child);
  };
  for (const id of ids) collect(id);
  return records;
}

/** Whether any of the nodes or their descendants is painted with a pattern. */
export function hasPatternPaint(doc: DocumentView, ids: Iterable<string>): boolean {
  const isPatterned = (painted: Pick<Node, 'fill' | 'stroke'>) =>
    painted.fill?.type === 'pattern' || painted.stroke?.type === 'pattern';
  for (const node of collectSubtree(doc, ids).values())
    if (isPatterned(node) || node.appearance?.some(isPatterned)) return true;
  return false;
}

/** Returns the new frame angle of a node. Empty if the node has none and isn't rotated. */
export function frameAnglePatch(node: Node, matrix: Readonly<Matrix>): { frameAngle?: number } {
  if (onlyMoves(matrix, 1e-12)) return {};
  const old = frameAngleOf(node);
  const frameAngle = angleThroughMatrix(old, matrix);
  // A node that already has a frame angle always gets the new value, even if it is the same.
  // Without one, a change below 1e-9 degrees is treated as none.
  return node.frameAngle === undefined && Math.abs(frameAngle - old) < 1e-9 ? {} : { frameAngle };
}

/**
 * Adds the patch of a container itself. Returns the matrices for its children if its live kind changes them.
 */
function transformContainer(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  patches: Patches,
): ((child: string) => Matrix) | null {
  if (node.type !== 'group') return null;
  const kind = liveGeneratorOf(node);
  const taken = kind?.transform?.(doc, node, matrix, options);
  // A live kind that takes over the transform replaces the default patch completely, including the
  // frame angle. Its matrix may be a function by child, a single one for all children, or missing,
  // in which case children use the matrix of the group.
  if (taken) {
    if (taken.patch) addPatch(patches, node, taken.patch);
    const inner = taken.matrix;
    return typeof inner === 'function' ? inner : inner ? () => inner : null;
  }
  addPatch(patches, node, {
    ...frameAnglePatch(node, matrix),
    ...kind?.transformParams?.(node, matrix, options, doc),
  });
  return null;
}

/** Returns the patch of a node without children. `start` has all moving nodes as they were before. */
function leafPatch(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  start = doc,
): NodePatch {
  if (node.type === 'path')
    return {
      ...pathPatch(node, matrix, options),
      ...paintedPatch(doc, node, matrix, options),
    };
  if (node.type === 'text') {
    // Either the frame changes and letters keep their size, or the matrix is added to the
    // transform of the whole text.
    const place = transformedFrame(node, matrix, options) ?? placedPatch(node, matrix);
    return { ...place, ...paintedPatch(doc, node, matrix, options) };
  }
  // Parameters of a live kind take precedence over the node's transform. A node with neither gets
  // an empty patch, without a frame angle.
  const params = liveGeneratorOf(node)?.transformParams?.(node, matrix, options, start);
  const follows = params ?? ('transform' in node ? placedPatch(node, matrix) : null);
  return follows ? { ...follows, ...frameAnglePatch(node, matrix) } : {};
}

function pathPatch(node: PathNode, matrix: Matrix, options: TransformOptions): NodePatch {
  const shape = liveShapeTransform(node.shape, matrix, options);
  const factor = options.scaleCorners ? matrixScaleFactor(matrix) : 1;
  // Rectangles with rounded corners are drawn again from their new parameters. Radii can keep
  // their size while the sides are scaled, so transformed anchors might no longer match the shape.
  let anchors = (hasRoundCorners(shape) && liveShapeOutline(shape)) || transformAnchors(node.anchors, matrix);
  if (factor !== 1) anchors = anchors.map(anchor => scaleCorner(anchor, factor));
  // If the shape didn't survive the matrix, `shape` is undefined but still part of the patch,
  // which clears the old one.
  return 'shape' in node ? { anchors, shape } : { anchors };
}

/** Returns the changes of paints, stroke width and frame angle, which are the same for all painted nodes. */
function paintedPatch(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  bounds?: () => Rect | null,
): NodePatch {
  const patch: NodePatch = frameAnglePatch(node, matrix);
  const follow = paintFollower(doc, node, matrix, options, bounds);
  // Undefined means that the node doesn't have the field, so it must not appear in the patch. Null
  // is passed through the follower like a paint.
  if (node.fill !== undefined) patch.fill = follow(node.fill);
  if (node.stroke !== undefined) patch.stroke = follow(node.stroke);
  // Strokes of letters are scaled with the letters.
  const factor = node.type === 'text' ? 1 : strokeFactor(node, matrix, options);
  if (factor === 1) return patch;
  if (node.strokeWidth) patch.strokeWidth = node.strokeWidth * factor;
  if (node.dash?.length) patch.dash = node.dash.map(length => length * factor);
  if (node.dashOffset) patch.dashOffset = node.dashOffset * factor;
  return patch;
}

function placedPatch(node: Node, matrix: Matrix): NodePatch {
  const own = 'transform' in node && node.transform ? node.transform : IDENTITY_MATRIX;
  // The new matrix is on the left, so it applies after the node's own transform, in document
  // coordinates.
  return { transform: multiplyMatrix(matrix, own as Matrix) };
}

function movePatterns(doc: DocumentView, node: Node, matrix: Matrix, patches: Patches): void {
  addPatch(patches, node, patternPatch(node, matrix));
  if (node.type !== 'group' && node.type !== 'layer') return;
  for (const id of node.children) {
    const child = doc.get(id);
    if (child) movePatterns(doc, child, matrix, patches);
  }
}

function patternPatch(node: Node, matrix: Matrix): NodePatch {
  // Returns other paints as the same object. The comparisons below depend on this to leave
  // unchanged fields out of the patch.
  const moved = <P extends Paint | null | undefined>(paint: P): P =>
    paint?.type === 'pattern' ? transformPaint(paint, matrix) : paint;
  const [fill, stroke, appearance] = [
    moved(node.fill),
    moved(node.stroke),
    mapAppearancePaints(node, paint => moved(paint)),
  ];
  return {
    ...(fill !== node.fill && { fill }),
    ...(stroke !== node.stroke && { stroke }),
    ...(appearance && { appearance }),
  };
}

function applyHooks(
  doc: DocumentView,
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  patches: Patches,
): void {
  // Scales lengths first, then moves frames. A patch is only added if the list is a different
  // object afterwards.
  const effects = framesMoved(scaledEffects(node.effects, strokeFactor(node, matrix, options)), matrix);
  if (effects !== node.effects) addPatch(patches, node, { effects });
  for (const hook of transformHooks) {
    // Hooks get the node as it was before the transform. Fields they return replace those already
    // in the patch, and a later hook wins over an earlier one.
    const patch = hook(node, matrix, options, doc);
    if (patch) addPatch(patches, node, patch);
  }
}

/**
 * Transforms the frames of effects that an expanded group has left on its objects. They still use the group's
 * frame.
 */
function framesMoved<L extends Node['effects']>(effects: L, matrix: Matrix): L {
  if (!effects?.some(effect => effect?.frame)) return effects;
  return effects.map(effect => {
    if (!effect?.frame) return effect;
    const { angle: old = 0, ...rect } = effect.frame;
    const angle = angleThroughMatrix(old, matrix);
    // Leads from the coordinates of the old frame to those of the new one: out by the old angle,
    // through the matrix, back by the new angle. If a frame at 0 is rotated by 30, the product is
    // the identity, so the rectangle stays and only its angle becomes 30.
    const inFrames = multiplyMatrix(rotateMatrix(-angle), multiplyMatrix(matrix, rotateMatrix(old)));
    return { ...effect, frame: { ...transformRectBounds(rect, inFrames), angle } };
  }) as readonly Effect[] as L;
}

function restoreEarlierFields(doc: Document, start: ReadonlyMap<string, Node>, patches: Patches): void {
  // The fields are remembered by the `start` map itself, so each step of a drag must pass the same
  // map object.
  const fields = getOrMake(previewedFields, start, () => new Set(['frameAngle']));
  for (const patch of patches.values()) for (const field of Object.keys(patch)) fields.add(field);
  for (const [id, node] of start) {
    const now = doc.get(id);
    const patch = patches.get(id) ?? {};
    for (const field of fields as Set<keyof NodePatch>) {
      const value = (node as NodePatch)[field];
      // If one step scales a stroke from 2 to 4 and the next only moves the node, the new patch
      // has no stroke width. The document still says 4, so 2 is written back. A field that is in
      // the patch as undefined counts as changed and is left alone.
      if (!(field in patch) && now && (now as NodePatch)[field] !== value)
        addPatch(patches, node, { [field]: value });
    }
  }
}

function addPatch(patches: Patches, node: Node, patch: NodePatch): void {
  const earlier = patches.get(node.id);
  // Makes a new object instead of changing the earlier patch. Empty patches aren't stored, so
  // nodes without changes don't appear in the map.
  if (earlier) patches.set(node.id, { ...earlier, ...patch });
  else if (Object.keys(patch).length) patches.set(node.id, patch);
}

function membersBounds(doc: DocumentView, node: CompoundNode): Rect | null {
  let union: Rect | null = null;
  // Missing members and those without bounds count as empty. The result is null if nothing is
  // left.
  for (const id of node.children) union = unionRect(union, geometricBounds(doc, doc.get(id)));
  return union;
}

function hasRoundCorners(shape: LiveShape | undefined): shape is LiveShape & { kind: 'rect' } {
  // Radii may be one number or a list; flattening treats both alike.
  return shape?.kind === 'rect' && [shape.radii ?? 0].flat().some(r => r > 0);
}

function scaleCorner(anchor: Anchor, factor: number): Anchor {
  return anchor.corner?.r ? { ...anchor, corner: { ...anchor.corner, r: anchor.corner.r * factor } } : anchor;
}

function withoutShape(node: PathNode): NodePatch {
  return 'shape' in node ? { shape: undefined } : {};
}
