import { deepEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import type { Node, RootRecord, TextNode } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { filledText } from './fill-text';
import { docDataSets } from './variables';

/** Applies changes made by hand in a bound text to the texts that depend on it. */
export function followTextEdits(doc: Document, before: NodeStates): void {
  const old = before.get('root') as RootRecord | undefined;
  if (old && old.dataSet !== doc.root.dataSet) return;
  for (const [id, was] of before) {
    const now = doc.get(id);
    if (was?.type !== 'text' || now?.type !== 'text') continue;
    if (was.text !== now.text) shareWords(doc, was, now);
    else if (was.looks && was.looks === now.looks && !deepEqual(contentOf(was), contentOf(now)))
      redesign(doc, now);
  }
}

/**
 * Saves formatting changes as the text's design, if no data set or the first one is active. Other data sets
 * follow the design unless they have their own formatting.
 */
function redesign(doc: Document, node: TextNode): void {
  const { dataSet } = doc.root;
  if (dataSet && dataSet !== docDataSets(doc)[0]?.id) return;
  const { [dataSet ?? '']: _, ...others } = node.looks!;
  doc.update(node.id, { looks: { ...others, design: contentOf(node) } });
}

/**
 * Copies a changed text to all texts with the same variable, such as the price on the back of a card. Each
 * keeps its own formatting. Texts that already differed aren't changed.
 */
function shareWords(doc: Document, was: TextNode, now: TextNode): void {
  const { filled = {}, dataSet } = doc.root;
  const variable = filled[now.id]?.text;
  if (!variable || !dataSet) return;
  for (const [id, { text }] of Object.entries(filled)) {
    const node: Node | undefined = text === variable ? doc.get(id) : undefined;
    if (node?.type !== 'text' || node.text !== was.text || node.bindings?.text !== variable) continue;
    const patch = filledText(node, now.text, dataSet);
    if (patch) doc.update(id, patch);
  }
}
