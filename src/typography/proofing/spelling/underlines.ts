import type { TextNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { applyMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Point } from '../../../core/geometry/types';
import { selectionRects } from '../../../engines/type/layout/caret';
import type { TextLayout } from '../../../engines/type/layout/layout-types';
import type { SpellingIssue } from './check-text';

/** An underline within one line, in text coordinates. */
export interface Underline {
  issue: SpellingIssue;
  /** The bottom edge of the line, from left to right. */
  edge: Point[];
}

const known = new WeakMap<TextLayout, { issues: readonly SpellingIssue[]; underlines: Underline[] }>();

/** Returns the underlines of a text in one of its frames. Cached by layout, since each repaint needs them. */
export function underlinesOf(layout: TextLayout, issues: readonly SpellingIssue[]): readonly Underline[] {
  const last = known.get(layout);
  if (last?.issues === issues) return last.underlines;
  // Text on a path can continue beyond the end of the path.
  const end = layout.kind === 'path' ? layout.visibleEnd : Infinity;
  const underlines = issues.flatMap(issue =>
    selectionRects(layout, issue.start, Math.min(issue.end, end)).map(outline => ({
      issue,
      edge: outline.slice(outline.length / 2).reverse(),
    })),
  );
  known.set(layout, { issues, underlines });
  return underlines;
}

const STEP = 2;
const HEIGHT = 1.4;

/** Adds a zigzag line between two screen points to the current path. */
export function drawSquiggle(context: CanvasRenderingContext2D, from: Point, to: Point): void {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const length = Math.hypot(dx, dy);
  if (length < 1) return;
  const count = Math.max(2, Math.ceil(length / STEP));
  for (let k = 0; k <= count; k++) {
    const across = (k % 2 ? HEIGHT : -HEIGHT) / length;
    const x = from.x + (dx * k) / count - dy * across;
    const y = from.y + (dy * k) / count + dx * across;
    if (k) context.lineTo(x, y);
    else context.moveTo(x, y);
  }
}

/** Maps text coordinates to the screen. */
export function textToScreen({ view }: Editor, node: TextNode): Matrix {
  return multiplyMatrix(view.matrix, node.transform);
}

export function mapPoints(matrix: Matrix, points: readonly Point[]): Point[] {
  return points.map(({ x, y }) => applyMatrix(matrix, x, y));
}
