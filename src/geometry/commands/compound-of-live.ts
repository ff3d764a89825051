import type { Editor } from '../../core/editor/editor';
import { makeCompoundPath } from '../../editing/operations/compound-path';
import { expandAppearanceOf, readyToExpand } from './expand-appearance';

/** Makes a compound path after expanding the given live objects. */
export async function makeCompoundOfLive(editor: Editor, live: readonly string[]): Promise<void> {
  const { doc } = editor;
  await readyToExpand(doc, live);
  doc.transact('Make Compound Path', () => {
    const expanded = new Map(live.map(id => [id, expandAppearanceOf(doc, id)]));
    editor.select(editor.topSelection().map(id => expanded.get(id) ?? id));
    makeCompoundPath(editor);
  });
}
