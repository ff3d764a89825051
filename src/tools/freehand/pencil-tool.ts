import { createPath } from '../../core/document/create-node';
import type { Transaction } from '../../core/document/history';
import type { StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { type PointerSample, passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { type ArcLengthSampler, arcLengthSampler } from '../../core/geometry/arc-length';
import { makeAnchor, reverseAnchors, subpathLength } from '../../core/geometry/curves';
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
 * How near to the end of a path a stroke has to begin to continue it, and to its own start to be closed. Fingers have
 * to be as near to an end as a pen, or their hatching would be joined.
 */
const CONTINUE_REACH = 8;
const CLOSE_REACH = 4;

/** Turns a line drawn by hand into a path, or leads a selected one on. */
export class PencilTool extends Tool {
  /** Where the pointer has been since the press, in document points. */
  points: PointerSample[] | null = null;
  /** The end of a selected path that the stroke leads on. */
  continueFrom: { id: string; end: PathEnd['end'] } | null = null;
  /** 0 follows the hand, 100 draws the smoothest line. */
  fidelity = 50;
  keepSelected = true;
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;
  /** The drawn line as it is shown, by its widths in screen pixels; it grows with the points. */
  private readonly lines = new Map<number, Path2D>();
  private lastWidth = 0;
  /** Open from the press on, so that nothing can refuse what was drawn. */
  private tx: Transaction | null = null;

  /** The undo text, which also titles the options. */
  get title(): string {
    return (this.constructor as typeof PencilTool).label.replace(/ Tool$/, '');
  }

  override activate(): void {
    this.setCursor('var(--cursor-pencil)');
    this.status();
  }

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
    if (!editor.canDrawInTarget()) {
      this.app.notify('The target layer is locked or hidden.');
      return;
    }
    this.tx = this.beginChange(() => editor.doc.begin(this.title));
    if (!this.tx) return;
    const found = selectedPathEnd(editor, event);
    this.continueFrom = found && { id: found.path.id, end: found.end };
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
      if (!editor || !tx || !points) return;
      if (points.length < 2) {
        if (this.tap(editor, points[0])) tx.commit();
        return;
      }
      const path = continueFrom && editor.doc.get(continueFrom.id);
      const found = path?.type === 'path' ? { path, end: continueFrom!.end } : null;
      this.finish(editor, points, event, found && this.leadsOn(points, found) ? found : null);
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

  /** Shows what has been drawn so far, in document units: by the widths in screen pixels that its parts have. */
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

  /** A press without a line; answers whether it leaves something. */
  protected tap(_editor: Editor, _at: PointerSample): boolean {
    return false;
  }

  /** Whether a line that begins near the end of a path leads it on. */
  protected leadsOn(points: readonly Point[], pathEnd: PathEnd): boolean {
    const path = fromEnd(pathEnd);
    const { x, y } = path[0];
    return Math.hypot(x - points[0].x, y - points[0].y) <= touchOf(points) && !runsBeside(points, path);
  }

  /** Makes a path of what was drawn, or leads on the one at whose end that began. */
  protected finish(
    editor: Editor,
    points: readonly PointerSample[],
    event: ToolEvent,
    continued: PathEnd | null,
  ): void {
    if (continued) this.continuePath(editor, continued, points);
    else this.drawPath(editor, points, event);
  }

  /** The look of a new path. */
  protected pathStyle(editor: Editor, _points: readonly PointerSample[]): Partial<StyleFields> {
    const style = newArtStyle(editor);
    const fill = editor.prefs.get('fillNewPencil') ? style.fill : null;
    return { ...style, fill, stroke: style.stroke ?? { type: 'solid', color: '#000000' } };
  }

  /** How wide the line is shown while it is drawn, in points. */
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
    let line = this.lines.get(width);
    if (!line) this.lines.set(width, (line = new Path2D()));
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
    // Two anchors enclose nothing.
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
    // What stands at the other end stays there.
    const heads = end === 'start' ? arrowheadsFrom(path, { path, end: 'end' }, { path, end: 'start' }) : {};
    reshapePath(editor.doc, path, joined, { ...heads, ...lengthenedStroke(path, line) });
    editor.select([path.id]);
  }
}

/**
 * How near a line drawn by hand has to come to a path to mean it, beside the reach of its tool: a tenth of its own length.
 * The dot of an i is further away from its stem.
 */
export function touchOf(points: readonly Point[]): number {
  const steps = points
    .slice(1)
    .map(({ x, y }, index) => Math.hypot(x - points[index].x, y - points[index].y));
  return steps.reduce((sum, step) => sum + step, 0) / 10;
}

/** Finds places on a line that runs straight from point to point. */
export function drawnLine(points: readonly Point[]): ArcLengthSampler {
  return arcLengthSampler(
    points.map(({ x, y }) => makeAnchor(x, y)),
    false,
  );
}

/** Whether the steps from a to b and from c to d differ by less than 60 degrees. */
export function isSameWay(a: Point, b: Point, c: Point, d: Point): boolean {
  const [abx, aby, cdx, cdy] = [b.x - a.x, b.y - a.y, d.x - c.x, d.y - c.y];
  return abx * cdx + aby * cdy > Math.hypot(abx, aby) * Math.hypot(cdx, cdy) * 0.5;
}

/** The anchors of a path, from one of its ends to the other. */
export function fromEnd({ path: { anchors }, end }: PathEnd): Anchor[] {
  return end === 'start' ? anchors : reverseAnchors(anchors);
}

/**
 * Whether a line goes the way of a path from its start, for as long as both last: it is then the next stroke of a hatching.
 * The second half of a heart comes back to the same place, but not by the same way.
 */
function runsBeside(points: readonly Point[], anchors: readonly Anchor[]): boolean {
  const path = arcLengthSampler(anchors, false);
  const line = drawnLine(points);
  const length = Math.min(path.length, line.length);
  const [a, c] = [path.at(0), line.at(0)];
  return [length / 2, (length * 3) / 4, length].every(way => {
    const [b, d] = [path.at(way), line.at(way)];
    return Math.hypot(b.x - a.x - d.x + c.x, b.y - a.y - d.y + c.y) < way / 3;
  });
}

/** The end of a selected open path that a press is near enough to. */
function selectedPathEnd(editor: Editor, event: ToolEvent): PathEnd | null {
  const reach = hitTolerance(editor, CONTINUE_REACH);
  const isNear = ({ x, y }: Point) => Math.hypot(x - event.x, y - event.y) <= reach;
  for (const path of selectedEditablePaths(editor)) {
    const { anchors, closed } = path;
    if (closed || anchors.length < 2) continue;
    if (isNear(anchors[anchors.length - 1])) return { path, end: 'end' };
    if (isNear(anchors[0])) return { path, end: 'start' };
  }
  return null;
}
