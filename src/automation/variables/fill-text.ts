import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { changesText } from '../../engines/type/layout/restyle-text';
import { rewordText } from '../../engines/type/layout/reword-text';
import { allBindings, docDataSets } from './variables';

type FilledText = Pick<TextNode, 'text' | 'runs' | 'paras' | 'design'>;

/**
 * Has a text say what a data set says, in its own look there, else in that of its design: were words styled by those before, the
 * looks would wander off, and some be lost. Null where nothing changes.
 */
export function filledText(node: TextNode, text: string, dataSet: string): FilledText | null {
  const design: NonNullable<TextNode['design']> = node.design ?? contentOf(node);
  const { text: old, runs, paras } = design.own?.[dataSet] ?? design;
  const looks = text ? rewordText({ ...node, text: old, runs, paras }, text) : {};
  const filled = { text, runs: looks.runs, paras: looks.paras, design };
  return changesText(node, filled) ? filled : null;
}

/**
 * Remembers how somebody has styled texts in the data set that is shown. In the first one that is the design of all others; in one
 * of these it is theirs alone.
 */
export function rememberLooks(doc: Document): void {
  const { dataSet = '' } = doc.root;
  const isDesign = !dataSet || dataSet === docDataSets(doc)[0]?.id;
  for (const { node, slot } of [...allBindings(doc).values()].flat()) {
    if (slot !== 'text' || node.type !== 'text' || !node.design) continue;
    if (!filledText(node, node.text, dataSet)) continue;
    const { [dataSet]: _, ...own } = node.design.own ?? {};
    const looks = contentOf(node);
    const design = isDesign
      ? { ...looks, own }
      : { ...contentOf(node.design), own: { ...own, [dataSet]: looks } };
    doc.update(node.id, { design });
  }
}
