import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { changesText } from '../../engines/type/layout/restyle-text';
import { rewordText } from '../../engines/type/layout/reword-text';
import { allBindings } from './variables';

type FilledText = Pick<TextNode, 'text' | 'runs' | 'paras' | 'design'>;

/**
 * Has a text say what a data set says, in its own look there, else in that of its design: were words styled by those before, the
 * looks would wander off, and some be lost. Null where nothing changes.
 */
export function filledText(node: TextNode, text: string, dataSet: string): FilledText | null {
  const design: NonNullable<TextNode['design']> = node.design ?? contentOf(node);
  const own = design.own ?? {};
  const { text: old, runs, paras } = Object.hasOwn(own, dataSet) ? own[dataSet] : design;
  const looks = text ? rewordText({ ...node, text: old, runs, paras }, text) : {};
  const filled = { text, runs: looks.runs, paras: looks.paras, design };
  return changesText(node, filled) ? filled : null;
}

/** Remembers for the data set that is shown how texts look by now, where their design doesn't say so. */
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
