import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';
import { withDocumentTransform } from '../../core/render/overlay-batch';
import { layerColorOf } from '../../core/render/selection-outlines';
import type { SnapContext } from '../../editing/gestures/snap-points';
import type { DimensionKind, DimensionNode, DimensionStyle } from './dimension-record';
import type { PickedPoint } from './pick-point';

/** A dimension that is being drawn. It isn't added to the document until it is placed. */
export interface DimensionPick {
  kind: DimensionKind;
  points: PickedPoint[];
  snap: SnapContext;
  style: DimensionStyle;
  /** Screen position of the current press, or null. */
  press: Point | null;
  moved: boolean;
  hover: PickedPoint | null;
  /** Set once all points have been added. */
  draft: DimensionNode | null;
  /** Whether the next release places the dimension. */
  commitOnUp: boolean;
}

/** Draws the points and the lines between them, or a preview of the dimension once it can be placed. */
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

/** Draws points, filled if they will be attached to an object. */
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
