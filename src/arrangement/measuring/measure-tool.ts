import { roundTo } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import { constrainTo45, formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import type { Gesture } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints } from '../../editing/gestures/snap-points';
import { type Measurement, measureSegment, setMeasure } from './measure';

/** Half the size of the crosses at both ends, in screen pixels. */
const CROSS = 5;

/** Measures the distance between two points and keeps the line visible. */
export class MeasureTool extends GestureTool {
  /** Removes the line when another tool or document becomes active. */
  override commit(): void {
    super.commit();
    setMeasure(this.app, null);
  }

  override onPointerDown(press: ToolEvent): void {
    const { app, editor } = this;
    if (!editor) return;
    const snapped = collectSnapPoints(editor);
    const { x: x1, y: y1 } = snapPoint(editor, press.x, press.y, snapped);
    setMeasure(app, { x1, y1, x2: x1, y2: y1 });
    // If the dock is closed, open the panel only after the drag, because opening it moves the canvas.
    const isDockOpen = app.dockOpen;
    if (isDockOpen) showInfo(app);
    const finish = () => {
      if (!isDockOpen) showInfo(app);
    };
    this.drag = {
      move(event) {
        const end = event.shift
          ? { ...constrainTo45(x1, y1, event.x, event.y), lines: [] }
          : snapPoint(editor, event.x, event.y, snapped);
        const measure = { x1, y1, x2: end.x, y2: end.y };
        // The feedback text takes the place of the labels.
        editor.alignmentGuides = { lines: end.lines, labels: [] };
        editor.feedback = { sx: event.sx, sy: event.sy, text: measureText(editor, measure) };
        setMeasure(app, measure);
      },
      end: finish,
      cancel() {},
    } satisfies Gesture;
  }

  override drawOverlay(...[context, { view }, colors]: Parameters<OverlayPainter>): void {
    const { measure } = this.app;
    if (!measure) return;
    const from = view.toScreen(measure.x1, measure.y1);
    const to = view.toScreen(measure.x2, measure.y2);
    context.strokeStyle = colors.alignment;
    context.lineWidth = 1;
    context.setLineDash([]);
    context.beginPath();
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
    for (const { x, y } of [from, to]) {
      context.moveTo(x - CROSS, y);
      context.lineTo(x + CROSS, y);
      context.moveTo(x, y - CROSS);
      context.lineTo(x, y + CROSS);
    }
    context.stroke();
  }
}

function showInfo(app: MeasureTool['app']): void {
  if (app.dock.panels.has('info') && !(app.dockOpen && app.dock.isOpen('info'))) app.openPanel('info');
}

function measureText(editor: Editor, measure: Measurement): string {
  const { distance, angle } = measureSegment(measure);
  return `D: ${formatDocLength(editor, distance)}\nAngle: ${roundTo(angle, 2)}°`;
}
