import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/** The anchors of a path as a segment selection found them: another record or set ends it. */
interface Remembered {
  node: Node;
  set: ReadonlySet<number>;
}

/** The one segment that was clicked: from the anchor at `index` to the next one. */
export interface SelectedSegment extends Remembered {
  id: string;
  index: number;
}

/** The segments of a path that a marquee crossed without enclosing any of its anchors. */
export interface SegmentHits extends Remembered {
  indices: number[];
}

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** To be read through `selectedSegment`, which knows whether it still counts. */
    segment?: SelectedSegment | null;
    /** By path id; to be read through `segmentHits`. */
    segmentHits?: Map<string, SegmentHits>;
  }
}

/** The clicked segment, as long as nothing but its two anchors is selected and the path is unchanged. */
export function selectedSegment(editor: Editor): SelectedSegment | null {
  const { segment, anchors, selection, doc } = editor;
  if (!segment || !stands(editor, segment.id, segment)) return null;
  if (selection.size !== 1 || anchors.size !== 1 || segment.set.size !== 2) return null;
  const path = doc.get(segment.id);
  const next = path?.type === 'path' ? (segment.index + 1) % path.anchors.length : -1;
  return segment.set.has(segment.index) && segment.set.has(next) ? segment : null;
}

/** The segments of a path that a marquee selected, as long as path and selection are unchanged. */
export function segmentHits(editor: Editor, pathId: string): readonly number[] {
  const hits = editor.segmentHits?.get(pathId);
  return hits && !hits.set.size && stands(editor, pathId, hits) ? hits.indices : [];
}

function stands({ doc, anchors }: Editor, pathId: string, { node, set }: Remembered): boolean {
  return doc.get(pathId) === node && anchors.get(pathId) === set;
}
