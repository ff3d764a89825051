import type { View } from '../editor/view';
import { multiplyMatrix, scaleMatrix } from '../geometry/matrix';

interface SquareGroup {
  color: string;
  filled: boolean;
  path: Path2D;
}

/** Collects outlines and anchor squares, so that a selection of thousands is drawn in a few strokes and fills. */
export class OverlayBatch {
  private readonly squares = new Map<string, SquareGroup>();
  private readonly outlines = new Map<string, Path2D[]>();

  /** Adds an anchor square around a screen point. */
  anchor(x: number, y: number, color: string, filled: boolean, size = 6): void {
    addSquare(this.anchorPath(color, filled, size), x, y, size);
  }

  /** All squares of one look, in screen pixels. */
  anchorPath(color: string, filled: boolean, size = 6): Path2D {
    const key = `${color} ${filled} ${size}`;
    let group = this.squares.get(key);
    if (!group) this.squares.set(key, (group = { color, filled, path: new Path2D() }));
    return group.path;
  }

  /** Adds an outline in document points. */
  outline(path: Path2D, color: string): void {
    const paths = this.outlines.get(color);
    if (paths) paths.push(path);
    else this.outlines.set(color, [path]);
  }

  /** Strokes the outlines as wide as `lineWidth` screen pixels and forgets them. */
  flushOutlines(context: CanvasRenderingContext2D, view: View, lineWidth = 1): void {
    if (!this.outlines.size) return;
    withDocumentTransform(context, view, () => {
      context.lineWidth = lineWidth / view.zoom;
      context.setLineDash([]);
      for (const [color, paths] of this.outlines) {
        context.strokeStyle = color;
        for (const path of paths) context.stroke(path);
      }
    });
    this.outlines.clear();
  }

  flushAnchors(context: CanvasRenderingContext2D): void {
    for (const { color, filled, path } of this.squares.values()) paintSquares(context, path, color, filled);
    this.squares.clear();
  }
}

export function drawAnchorSquare(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  color: string,
  filled: boolean,
  size = 6,
): void {
  const path = new Path2D();
  addSquare(path, x, y, size);
  paintSquares(context, path, color, filled);
}

/** A direction handle: the line from its anchor and the dot at its end. */
export function drawHandleLine(
  context: CanvasRenderingContext2D,
  ax: number,
  ay: number,
  hx: number,
  hy: number,
  color: string,
): void {
  context.strokeStyle = color;
  context.fillStyle = color;
  context.lineWidth = 1;
  context.setLineDash([]);
  context.beginPath();
  context.moveTo(ax, ay);
  context.lineTo(hx, hy);
  context.stroke();
  context.beginPath();
  context.arc(hx, hy, 3, 0, 2 * Math.PI);
  context.fill();
}

/** Runs the function while one unit is one document point. */
export function withDocumentTransform(context: CanvasRenderingContext2D, view: View, draw: () => void): void {
  context.save();
  try {
    context.setTransform(...multiplyMatrix(scaleMatrix(view.dpr), view.matrix));
    draw();
  } finally {
    context.restore();
  }
}

/** On half pixels, so that the border is one crisp pixel wide. */
function addSquare(path: Path2D, x: number, y: number, size: number): void {
  path.rect(Math.round(x - size / 2) + 0.5, Math.round(y - size / 2) + 0.5, size, size);
}

function paintSquares(context: CanvasRenderingContext2D, path: Path2D, color: string, filled: boolean): void {
  context.fillStyle = filled ? color : '#ffffff';
  context.fill(path);
  context.strokeStyle = color;
  context.lineWidth = 1;
  context.setLineDash([]);
  context.stroke(path);
}
