import { idsBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { GroupNode, Node, PathNode } from '../../core/document/node';
import { areSameAnchors, areSameLoops } from '../../core/geometry/curves';
import type { Anchor, Rect } from '../../core/geometry/types';
import { isMesh, meshOutline } from '../../engines/mesh/mesh-node';
import type { ShadingFill } from './wrap-entries';

/** Maximum distance of equal coordinates, in points. */
const RECT_TOLERANCE = 0.01;
const HANDLE_TOLERANCE = 1e-6;

/** Removes clipping paths that cut nothing off and groups without any effect. Returns the new list of ids. */
export function cleanupImportGroups(
  nodes: Map<string, Node>,
  view: DocumentView,
  ids: readonly string[],
): string[] {
  const left: string[] = [];
  for (const id of ids) {
    const node = nodes.get(id);
    if (node?.type === 'group') {
      const group = { ...node, children: cleanupImportGroups(nodes, view, node.children) };
      nodes.set(id, group);
      const isClipped = group.clip && group.children.length > 0;
      const kept = isClipped ? cleanClip(nodes, view, group) : cleanGroup(nodes, group);
      for (const each of kept) left.push(each);
    } else if (node) left.push(id);
  }
  return left;
}

function cleanGroup(nodes: Map<string, Node>, group: GroupNode & { keep?: boolean }): string[] {
  const { id, children, keep } = group;
  if (!children.length) return [];
  passOnKnockout(nodes, group);
  return children.length === 1 && !keep && !saysSomething(group) ? children : [id];
}

/** Returns whether a group has properties that would be lost without it. */
function saysSomething({
  opacity = 1,
  blendMode = 'normal',
  opacityMask,
  name,
  isolate,
  knockout,
  hidden,
}: GroupNode): boolean {
  return opacity < 1 || blendMode !== 'normal' || !!(opacityMask || name || isolate || knockout || hidden);
}

function cleanClip(nodes: Map<string, Node>, view: DocumentView, group: GroupNode): string[] {
  const content = group.children.slice(0, -1);
  const clip = nodes.get(group.children.at(-1)!);
  if (!content.length) return [];
  /** Removes the clipping path, and the group, too, if it has no other purpose. */
  const unclipped = (children: string[]): string[] => {
    if (!saysSomething(group)) return children;
    nodes.set(group.id, { ...group, clip: false, children });
    passOnKnockout(nodes, { ...group, children });
    return [group.id];
  };
  const only = content.length === 1 ? nodes.get(content[0]) : undefined;
  if (only && (clip?.type === 'path' || clip?.type === 'compound')) {
    if ((only as ShadingFill).shadingFill) {
      const { fill, opacity = 1, blendMode = 'normal', opacityMask } = only;
      const look = { fill: fill ?? null, opacity, blendMode, ...(opacityMask && { opacityMask }) };
      nodes.set(clip.id, { ...clip, ...look });
      return unclipped([clip.id]);
    }
    // Some files clip meshes to their own outline.
    if (isMesh(only) && clip.type === 'path' && areSameLoops(meshOutline(only), clip.anchors, RECT_TOLERANCE))
      return unclipped(content);
    if (only.type === 'path' && clip.type === 'path' && !saysSomething(group)) {
      const alone = withoutOwnClip(only, clip);
      if (alone) {
        nodes.set(alone.id, alone);
        return [alone.id];
      }
    }
  }
  const frame = clip?.type === 'path' ? rectangleFromAnchors(clip.anchors) : null;
  if (frame) {
    // Includes strokes, since thick lines may extend beyond the clipping path.
    const box = idsBounds(view, content, true);
    if (!box || holds(frame, box)) return unclipped(content);
  }
  return [group.id];
}

/** Applies a group's knockout to its only child if that contains all the objects. */
function passOnKnockout(nodes: Map<string, Node>, { knockout, children }: GroupNode): void {
  const only = knockout && children.length === 1 ? nodes.get(children[0]) : undefined;
  if (only?.type === 'group') nodes.set(only.id, { ...only, knockout: true });
}

/**
 * Returns a path that was clipped by its own outline without the clip: its stroke becomes an inside stroke.
 * Returns null if that isn't possible.
 */
function withoutOwnClip(path: PathNode, clip: PathNode): PathNode | null {
  if (!areSameAnchors(path.anchors, clip.anchors, RECT_TOLERANCE)) return null;
  if (!path.stroke) return path;
  if (!path.closed || path.strokeAlign !== 'center') return null;
  return { ...path, strokeAlign: 'inside', strokeWidth: path.strokeWidth / 2 };
}

function holds(frame: Rect, box: Rect): boolean {
  return (
    box.x >= frame.x - RECT_TOLERANCE &&
    box.y >= frame.y - RECT_TOLERANCE &&
    box.x + box.w <= frame.x + frame.w + RECT_TOLERANCE &&
    box.y + box.h <= frame.y + frame.h + RECT_TOLERANCE
  );
}

/** Returns the upright rectangle that an outline forms, or null. A fifth anchor may close it. */
function rectangleFromAnchors(anchors: readonly Anchor[]): Rect | null {
  if (anchors.length !== 4 && anchors.length !== 5) return null;
  const isPlain = ({ x, y, ix, iy, ox, oy }: Anchor) =>
    Math.max(Math.abs(ix - x), Math.abs(iy - y), Math.abs(ox - x), Math.abs(oy - y)) <= HANDLE_TOLERANCE;
  if (!anchors.every(isPlain)) return null;
  const corners = anchors.slice(0, 4);
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  const isOn = (value: number, ...edges: number[]) =>
    edges.some(edge => Math.abs(value - edge) <= RECT_TOLERANCE);
  if (!corners.every(({ x, y }) => isOn(x, left, right) && isOn(y, top, bottom))) return null;
  const [w, h] = [right - left, bottom - top];
  // Anchors in another order cross over.
  const area = corners.reduce((sum, { x, y }, i) => sum + x * ys[(i + 1) % 4] - y * xs[(i + 1) % 4], 0) / 2;
  return Math.abs(area) >= w * h - RECT_TOLERANCE * (w + h) ? { x: left, y: top, w, h } : null;
}
