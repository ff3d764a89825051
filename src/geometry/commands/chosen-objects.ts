import type { Editor } from '../../core/editor/editor';
import { type PathItem, pathfinderLeaves } from '../../editing/operations/engine-shapes';

/**
 * The objects selected when a command started, and their replacements since. A command uses them while it
 * waits for fonts or the geometry engine. If the user selects something else meanwhile, that selection is
 * kept.
 */
export class ChosenObjects {
  private readonly editor: Editor;
  private ids: readonly string[];
  private selectionChanges: number;

  constructor(editor: Editor) {
    this.editor = editor;
    this.ids = editor.topSelection();
    this.selectionChanges = editor.selectionChanges;
  }

  get top(): string[] {
    return this.ids.filter(id => this.editor.doc.has(id));
  }

  /** Returns the paths and compound paths in these objects, bottom to top. */
  paths(): PathItem[] {
    return pathfinderLeaves(this.editor.doc, this.top);
  }

  /** Replaces the objects with others. Also selects them, unless the user has changed the selection. */
  become(ids: Iterable<string>): void {
    const { editor, selectionChanges } = this;
    this.ids = [...ids];
    if (editor.selectionChanges !== selectionChanges) return;
    editor.select(this.ids);
    this.ids = editor.topSelection();
    this.selectionChanges = editor.selectionChanges;
  }
}
