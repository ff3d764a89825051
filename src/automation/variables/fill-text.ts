import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { changesText } from '../../engines/type/layout/restyle-text';
import { rewordText } from '../../engines/type/layout/reword-text';
import { allBindings } from './variables';

type FilledText = Pick<TextNode, 'text' | 'runs' | 'paras' | 'looks'>;

/**
 * Returns a patch that sets the text of a data set, or null if nothing changes. The formatting comes from the
 * data set's own, or else from the design. Reusing that of the previous data set would gradually distort it.
 */
export function filledText(node: TextNode, text: string, dataSet: string): FilledText | null {
  const looks = node.looks ?? { design: contentOf(node) };
  const { text: old, runs, paras } = looks[Object.hasOwn(looks, dataSet) ? dataSet : 'design'];
  const look = text ? rewordText({ ...node, text: old, runs, paras }, text) : {};
  const filled = { text, runs: look.runs, paras: look.paras, looks };
  return changesText(node, filled) ? filled : null;
}

/** Saves formatting that differs from the design as the current data set's own. */
export function rememberLooks(doc: Document): void {
  const { dataSet } = doc.root;
  if (!dataSet) return;
  for (const { node, slot } of [...allBindings(doc).values()].flat()) {
    if (slot !== 'text' || node.type !== 'text' || !node.looks) continue;
    if (!filledText(node, node.text, dataSet)) continue;
    doc.update(node.id, { looks: { ...node.looks, [dataSet]: contentOf(node) } });
  }
}
