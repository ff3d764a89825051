/*
 * Turns a click into a selection of similar objects. The object under the pointer becomes the
 * reference, `magicWandMatches` finds the ids using the stored options, and the modifier keys
 * decide how these change the selection. The options dialog is imported only if it is needed.
 */
import { loadOnce } from '../../base/load-once';
import type { Node } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';
import { objectAt } from '../../editing/gestures/object-at';
import { Tool } from '../../editing/gestures/tool';
import { magicWandMatches } from './wand-matches';
import { magicWandOptions } from './wand-options';

const dialog = loadOnce(() => import('./magic-wand-dialog'));

/** Selects all objects that are similar to the clicked one. */
export class MagicWandTool extends Tool {
  override hitAt(event: ToolEvent): Node | null {
    const { editor } = this;
    return editor && objectAt(editor, event);
  }

  override onHover(event: ToolEvent): void {
    this.editor?.setHover(this.hitAt(event)?.id ?? null);
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const hit = this.hitAt(event);
    // Images can't be a reference, so clicking one acts like clicking empty space. With Shift or
    // Option held, a miss keeps the selection.
    if (!hit || hit.type === 'image') {
      if (!event.shift && !event.alt) editor.clearSelection();
      return;
    }
    const matches = magicWandMatches(editor, hit, magicWandOptions(editor.prefs));
    const { selection } = editor;
    // Toggling would add matches that aren't selected, so they are filtered out first. With
    // matches a, b, c and only b selected, just b is toggled off.
    if (event.alt)
      editor.select(
        matches.filter(id => selection.has(id)),
        { toggle: true },
      );
    else editor.select(matches, { add: event.shift });
  }

  /** Treats the second click like the first. */
  override onDoubleClick(event: ToolEvent): void {
    this.onPointerDown(event);
  }

  override async openOptions(): Promise<void> {
    // Without the panel in this window's dock, the same options open as a dialog.
    if (this.app.dock.panels.has('magicWand')) this.app.openPanel('magicWand');
    else await (await dialog()).magicWandOptionsDialog(this.app);
  }
}
