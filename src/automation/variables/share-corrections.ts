import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import type { RootRecord, TextNode } from '../../core/document/node';
import { boundBesideDrawing, fillBesideDrawing } from './beside-the-drawing';
import { dataSetsNow } from './corrections';
import { filledText } from './fill-text';
import type { DataSet } from './variable-types';
import { textsOfVariable } from './variables';

/**
 * What is corrected by hand in one text is corrected in all that show the same value of a data set, as the price on the back of a
 * card, each in its own look. Those that already say something else keep it.
 */
export function shareCorrections(doc: Document, before: NodeStates): void {
  const { filled, dataSet } = doc.root;
  const old = before.get('root') as RootRecord | undefined;
  if (!filled || !dataSet || (old && old.dataSet !== dataSet)) return;
  let dataSets: readonly DataSet[] | undefined;
  for (const [id, was] of before) {
    const variable = filled[id]?.text;
    if (was?.type !== 'text' || !variable || was.bindings?.text !== variable) continue;
    const now = doc.get(id);
    if (now?.type !== 'text' || now.text === was.text) continue;
    const follow = (piece: Document, node: TextNode): void => {
      if (node.text !== was.text || node.bindings?.text !== variable) return;
      // With what is corrected here among them, or the looks would be others once the data set comes back.
      dataSets ??= dataSetsNow(doc);
      const patch = filledText(node, now.text, textsOfVariable(dataSets, variable));
      if (patch) piece.update(node.id, patch);
    };
    for (const [other, slots] of Object.entries(filled)) {
      const node = other !== id && slots.text === variable && doc.get(other);
      if (node && node.type === 'text') follow(doc, node);
    }
    if (isShownBeside(doc))
      fillBesideDrawing(doc, (piece, node) => node.type === 'text' && follow(piece, node));
  }
}

const shownBeside = new WeakMap<RootRecord, { structure: number; isAny: boolean }>();

/** Whether masks or patterns show what variables fill. It is looked up once these may be others, not with each letter that is typed. */
function isShownBeside(doc: Document): boolean {
  const structure = doc.structureVersion();
  const known = shownBeside.get(doc.root);
  if (known?.structure === structure) return known.isAny;
  const isAny = boundBesideDrawing(doc).length > 0;
  shownBeside.set(doc.root, { structure, isAny });
  return isAny;
}
