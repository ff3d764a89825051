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

/** A freehand stroke in document coordinates. */
export interface HandStroke {
  points: Point[];
  /** True if Alt was held. Then only the two end points count, as a line or as the corners of a rectangle. */
  onlyEnds: boolean;
}

/**
 * A tool whose strokes are processed by the geometry engine, one after the other. The user can keep drawing;
 * each stroke is displayed until its result is ready.
 */
export abstract class EngineStrokeTool extends GestureTool {
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;
  /** Whether Alt draws a straight line from the press. */
  protected readonly altStraightens: boolean = true;
  protected readonly queue = new StrokeQueue<HandStroke>(this.app);

  /** Applies a finished stroke to the document. */
  protected abstract finish(editor: Editor, stroke: HandStroke): Promise<unknown>;
  protected abstract drawStroke(context: CanvasRenderingContext2D, editor: Editor, stroke: HandStroke): void;

  override activate(): void {
    super.activate();
    // Errors are reported when the engine is used.
    loadGeometryEngine().catch(() => {});
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, queue } = this;
    // Don't draw while other geometry operations run, because their objects must not change.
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
    const stroke: HandStroke = { points: [{ x, y }], onlyEnds: false };
    const { points } = stroke;
    return {
      move: event => {
        if (this.altStraightens && event.alt) {
          stroke.onlyEnds = true;
          points.splice(1, points.length, { x: event.x, y: event.y });
        } else for (const sample of passedSamples(event)) addPoint(stroke, sample);
      },
      end: () => this.queue.add(editor, stroke, () => this.finish(editor, stroke)),
      cancel() {},
      drawOverlay: context => this.drawStroke(context, editor, stroke),
    };
  }
}

/** Converts a stroke to a path that deviates by at most the given number of screen pixels. */
export function strokeAnchors(editor: Editor, { points }: HandStroke, pixels: number): Anchor[] {
  if (points.length < 3) return points.map(({ x, y }) => makeAnchor(x, y));
  const grain = editor.view.unit;
  const anchors = fitStroke(points, { tolerance: hitTolerance(editor, pixels), grain });
  return withoutIdleHandles(anchors, grain / 4);
}

/**
 * Adds a point if the pointer has moved. Key presses also send move events, which must not change a straight
 * line.
 */
function addPoint(stroke: HandStroke, { x, y }: Point): void {
  const last = stroke.points[stroke.points.length - 1];
  if (last.x === x && last.y === y) return;
  stroke.points.push({ x, y });
  stroke.onlyEnds = false;
}
