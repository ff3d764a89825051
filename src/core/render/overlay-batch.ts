import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../document/document-view';
import type { CompoundNode, PathNode } from '../document/node';
import type { View } from '../editor/view';
import { flattenCurve, type PieceVisitor } from '../geometry/cubic';
import { multiplyMatrix, scaleMatrix } from '../geometry/matrix';
import type { Matrix, Subpath } from '../geometry/types';
import { rawSubpaths } from '../live/path-effects';
import { nodePath } from './node-path';
import { PixelBoard, pixelColor } from './pixel-board';

/** Anchor squares that look the same. */
interface AnchorSquares {
  color: string;
  /** Filled with the color, otherwise with white. */
  filled: boolean;
  size: number;
  /** Left and top of each square in turn, in whole screen pixels. */
  corners: number[];
}

/** From this number of marks on, setting pixels is faster than drawing. */
const MANY = 500;
/** The same limit for outlines of objects. */
const MANY_OUTLINES = 2000;
/** Reused by the next passes while there are many marks. */
let board: PixelBoard | null = null;

/**
 * Collects outlines, handles and anchor squares, so that thousands of selected objects are drawn in a few
 * steps.
 */
export class OverlayBatch {
  private readonly looks = new Map<string, AnchorSquares>();
  private readonly handleEnds = new Map<string, number[]>();
  private readonly outlines = new Map<string, Path2D[]>();
  private readonly shapes = new Map<string, (PathNode | CompoundNode)[]>();

  /** Adds an anchor square around a screen point. */
  anchor(x: number, y: number, color: string, filled: boolean, size = 6): void {
    this.squares(color, filled, size).corners.push(Math.round(x - size / 2), Math.round(y - size / 2));
  }

  /** Returns all squares of one look, for adding many at once. */
  squares(color: string, filled: boolean, size = 6): AnchorSquares {
    const key = `${color} ${filled} ${size}`;
    return getOrMake(this.looks, key, () => ({ color, filled, size, corners: [] }));
  }

  /** Returns the direction handles of one color: the screen points of anchor and end of each in turn. */
  handles(color: string): number[] {
    return getOrMake(this.handleEnds, color, () => []);
  }

  /** Adds an outline in document points. */
  outline(path: Path2D, color: string): void {
    const paths = this.outlines.get(color);
    if (paths) paths.push(path);
    else this.outlines.set(color, [path]);
  }

  /** Adds the outline of an object, to be drawn by `flushShapes`. */
  shape(node: PathNode | CompoundNode, color: string): void {
    const nodes = this.shapes.get(color);
    if (nodes) nodes.push(node);
    else this.shapes.set(color, [node]);
  }

  /** Draws the outlines of all added objects, one screen pixel wide. */
  flushShapes(context: CanvasRenderingContext2D, doc: DocumentView, view: View): void {
    for (const [color, nodes] of this.shapes) {
      const pixel = nodes.length > MANY_OUTLINES ? pixelColor(color) : null;
      if (pixel !== null) setOutlines(context, doc, nodes, view, pixel);
      else for (const node of nodes) this.outline(nodePath(doc, node)!, color);
    }
    this.shapes.clear();
    this.flushOutlines(context, view);
  }

  /** Draws all added outlines with a width of `lineWidth` screen pixels. */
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

  flushHandles(context: CanvasRenderingContext2D): void {
    for (const [color, ends] of this.handleEnds) {
      const pixel = ends.length > 4 * MANY ? pixelColor(color) : null;
      if (pixel === null) drawHandles(context, ends, color);
      else setHandles(context, ends, pixel);
    }
    this.handleEnds.clear();
  }

  flushAnchors(context: CanvasRenderingContext2D): void {
    let isMany = false;
    // Collect all squares first: transferring a bitmap to the canvas takes longer than setting thousands of
    // squares.
    let marks: PixelBoard | null = null;
    for (const squares of this.looks.values()) {
      const pixel = squares.corners.length > 2 * MANY ? pixelColor(squares.color) : null;
      if (pixel === null) {
        marks?.drawTo(context);
        marks = null;
        fillSquares(context, squares);
      } else {
        marks = boardOf(context);
        setSquares(marks, context.getTransform().a, squares, pixel);
        isMany = true;
      }
    }
    marks?.drawTo(context);
    if (!isMany) board = null;
    this.looks.clear();
  }
}

/** Draws a square mark centered on a screen point. */
export function drawAnchorSquare(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  color: string,
  filled: boolean,
  size: number,
): void {
  const corners = [Math.round(x - size / 2), Math.round(y - size / 2)];
  fillSquares(context, { color, filled, size, corners });
}

function fillSquares(
  context: CanvasRenderingContext2D,
  { color, filled, size, corners }: AnchorSquares,
): void {
  for (let i = 0; i < corners.length; i += 2) {
    const [x, y] = [corners[i], corners[i + 1]];
    context.fillStyle = color;
    context.fillRect(x, y, size + 1, size + 1);
    if (filled) continue;
    context.fillStyle = '#ffffff';
    context.fillRect(x + 1, y + 1, size - 1, size - 1);
  }
}

function setSquares(
  marks: PixelBoard,
  scale: number,
  { filled, size, corners }: AnchorSquares,
  color: number,
): void {
  const side = Math.round((size + 1) * scale);
  const border = Math.max(1, Math.round(scale));
  for (let i = 0; i < corners.length; i += 2) {
    const [left, top] = [Math.round(corners[i] * scale), Math.round(corners[i + 1] * scale)];
    marks.square(left, top, side, border, color, filled ? color : 0xffffffff);
  }
}

function setHandles(context: CanvasRenderingContext2D, ends: readonly number[], color: number): void {
  const scale = context.getTransform().a;
  const marks = boardOf(context);
  for (let i = 0; i < ends.length; i += 4) {
    const [x, y] = [ends[i + 2] * scale, ends[i + 3] * scale];
    marks.line(ends[i] * scale, ends[i + 1] * scale, x, y, color);
    marks.disc(x, y, 3 * scale, color);
  }
  marks.drawTo(context);
}

function setOutlines(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  nodes: readonly (PathNode | CompoundNode)[],
  { matrix, dpr }: View,
  color: number,
): void {
  const marks = boardOf(context);
  const toPixels = multiplyMatrix(scaleMatrix(dpr), matrix);
  const width = Math.max(1, Math.round(dpr));
  const set: PieceVisitor = (x0, y0, x1, y1) => marks.line(x0, y0, x1, y1, color, width);
  for (const node of nodes) for (const subpath of rawSubpaths(doc, node)) visitPieces(subpath, toPixels, set);
  marks.drawTo(context);
}

/** Maximum distance of a straight piece from its curve, in pixels. */
const TOLERANCE = 0.2;

function visitPieces({ anchors, closed }: Subpath, [a, b, c, d, e, f]: Matrix, visit: PieceVisitor): void {
  const count = closed ? anchors.length : anchors.length - 1;
  for (let i = 0; i < count; i++) {
    const from = anchors[i];
    const to = anchors[i + 1] ?? anchors[0];
    flattenCurve(
      a * from.x + c * from.y + e,
      b * from.x + d * from.y + f,
      a * from.ox + c * from.oy + e,
      b * from.ox + d * from.oy + f,
      a * to.ix + c * to.iy + e,
      b * to.ix + d * to.iy + f,
      a * to.x + c * to.y + e,
      b * to.x + d * to.y + f,
      TOLERANCE,
      visit,
    );
  }
}

function boardOf({ canvas }: CanvasRenderingContext2D): PixelBoard {
  if (!board?.fits(canvas)) board = new PixelBoard(canvas.width, canvas.height);
  return board;
}

/** Draws a direction handle: the line from its anchor and the dot at its end. */
export function drawHandleLine(
  context: CanvasRenderingContext2D,
  ax: number,
  ay: number,
  hx: number,
  hy: number,
  color: string,
): void {
  drawHandles(context, [ax, ay, hx, hy], color);
}

function drawHandles(context: CanvasRenderingContext2D, ends: readonly number[], color: string): void {
  context.strokeStyle = color;
  context.fillStyle = color;
  context.lineWidth = 1;
  context.setLineDash([]);
  context.beginPath();
  for (let i = 0; i < ends.length; i += 4) {
    context.moveTo(ends[i], ends[i + 1]);
    context.lineTo(ends[i + 2], ends[i + 3]);
  }
  context.stroke();
  for (let i = 0; i < ends.length; i += 4) {
    context.beginPath();
    context.arc(ends[i + 2], ends[i + 3], 3, 0, 2 * Math.PI);
    context.fill();
  }
}

/** Calls a function with the context in document points. */
export function withDocumentTransform(context: CanvasRenderingContext2D, view: View, draw: () => void): void {
  context.save();
  try {
    context.setTransform(...multiplyMatrix(scaleMatrix(view.dpr), view.matrix));
    draw();
  } finally {
    context.restore();
  }
}
