import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';
import { withDocumentTransform } from '../../core/render/overlay-batch';
import { layerColorOf } from '../../core/render/selection-outlines';
import { clearFeedback, DRAG_THRESHOLD } from '../../tools/base/gesture';
import type { SnapContext } from '../../tools/base/snap-points';
import { Tool } from '../../tools/base/tool';
import type { ToolSettings } from '../../tools/options/tool-settings';
import { createDimension } from './create-dimension';
import {
  type DimensionChoices,
  dimensionToolSettings,
  newDimensionStyle,
  setDimensionToolSettings,
} from './dimension-choices';
import {
  DIMENSION_KIND_LABELS,
  type DimensionKind,
  type DimensionNode,
  type DimensionStyle,
  type LinearOrientation,
  type MeasuredPoints,
} from './dimension-record';
import { distance } from './dimension-vectors';
import { dimensionGeometry } from './held-points';
import { dimensionSnapContext, type PickedPoint, pickCirclePoints, pickDimensionPoint } from './pick-point';
import { formatDimensionLength } from './value-text';

const HINTS: Readonly<Record<DimensionKind, string>> = {
  linear:
    'Click two points, then click to place the dimension line | Drag between the points, or press on the last point and drag | Shift constrains to 45°',
  angular:
    'Click the corner, then a point on each arm, then click to place the arc | Shift constrains to 45°',
  radial:
    'Click a circle, or its center and then a point on it, then click to place the label | Shift constrains to 45°',
};

/** A dimension on its way. Until it is placed, it is only drawn above the artwork: nothing else has to wait for it. */
interface Pick {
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

/** Measures lengths, angles and circles: a click for each point, and one for where the dimension goes. */
export class DimensionTool extends Tool {
  /** Every click picks something. */
  override readonly pressesApart = true;
  private pick: Pick | null = null;

  override activate(): void {
    this.setCursor('crosshair');
    this.showHint();
  }

  override deactivate(): void {
    this.commit();
  }

  override claimsKey({ key }: KeyboardEvent): boolean {
    return !!this.pick && ['Escape', 'Enter', 'Backspace', 'Delete'].includes(key);
  }

  override isDrawing(): boolean {
    return !!this.pick;
  }

  override onHover(event: ToolEvent): void {
    const { editor, pick } = this;
    if (!editor || !pick) return;
    if (pick.draft) this.place(editor, pick, event);
    else this.preview(editor, pick, event);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const press = { x: event.sx, y: event.sy };
    if (!this.pick) {
      this.begin(editor, event, press);
      return;
    }
    this.pick.press = press;
    this.pick.moved = false;
    if (this.pick.draft) this.pick.placing = true;
    else this.addPoint(editor, this.pick, event);
  }

  override onPointerMove(event: ToolEvent): void {
    const { pick } = this;
    if (!pick) return;
    if (pick.press) pick.moved ||= distance(pick.press, { x: event.sx, y: event.sy }) >= DRAG_THRESHOLD;
    this.onHover(event);
  }

  override onPointerUp(event: ToolEvent): void {
    const { editor, pick } = this;
    if (!editor || !pick?.press) return;
    const { moved } = pick;
    pick.press = null;
    pick.moved = false;
    if (pick.draft) {
      this.place(editor, pick, event);
      if (pick.placing || moved) this.finish();
    } else if (moved) this.addPoint(editor, pick, event);
  }

  override onKeyDown({ key }: KeyboardEvent): boolean {
    const { pick } = this;
    if (!pick) return false;
    if (key === 'Escape') this.cancel();
    else if (key === 'Enter' && pick.draft) this.finish();
    else if ((key === 'Backspace' || key === 'Delete') && !pick.draft) {
      pick.points.pop();
      if (!pick.points.length) this.cancel();
    } else return false;
    this.overlay();
    return true;
  }

  override cancel(): void {
    if (!this.pick) return;
    this.pick = null;
    clearFeedback(this.editor);
  }

  /** What only has to be placed stays; single points go. */
  override commit(): void {
    if (this.pick?.draft) this.finish();
    else this.cancel();
  }

  override openOptions(): unknown {
    return this.app.commands.run('dimension.options');
  }

  override settings(): ToolSettings {
    const { kind, orient, radial, associative } = dimensionToolSettings(this.app);
    const options = (labels: Record<string, string>) =>
      Object.entries(labels).map(([value, label]) => ({ value, label }));
    return {
      fields: [
        { key: 'kind', label: 'Type', type: 'select', value: kind, options: options(DIMENSION_KIND_LABELS) },
        {
          key: 'orient',
          label: 'Linear',
          type: 'select',
          value: orient,
          options: options({
            auto: 'Auto',
            aligned: 'Aligned',
            horizontal: 'Horizontal',
            vertical: 'Vertical',
          }),
          hidden: values => values.kind !== 'linear',
        },
        {
          key: 'radial',
          label: 'Radial',
          type: 'select',
          value: radial,
          options: options({ radius: 'Radius', diameter: 'Diameter' }),
          hidden: values => values.kind !== 'radial',
        },
        { key: 'associative', label: 'Attach to measured objects', type: 'checkbox', value: associative },
      ],
      set: (key, value) => {
        setDimensionToolSettings(this.app, { [key]: value } as Partial<DimensionChoices>);
        this.showHint();
      },
    };
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    const { pick } = this;
    if (!pick) return;
    const { draft, points, hover, kind } = pick;
    if (draft) {
      const { view } = editor;
      withDocumentTransform(context, view, () =>
        drawNode(context, editor.doc, draft, { scale: view.zoom * view.dpr }),
      );
      return;
    }
    const shown = hover ? [...points, hover] : points;
    const places = shown.map(({ x, y }) => editor.view.toScreen(x, y));
    const layer = editor.targetLayer();
    context.save();
    context.strokeStyle = context.fillStyle = layer ? layerColorOf(editor, layer.id) : '#1a6dff';
    context.lineWidth = 1;
    context.setLineDash([4, 3]);
    context.beginPath();
    places.slice(1).forEach((to, i) => {
      const from = places[kind === 'linear' ? i : 0];
      context.moveTo(from.x, from.y);
      context.lineTo(to.x, to.y);
    });
    context.stroke();
    context.setLineDash([]);
    places.forEach(({ x, y }, i) => {
      context.beginPath();
      context.arc(x, y, 3.5, 0, 2 * Math.PI);
      if (shown[i].ref) context.fill();
      context.stroke();
    });
    context.restore();
  }

  private showHint(): void {
    const { kind } = dimensionToolSettings(this.app);
    this.status(`${DIMENSION_KIND_LABELS[kind]}: ${HINTS[kind]}`);
  }

  private begin(editor: Editor, event: ToolEvent, press: Point): void {
    if (!editor.canDrawInTarget()) {
      this.app.notify('The target layer is locked or hidden.');
      return;
    }
    const { kind, associative } = dimensionToolSettings(this.app);
    const snap = dimensionSnapContext(editor);
    const pick: Pick = {
      kind,
      points: [],
      snap,
      style: newDimensionStyle(this.app, editor.doc),
      press,
      moved: false,
      hover: null,
      draft: null,
      placing: false,
    };
    this.pick = pick;
    const circle = kind === 'radial' ? pickCirclePoints(editor, event, associative) : null;
    if (circle) {
      pick.points = circle;
      this.makeDraft(editor, pick, event);
    } else this.addPoint(editor, pick, event);
  }

  private pointAt(editor: Editor, pick: Pick, event: ToolEvent): PickedPoint {
    const { associative } = dimensionToolSettings(this.app);
    const { guides, ...point } = pickDimensionPoint(
      editor,
      event,
      pick.snap,
      pick.points[0] ?? null,
      associative,
    );
    editor.alignmentGuides = guides;
    return point;
  }

  /** Takes a point, unless it lies on the one that it is measured from. */
  private addPoint(editor: Editor, pick: Pick, event: ToolEvent): void {
    const point = this.pointAt(editor, pick, event);
    const [first] = pick.points;
    if (first && distance(first, point) < 1e-6) return;
    pick.points.push(point);
    pick.hover = null;
    if (pick.points.length === (pick.kind === 'angular' ? 3 : 2)) this.makeDraft(editor, pick, event);
    this.overlay();
  }

  private preview(editor: Editor, pick: Pick, event: ToolEvent): void {
    const point = this.pointAt(editor, pick, event);
    pick.hover = point;
    const text =
      pick.kind === 'angular'
        ? ['First arm', 'Second arm'][pick.points.length - 1]
        : formatDimensionLength(distance(pick.points[0], point), pick.style, editor.doc.root.units);
    editor.feedback = { sx: event.sx, sy: event.sy, text };
  }

  private makeDraft(editor: Editor, pick: Pick, event: ToolEvent): void {
    const { orient, radial, associative } = dimensionToolSettings(this.app);
    const parts = pick.kind === 'angular' ? (['vertex', 'p1', 'p2'] as const) : (['p1', 'p2'] as const);
    const points = Object.fromEntries(
      parts.map((part, i) => [part, { x: pick.points[i].x, y: pick.points[i].y }]),
    );
    const holds = parts.flatMap((part, i) => (pick.points[i].ref ? [[part, pick.points[i].ref]] : []));
    pick.draft = createDimension(pick.kind, points as unknown as MeasuredPoints, {
      orient:
        pick.kind === 'radial' ? radial : pick.kind === 'linear' && orient !== 'auto' ? orient : undefined,
      attach: associative && holds.length ? Object.fromEntries(holds) : null,
      dim: pick.style,
    });
    editor.alignmentGuides = null;
    this.place(editor, pick, event);
  }

  /** Has the dimension go through the pointer. */
  private place(editor: Editor, pick: Pick, event: ToolEvent): void {
    if (!pick.draft) return;
    const at = { x: event.x, y: event.y };
    const { p1, p2 } = pick.draft;
    const isAuto = pick.kind === 'linear' && dimensionToolSettings(this.app).orient === 'auto';
    pick.draft = { ...pick.draft, at, ...(isAuto && { orient: autoLinearOrientation(p1, p2, at) }) };
    const { text } = dimensionGeometry(editor.doc, pick.draft);
    editor.feedback = { sx: event.sx, sy: event.sy, text };
  }

  private finish(): void {
    const { editor, pick } = this;
    this.cancel();
    const draft = pick?.draft;
    if (!editor || !draft) return;
    this.beginChange(() =>
      editor.doc.transact(`${DIMENSION_KIND_LABELS[draft.kind]} Dimension`, () =>
        editor.select([editor.insertDrawn(draft)]),
      ),
    );
  }
}

/** Placed above or below its points a dimension is horizontal, beside them vertical. */
export function autoLinearOrientation(a: Point, b: Point, at: Point): LinearOrientation {
  const isWithin = (axis: 'x' | 'y') =>
    at[axis] >= Math.min(a[axis], b[axis]) && at[axis] <= Math.max(a[axis], b[axis]);
  if (isWithin('x') === isWithin('y')) return 'aligned';
  return isWithin('x') ? 'horizontal' : 'vertical';
}
