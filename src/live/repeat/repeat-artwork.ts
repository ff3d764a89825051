import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { repeatTransforms } from './repeat-geometry';
import { isRepeat } from './repeat-options';

export { transformRepeatParams } from './repeat-geometry';
export { drawRepeat, repeatBounds, repeatPlacesAt } from './repeat-in-place';

/** Returns the sources and their copies for all other instances. */
export function generateRepeat(doc: DocumentView, group: Node): GeneratedArtwork {
  if (!isRepeat(group)) return { items: [] };
  const sources = childRecords(doc, group).filter(node => !node.hidden);
  const extra = new Map<string, Node>();
  const patch = { parent: group.id };
  const items = repeatTransforms(doc, group).flatMap(matrix =>
    sources.map(source => {
      if (!matrix) return source.id;
      const copy = transformIntoVirtual(doc, source, matrix, extra, { base: 'rep', patch });
      extra.set(copy.id, copy);
      return copy.id;
    }),
  );
  return { items, extra };
}
