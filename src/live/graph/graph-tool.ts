/*
 * Lets the user place a new graph either by dragging its area or by clicking and entering a size.
 * Both ways end in `make`, which creates and selects the graph in one transaction and then opens
 * its data. During a drag only the marquee and the measurements are shown, as nothing is built
 * before release.
 */
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point, Rect } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { drawMarquee } from '../../editing/gestures/drag-outline';
import type { ToolHost } from '../../editing/gestures/tool';
import type { DrawingPlane } from '../../tools/drawing/drawing-plane';
import { type ShapeClick, ShapeTool } from '../../tools/drawing/shape-tool';
import { showGraphData } from './graph-data-editor';
import { GRAPH_TYPE_LABELS, type GraphType } from './graph-record';
import { createGraph } from './legend-keys';
import { newGraphOptions } from './new-graphs';
import { decimalSignIn } from './read-numbers';

const OUTLINE = '#4f80ff';

/** Returns the tool class for a graph type. */
export function graphTool(type: GraphType): new (app: ToolHost) => GraphTool {
  // `GraphTool` is a class declared further down, so this function must not be called before the
  // module has been evaluated. The field is set after the base constructors finish, so code
  // running in them does not see `type` yet.
  return class extends GraphTool {
    protected override readonly graphType = type;
  };
}

/** Draws the plot area of a new graph, fills it with sample data and opens the data window. */
class GraphTool extends ShapeTool {
  protected readonly graphType: GraphType = 'column';

  override get title(): string {
    return `${GRAPH_TYPE_LABELS[this.graphType]} Graph`;
  }

  /** The graph is only created when the pointer is released. */
  build(): null {
    return null;
  }

  /** Graphs ignore the active perspective plane. */
  override toPlane(_plane: DrawingPlane | null, { x, y }: Point): Point {
    return { x, y };
  }

  override update(event: ToolEvent | null): void {
    const { editor, drag } = this;
    if (!editor || !drag) return;
    if (event) editor.feedback = { sx: event.sx, sy: event.sy, text: this.measure(editor, drag) };
    this.overlay();
  }

  override onPointerUp(event: ToolEvent): void {
    // Read before the base handler runs, so the box is still available if that handler ends the
    // drag.
    const { drag } = this;
    super.onPointerUp(event);
    if (!drag?.moved) return;
    const area = this.box(drag);
    if (area.w >= 1 && area.h >= 1) this.make(area);
  }

  override drawOverlay(...[context, editor]: Parameters<OverlayPainter>): void {
    if (this.drag?.moved) drawMarquee(context, editor, this.box(this.drag), OUTLINE);
  }

  override async clickDialog(x: number, y: number, { alt }: ShapeClick): Promise<void> {
    const { prefs, dialogs } = this.app;
    const last = prefs.get('lastGraphSize');
    const size = await dialogs.form<{ w: number; h: number }>({
      title: 'Graph',
      description: 'Size of the graph area, not counting labels and legend.',
      fields: [
        { key: 'w', label: 'Width', type: 'length', min: 1, value: last.w },
        { key: 'h', label: 'Height', type: 'length', min: 1, value: last.h },
      ],
      remember: ({ w, h }) => prefs.set('lastGraphSize', { w, h }),
    });
    if (!size) return;
    const { w, h } = size;
    // With Alt the click marks the centre, otherwise the corner with the smallest x and y: a click
    // at (100, 80) for 200 by 100 starts at (0, 30) with Alt.
    this.make({ x: alt ? x - w / 2 : x, y: alt ? y - h / 2 : y, w, h });
  }

  override openOptions(): unknown {
    return this.app.commands.run('graph.type');
  }

  private make(area: Rect): void {
    const { app, editor, graphType } = this;
    const target = editor?.drawTarget();
    if (!editor || !target) return;
    const made = this.beginChange(() =>
      editor.doc.transact(this.title, () => {
        const id = createGraph(editor.doc, target.parentId, area, {
          type: graphType,
          index: target.index,
          options: newGraphOptions(app),
          decimal: decimalSignIn(navigator.language),
        });
        editor.select([id]);
        return id;
      }),
    );
    // Runs after the transaction has returned the new id. The result is not awaited, so `make`
    // returns without waiting for the data window.
    if (made) void showGraphData(app, made);
  }
}
