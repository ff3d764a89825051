import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { changesText } from '../../engines/type/layout/restyle-text';
import { rewordText } from '../../engines/type/layout/reword-text';
import { allBindings } from './variables';

type FilledText = Pick<TextNode, 'text' | 'runs' | 'paras' | 'design'>;

/**
 * Returns a patch that sets the text of a data set, or null if nothing changes. The formatting comes from the
 * data set's own, or else from the design. Reusing that of the previous data set would gradually distort it.
 */
export function filledText(node: TextNode, text: string, dataSet: string): FilledText | null {
  const design: NonNullable<TextNode['design']> = node.design ?? contentOf(node);
  const own = design.own ?? {};
  const { text: old, runs, paras } = Object.hasOwn(own, dataSet) ? own[dataSet] : design;
  const looks = text ? rewordText({ ...node, text: old, runs, paras }, text) : {};
  const filled = { text, runs: looks.runs, paras: looks.paras, design };
  return changesText(node, filled) ? filled : null;
}

/** Saves formatting that differs from the design as the current data set's own. */
export function rememberLooks(doc: Document): void {
  const { dataSet } = doc.root;
  if (!dataSet) return;
  for (const { node, slot } of [...allBindings(doc).values()].flat()) {
    if (slot !== 'text' || node.type !== 'text' || !node.design) continue;
    if (!filledText(node, node.text, dataSet)) continue;
    const own = { ...node.design.own, [dataSet]: contentOf(node) };
    doc.update(node.id, { design: { ...node.design, own } });
  }
}
