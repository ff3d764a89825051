/*
 * Lets the user reorder overlapping children of the one selected interlaced group with the
 * pointer. A press on or near the group starts a gesture that ends as a click or a loop, and a
 * press elsewhere leaves the tool on release. A click computes the overlap asynchronously, whereas
 * a loop supplies its area directly; both then call `interlaceAt` in a transaction. The group is
 * looked up anew from the selection for each event, and `busy` keeps two overlap computations from
 * running at once.
 */
import { visualBounds } from '../../core/bounds/node-bounds';
import { inflateRect, pointInRect } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { makeAnchor } from '../../core/geometry/curves';
import { simplifyPolyline } from '../../core/geometry/fit-curves';
import type { Point } from '../../core/geometry/types';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { drawNodeOutline, outlineLeaves } from '../../core/render/selection-outlines';
import { type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { transactionsEnded } from '../../editing/operations/results';
import { drawDocPolyline } from '../../geometry/tool-support';
import { singleLiveGroup } from '../selected-live-groups';
import { drawZones } from './draw-zones';
import { findOverlap } from './find-overlap';
import { childrenHitAt, interlaceAt, zoneCandidates } from './interlace-edits';
import { type InterlaceNode, isInterlace } from './interlace-records';

/** Changes the stacking order of the selected group's objects where they overlap. */
export class InterlaceTool extends GestureTool {
  /** Quick clicks count separately and not as double-clicks, because each one changes the order again. */
  override readonly pressesApart = true;
  /** The ids of the children under the pointer. */
  private hover: readonly string[] = [];
  /** Whether an overlap is being computed. */
  private busy = false;

  override deactivate(): void {
    super.deactivate();
    // Clears the hover before the redraw, so no outlines of hovered children are left behind.
    this.hover = [];
    this.overlay();
  }

  override onHover({ x, y }: ToolEvent): void {
    const { editor, group } = this;
    this.hover = editor && group ? childrenHitAt(editor.doc, group, x, y, hitTolerance(editor, 1)) : [];
    // A single child under the pointer can't be reordered, so the cursor promises an action only
    // from two on.
    this.setCursor(this.hover.length > 1 ? 'pointer' : 'default');
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, group } = this;
    if (!editor) return;
    const bounds = group && visualBounds(editor.doc, group);
    // Widens the bounds by a tolerance, so that a press slightly outside the group doesn't leave
    // the tool.
    const reach = hitTolerance(editor, reachOf(event, 8));
    if (group && bounds && pointInRect(event, inflateRect(bounds, reach)))
      this.drag = this.pressOn(editor, group, event);
    else this.drag = this.pressBeside();
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    // The base class goes first, and a key it has handled doesn't also finish the tool.
    if (super.onKeyDown(event)) return true;
    if (event.key !== 'Escape' && event.key !== 'Enter') return false;
    this.finish();
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void {
    const { group } = this;
    const color = colors.selection || '#4f80ff';
    if (group) {
      drawZones(context, editor, group, color, [4, 3]);
      // Ids may be stale, because the hover is updated only when the pointer moves; children that
      // have since been deleted are dropped.
      const hovered = this.hover.length > 1 ? this.hover.flatMap(id => editor.doc.get(id) ?? []) : [];
      for (const leaf of hovered.flatMap(node => outlineLeaves(editor.doc, node)))
        drawNodeOutline(context, editor.doc, editor.view, leaf, color, 2);
    }
    super.drawOverlay(context, editor, colors);
  }

  /** The selected interlaced group. */
  private get group(): InterlaceNode | null {
    return singleLiveGroup(this.editor, isInterlace);
  }

  /** Switches to the Selection tool. The group stays selected. */
  private finish(): void {
    this.app.setTool('selection');
  }

  /** Finishes on release, not on press: the press may be a resting hand or the first finger of a pinch. */
  private pressBeside(): Gesture {
    return { move() {}, end: () => this.finish(), cancel() {} };
  }

  /** A click reorders the overlap at the pointer; a drag reorders the area inside the drawn loop. */
  private pressOn(editor: Editor, group: InterlaceNode, press: ToolEvent): Gesture {
    const points: Point[] = [press];
    let moved = false;
    return {
      move(event) {
        // Stays true once set, so a drag that returns to its start still counts as a loop and not
        // as a click.
        moved ||= isDragged(editor, press, event, 4);
        points.push(...passedSamples(event).map(({ x, y }) => ({ x, y })));
      },
      end: event => {
        // Alt counts if it was held at the press or at the release.
        const back = press.alt || event.alt;
        // A drag with four points or fewer, including the press, does nothing: it isn't treated as
        // a click either.
        if (!moved) void this.interlaceOverlap(editor, group, press, back);
        else if (points.length > 4) this.interlaceLoop(editor, group, points, back);
      },
      cancel() {},
      drawOverlay(context, _editor, colors) {
        if (moved) drawDocPolyline(context, editor, [...points, points[0]], colors.selection || '#4f80ff');
      },
    };
  }

  private interlaceLoop(editor: Editor, group: InterlaceNode, drawn: readonly Point[], back: boolean): void {
    const points = simplifyPolyline(drawn, hitTolerance(editor, 1.5));
    // Simplifying can reduce a nearly straight stroke to two points, which enclose no area.
    if (points.length < 3) return;
    const area = { subpaths: [{ anchors: points.map(({ x, y }) => makeAnchor(x, y)), closed: true }] };
    // `interlaceAt` needs a point to read the current order and to find a zone to replace, so the
    // average of the loop's corners stands for the loop.
    const mean = (side: 'x' | 'y') => points.reduce((sum, point) => sum + point[side], 0) / points.length;
    const { doc } = editor;
    // Passes the children whose bounds reach into the loop, because the average point may lie on
    // none of them, for example in the middle of a ring.
    const at = zoneCandidates(doc, group, area);
    this.beginChange(() =>
      doc.transact('Interlace', () => interlaceAt(doc, group.id, area, mean('x'), mean('y'), { back, at })),
    );
  }

  private async interlaceOverlap(
    editor: Editor,
    group: InterlaceNode,
    { x, y }: Point,
    back: boolean,
  ): Promise<void> {
    // A click during a running computation is dropped, not queued.
    if (this.busy) return;
    this.busy = true;
    this.status('Finding the overlap...');
    const { doc } = editor;
    let message: string | undefined;
    try {
      const area = await findOverlap(doc, group, x, y);
      // The document may change during either wait. The identity test below applies the area only
      // if the group is still the same node, since the area was computed from that one; otherwise
      // the click has no effect.
      await transactionsEnded(doc);
      if (!area) message = 'Click where two objects overlap';
      else if (doc.get(group.id) === group)
        this.beginChange(() =>
          doc.transact('Interlace', () => interlaceAt(doc, group.id, area, x, y, { back })),
        );
    } catch (error) {
      console.warn('Interlace failed', error);
      this.app.notify('The overlap could not be computed.', { error: true });
    } finally {
      this.busy = false;
      // The user may have switched tools in the meantime, and then the status belongs to another
      // tool. On success the message is undefined.
      if (this.app.tool === this) this.status(message);
      this.overlay();
    }
  }
}
