import type { Editor } from '../../core/editor/editor';
import { type PathItem, pathfinderLeaves } from '../../engines/geometry/engine-shapes';

/**
 * What was selected when a command was chosen, and what the command has made of it since. The command goes by that while it
 * waits for fonts or the geometry engine: by then somebody may have selected something else, which stays selected.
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

  /** The paths and compound paths among and below them, bottom to top. */
  paths(): PathItem[] {
    return pathfinderLeaves(this.editor.doc, this.top);
  }

  /** Has others take their place, also in the selection unless this is another one by now. */
  become(ids: Iterable<string>): void {
    const { editor, selectionChanges } = this;
    this.ids = [...ids];
    if (editor.selectionChanges !== selectionChanges) return;
    editor.select(this.ids);
    this.ids = editor.topSelection();
    this.selectionChanges = editor.selectionChanges;
  }
}
