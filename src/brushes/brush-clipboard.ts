import type { ClipboardHook } from '../tools/operations/clipboard-hooks';
import { addToDocument } from './apply-brush';
import { brushIdsOf, findBrush } from './document-brushes';
import type { Brush } from './model/brush';

declare module '../tools/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The brushes that draw strokes of the copy. */
    brushes?: readonly Brush[];
  }
}

/** Takes the brushes of copied strokes along to other documents. */
export const brushClipboardHook: ClipboardHook = {
  gather(doc, data) {
    const ids = brushIdsOf([...data.items, ...(data.symbols ?? [])].flatMap(({ nodes }) => nodes));
    data.brushes = [...ids].flatMap(id => findBrush(doc, id) ?? []);
  },
  paste(doc, { brushes }) {
    for (const brush of brushes ?? []) addToDocument(doc, brush);
    return null;
  },
};
