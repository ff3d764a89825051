import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import type { Node, RootRecord } from '../../core/document/node';
import { filledText } from './fill-text';

/**
 * What is corrected by hand in one text is corrected in all that show the same value of a data set, as the price on the back of a
 * card, each in its own look. Those that already say something else keep it.
 */
export function shareCorrections(doc: Document, before: NodeStates): void {
  const { filled = {}, dataSet } = doc.root;
  const old = before.get('root') as RootRecord | undefined;
  if (!dataSet || (old && old.dataSet !== dataSet)) return;
  for (const [id, was] of before) {
    const variable = filled[id]?.text;
    const now = doc.get(id);
    if (!variable || was?.type !== 'text' || now?.type !== 'text' || now.text === was.text) continue;
    for (const [other, { text }] of Object.entries(filled)) {
      const node: Node | undefined = text === variable ? doc.get(other) : undefined;
      if (node?.type !== 'text' || node.text !== was.text || node.bindings?.text !== variable) continue;
      const patch = filledText(node, now.text, dataSet);
      if (patch) doc.update(other, patch);
    }
  }
}
