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

/** The interval in milliseconds at which the brush keeps working while the pointer rests. */
const REST = 40;

/**
 * The most anchors that a stroke may add. A rotating flat brush moves points far away, and the segments
 * between them would be subdivided again and again.
 */
const MOST_NEW_ANCHORS = 10_000;

/**
 * One application of the brush: its position, the pointer movement, and the fraction of the tool's strength.
 */
interface BrushStep extends Point {
  dx: number;
  dy: number;
  scale: number;
}

/** Distorts the paths under the brush while the pointer is down. */
export class LiquifyStroke implements Gesture {
  private readonly editor: Editor;
  private readonly op: LiquifyOp;
  private readonly tx: Transaction;
  private readonly seed = Math.floor(Math.random() * 2 ** 31);
  private readonly timer: ReturnType<typeof setInterval> | undefined;
  /** The original anchors of the changed paths, by id. */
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
    // Warp only works while the pointer moves.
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

  /** Applies all steps of a move to each path, so that each path is updated only once. */
  private touch(steps: readonly BrushStep[]): void {
    const { editor, touched } = this;
    const brush = brushSettings(editor.prefs);
    const options = liquifyOptions(editor.prefs, this.op);
    const [first, last] = [steps[0], steps[steps.length - 1]].map(step => brushAt(brush, step));
    for (const path of pathsInRect(editor, unionRect(first.box, last.box)!)) {
      if (editor.hasSelection() && !isSelected(editor, path)) continue;
      // Convert live corners to anchors first: additional anchors would leave them no room.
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
    steps: readonly BrushStep[],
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

  /** Removes unnecessary anchors where the stroke has changed the paths. */
  private simplify(): void {
    const { editor, op, touched } = this;
    const { simplifyOn, simplify = 50 } = liquifyOptions(editor.prefs, op);
    if (!simplifyOn || isPatternOp(op)) return;
    const { w, h } = brushSettings(editor.prefs);
    const tolerance = Math.max(0.05, (simplify / 100) * Math.min(w, h) * 0.02);
    for (const [id, before] of touched) {
      const path = editor.doc.get(id);
      if (path?.type !== 'path') continue;
      const anchors = mergeAnchorsAfterStroke(path.anchors, path.closed, tolerance, new Set(before));
      if (anchors !== path.anchors) reshapePath(editor.doc, path, anchors);
    }
  }
}

/** Returns the length to which segments are subdivided. More complex patterns need shorter ones. */
function pieceLength(
  op: LiquifyOp,
  brush: BrushSettings,
  { detail, complexity = 1 }: LiquifyOptions,
): number {
  const length = detailPieceLength(brush, detail);
  return op === 'crystallize' || op === 'wrinkle' ? length / (1 + (complexity - 1) / 5) : length;
}

/** Returns whether a path or a group around it is selected. Selected layers don't count. */
function isSelected({ doc, selection }: Editor, path: PathNode): boolean {
  if (selection.has(path.id)) return true;
  return doc.ancestors(path.id).some(({ id, type }) => type !== 'layer' && selection.has(id));
}
