import { unionRect } from '../../../core/bounds/rects';
import type { Transaction } from '../../../core/document/history';
import type { PathNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import type { ToolEvent } from '../../../core/editor/tool-event';
import { applyLiveCorners } from '../../../core/geometry/corners';
import type { Anchor, Point } from '../../../core/geometry/types';
import type { Gesture } from '../../../editing/gestures/gesture';
import { pathsInRect } from '../../../editing/gestures/paths-in-rect';
import { reshapePath } from '../../../editing/gestures/reshape-path';
import { mergeAnchorsAfterStroke } from '../../../engines/geometry/merge-anchors';
import { densifyInBrush } from '../../../engines/geometry/subdivide';
import { brushAt, brushWidthAlong, detailPieceLength } from './brush';
import { isPatternOp, type LiquifyOp, type LiquifyParams, liquifyAnchors } from './distort-anchors';
import { type BrushSettings, brushSettings, type LiquifyOptions, liquifyOptions } from './settings';

/** How often a tool works on while the pointer rests, in milliseconds. */
const REST = 40;

/**
 * How many anchors a stroke adds at most. A flat brush that turns throws points far out, and what lies between them would
 * be cut again and again.
 */
const MOST_NEW_ANCHORS = 10_000;

/** One touch of the brush: where, how far the pointer goes from there, and how much of the tool's strength it has. */
interface Touch extends Point {
  dx: number;
  dy: number;
  scale: number;
}

/** Distorts the paths under the brush for as long as the pointer is down. */
export class LiquifyStroke implements Gesture {
  private readonly editor: Editor;
  private readonly op: LiquifyOp;
  private readonly tx: Transaction;
  private readonly seed = Math.floor(Math.random() * 2 ** 31);
  private readonly timer: ReturnType<typeof setInterval> | undefined;
  /** The paths that the brush has changed, with the anchors that they had before. */
  private readonly touched = new Map<string, readonly Anchor[]>();
  private touches = 0;
  private room = MOST_NEW_ANCHORS;
  private last: Point;
  private pressure: number;

  constructor(editor: Editor, op: LiquifyOp, tx: Transaction, press: ToolEvent) {
    this.editor = editor;
    this.op = op;
    this.tx = tx;
    this.last = { x: press.x, y: press.y };
    this.pressure = press.pressure;
    // Warp pushes along with the pointer, and does nothing while that rests.
    if (op === 'warp') return;
    const work = () => this.touch([{ ...this.last, dx: 0, dy: 0, scale: 1 }]);
    work();
    this.timer = setInterval(work, REST);
  }

  move({ x, y, pressure }: ToolEvent): void {
    const { last, op } = this;
    const brush = brushAt(brushSettings(this.editor.prefs), last);
    this.pressure = pressure;
    this.last = { x, y };
    const length = Math.hypot(x - last.x, y - last.y);
    if (!length) return;
    const width = brushWidthAlong(brush, (x - last.x) / length, (y - last.y) / length);
    const count = Math.ceil(length / Math.max(1, width / 8));
    const [dx, dy] = [(x - last.x) / count, (y - last.y) / count];
    const scale = op === 'warp' ? 1 : 0.5 / count;
    this.touch(
      Array.from({ length: count }, (_, i) => ({ x: last.x + i * dx, y: last.y + i * dy, dx, dy, scale })),
    );
  }

  end(): void {
    clearInterval(this.timer);
    this.simplify();
    if (this.touched.size) this.tx.commit();
    else this.tx.cancel();
  }

  cancel(): void {
    clearInterval(this.timer);
    this.tx.cancel();
  }

  /** Touches all paths in turn, each with all steps at once, so that it changes only once for every move. */
  private touch(steps: readonly Touch[]): void {
    const { editor, touched } = this;
    const brush = brushSettings(editor.prefs);
    const options = liquifyOptions(editor.prefs, this.op);
    const [first, last] = [steps[0], steps[steps.length - 1]].map(step => brushAt(brush, step));
    for (const path of pathsInRect(editor, unionRect(first.box, last.box)!)) {
      if (editor.hasSelection() && !isSelected(editor, path)) continue;
      // The corners as they are drawn, since the new anchors among them would leave them no room.
      const before = applyLiveCorners(path.anchors, path.closed);
      const anchors = this.distort(before, path.closed, steps, brush, options);
      if (anchors === before) continue;
      if (!touched.has(path.id)) touched.set(path.id, before);
      reshapePath(editor.doc, path, anchors);
    }
  }

  private distort(
    before: Anchor[],
    closed: boolean,
    steps: readonly Touch[],
    brush: BrushSettings,
    options: LiquifyOptions,
  ): Anchor[] {
    const intensity = (brush.intensity / 100) * (brush.pressure ? Math.max(0.1, 2 * this.pressure) : 1);
    const pieces = options.detailOn ? pieceLength(this.op, brush, options) : 0;
    const params: LiquifyParams = {
      ...options,
      intensity: Math.min(1, intensity),
      horizontal: (options.horizontal ?? 0) / 100,
      vertical: (options.vertical ?? 100) / 100,
    };
    let anchors = before;
    for (const { x, y, dx, dy, scale } of steps) {
      const at = brushAt(brush, { x, y });
      const cut = densifyInBrush(anchors, closed, at.box, pieces, this.room);
      const strength = this.op === 'warp' ? 1 : intensity * scale * 4;
      const seed = this.seed + ++this.touches * 7919;
      const moved = liquifyAnchors(cut, closed, this.op, at, strength, { ...params, dx, dy }, seed);
      if (moved === cut) continue;
      this.room -= moved.length - anchors.length;
      anchors = moved;
    }
    return anchors;
  }

  /** Takes out the anchors that the stroke has left over, and none that it hasn't come near. */
  private simplify(): void {
    const { editor, op, touched } = this;
    const { simplifyOn, simplify = 50 } = liquifyOptions(editor.prefs, op);
    if (!simplifyOn || isPatternOp(op)) return;
    const { w, h } = brushSettings(editor.prefs);
    // The lower half of the scale is for what nobody sees: straight edges stay straight beside a bend.
    const tolerance = Math.max(0.05, (simplify / 100) ** 3 * Math.min(w, h) * 0.02);
    for (const [id, before] of touched) {
      const path = editor.doc.get(id);
      if (path?.type !== 'path') continue;
      const anchors = mergeAnchorsAfterStroke(path.anchors, path.closed, tolerance, new Set(before));
      if (anchors !== path.anchors) reshapePath(editor.doc, path, anchors);
    }
  }
}

/** How long the pieces are that the brush can bend. The more complex a pattern, the closer stand its spikes. */
function pieceLength(
  op: LiquifyOp,
  brush: BrushSettings,
  { detail, complexity = 1 }: LiquifyOptions,
): number {
  const length = detailPieceLength(brush, detail);
  return op === 'crystallize' || op === 'wrinkle' ? length / (1 + (complexity - 1) / 5) : length;
}

/** Whether a path is selected, by itself or with a group around it; a selected layer doesn't count. */
function isSelected({ doc, selection }: Editor, path: PathNode): boolean {
  if (selection.has(path.id)) return true;
  return doc.ancestors(path.id).some(({ id, type }) => type !== 'layer' && selection.has(id));
}
