import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';
import { withDocumentTransform } from '../../core/render/overlay-batch';
import { layerColorOf } from '../../core/render/selection-outlines';
import type { SnapContext } from '../../editing/gestures/snap-points';
import type { DimensionKind, DimensionNode, DimensionStyle } from './dimension-record';
import type { PickedPoint } from './pick-point';

/** A dimension on its way. Until it is placed, it is only drawn above the artwork: nothing else has to wait for it. */
export interface DimensionPick {
  kind: DimensionKind;
  points: PickedPoint[];
  snap: SnapContext;
  style: DimensionStyle;
  /** Where on the screen the button went down, while it is. */
  press: Point | null;
  moved: boolean;
  hover: PickedPoint | null;
  /** Once all points are there. */
  draft: DimensionNode | null;
  /** The next release puts the dimension down. */
  placing: boolean;
}

/** Shows the points of a dimension and what lies between them, or the dimension as it will be placed. */
export function drawPick(
  context: CanvasRenderingContext2D,
  editor: Editor,
  { kind, points, hover, draft }: DimensionPick,
): void {
  const { view } = editor;
  if (draft) {
    withDocumentTransform(context, view, () =>
      drawNode(context, editor.doc, draft, { scale: view.zoom * view.dpr }),
    );
    return;
  }
  const shown = hover ? [...points, hover] : points;
  const places = shown.map(({ x, y }) => view.toScreen(x, y));
  context.save();
  context.strokeStyle = targetColor(editor);
  context.lineWidth = 1;
  context.setLineDash([4, 3]);
  context.beginPath();
  places.slice(1).forEach((to, i) => {
    const from = places[kind === 'linear' ? i : 0];
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
  });
  context.stroke();
  context.restore();
  drawPickedPoints(context, editor, shown);
}

/** Points that hold on to something are filled. */
export function drawPickedPoints(
  context: CanvasRenderingContext2D,
  editor: Editor,
  points: readonly PickedPoint[],
): void {
  context.save();
  context.strokeStyle = context.fillStyle = targetColor(editor);
  context.lineWidth = 1;
  for (const { x, y, ref } of points) {
    const at = editor.view.toScreen(x, y);
    context.beginPath();
    context.arc(at.x, at.y, 3.5, 0, 2 * Math.PI);
    if (ref) context.fill();
    context.stroke();
  }
  context.restore();
}

const targetColor = (editor: Editor): string => layerColorOf(editor, editor.targetLayer()?.id ?? '');
