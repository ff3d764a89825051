import { getOrMake } from '../../base/get-or-make';
import { createPath } from '../../core/document/create-node';
import type { Transaction } from '../../core/document/history';
import type { PathNode, StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { type PointerSample, passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { reverseAnchors, subpathLength } from '../../core/geometry/curves';
import { fitStroke } from '../../core/geometry/fit-stroke';
import type { Anchor, Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { reachOf } from '../../editing/gestures/gesture';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { Tool } from '../../editing/gestures/tool';
import { lengthenedStroke } from '../../engines/brushes/lengthened-stroke';
import { arrowheadsFrom } from '../../engines/paint/arrowheads';
import { selectedEditablePaths } from '../drawing/anchor-editing';
import type { PathEnd } from '../drawing/path-ends';
import type { ToolSettings } from '../options/tool-settings';
import { fidelityField, fidelityTolerance } from './fidelity';

/**
 * Maximum distance from the start of a stroke to the end of a path that it continues, and to its own end to
 * close it, in screen pixels.
 */
const CONTINUE_REACH = 8;
const CLOSE_REACH = 4;

/**
 * Draws freehand paths. A line that begins at the end of a selected path continues it, see `pathsToDrawOn`.
 */
export class PencilTool extends Tool {
  /** The pointer positions since the press, in document coordinates. */
  points: PointerSample[] | null = null;
  /** The selected path that the stroke continues, and its end. */
  continueFrom: PathEnd | null = null;
  /** From 0 (accurate) to 100 (smooth). */
  fidelity = 50;
  keepSelected = true;
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;
  /** The preview of the stroke: one path per line width in screen pixels, extended with each point. */
  private readonly lines = new Map<number, Path2D>();
  private lastWidth = 0;
  /** Opened at the press, so that a finished stroke can't be rejected. */
  private tx: Transaction | null = null;

  override deactivate(): void {
    this.cancel();
  }

  override commit(): void {
    this.cancel();
  }

  override cancel(): void {
    this.tx?.cancel();
    this.tx = this.points = this.continueFrom = null;
    this.overlay();
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Escape' || !this.points) return false;
    this.cancel();
    return true;
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    if (!this.mayDraw(editor)) return;
    this.tx = this.beginChange(() => editor.doc.begin(this.title));
    if (!this.tx) return;
    this.continueFrom = pathEndAt(editor, event);
    this.points = [];
    this.lines.clear();
    this.lastWidth = 0;
    this.follow(event);
  }

  override onPointerMove(event: ToolEvent): void {
    if (!this.points) return;
    this.follow(event);
    this.overlay();
  }

  override onPointerUp(event: ToolEvent): void {
    const { editor, points, continueFrom, tx } = this;
    try {
      // A click draws nothing.
      if (!editor || !tx || !points || points.length < 2) return;
      this.finish(editor, points, event, continueFrom);
      tx.commit();
    } finally {
      this.cancel();
    }
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, { view, style }] = overlay;
    const { points, lines } = this;
    if (!points || points.length < 2) return;
    context.save();
    context.transform(...view.matrix);
    context.strokeStyle = style.stroke?.type === 'solid' ? style.stroke.color : '#000000';
    context.lineCap = context.lineJoin = 'round';
    this.drawLine(context, lines, view.zoom);
    context.restore();
  }

  /**
   * Draws the preview of the stroke in document coordinates. `lines` has its parts by width in screen pixels.
   */
  protected drawLine(
    context: CanvasRenderingContext2D,
    lines: ReadonlyMap<number, Path2D>,
    zoom: number,
  ): void {
    for (const [width, line] of lines) {
      context.lineWidth = width / zoom;
      context.stroke(line);
    }
  }

  override settings(): ToolSettings {
    return {
      fields: [
        fidelityField(this.fidelity),
        { key: 'keepSelected', label: 'Keep selected', type: 'checkbox', value: this.keepSelected },
      ],
      set: (key, value) => void Object.assign(this, { [key]: value }),
    };
  }

  override async openOptions(): Promise<void> {
    const { fields } = this.settings();
    const values = await this.app.dialogs.form({ title: `${this.title} Tool Options`, fields });
    for (const [key, value] of Object.entries(values ?? {})) this.settings().set(key, value);
  }

  /** Creates a path from the drawn points, or continues an existing one. */
  protected finish(
    editor: Editor,
    points: readonly PointerSample[],
    event: ToolEvent,
    continued: PathEnd | null,
  ): void {
    if (continued) this.continuePath(editor, continued, points);
    else this.drawPath(editor, points, event);
  }

  protected pathStyle(editor: Editor, _points: readonly PointerSample[]): Partial<StyleFields> {
    const style = newArtStyle(editor);
    const fill = editor.prefs.get('fillNewPencil') ? style.fill : null;
    return { ...style, fill, stroke: style.stroke ?? { type: 'solid', color: '#000000' } };
  }

  /** Returns the width of the preview, in points. */
  protected shownWidth({ style }: Editor, _sample: PointerSample): number {
    return style.strokeWidth || 1;
  }

  private follow(event: ToolEvent): void {
    for (const sample of passedSamples(event)) {
      const last = this.points!.at(-1);
      if (last?.x === sample.x && last.y === sample.y) continue;
      this.points!.push(sample);
      if (last) this.showLine(last, sample);
    }
  }

  private showLine(from: Point, to: PointerSample): void {
    const editor = this.editor!;
    const width = Math.max(1, Math.round(2 * this.shownWidth(editor, to) * editor.view.zoom) / 2);
    const line = getOrMake(this.lines, width, () => new Path2D());
    if (width !== this.lastWidth) line.moveTo(from.x, from.y);
    line.lineTo(to.x, to.y);
    this.lastWidth = width;
  }

  protected fit(editor: Editor, points: readonly Point[], isLoop = false): Anchor[] {
    const { zoom, unit } = editor.view;
    return fitStroke(points, { tolerance: fidelityTolerance(this.fidelity, zoom), grain: unit, isLoop });
  }

  private drawPath(editor: Editor, points: readonly PointerSample[], event: ToolEvent): void {
    const [start, end] = [points[0], points[points.length - 1]];
    const gap = Math.hypot(end.x - start.x, end.y - start.y);
    const meets = gap < hitTolerance(editor, reachOf(event, CLOSE_REACH));
    let anchors = this.fit(editor, points);
    // Two anchors can't form a closed shape.
    const closed = (event.alt || meets) && anchors.length > 2;
    if (closed && meets) anchors = this.fit(editor, points, true);
    const path = createPath(anchors, closed, this.pathStyle(editor, points));
    const id = editor.insertDrawn(path);
    if (this.keepSelected) editor.select([id]);
    else editor.clearSelection();
  }

  private continuePath(editor: Editor, { path, end }: PathEnd, points: readonly PointerSample[]): void {
    const anchors = end === 'start' ? reverseAnchors(path.anchors) : path.anchors;
    const joint = anchors[anchors.length - 1];
    const [{ ox, oy }, ...added] = this.fit(editor, [joint, ...points.slice(1)]);
    const joined = [...anchors.slice(0, -1), { ...joint, ox, oy }, ...added];
    const share = subpathLength(anchors, false) / subpathLength(joined, false);
    const line = { points, zoom: editor.view.zoom, share, reversed: end === 'start' };
    // If the path is reversed, its arrowheads stay at the same points.
    const heads = end === 'start' ? arrowheadsFrom(path, { path, end: 'end' }, { path, end: 'start' }) : {};
    reshapePath(editor.doc, path, joined, { ...heads, ...lengthenedStroke(path, line) });
    editor.select([path.id]);
  }
}

/**
 * Returns the open paths that a drawn line may continue or redraw: those that somebody has selected. A path
 * that is selected only because it was just drawn is left alone, so that the strokes of handwriting stay
 * separate.
 */
export function pathsToDrawOn(editor: Editor): PathNode[] {
  if (editor.justMade) return [];
  return selectedEditablePaths(editor).filter(({ closed, anchors }) => !closed && anchors.length > 1);
}

/** Returns the end near the pointer of a path to continue, or null. */
function pathEndAt(editor: Editor, event: ToolEvent): PathEnd | null {
  const reach = hitTolerance(editor, CONTINUE_REACH);
  const isNear = ({ x, y }: Point) => Math.hypot(x - event.x, y - event.y) <= reach;
  for (const path of pathsToDrawOn(editor)) {
    if (isNear(path.anchors[path.anchors.length - 1])) return { path, end: 'end' };
    if (isNear(path.anchors[0])) return { path, end: 'start' };
  }
  return null;
}
