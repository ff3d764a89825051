import { pointInRect } from '../../core/bounds/rects';
import type { Node, PathNode } from '../../core/document/node';
import { isContainer } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { isStraightSegment, nearestOnSubpath, segmentAt } from '../../core/geometry/curves';
import type { Point } from '../../core/geometry/types';
import { ANCHOR_REACH, type AnchorHit, anchorHandleAt } from '../../editing/gestures/anchor-handles';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { reachableInRect } from '../../editing/gestures/marquee';
import { marqueeGesture } from '../../editing/gestures/marquee-gesture';
import { objectAt } from '../../editing/gestures/object-at';
import { segmentHits } from '../../editing/gestures/segment-selection';
import type { Tool } from '../../editing/gestures/tool';
import { editablePath } from '../../engines/type/layout/editable-path';
import { directCandidatePaths } from './direct-candidates';
import { directSelectionPlugins, instancePartHook } from './direct-selection-hooks';
import { bendSegment, moveAnchors, moveHandle, type OpenChange } from './path-gestures';
import { selectInRegion } from './select-region';

/** A position on a path. */
type NearestPoint = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** Selects and drags anchors, handles and segments of paths, and objects inside groups. */
export class DirectSelectionTool extends GestureTool {
  static override readonly id: string = 'direct-selection';
  static override readonly label: string = 'Direct Selection Tool';
  static override readonly shortcut: string = 'A';
  static override readonly icon: string = 'tool-direct-selection';
  static override readonly hint: string =
    'Click an anchor point or path segment to select | Drag to move | Shift+Click to add to the selection';
  static override readonly cursor: string = 'var(--cursor-direct)';

  override selectionMode = 'direct' as const;

  /** Opens the transaction of a gesture. Returns null if the document can't be changed. */
  private readonly open: OpenChange = label => this.beginChange(() => this.editor!.doc.begin(label));

  /**
   * Returns the node under the pointer. Not used as `hitAt`, because the context menu applies to whole
   * objects.
   */
  private nodeAt(event: ToolEvent): Node | null {
    const { editor } = this;
    if (!editor) return null;
    return objectAt(editor, event, {
      intoCompound: true,
      outline: editor.prefs.get('objectSelectionByPath'),
    });
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    for (const plugin of directSelectionPlugins) {
      const cursor = plugin.hover?.(this, event);
      if (!cursor) continue;
      this.setCursor(cursor);
      return;
    }
    this.setCursor('var(--cursor-direct)');
    editor.setHover(this.nodeAt(event)?.id ?? null);
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    for (const plugin of directSelectionPlugins) {
      const taken = (!event.alt || plugin.acceptsAlt) && plugin.pointerDown?.(this, event);
      if (!taken) continue;
      this.drag = taken === true ? null : taken;
      return;
    }
    const reach = reachOf(event, ANCHOR_REACH);
    const grabbed = anchorHandleAt(editor, event.sx, event.sy, directCandidatePaths(editor), { reach });
    if (event.alt && (!grabbed || grabbed.part === 'anchor')) this.drag = this.throughGroups(event);
    else if (grabbed?.part === 'anchor') this.startAnchorDrag(event, grabbed);
    else if (grabbed) this.startHandleDrag(event, grabbed);
    else this.pressArtwork(editor, event);
  }

  override onDoubleClick(event: ToolEvent): void {
    if (directSelectionPlugins.some(plugin => plugin.doubleClick?.(this, event)) || !event.alt) return;
    // Quick clicks with Alt select the next outer group, like slow ones.
    this.onPointerDown(event);
    this.onPointerUp(event);
  }

  override openOptions(): void {
    if (this.editor?.hasSelection()) void this.app.commands.run('object.transform.move');
  }

  /** Selects the pressed anchor and drags all selected anchors. */
  startAnchorDrag(event: ToolEvent, { path: { id, anchors }, index }: AnchorHit): void {
    const editor = this.editor!;
    const selected = editor.selectedAnchors(id).has(index);
    let click: (() => void) | undefined;
    if (event.shift) {
      // In a wholly selected path, first select all anchors explicitly, so that one can be deselected.
      if (selected && !editor.anchors.has(id)) editor.selectAnchors(id, anchors.keys(), { add: true });
      if (selected) click = () => editor.selectAnchors(id, [index], { toggle: true });
      else editor.selectAnchors(id, [index], { add: true });
    } else if (!selected) editor.selectAnchors(id, [index]);
    else if (editor.selection.size > 1 || editor.selectedAnchors(id).size > 1)
      click = () => editor.selectAnchors(id, [index]);
    this.drag = moveAnchors(editor, event, anchors[index], this.open, click);
  }

  /** Drags the selected paths after a press that wasn't on an anchor. */
  startObjectDrag(event: ToolEvent, click?: () => void): void {
    this.drag = moveAnchors(this.editor!, event, event, this.open, click);
  }

  startHandleDrag(_event: ToolEvent, hit: AnchorHit): void {
    this.drag = moveHandle(this.editor!, hit, this.open);
  }

  /** Bends a curved segment, or moves a straight one with its two anchors. */
  startSegmentDrag(event: ToolEvent, path: PathNode, { index, t }: NearestPoint): void {
    if (isStraightSegment(segmentAt(path.anchors, index))) this.startObjectDrag(event);
    else this.drag = bendSegment(this.editor!, event, path, index, t, this.open);
  }

  /** Delegates the gesture to the Group Selection tool. */
  private throughGroups(event: ToolEvent): Gesture | null {
    const tool: Tool | null = this.app.getTool('group-selection');
    if (!tool) return null;
    tool.onPointerDown(event);
    return {
      move: at => tool.onPointerMove(at),
      end: at => tool.onPointerUp(at),
      cancel: () => tool.cancel(),
      drawOverlay: (...overlay) => tool.drawOverlay(...overlay),
    };
  }

  /** Handles a press that isn't on an anchor or handle. */
  private pressArtwork(editor: Editor, event: ToolEvent): void {
    const hit = this.nodeAt(event);
    if (!hit) {
      if (!event.shift) editor.clearSelection();
      this.drag = this.marquee(editor, event);
      return;
    }
    const path = editablePath(hit);
    if (path) this.pressPath(editor, event, path);
    else if (isContainer(hit) || !instancePartHook.instance?.(this, hit, event))
      this.pressObject(editor, event, hit.id);
  }

  private pressPath(editor: Editor, event: ToolEvent, path: PathNode): void {
    const anchor = anchorHandleAt(editor, event.sx, event.sy, [path], {
      handles: false,
      reach: reachOf(event, ANCHOR_REACH),
    });
    if (anchor) {
      this.startAnchorDrag(event, anchor);
      return;
    }
    const nearest = nearestOnSubpath(path.anchors, path.closed, event.x, event.y);
    if (!nearest || nearest.d > hitTolerance(editor, reachOf(event, 4)))
      this.pressObject(editor, event, path.id);
    else if (!event.shift && segmentHits(editor, path.id).includes(nearest.index))
      this.startObjectDrag(event, () => this.selectSegment(editor, path, nearest.index));
    else {
      this.selectSegment(editor, path, nearest.index, event.shift);
      this.startSegmentDrag(event, path, nearest);
    }
  }

  /** Handles a press on an object as a whole. */
  private pressObject(editor: Editor, event: ToolEvent, id: string): void {
    if (event.shift) editor.select([id], { toggle: true });
    else if (!editor.selection.has(id) || editor.anchors.has(id)) editor.select([id]);
    this.startObjectDrag(event);
  }

  /** Selects both anchors of a segment. Without `add`, also selects the segment itself. */
  private selectSegment(editor: Editor, path: PathNode, index: number, add = false): void {
    const { id, anchors } = path;
    editor.selectAnchors(id, [index, (index + 1) % anchors.length], { add });
    const set = editor.anchors.get(id);
    if (!add && set) editor.segment = { id, index, node: editor.doc.get(id)!, set };
  }

  private marquee(editor: Editor, press: ToolEvent): Gesture {
    const add = press.shift;
    return marqueeGesture(editor, press, rect => {
      const nodes = reachableInRect(editor, rect, { intoCompound: true });
      const inside = (point: Point) => pointInRect(point, rect);
      selectInRegion(editor, nodes, inside, { add, segments: rect, toggle: add });
      for (const plugin of directSelectionPlugins) plugin.marquee?.(this, rect, add);
    });
  }
}
