/*
 * Collects the pointer positions of one drag, shows them as a raw line and interprets them when
 * the drag ends. The gesture's callbacks share one growing array of points, which belongs to that
 * drag alone. The result is either a new path, a change to existing shapes or a hint to the user.
 */
import { createPath } from '../../../core/document/create-node';
import type { Editor } from '../../../core/editor/editor';
import { passedSamples, type ToolEvent } from '../../../core/editor/tool-event';
import type { Point } from '../../../core/geometry/types';
import type { Gesture } from '../../../editing/gestures/gesture';
import { GestureTool } from '../../../editing/gestures/gesture-tool';
import { newArtStyle } from '../../../editing/gestures/new-art-style';
import { drawDocPolyline } from '../../tool-support';
import { recogniseSketch, type Sketch } from './recognise-sketch';
import { applyScribble, readScribble } from './scribble';

const COLOR = '#4f80ff';

/**
 * Converts a rough stroke to a clean shape. A scribble deletes, punches out or merges the shapes under it.
 */
export class SketchShapeTool extends GestureTool {
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (editor) this.drag = this.sketch(editor, event);
  }

  private sketch(editor: Editor, { x, y }: ToolEvent): Gesture {
    const points: Point[] = [{ x, y }];
    return {
      move: event => void points.push(...passedSamples(event)),
      end: () => {
        // A click or a very short drag ends silently instead of showing the hint.
        if (points.length > 2) this.finish(editor, points);
      },
      cancel() {},
      drawOverlay: context => drawDocPolyline(context, editor, points, COLOR, 1.5),
    };
  }

  private finish(editor: Editor, points: readonly Point[]): void {
    const sketch = recogniseSketch(points);
    if (!sketch) {
      const hint = 'Shape not recognized. Draw a rectangle, ellipse, triangle, polygon or line.';
      this.app.notify(hint);
    } else if (sketch.type === 'shape') this.place(editor, sketch);
    else {
      const scribble = readScribble(editor, points);
      // The work is asynchronous and isn't awaited here, so the gesture ends before the shapes
      // have changed.
      if (scribble) void this.app.commands.attempt(() => applyScribble(this.app, editor, scribble));
    }
  }

  private place(editor: Editor, { anchors, closed, shape }: Extract<Sketch, { type: 'shape' }>): void {
    if (!this.mayDraw(editor)) return;
    const style = newArtStyle(editor);
    // A line gets no fill because it is open. A triangle has no `shape`, so it becomes a plain
    // path.
    const path = createPath(anchors, closed, closed ? style : { ...style, fill: null }, shape && { shape });
    // Inserting and selecting share one transaction.
    this.beginChange(() =>
      editor.doc.transact('Sketch Shape', () => editor.select([editor.insertDrawn(path)])),
    );
  }
}
