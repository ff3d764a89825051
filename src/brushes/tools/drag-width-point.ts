import type { Transaction } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { type Gesture, isDragged } from '../../editing/gestures/gesture';
import type { WidthPoint } from '../../engines/brushes/width-profile';
import type { WidthPart } from './width-parts';
import {
  nearestPlace,
  offsetFrom,
  storeWidths,
  type WidthLine,
  widthLines,
  withPoint,
} from './width-strokes';

/** In screen pixels. */
const DRAG_THRESHOLD = 2;

/** A width point that is being dragged. */
export interface GrabbedPoint {
  part: WidthPart;
  /** The profile at the start of the drag. */
  points: readonly WidthPoint[];
  index: number;
  /** Whether the drag moves a copy of the point. */
  copies: boolean;
  from: ToolEvent;
  /**
   * Called with the indexes of the dragged points and a status text. Without a status, the drag has ended.
   */
  follow(selected: readonly number[], status?: string): void;
}

/** Drags a width point: its center moves along the stroke, its sides change the width. */
export function dragWidthPoint(editor: Editor, tx: Transaction, grabbed: GrabbedPoint): Gesture {
  const { part, points, index, copies, from, follow } = grabbed;
  const { doc } = editor;
  const { id } = part.node;
  const line = widthLines(doc, part.node)[part.line];
  const { half } = line;
  let dragged: number[] | null = null;

  const cancel = (): void => {
    tx.cancel();
    follow(part.kind === 'stroke' ? [] : [index]);
  };
  return {
    move(event) {
      if (!dragged && !copies && !isDragged(editor, from, event, DRAG_THRESHOLD)) return;
      const point = part.kind === 'center' ? slide(grabbed, line, event) : widen(grabbed, line, event);
      // Dragging an end point inward leaves a copy at the end, which changes the indexes.
      const stored = storeWidths(doc, id, withPoint(points, index, point, line.spine.closed));
      dragged = [stored.findIndex(each => isSame(each, point))].filter(found => found >= 0);
      const [left, right, total] = [point.l, point.r, point.l + point.r].map(width =>
        formatDocLength(editor, width * half),
      );
      follow(dragged, `Side 1: ${left}  Side 2: ${right}  Width: ${total}`);
    },
    end() {
      if (!dragged) {
        cancel();
        return;
      }
      tx.commit();
      follow(dragged);
    },
    cancel,
  };
}

/** Returns the point moved to the position closest to the pointer, but not beyond its neighbors. */
function slide({ points, index }: GrabbedPoint, line: WidthLine, event: ToolEvent): WidthPoint {
  const [least, most] = [points[index - 1]?.t ?? 0, points[index + 1]?.t ?? 1];
  return { ...points[index], t: Math.min(most, Math.max(least, nearestPlace(line, event))) };
}

/**
 * Returns the point with one side at the pointer. The other side changes by the same amount unless Alt is
 * held.
 */
function widen({ part, points, index }: GrabbedPoint, line: WidthLine, event: ToolEvent): WidthPoint {
  const point = points[index];
  const offset = offsetFrom(line, point.t, event);
  const side = part.kind === 'side' ? part.side : offset >= 0 ? 'l' : 'r';
  const width = Math.max(0, (side === 'l' ? offset : -offset) / line.half);
  if (event.alt) return { ...point, [side]: width };
  const other = side === 'l' ? 'r' : 'l';
  return { ...point, [side]: width, [other]: Math.max(0, point[other] + width - point[side]) };
}

function isSame(a: WidthPoint, b: WidthPoint): boolean {
  const near = (one: number, other: number) => Math.abs(one - other) < 1e-5;
  return near(a.t, b.t) && near(a.l, b.l) && near(a.r, b.r);
}
