/*
 * Lets the user select, move, scale and nudge art in the perspective scene. A press is tried first
 * as a box handle, then as an object, and otherwise starts a marquee; hovering checks in the same
 * order, so the cursor matches what a press would do. The gesture is stored in `drag`. The state
 * of the key 5 is set by key events and read by a running move, and its window listeners last from
 * activation to deactivation.
 */
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { ARROW_DIRECTIONS } from '../../editing/gestures/arrow-directions';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { objectAt } from '../../editing/gestures/object-at';
import { marqueeObjects } from '../../tools/selection/object-gestures';
import { moveInScene } from './move-in-scene';
import { nudgePerspective } from './nudge-perspective';
import { boxHandleAt, drawPerspectiveBox, perspectiveBox, scaleOnPlane } from './perspective-box';
import { isPerspectiveAttachment, perspectiveGroupOf, textsInAttachment } from './perspective-group';
import { handlePlaneKey } from './plane-keys';
import { perspectiveViewState, setPerspectiveView } from './view-state';

/** Selects objects and moves or scales them within the perspective scene. */
export class PerspectiveSelectionTool extends GestureTool {
  /** Whether the key 5 is held, which moves art toward or away from its plane. */
  private perpendicular = false;
  /**
   * One controller removes both window listeners at once.
   */
  private listening: AbortController | null = null;

  constructor(...app: ConstructorParameters<typeof GestureTool>) {
    super(...app);
    // Perspective art has its own bounding box.
    Object.defineProperty(this, 'showsBoundingBox', {
      // A getter, because the answer changes with the selection. A single perspective group is
      // enough to turn off the usual box.
      get: () => !this.editor?.topSelection().some(id => isPerspectiveAttachment(this.doc?.get(id))),
    });
  }

  override activate(): void {
    const { editor } = this;
    if (editor && !perspectiveViewState(editor).visible) setPerspectiveView(editor, { visible: true });
    // Without this, activating twice in a row would leave the earlier listeners in place.
    this.listening?.abort();
    this.listening = new AbortController();
    const { signal } = this.listening;
    const release = () => {
      this.perpendicular = false;
    };
    // Modifiers aren't checked here, so the key counts as released even if Ctrl was pressed in the
    // meantime.
    window.addEventListener('keyup', ({ key }) => key === '5' && release(), { signal });
    // If the window loses focus, it doesn't receive the `keyup` event.
    window.addEventListener('blur', release, { signal });
    super.activate();
    this.selectWholeObjects();
  }

  override deactivate(): void {
    this.listening?.abort();
    // After the listeners are gone, no `keyup` would reset this, and the key would seem held at
    // the next activation.
    this.perpendicular = false;
    super.deactivate();
  }

  /**
   * Hovering, pressing and double-clicking all use this, so they agree on the object.
   */
  override hitAt(event: ToolEvent): Node | null {
    const { editor } = this;
    return editor && objectAt(editor, event);
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    if (boxHandleAt(editor, event)) {
      editor.setHover(null);
      this.setCursor('crosshair');
      return;
    }
    const hit = this.hitAt(event);
    // Highlights the node that a press would select, which can differ from the node that was hit.
    const target = hit && editor.selectionTarget(hit.id);
    editor.setHover(target?.id ?? null);
    this.setCursor(target && editor.selection.has(target.id) ? 'var(--cursor-move)' : 'default');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    editor.setHover(null);
    const handle = boxHandleAt(editor, event);
    const box = handle && perspectiveBox(editor);
    if (box) {
      // If no change can begin, the press still ends here and doesn't select the art behind the
      // handle.
      const step = this.beginChange(() => editor.doc.begin('Scale'));
      if (step) this.drag = scaleOnPlane(editor, step, box, handle);
      return;
    }
    const hit = this.hitAt(event);
    const target = hit && editor.selectionTarget(hit.id);
    if (target) this.pressObject(editor, event, target.id);
    else {
      // Shift keeps the selection when the marquee starts.
      if (!event.shift) editor.clearSelection();
      this.drag = marqueeObjects(editor, event);
    }
  }

  override onPointerUp(event: ToolEvent): void {
    super.onPointerUp(event);
    // The gesture may have changed what is under the pointer, so the hover state is refreshed. A
    // lifted finger no longer hovers.
    if (event.pointerType !== 'touch') this.onHover(event);
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    const hit = this.hitAt(event);
    const group = editor && hit && perspectiveGroupOf(editor.doc, hit.id);
    if (!group || !textsInAttachment(editor.doc, group.id).length) return;
    // Must come before the command, which finds its group through the selection.
    editor.select([group.id]);
    void this.app.commands.run('perspective.editText');
  }

  override claimsKey({ key }: KeyboardEvent): boolean {
    return key === '5' || key in ARROW_DIRECTIONS;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (super.onKeyDown(event)) return true;
    const { editor } = this;
    const { key, metaKey, ctrlKey, altKey, shiftKey } = event;
    if (key === '5' && !metaKey && !ctrlKey && !altKey) {
      this.perpendicular = true;
      return true;
    }
    const arrow = ARROW_DIRECTIONS[key];
    // Arrow keys nudge only when there is a selection and no drag. Other cases and other keys go
    // to the plane shortcuts.
    if (!arrow || metaKey || ctrlKey || this.drag || !editor?.hasSelection())
      return handlePlaneKey(this.app, event);
    // An increment of 0 counts as 1. With an increment of 2, Shift moves by 20.
    const length = (editor.prefs.get('keyboardIncrement') || 1) * (shiftKey ? 10 : 1);
    this.beginChange(() => nudgePerspective(editor, arrow[0] * length, arrow[1] * length, altKey));
    return true;
  }

  override drawOverlay(...overlay: Parameters<GestureTool['drawOverlay']>): void {
    super.drawOverlay(...overlay);
    // Drawn last, so that the handles lie on top of the inherited overlay.
    drawPerspectiveBox(overlay[0], overlay[1]);
  }

  private pressObject(editor: Editor, event: ToolEvent, id: string): void {
    // With selected anchors the object is only partly selected, so a press selects it as a whole
    // first.
    const isWhole = editor.selection.has(id) && !editor.anchors.size;
    if (!isWhole) editor.select([id], { add: event.shift });
    // Shift-clicking a selected object removes it from the selection. This waits for the click,
    // because deselecting on press would prevent dragging the object with Shift held.
    const click = () => {
      if (isWhole && event.shift) editor.select([id], { toggle: true });
    };
    this.drag = moveInScene(editor, event, {
      begin: label => this.beginChange(() => editor.doc.begin(label)),
      // Passed as a function, so that the move can read the key's current state during the drag.
      isPerpendicular: () => this.perpendicular,
      click,
    });
  }
}
