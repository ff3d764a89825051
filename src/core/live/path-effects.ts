import { getOrMake } from '../../base/get-or-make';
import { placedOn, transformPaint } from '../../engines/paint/transform-paint';
import { frameAngleOf } from '../bounds/frame-angle';
import type { DocumentView } from '../document/document-view';
import type { Effect, Node, StyleFields } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { ClaimAnchors, MovedOutline, PaintedSubpath } from '../document/styled-outlines';
import { applyLiveCorners, hasCornerRadii, roundAnchorCorners } from '../geometry/corners';
import { subpathsBounds, transformAnchors } from '../geometry/curves';
import { multiplyMatrix, rotateMatrix } from '../geometry/matrix';
import type { Frame, Rect, Subpath } from '../geometry/types';
import { generationOf } from './generate-live';
import { GenerationLimitError, generationHooks, generationLimit } from './generation-count';
import { hasPathEffectType, pathEffectDefinition, registerPathEffect } from './path-effect-registry';

registerPathEffect('roundCorners', {
  apply: (subpaths, effect) => {
    const radius = Number(effect.radius) || 0;
    return reshape(subpaths, ({ anchors, closed }) => roundAnchorCorners(anchors, closed, radius));
  },
});

registerPathEffect('liveCorners', {
  apply: subpaths => reshape(subpaths, ({ anchors, closed }) => applyLiveCorners(anchors, closed)),
});

const LIVE_CORNERS: Effect = Object.freeze({ type: 'liveCorners' });

/** Whether a path has any live corners. */
const cornerFlags = new WeakMap<Node, boolean>();

interface EffectResult {
  children: readonly Node[];
  subpaths: PaintedSubpath[];
}

let results = new WeakMap<Node, EffectResult>();
/** Nodes that are shown without one of their effects, since it has failed. */
let incomplete = new WeakSet<Node>();
/** Number of anchors that effects have added, by the count of the generated object. */
let claimed = new WeakMap<object, number>();
let state: object = {};
const listeners = new Set<() => void>();

/**
 * Returns an object that is replaced each time the caches are cleared. Live kinds that use path effects must
 * include it in their `deps`.
 */
export function pathEffectState(): object {
  return state;
}

/**
 * Clears the results of all path effects. Must be called when something outside the records changes that
 * effects use, such as an asynchronous result or a loaded font.
 */
export function clearPathEffectCaches(): void {
  results = new WeakMap();
  incomplete = new WeakSet();
  claimed = new WeakMap();
  renewProvisionalArtwork();
}

/** Redraws everything for which a path effect only had a preliminary result. Final results stay cached. */
export function renewProvisionalArtwork(): void {
  state = {};
  for (const listener of [...listeners]) listener();
}

/** Calls `listener` after each clearing. Returns a function that stops it. */
export function onPathEffectCachesCleared(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Returns the visible effects of a node that change its outlines. */
export function pathEffectsOf({ effects = [] }: Node): Effect[] {
  return effects.filter(({ hidden, type }) => !hidden && hasPathEffectType(type));
}

/** Like `pathEffectsOf`, with the live corners of a path in front, or null if there are none. */
export function activePathEffects(node: Node | null | undefined): Effect[] | null {
  if (!node) return null;
  const corners = node.type === 'path' && hasLiveCorners(node);
  if (!corners && !node.effects?.length) return null;
  const active = pathEffectsOf(node);
  if (corners) active.unshift(LIVE_CORNERS);
  return active.length ? active : null;
}

export function hasPathEffects(node: Node | null | undefined): boolean {
  return activePathEffects(node) !== null;
}

/** Returns how far a node's path effects can paint outside its bounds, in points. */
export function pathEffectOutset(node: Node, bounds: Rect): number {
  let outset = 0;
  for (const effect of activePathEffects(node) ?? [])
    outset = Math.max(outset, pathEffectDefinition(effect.type)?.outset?.(effect, { bounds, node }) || 0);
  return outset;
}

/**
 * Returns the outlines of a path or compound path before its effects. Live corners are the first effect of a
 * path. Members of a compound path have no effects, so their outlines include live corners.
 */
export function rawSubpaths(doc: DocumentView, node: Node): Subpath[] {
  if (node.type === 'path') return [{ anchors: node.anchors, closed: node.closed }];
  if (node.type !== 'compound') return [];
  return node.children.flatMap(id => {
    const child = doc.get(id);
    return child?.type === 'path'
      ? { anchors: applyLiveCorners(child.anchors, child.closed), closed: child.closed }
      : [];
  });
}

/**
 * Returns the outlines after the node's path effects. Cached until the node or a member of the compound path
 * is replaced.
 */
export function effectSubpaths(doc: DocumentView, node: Node): PaintedSubpath[] {
  const raw = rawSubpaths(doc, node);
  const effects = activePathEffects(node);
  if (!effects) return raw;
  const known = results.get(node);
  if (known && unchangedChildren(doc, node, known.children)) return known.subpaths;
  const children = (node.children ?? []).flatMap(id => doc.get(id) ?? []);
  const frame = outlinesFrame(raw, frameAngleOf(node));
  const { subpaths, pending } = applyPathEffects(doc, node, raw, effects, frame);
  if (!pending) results.set(node, { children, subpaths });
  return subpaths;
}

/**
 * Applies effects to outlines. Each effect uses its own frame or `bounds`, and works in the unrotated frame,
 * so that it rotates with the object. An effect that throws is skipped with a warning. `pending` means that
 * the result is preliminary.
 */
export function applyPathEffects(
  doc: DocumentView,
  node: Node,
  subpaths: PaintedSubpath[],
  effects: readonly Effect[],
  bounds: Effect['frame'] | null,
): { subpaths: PaintedSubpath[]; pending: boolean } {
  const claim = claimFor(doc);
  let pending = false;
  let current = subpaths;
  for (const effect of effects) {
    const frame = effect.frame ?? bounds;
    if (!frame) break;
    try {
      const angle = effect === LIVE_CORNERS ? 0 : (frame.angle ?? 0);
      const upright = turned(current, -angle);
      const next = pathEffectDefinition(effect.type)?.apply(upright, effect, {
        bounds: frame,
        node,
        doc,
        pending: () => {
          pending = true;
        },
        claim,
      });
      if (Array.isArray(next) && next !== upright) {
        const made = next.filter(subpath => subpath.anchors.length > 0);
        current = withOwnBounds(turned(made, angle), frame, current);
      }
    } catch (error) {
      leaveEffectOut(node, effect, error);
    }
  }
  return { subpaths: current, pending };
}

/**
 * Replaces the frame by the bounds of the moved outlines, which gradients refer to. The frame can be rotated
 * or belong to a group.
 */
function withOwnBounds(made: PaintedSubpath[], frame: Rect, from: PaintedSubpath[]): PaintedSubpath[] {
  if (!made.some(({ moved }) => moved?.bounds === frame)) return made;
  const bounds = subpathsBounds(from) ?? frame;
  return made.map(subpath =>
    subpath.moved?.bounds === frame ? { ...subpath, moved: { ...subpath.moved, bounds } } : subpath,
  );
}

/** Returns the bounds of outlines in a frame that is rotated by `angle`. */
export function outlinesFrame(subpaths: PaintedSubpath[], angle: number): Frame | null {
  const bounds = subpathsBounds(turned(subpaths, -angle));
  return bounds && { ...bounds, angle };
}

/** Rotates outlines around the document's origin. */
function turned<S extends PaintedSubpath>(subpaths: S[], angle: number): S[] {
  if (!angle) return subpaths;
  const matrix = rotateMatrix(angle);
  return subpaths.map(subpath => {
    const { anchors, moved } = subpath;
    const made = { ...subpath, anchors: transformAnchors(anchors, matrix) };
    if (moved)
      made.moved = {
        ...moved,
        matrix: multiplyMatrix(multiplyMatrix(matrix, moved.matrix), rotateMatrix(-angle)),
      };
    return made;
  });
}

/** Reports an effect that failed on a node. The node is shown without it. */
export function leaveEffectOut(node: Node, effect: Effect, error: unknown): void {
  console.warn(`Effect ${effect.type} failed`, error);
  incomplete.add(node);
  if (error instanceof GenerationLimitError) generationHooks.exceeded?.(node, error);
}

/** Whether a node was last shown without one of its effects. Its artwork must then not replace the node. */
export function lacksEffect(node: Node): boolean {
  return incomplete.has(node);
}

const TOO_MANY_ANCHORS =
  'An effect is left out, since it would make more points than can be drawn. Reduce its copies or its detail.';

/**
 * Returns a function that counts the anchors added to an object and throws above the limit. Each effect has
 * limits of its own, but effects on effects and copies of copies multiply.
 */
export function claimFor(doc: DocumentView, message = TOO_MANY_ANCHORS): ClaimAnchors {
  const object = generationOf(doc)?.outermost() ?? {};
  return count => {
    const total = (claimed.get(object) ?? 0) + count;
    if (total > generationLimit.anchors) throw new GenerationLimitError(message);
    claimed.set(object, total);
  };
}

/** Outlines with the same paint. `style` only contains what differs from the node's own style. */
export interface PaintedGroup {
  style: Partial<StyleFields>;
  subpaths: PaintedSubpath[];
}

/**
 * Groups outlines by the paint that effects gave them and by the copy that they belong to, in order of first
 * appearance. Returns null if all are alike. Paints that refer to the node's own fill or stroke get it from
 * `style`.
 */
export function groupSubpathsByPaint(
  style: Partial<StyleFields>,
  subpaths: readonly PaintedSubpath[],
): PaintedGroup[] | null {
  if (!subpaths.some(({ paint, moved }) => paint || moved)) return null;
  const groups = new Map<string, PaintedGroup>();
  for (const subpath of subpaths) {
    const { paint, moved } = subpath;
    const key = (paint ? JSON.stringify(paint) : '') + (moved?.matrix.join() ?? '');
    let group = groups.get(key);
    if (!group) {
      const own = ownPaints(style, paint ?? {});
      groups.set(
        key,
        (group = { style: moved ? movedPaints({ ...style, ...own }, own, moved) : own, subpaths: [] }),
      );
    }
    group.subpaths.push(subpath);
  }
  const parts = [...groups.values()];
  const isPlain = parts.length === 1 && !subpaths[0].paint && !Object.keys(parts[0].style).length;
  return isPlain ? null : parts;
}

/** Returns the paints of a part, with gradients and patterns moved along with it. */
function movedPaints(
  { fill, stroke }: Partial<StyleFields>,
  own: Partial<StyleFields>,
  { matrix, bounds }: MovedOutline,
): Partial<StyleFields> {
  const moved = (paint: Paint | null | undefined) =>
    paint && paint.type !== 'solid' && transformPaint(placedOn(paint, bounds), matrix);
  const [movedFill, movedStroke] = [moved(fill), moved(stroke)];
  return { ...own, ...(movedFill && { fill: movedFill }), ...(movedStroke && { stroke: movedStroke }) };
}

function ownPaints(
  style: Partial<StyleFields>,
  paint: NonNullable<PaintedSubpath['paint']>,
): Partial<StyleFields> {
  const resolved = { ...paint };
  for (const key of ['fill', 'stroke'] as const) {
    const value = paint[key];
    if (value === 'fill' || value === 'stroke') resolved[key] = style[value] ?? null;
  }
  return resolved as Partial<StyleFields>;
}

function hasLiveCorners(node: Node & { type: 'path' }): boolean {
  return getOrMake(cornerFlags, node, () => hasCornerRadii(node.anchors));
}

function unchangedChildren(doc: DocumentView, node: Node, records: readonly Node[]): boolean {
  let i = 0;
  for (const id of node.children ?? []) {
    const child = doc.get(id);
    if (child && child !== records[i++]) return false;
  }
  return i === records.length;
}

function reshape(
  subpaths: PaintedSubpath[],
  outline: (subpath: PaintedSubpath) => Subpath['anchors'],
): PaintedSubpath[] {
  return subpaths.map(subpath => ({ ...subpath, anchors: outline(subpath) }));
}
