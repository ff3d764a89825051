import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point, Subpath } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import type { ToolSettings } from '../../tools/options/tool-settings';
import { BrushRing } from './brush-ring';
import { EngineStrokeTool, type HandStroke, strokeAnchors } from './engine-stroke-tool';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    eraserSize: number | undefined;
    mergeBrushSize: number | undefined;
  }
}

const DEFAULT_SIZE = 10;

/** A tool with a round brush that covers an area. */
export abstract class BrushSizeTool extends EngineStrokeTool {
  protected abstract readonly sizePref: 'eraserSize' | 'mergeBrushSize';
  private readonly ring = new BrushRing();

  /** The color of the stroke's preview. */
  protected abstract brushColor(editor: Editor): string;

  /** The diameter of the brush in points. */
  get size(): number {
    return this.app.prefs.get(this.sizePref) || DEFAULT_SIZE;
  }

  set size(points: number) {
    this.app.prefs.set(this.sizePref, Math.min(1000, Math.max(0.5, points)));
    this.overlay();
  }

  override activate(): void {
    super.activate();
    // The brush ring replaces the cursor.
    this.setCursor('none');
  }

  override deactivate(): void {
    super.deactivate();
    this.ring.hide();
  }

  override onHover(event: ToolEvent): void {
    this.ring.moveTo(event);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    this.ring.moveTo(event);
    super.onPointerDown(event);
    this.overlay();
  }

  override onPointerMove(event: ToolEvent): void {
    this.ring.moveTo(event);
    super.onPointerMove(event);
  }

  override onPointerUp(event: ToolEvent): void {
    this.ring.release(event);
    super.onPointerUp(event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const way = event.key === ']' ? 1 : event.key === '[' ? -1 : 0;
    if (!way) return super.onKeyDown(event);
    const { size } = this;
    this.size = size + way * (size < 10 ? 1 : size < 50 ? 5 : 10);
    const { editor } = this;
    const shown = editor ? formatDocLength(editor, this.size) : `${this.size} pt`;
    this.app.notify(`${this.title} size ${shown}`, { polite: true });
    this.app.dock.update();
    return true;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    super.drawOverlay(...overlay);
    const [context, editor] = overlay;
    this.ring.draw(context, editor, { w: this.size, least: 1.5 });
  }

  override settings(): ToolSettings {
    return {
      fields: [{ key: 'size', label: 'Size', type: 'length', value: this.size, min: 0.5, max: 1000 }],
      set: (_key, value) => {
        this.size = Number(value);
      },
    };
  }

  override async openOptions(): Promise<void> {
    const { fields } = this.settings();
    const values = await this.app.dialogs.form({ title: `${this.title} Tool Options`, fields });
    if (values) this.size = Number(values.size);
  }

  protected override drawStroke(
    context: CanvasRenderingContext2D,
    editor: Editor,
    { points }: HandStroke,
  ): void {
    const { view } = editor;
    context.save();
    context.globalAlpha = 0.45;
    context.strokeStyle = this.brushColor(editor);
    context.lineWidth = Math.max(1, this.size * view.zoom);
    context.lineCap = context.lineJoin = 'round';
    context.beginPath();
    for (const point of withLength(points)) {
      const { x, y } = view.toScreen(point.x, point.y);
      context.lineTo(x, y);
    }
    context.stroke();
    context.restore();
  }

  /** Returns the area covered by the stroke as closed outlines. */
  protected async brushOutline(editor: Editor, stroke: HandStroke): Promise<Subpath[]> {
    const points = withLength(stroke.points);
    const line = { anchors: strokeAnchors(editor, { ...stroke, points }, 1), closed: false };
    const brush = { strokeWidth: this.size, strokeJoin: 'round', strokeCap: 'round' } as const;
    const [outline] = await runGeometry(GeomOp.STROKE, [{ subpaths: [line] }], strokeEngineParams(brush));
    return outline?.subpaths ?? [];
  }
}

/** Converts a single point to a very short line. */
function withLength(points: Point[]): Point[] {
  const [{ x, y }] = points;
  return points.length > 1 ? points : [points[0], { x: x + 0.01, y }];
}
