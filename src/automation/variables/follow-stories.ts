import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import { storyHead } from '../../type/stories/story-frames';
import { bindOnly, docVariables, setVariableBinding } from './variables';

/**
 * Moves a text binding along when a story's text moves to another frame, because its first frame was deleted
 * or another one was linked before it. Otherwise, data sets would no longer change the text.
 */
export function followStories(doc: Document, before: NodeStates): void {
  for (const [id, old] of before) {
    const variable = old?.type === 'text' && old.bindings?.text;
    if (!variable || !docVariables(doc).some(each => each.id === variable)) continue;
    const heads = [id, old.threadNext ?? ''].flatMap(frame => {
      const node = doc.get(frame);
      return node?.type === 'text' ? storyHead(doc, node) : [];
    });
    const head = heads.find(each => each.text === old.text);
    if (!head || head.id === id || head.bindings?.text) continue;
    const { looks } = old;
    const { filled = {} } = doc.root;
    const { text: isFilled, ...otherSlots } = filled[id] ?? {};
    // With this, changes made by hand are still recognized.
    if (isFilled)
      doc.updateRoot({
        filled: { ...filled, [id]: otherSlots, [head.id]: { ...filled[head.id], text: variable } },
      });
    const now = doc.get(id);
    if (now) {
      const { text: _, ...bindings } = now.bindings ?? {};
      bindOnly(doc, now, bindings);
    }
    setVariableBinding(doc, head.id, 'text', variable);
    if (looks) doc.update(head.id, { looks });
  }
}
