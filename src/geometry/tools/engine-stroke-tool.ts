import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { makeAnchor } from '../../core/geometry/curves';
import { fitStroke } from '../../core/geometry/fit-stroke';
import { withoutIdleHandles } from '../../core/geometry/idle-handles';
import type { Anchor, Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import type { Gesture } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { loadGeometryEngine } from '../../engines/geometry/run-geometry';
import { geometryBusy } from '../geometry-busy';
import { StrokeQueue } from './stroke-queue';

/** A line drawn by hand, in document points. */
export interface HandStroke {
  points: Point[];
  /** Alt was held: only the two ends count, whatever the tool has between them. */
  isStraight: boolean;
}

/**
 * A tool whose strokes the geometry engine works on, one after the other. Whoever draws on meanwhile loses none of them:
 * each is seen until its result is there.
 */
export abstract class EngineStrokeTool extends GestureTool {
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;
  /** With Alt, the pointer pulls a straight line from the press. */
  protected readonly altStraightens: boolean = true;
  protected readonly queue = new StrokeQueue<HandStroke>(this.app);

  /** Does what the stroke is for. */
  protected abstract finish(editor: Editor, stroke: HandStroke): Promise<unknown>;
  protected abstract drawStroke(context: CanvasRenderingContext2D, editor: Editor, stroke: HandStroke): void;

  override activate(): void {
    this.status();
    // A failure is told when the engine is needed.
    loadGeometryEngine().catch(() => {});
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, queue } = this;
    // What else the engine works on must find its objects as they were.
    if (editor && (queue.isWorking || !geometryBusy())) this.drag = this.draw(editor, event);
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    for (const stroke of this.queue.in(editor)) this.drawStroke(context, editor, stroke);
    super.drawOverlay(...overlay);
  }

  override takeBack(): boolean {
    return this.queue.takeBack(this.editor);
  }

  private draw(editor: Editor, { x, y }: ToolEvent): Gesture {
    const stroke: HandStroke = { points: [{ x, y }], isStraight: false };
    const { points } = stroke;
    return {
      move: event => {
        if (this.altStraightens && event.alt) {
          stroke.isStraight = true;
          points.splice(1, points.length, { x: event.x, y: event.y });
        } else for (const sample of passedSamples(event)) addPoint(stroke, sample);
      },
      end: () => this.queue.add(editor, stroke, () => this.finish(editor, stroke)),
      cancel() {},
      drawOverlay: context => this.drawStroke(context, editor, stroke),
    };
  }
}

/** The path that a stroke stands for, which strays from it by so many screen pixels at most. */
export function strokeAnchors(editor: Editor, { points }: HandStroke, pixels: number): Anchor[] {
  if (points.length < 3) return points.map(({ x, y }) => makeAnchor(x, y));
  const grain = editor.view.unit;
  const anchors = fitStroke(points, { tolerance: hitTolerance(editor, pixels), grain });
  return withoutIdleHandles(anchors, false, { tolerance: grain / 4 });
}

/** A key that is pressed or let go moves nothing, and leaves a straight line as it is. */
function addPoint(stroke: HandStroke, { x, y }: Point): void {
  const last = stroke.points[stroke.points.length - 1];
  if (last.x === x && last.y === y) return;
  stroke.points.push({ x, y });
  stroke.isStraight = false;
}
