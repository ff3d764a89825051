/*
 * Decides what a pointer or key event means for whole objects and starts the matching gesture.
 * Hovering and pressing ask in the same order: first a canvas widget, then the selection frame,
 * then the artwork, so the cursor announces what a press will do. A press leaves its gesture in
 * `this.drag`, which the base class carries on and `onPointerUp` ends. Scaling and rotating open
 * their transform session at the press, whereas moving receives a function that opens it. Hits are
 * mapped through `selectionTarget`, which can yield a group instead of the object under the
 * pointer.
 */
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Frame } from '../../core/geometry/types';
import type { HandleName } from '../../core/render/bounding-box';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { objectAt } from '../../editing/gestures/object-at';
import { type FramePart, framePartAt, resizeCursorFor } from '../../editing/gestures/selection-frame';
import { TransformSession } from '../../editing/gestures/transform-session';
import { hitCanvasWidget } from './canvas-widgets';
import { doubleClickHandlers } from './double-click-handlers';
import { marqueeObjects, moveObjects, rotateObjects, scaleObjects } from './object-gestures';

/** Maximum number of stacked objects that repeated clicks can reach. */
const DEEPEST_PILE = 64;

/** Selects, moves, scales and rotates whole objects. A double click isolates them. */
export class SelectionTool extends GestureTool {
  static override readonly id: string = 'selection';
  static override readonly label: string = 'Selection Tool';
  static override readonly shortcut: string = 'V';
  static override readonly icon: string = 'tool-selection';
  static override readonly hint: string =
    'Click the object to select | Shift+Click to select multiple objects | Option+Drag the object to duplicate';

  override showsBoundingBox = true;
  /**
   * True while the status line may still show a widget's tip, so that hovering elsewhere resets
   * the text once and not on every move.
   */
  private widgetTip = false;

  override activate(): void {
    super.activate();
    this.selectWholeObjects();
  }

  override deactivate(): void {
    super.deactivate();
    if (this.editor) this.editor.widgetHover = null;
  }

  /**
   * Hover, press and double click share this test, so they agree on the object under the pointer.
   */
  override hitAt(event: ToolEvent): Node | null {
    const { editor } = this;
    return editor && objectAt(editor, event, { outline: editor.prefs.get('objectSelectionByPath') });
  }

  /** Returns the handle or rotation zone of the selection frame at the pointer. */
  boxPartAt(event: ToolEvent): FramePart | null {
    const { editor } = this;
    // Gives a falsy value if nothing is selected or the bounding box is switched off; either way
    // there is no part to hit.
    const frame = editor?.selection.size && editor.viewOptions.boundingBox && editor.selectionFrame();
    return editor && frame ? framePartAt(editor, frame, event) : null;
  }

  /**
   * Returns the object that Mod+click selects: the one below the selected object, or the topmost one after
   * the lowest.
   */
  behindAt(event: ToolEvent): Node | null {
    const { editor } = this;
    if (!editor) return null;
    // `skip` makes each round look below the previous hits, while `pile` keeps one entry per
    // target, topmost first. Two overlapping children of a group thus count as one level. The
    // entry's value is the object that was hit, which the caller maps to its target again.
    const skip = new Set<string>();
    const pile = new Map<string, Node>();
    for (let i = 0; i < DEEPEST_PILE; i++) {
      const hit = objectAt(editor, event, { skip });
      if (!hit) break;
      const target = editor.selectionTarget(hit.id) ?? hit;
      skip.add(hit.id).add(target.id);
      if (!pile.has(target.id)) pile.set(target.id, hit);
    }
    // With a single object there is nothing behind it; the caller then uses the ordinary hit.
    if (pile.size < 2) return null;
    const ids = [...pile.keys()];
    // Gives -1 if nothing in the pile is selected, so the next index is 0, the top. In a pile of
    // three, index 2 leads to (2 + 1) % 3 = 0 and starts over.
    const selected = ids.findIndex(id => editor.selection.has(id));
    return pile.get(ids[(selected + 1) % ids.length]) ?? null;
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const widget = hitCanvasWidget(editor, event);
    // Both sides are normalized to null, so a missing widget and an unset hover count as equal and
    // the overlay is redrawn only on a change.
    if ((editor.widgetHover ?? null) !== (widget?.id ?? null)) {
      editor.widgetHover = widget?.id ?? null;
      this.overlay();
    }
    if (widget) {
      this.setCursor(widget.cursor ?? 'pointer');
      if (widget.tip) this.status(widget.tip);
      // Stays true when the pointer passes from a widget with a tip to one without, because the
      // text has yet to be reset.
      this.widgetTip ||= !!widget.tip;
      editor.setHover(null);
      return;
    }
    if (this.widgetTip) this.status();
    this.widgetTip = false;
    const part = this.boxPartAt(event);
    if (part) {
      this.setCursor(isTurning(part) ? 'var(--cursor-rotate)' : this.resizeCursor(part));
      editor.setHover(null);
      return;
    }
    const hit = this.hitAt(event);
    const target = hit && editor.selectionTarget(hit.id);
    editor.setHover(target?.id ?? null);
    this.setCursor(target && editor.selection.has(target.id) ? 'var(--cursor-move)' : 'default');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    editor.setHover(null);
    const widget = hitCanvasWidget(editor, event);
    if (widget) {
      this.drag = widget.begin(event);
      return;
    }
    const part = this.boxPartAt(event);
    // The frame is read only if a part was hit, so a frame below implies a part.
    const frame = part && editor.selectionFrame();
    if (frame) {
      if (isTurning(part)) this.startRotate(event, frame);
      else this.startScale(event, frame, part);
      return;
    }
    this.pressArtwork(editor, event);
  }

  /**
   * Handles a press that isn't on a widget or the selection frame. A drag moves the object or draws a
   * marquee.
   */
  private pressArtwork(editor: Editor, event: ToolEvent): void {
    const hit = this.pressed(editor, event);
    const target = hit && editor.selectionTarget(hit.id);
    if (target) this.pressObject(editor, event, target.id);
    else {
      // Shift keeps the selection, so that the marquee can add to it or take away from it.
      if (!event.shift) editor.clearSelection();
      // `pressed` found nothing to select here. Testing the document directly tells artwork beyond
      // the isolated group from empty canvas, and only the former needs the message.
      if (editor.isolation && this.isArtworkAt(editor, event))
        this.app.notify('Press Esc to leave Isolation Mode and reach the pale artwork.');
      this.drag = marqueeObjects(editor, event);
    }
  }

  private isArtworkAt({ doc }: Editor, event: ToolEvent): boolean {
    return !!hitTestDocument(doc, event.x, event.y, hitTolerance(this.editor!, reachOf(event, 3)));
  }

  override onPointerUp(event: ToolEvent): void {
    if (!this.drag) return;
    // The gesture has to end first, since the hover below depends on the selection and positions
    // it leaves.
    super.onPointerUp(event);
    // The widget may have switched to another tool.
    if (event.pointerType !== 'touch' && this.app.input.currentTool() === this) this.onHover(event);
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor, app } = this;
    if (!editor) return;
    const widget = hitCanvasWidget(editor, event);
    // A widget without a double-click action lets the event through to the artwork below.
    if (widget?.doubleClick) {
      widget.doubleClick(event);
      return;
    }
    const hit = this.hitAt(event);
    const target = hit && editor.selectionTarget(hit.id);
    // A double click beside everything in reach leaves isolation mode, if it is active.
    if (!target) {
      if (editor.isolation) void app.commands.run('object.exitIsolation');
      return;
    }
    // `some` stops at the first handler that returns true; that handler replaces isolation
    // altogether.
    if (doubleClickHandlers.some(handle => handle({ target, hit, event }))) return;
    // Rules out the group that is already isolated, layers and locked objects.
    const enters =
      target.id !== editor.isolation && target.type !== 'layer' && !editor.doc.isLocked(target.id);
    if (!enters || !editor.prefs.get('doubleClickToIsolate')) return;
    void app.commands.run('object.isolate', { id: target.id });
    // Isolation changes which object is under the pointer.
    if (event.pointerType !== 'touch') this.onHover(event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (super.onKeyDown(event)) return true;
    // Enter is left alone during a drag, so the command can't start in the middle of a gesture.
    if (!this.isEnterOnCanvas(event) || this.drag || !this.editor?.hasSelection()) return false;
    this.openOptions();
    return true;
  }

  override openOptions(): void {
    if (this.editor?.hasSelection()) void this.app.commands.run('object.transform.move');
  }

  resizeCursor(handle: HandleName): string {
    const frame = this.editor?.selectionFrame();
    return frame ? resizeCursorFor(this.editor!, frame, handle) : 'default';
  }

  /** Starts to move the selection. `click` is called if the pointer hasn't moved. */
  startMove(event: ToolEvent, click?: () => void): void {
    const { editor } = this;
    if (!editor) return;
    // `moveObjects` gets this function instead of a session because Alt can switch between moving
    // and copying during the drag, and the two need different sessions.
    const open = (duplicate: boolean) => this.openSession('Move', { duplicate, copyLabel: 'Duplicate' });
    this.drag = moveObjects(editor, event, open, click);
  }

  startScale(event: ToolEvent, frame: Frame, handle: HandleName): void {
    const session = this.openSession('Scale');
    // Without a session `this.drag` isn't set here, and the press starts no scaling.
    if (session) this.drag = scaleObjects(session.editor, event, session, frame, handle);
  }

  /**
   * Starts to rotate the selection. The rotation zone can cover other artwork, so a press without movement
   * counts as a click on it.
   */
  startRotate(event: ToolEvent, frame: Frame): void {
    const session = this.openSession('Rotate');
    if (!session) return;
    // On a click, `pressArtwork` puts a new gesture into `this.drag`, and the base class ends it
    // at once with the same event. The selection therefore changes as if the zone weren't there.
    // Calling `super` skips the hover update, which the outer `onPointerUp` does anyway.
    this.drag = rotateObjects(session.editor, event, session, frame, () => {
      this.pressArtwork(session.editor, event);
      super.onPointerUp(event);
    });
  }

  /**
   * The session is built inside the callback, so `beginChange` decides whether it comes into
   * being; callers have to expect none.
   */
  private openSession(...[label, options]: [string, { duplicate: boolean; copyLabel: string }?]) {
    return this.beginChange(() => new TransformSession(this.editor!, label, options));
  }

  /** Returns the object that a press selects. */
  private pressed(editor: Editor, event: ToolEvent): Node | null {
    const hit = this.hitAt(event);
    // If Mod only activates this tool temporarily, it doesn't select the object below.
    const reachesBehind = event.mod && !event.alt && this.app.tool === this;
    if (!hit || !reachesBehind || !editor.prefs.get('selectBehind')) return hit;
    // Falls back to the ordinary hit if fewer than two objects are stacked here.
    return this.behindAt(event) ?? hit;
  }

  /** Selects the pressed object if necessary and starts to move the selection. */
  private pressObject(editor: Editor, event: ToolEvent, id: string): void {
    // `editor.anchors` counts for all objects: if any of them is only partly selected, the press
    // selects this object anew as a whole.
    const whole = editor.selection.has(id) && !editor.anchors.size;
    // An object that is already selected keeps the others with it, so a drag moves them all
    // together.
    if (!whole) editor.select([id], { add: event.shift });
    editor.justMade = false;
    // Deselecting waits for a release without movement. With `a` and `b` selected, a Shift click
    // on `a` leaves `b`, but a Shift drag from `a` moves both.
    const deselect = () => editor.select([id], { toggle: true });
    this.startMove(event, whole && event.shift ? deselect : undefined);
  }
}

/**
 * Narrows the type as well: what isn't a rotation zone is a `HandleName`, which `startScale` and
 * `resizeCursor` require.
 */
const isTurning = (part: FramePart): part is Exclude<FramePart, HandleName> => part.startsWith('rotate-');
