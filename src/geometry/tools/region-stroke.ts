import { pointInRect } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { Point, Rect } from '../../core/geometry/types';
import { scratchContext } from '../../editing/gestures/hit-path';
import type { GeomResult } from '../../engines/geometry/geometry-codec';
import { drawDocPath, drawDocPolyline } from '../tool-support';

const MERGE = { line: '#4f80ff', fill: 'rgba(79, 128, 255, 0.28)' };
const DELETE = { line: '#e5484d', fill: 'rgba(229, 72, 77, 0.28)' };

/** A region enclosed by the outlines of the selected shapes. */
export interface Face extends GeomResult {
  path: Path2D;
  bounds: Rect;
}

/** Returns the topmost face at a point. */
export function faceAt(faces: readonly Face[], { x, y }: Point): Face | null {
  const scratch = scratchContext();
  const isHit = ({ bounds, path }: Face) =>
    pointInRect({ x, y }, bounds) && scratch.isPointInPath(path, x, y);
  return faces.findLast(isHit) ?? null;
}

/** Returns the colors for regions that will be merged or deleted. */
export const faceColors = (isDelete: boolean) => (isDelete ? DELETE : MERGE);

/** A drag across regions. */
export class RegionStroke {
  /** The touched faces, in order. */
  readonly touched = new Set<Face>();
  private readonly faces: readonly Face[];
  private readonly line: Point[] = [];
  private readonly shown = new Path2D();

  constructor(faces: readonly Face[], { x, y }: Point) {
    this.faces = faces;
    this.reach({ x, y });
  }

  /** Continues in a straight line to a point. Touches every region on the way that is wider than `step`. */
  passTo({ x, y }: Point, step: number): void {
    const from = this.line[this.line.length - 1];
    const steps = Math.ceil(Math.hypot(x - from.x, y - from.y) / step);
    for (let i = 1; i <= steps; i++)
      this.reach({ x: from.x + ((x - from.x) * i) / steps, y: from.y + ((y - from.y) * i) / steps });
  }

  draw(context: CanvasRenderingContext2D, editor: Editor, colors: ReturnType<typeof faceColors>): void {
    drawDocPath(context, editor, this.shown, colors);
    drawDocPolyline(context, editor, this.line, colors.line, 1.5);
  }

  private reach(point: Point): void {
    this.line.push(point);
    const face = faceAt(this.faces, point);
    if (!face || this.touched.has(face)) return;
    this.touched.add(face);
    this.shown.addPath(face.path);
  }
}
