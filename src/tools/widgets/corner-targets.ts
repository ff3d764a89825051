import { sameItems } from '../../base/equal';
import { rectCorners } from '../../core/bounds/rects';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import {
  type CornerGeometry,
  cornerGeometry,
  liveCornerRadii,
  radiusForDistance,
} from '../../core/geometry/corners';
import { applyMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { CornerType, Point, RectShape } from '../../core/geometry/types';
import { outlineLeaves } from '../../core/render/selection-outlines';
import type { App } from '../../shell/app/app';
import { radiiOf, typesOf } from '../properties/live-shape-fields';

/** Distance between a widget and the middle of its corner arc, in screen pixels. */
export const CORNER_WIDGET_OFFSET = 14;
/** With more corners than this, no widgets are shown, since they would hide the selection. */
const CORNER_WIDGET_MAX_CORNERS = 64;
/** Maximum number of anchors to search for corners. */
const MOST_ANCHORS = 5000;
/** Minimum length of a rectangle's shorter side for widgets, in screen pixels. */
const LEAST_SIDE = 24;

/** A corner that can be rounded. */
export interface CornerTarget extends Pick<CornerGeometry, 'x' | 'y' | 'theta' | 'bisector'> {
  node: PathNode;
  /**
   * For live rectangles the number of the corner, clockwise from the top left. Otherwise the index of the
   * anchor.
   */
  index: number;
  isRect: boolean;
  /** The stored radius. With relative rounding, the distance from the corner at which the arc starts. */
  r: number;
  /** The visible radius of the arc. */
  arcR: number;
  type: CornerType;
  rounding: 'relative' | 'absolute';
  /** True if the shape has too little space for the full radius. */
  limited: boolean;
}

let known: { state: readonly unknown[]; targets: CornerTarget[] } = { state: [], targets: [] };

/**
 * Returns the corners of the selection that have widgets. With the Direct Selection tool, only those of
 * selected anchors.
 */
export function cornerWidgetTargets(app: App): CornerTarget[] {
  const { editor, toolId } = app;
  if (!editor?.viewOptions.cornerWidget || (toolId !== 'selection' && toolId !== 'direct-selection'))
    return [];
  const { doc, selection, selectionChanges, view } = editor;
  const state = [toolId, selection, selection.version, selectionChanges, doc.nodes, doc.nodes.version];
  if (!sameItems(known.state, state)) known = { state, targets: findTargets(editor, toolId) };
  const targets = known.targets.filter(({ node: { shape } }) => {
    return shape?.kind !== 'rect' || Math.min(shape.w, shape.h) * view.zoom >= LEAST_SIDE;
  });
  return targets.length > CORNER_WIDGET_MAX_CORNERS ? [] : targets;
}

/** Returns the position of a corner's widget in document points. */
export function cornerWidgetPlace({ x, y, bisector, arcR, theta }: CornerTarget, zoom: number): Point {
  const distance = cornerWidgetDistance(arcR, theta, zoom);
  return { x: x + bisector.x * distance, y: y + bisector.y * distance };
}

/** Returns the distance between a corner and its widget, which lies beyond the middle of the arc. */
export function cornerWidgetDistance(arcR: number, theta: number, zoom: number): number {
  return CORNER_WIDGET_OFFSET / zoom + arcR / Math.sin(theta / 2) - arcR;
}

function findTargets(editor: Editor, toolId: string): CornerTarget[] {
  const { doc, selection } = editor;
  const targets: CornerTarget[] = [];
  let anchors = 0;
  for (const id of toolId === 'selection' ? editor.topSelection() : selection) {
    const node = doc.get(id);
    if (!isCornered(node) || doc.isLocked(id) || doc.isHidden(id)) continue;
    // Skip paths that are displayed elsewhere, for example on a perspective plane or in an envelope.
    if (!outlineLeaves(doc, node).length) continue;
    anchors += node.anchors.length;
    if (anchors > MOST_ANCHORS) return [];
    const isRect = node.shape?.kind === 'rect';
    const chosen = toolId === 'direct-selection' ? editor.anchors.get(id) : undefined;
    targets.push(...(isRect ? rectTargets(node) : anchorTargets(node, chosen?.size ? chosen : null)));
  }
  return targets;
}

function isCornered(node: Node | undefined): node is PathNode {
  return node?.type === 'path' && node.anchors.length > 0;
}

function rectTargets(node: PathNode): CornerTarget[] {
  const shape = node.shape as RectShape;
  const { cx, cy, w, h, angle = 0, rounding = 'absolute' } = shape;
  const turn = rotateMatrix(angle, cx, cy);
  const most = Math.min(w, h) / 2;
  const types = typesOf(shape);
  const corners = rectCorners({ x: cx - w / 2, y: cy - h / 2, w, h });
  return radiiOf(shape).map((stored, index) => {
    const { x, y } = applyMatrix(turn, corners[index].x, corners[index].y);
    const r = Math.min(stored, most);
    // Widgets move along the bisector of the corner, like the arcs.
    const bisector = applyMatrix(
      rotateMatrix(angle, 0, 0),
      Math.sign(cx - corners[index].x) * Math.SQRT1_2,
      Math.sign(cy - corners[index].y) * Math.SQRT1_2,
    );
    return {
      node,
      index,
      isRect: true,
      x,
      y,
      theta: Math.PI / 2,
      bisector,
      r,
      arcR: r,
      type: types[index],
      rounding,
      limited: r > 0 && r >= most - 1e-6,
    };
  });
}

function anchorTargets(node: PathNode, chosen: ReadonlySet<number> | null): CornerTarget[] {
  const { anchors, closed } = node;
  const live = liveCornerRadii(anchors, closed);
  return anchors.flatMap(({ corner }, index) => {
    const geometry = (!chosen || chosen.has(index)) && cornerGeometry(anchors, closed, index);
    if (!geometry) return [];
    const { x, y, theta, bisector } = geometry;
    return {
      node,
      index,
      isRect: false,
      x,
      y,
      theta,
      bisector,
      r: corner?.r ?? 0,
      arcR: radiusForDistance(live[index].d, theta),
      type: corner?.type ?? 'round',
      rounding: corner?.rounding ?? 'absolute',
      limited: live[index].limited,
    };
  });
}
