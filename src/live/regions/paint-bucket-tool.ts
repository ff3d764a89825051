/*
 * Turns pointer and key events into face fills and edge strokes of Paint Regions groups. A hover
 * stores the part under the pointer in `hot` for the overlay. A press opens one transaction, makes
 * a group from candidate paths if it hits no target, and hands over to `pour`, whose gesture
 * paints until it commits or cancels. `pointer` and `shift` keep the last event, so that pressing
 * Shift can repeat the hover without a move. The paint itself comes from the editor's current
 * style, which the arrow keys and Alt-clicks change.
 */
import { deepEqual } from '../../base/equal';
import type { Transaction } from '../../core/document/history';
import type { StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import type { PlanarEdge, PlanarFace } from '../../engines/geometry/planar-map/planar-types';
import { paintFromSwatch } from '../../engines/paint/swatches';
import { drawPaintChip, drawRegionHighlight } from './draw-regions';
import { makePaintRegions, setEdgePaint, setFacePaint } from './region-edits';
import { regionMap } from './region-map';
import { connectedEdges, connectedFaces, type RegionPaint, resolveRegionPaint } from './region-paint';
import { regionGapDefaults } from './region-records';
import { type RegionTarget, regionCandidates, regionTargetAt } from './region-targets';

const REACH = 4;
/** The maximum distance between tested points of a drag, in screen pixels, so that no region is skipped. */
const STEP = 3;
const CANDIDATE_HINT = 'Click to make the selected paths a Paint Regions group and fill this region';

/** Fills the areas between overlapping paths or, with Shift, strokes their edges. */
export class PaintBucketTool extends GestureTool {
  /** The face or edge that a click would paint. */
  hot: RegionTarget | null = null;
  private pointer: ToolEvent | null = null;
  private shift = false;
  /**
   * Aborting this removes both window listeners at once. Null while the tool is inactive.
   */
  private keys: AbortController | null = null;
  /** The paint before the last press, for double-clicks: their first click has already painted. */
  private before: RegionPaint | null = null;

  override activate(): void {
    super.activate();
    // Without this, a second activation in a row would leave the earlier listeners attached.
    this.keys?.abort();
    this.keys = new AbortController();
    const { signal } = this.keys;
    // `shiftKey` is false when the last Shift key goes up, so one handler serves both events. If
    // one of two held Shift keys is released, it stays true and nothing changes.
    const follow = ({ key, shiftKey }: KeyboardEvent) => key === 'Shift' && this.followShift(shiftKey);
    window.addEventListener('keydown', follow, { signal });
    window.addEventListener('keyup', follow, { signal });
  }

  override deactivate(): void {
    super.deactivate();
    this.keys?.abort();
    this.hot = this.pointer = this.keys = this.before = null;
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    this.pointer = event;
    this.shift = event.shift;
    this.hot = this.targetAt(editor, event, event.shift);
    // Uses the same conditions as a press: with Alt it picks up paint, and with Shift it never
    // makes a group, so neither may promise one.
    const isCandidate =
      !this.hot && !event.alt && !event.shift && !!regionCandidates(editor, event.x, event.y);
    const off = this.hot || isCandidate ? '' : '-off';
    this.setCursor(event.alt ? 'var(--cursor-eyedropper)' : `var(--cursor-paint-bucket${off})`);
    this.status(isCandidate ? CANDIDATE_HINT : undefined);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    this.pointer = event;
    this.shift = event.shift;
    if (event.alt) {
      this.pickUp(editor, event);
      return;
    }
    const target = this.targetAt(editor, event, event.shift);
    this.before = target && resolveRegionPaint(editor.doc, target.group);
    const ids = target || event.shift ? null : regionCandidates(editor, event.x, event.y);
    if (!target && !ids) return;
    // Making the group and painting it share this transaction, so that one undo step takes back
    // both.
    const tx = this.beginChange(() => editor.doc.begin(event.shift ? 'Paint Edge' : 'Paint Region'));
    if (!tx) return;
    try {
      const made = ids && makePaintRegions(editor, ids, regionGapDefaults(this.app));
      if (made) editor.select([made]);
      // Must run after the group is made, because `pour` looks up the target again and then finds
      // the new face under the pointer.
      this.drag = this.pour(editor, event, tx);
    } catch (error) {
      // No gesture owns the transaction yet, so nothing else here would close it after an error.
      tx.cancel();
      throw error;
    }
  }

  override onPointerUp(event: ToolEvent): void {
    super.onPointerUp(event);
    // A lifted finger no longer points at anything. Other pointers still hover, so their target is
    // looked up again in the changed document.
    if (event.pointerType === 'touch') this.hot = this.pointer = null;
    else this.onHover(event);
  }

  /**
   * Fills all connected faces up to stroked edges, or strokes all connected edges that had the same stroke.
   */
  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    const target = editor && !event.alt && this.targetAt(editor, event, event.shift);
    if (!target) return;
    const { doc } = editor;
    const { group, map, face, edge } = target;
    // The stored paint is only usable with the same map object, since edge ids belong to one map.
    // Repainting keeps the map, but a changed source builds a new one.
    const before = this.before?.map === map ? this.before : resolveRegionPaint(doc, group);
    this.beginChange(() => {
      if (face)
        doc.transact('Paint Regions', () =>
          setFacePaint(doc, group.id, connectedFaces(doc, group, face), editor.style.fill),
        );
      else if (edge)
        doc.transact('Paint Edges', () =>
          setEdgePaint(doc, group.id, connectedEdges(before, edge), currentStroke(editor)),
        );
    });
  }

  /** The left and right arrow keys select the previous and next swatch. */
  override onKeyDown(event: KeyboardEvent): boolean {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const { editor } = this;
    if (!step || !editor || event.metaKey || event.ctrlKey || event.altKey) return super.onKeyDown(event);
    const which = event.shiftKey ? 'stroke' : 'fill';
    const { paints, index } = swatchesAround(editor, which);
    if (!paints.length) return false;
    // A current paint that isn't a swatch starts at the first one in both directions. Otherwise
    // the index wraps around: with 5 paints, index 0 and step -1 give (0 - 1 + 5) % 5 = 4.
    const next = index < 0 ? 0 : (index + step + paints.length) % paints.length;
    // A stroke of width 0 would stay invisible, so it gets width 1. For fills this is `false`,
    // which spreads to nothing.
    const width = which === 'stroke' && { strokeWidth: editor.style.strokeWidth || 1 };
    editor.setStyle({ [which]: paints[next], ...width });
    this.overlay();
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void {
    const { hot, pointer, shift } = this;
    // The group may have changed since the last pointer move.
    const group = hot && editor.doc.get(hot.group.id);
    // The face or edge in `hot` belongs to the map it was found in. If the map was rebuilt, its
    // outline may be out of date, so nothing is highlighted.
    if (hot && group?.type === 'group' && regionMap(editor.doc, group) === hot.map)
      drawRegionHighlight(context, editor, hot, colors.selection || '#4f80ff', { width: hot.edge ? 4 : 2.5 });
    if (!pointer) return;
    const which = shift ? 'stroke' : 'fill';
    const { paints, index } = swatchesAround(editor, which);
    const { sx, sy } = pointer;
    const outline = colors.artboardLabel || '#333333';
    // The current paint spans sx + 4 to sx + 20. The smaller chips end and start exactly there,
    // and their offset of 3 pixels centers them vertically.
    drawPaintChip(context, editor.style[which] ?? null, sx + 4, sy - 30, 16, 16, outline);
    if (index < 0) return;
    const around = (step: number) => paints[(index + step + paints.length) % paints.length];
    drawPaintChip(context, around(-1), sx - 6, sy - 27, 10, 10, outline);
    drawPaintChip(context, around(1), sx + 20, sy - 27, 10, 10, outline);
  }

  /**
   * Hover, press, drag, double-click and pick-up all search through here, so that what is
   * highlighted is also what gets painted.
   */
  private targetAt(editor: Editor, event: Point & Pick<ToolEvent, 'pointerType'>, edges: boolean) {
    return regionTargetAt(editor, event.x, event.y, hitTolerance(editor, reachOf(event, REACH)), { edges });
  }

  /** Paints each face or edge that the pointer passes, once, until it is released. */
  private pour(editor: Editor, press: ToolEvent, tx: Transaction): Gesture {
    const { doc } = editor;
    // Shift at the time of the press decides between faces and edges for the whole drag.
    const { pointerType, shift: edges } = press;
    // Lives as long as the gesture, so that crossing a part again in a later move doesn't repaint
    // it.
    const painted = new Set<string>();
    let last: Point = press;
    // Paints all parts that a move passes together, because each change recomputes the group.
    const paint = (places: readonly Point[]): void => {
      const passed = new Map<string, { faces: PlanarFace[]; edges: PlanarEdge[] }>();
      for (const { x, y } of places) {
        this.hot = this.targetAt(editor, { x, y, pointerType }, edges);
        if (!this.hot) continue;
        const { group, face, edge } = this.hot;
        // Face and edge ids are numbers within one map, so the group id must keep equal numbers of
        // different groups apart.
        const key = `${group.id} ${(face ?? edge)!.id}`;
        if (painted.has(key)) continue;
        painted.add(key);
        if (!passed.has(group.id)) passed.set(group.id, { faces: [], edges: [] });
        if (face) passed.get(group.id)!.faces.push(face);
        else if (edge) passed.get(group.id)!.edges.push(edge);
      }
      // Each group gets at most one fill and one stroke update per move. The setters ignore empty
      // lists.
      for (const [id, parts] of passed) {
        setFacePaint(doc, id, parts.faces, editor.style.fill);
        setEdgePaint(doc, id, parts.edges, currentStroke(editor));
      }
    };
    // Paints at once, so that a click without any movement works, too.
    paint([press]);
    return {
      move: event => {
        this.pointer = event;
        const places = passedSamples(event).flatMap(({ x, y }) => {
          const from = last;
          last = { x, y };
          // At zoom 2, a distance of 10 units is 20 screen pixels and gives ceil(20 / 3) = 7
          // points. The last one has `part` 1 and lies on the sample itself. No distance gives no
          // points.
          const count = Math.ceil((Math.hypot(x - from.x, y - from.y) * editor.view.zoom) / STEP);
          return Array.from({ length: count }, (_, i) => {
            const part = (i + 1) / count;
            return { x: from.x + (x - from.x) * part, y: from.y + (y - from.y) * part };
          });
        });
        paint(places);
      },
      end: () => tx.commit(),
      cancel: () => tx.cancel(),
    };
  }

  /** Makes the paint of a face or edge the current one. */
  private pickUp(editor: Editor, event: ToolEvent): void {
    const target = this.targetAt(editor, event, event.shift);
    if (!target) return;
    const { fills, strokes } = resolveRegionPaint(editor.doc, target.group);
    if (target.face) editor.setStyle({ fill: fills[target.face.id] });
    else if (target.edge) {
      const style = strokes[target.edge.id];
      // An edge without a stroke only clears the current stroke and leaves the width for the next
      // one.
      editor.setStyle(style ? { stroke: style.stroke, strokeWidth: style.strokeWidth } : { stroke: null });
    }
    this.overlay();
  }

  private followShift(shift: boolean): void {
    // Ignores key repeats of a held Shift and changes during a drag, whose mode is fixed.
    if (this.shift === shift || this.drag) return;
    if (this.pointer) this.onHover({ ...this.pointer, shift });
  }
}

/**
 * Keeps color and width consistent: no stroke means width 0, and a stroke with a missing or zero
 * width gets 1.
 */
function currentStroke({ style }: Editor): Pick<StyleFields, 'stroke' | 'strokeWidth'> {
  return { stroke: style.stroke, strokeWidth: style.stroke ? style.strokeWidth || 1 : 0 };
}

/** Returns the paints of all swatches and the index of the current paint, or -1. */
function swatchesAround(
  { doc, style }: Editor,
  which: 'fill' | 'stroke',
): { paints: Paint[]; index: number } {
  // Swatches that give no paint are dropped, so `index` counts within `paints`, not within the
  // document's swatches.
  const paints = doc.root.swatches.flatMap(swatch => paintFromSwatch(swatch) ?? []);
  return { paints, index: paints.findIndex(paint => deepEqual(paint, style[which])) };
}
