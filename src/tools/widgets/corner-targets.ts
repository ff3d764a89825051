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
import { sameValues } from '../../core/live/generate-live';
import { outlineLeaves } from '../../core/render/selection-outlines';
import type { App } from '../../shell/app/app';
import { radiiOf, typesOf } from '../properties/live-shape-fields';

/** How far from the middle of its arc a widget stands, in screen pixels. */
export const CORNER_WIDGET_OFFSET = 14;
/** With more corners than this the widgets would hide what is selected. */
const CORNER_WIDGET_MAX_CORNERS = 64;
/** So many anchors are looked at in search of corners. */
const MOST_ANCHORS = 5000;
/** A rectangle whose shorter side is smaller on screen has no room for widgets. */
const LEAST_SIDE = 24;

/** A corner that can be rounded. */
export interface CornerTarget extends Pick<CornerGeometry, 'x' | 'y' | 'theta' | 'bisector'> {
  node: PathNode;
  /** The corner of a live rectangle, clockwise from the top left, else the index of an anchor. */
  index: number;
  isRect: boolean;
  /** The stored radius, or with relative rounding the distance from the corner at which it starts. */
  r: number;
  /** The radius of the arc that is drawn. */
  arcR: number;
  type: CornerType;
  rounding: 'relative' | 'absolute';
  /** The shape leaves no room for all of the rounding. */
  limited: boolean;
}

let known: { state: readonly unknown[]; targets: CornerTarget[] } = { state: [], targets: [] };

/** The corners of the selection that widgets stand for; with the Direct Selection tool only the selected anchors. */
export function cornerWidgetTargets(app: App): CornerTarget[] {
  const { editor, toolId } = app;
  if (!editor?.viewOptions.cornerWidget || (toolId !== 'selection' && toolId !== 'direct-selection'))
    return [];
  const { doc, selection, selectionChanges, view } = editor;
  const state = [toolId, selection, selection.version, selectionChanges, doc.nodes, doc.nodes.version];
  if (!sameValues(known.state, state)) known = { state, targets: findTargets(editor, toolId) };
  const targets = known.targets.filter(({ node: { shape } }) => {
    return shape?.kind !== 'rect' || Math.min(shape.w, shape.h) * view.zoom >= LEAST_SIDE;
  });
  return targets.length > CORNER_WIDGET_MAX_CORNERS ? [] : targets;
}

/** Where the widget of a corner stands, in document points. */
export function cornerWidgetPlace({ x, y, bisector, arcR, theta }: CornerTarget, zoom: number): Point {
  const distance = cornerWidgetDistance(arcR, theta, zoom);
  return { x: x + bisector.x * distance, y: y + bisector.y * distance };
}

/** How far from a corner its widget stands: beyond the middle of the arc that rounds it. */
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
    // What lies on a plane or in an envelope is seen elsewhere.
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
  const [left, right, top, bottom] = [cx - w / 2, cx + w / 2, cy - h / 2, cy + h / 2];
  const corners = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
  return radiiOf(shape).map((stored, index) => {
    const { x, y } = applyMatrix(turn, corners[index][0], corners[index][1]);
    const r = Math.min(stored, most);
    // The widgets move on the lines that halve the corners, as the arcs do.
    const bisector = applyMatrix(
      rotateMatrix(angle, 0, 0),
      Math.sign(cx - corners[index][0]) * Math.SQRT1_2,
      Math.sign(cy - corners[index][1]) * Math.SQRT1_2,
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
