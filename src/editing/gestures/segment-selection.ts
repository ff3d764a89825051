import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/**
 * The path and its selected anchors when the segment was selected. The selection is void once either has
 * changed.
 */
interface Remembered {
  node: Node;
  set: ReadonlySet<number>;
}

/** A segment selected by a click, from the anchor at `index` to the next one. */
export interface SelectedSegment extends Remembered {
  id: string;
  index: number;
}

/** The segments that a marquee crossed without enclosing any anchor of the path. */
export interface SegmentHits extends Remembered {
  indices: number[];
}

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** May be outdated: read it through `selectedSegment`. */
    segment?: SelectedSegment | null;
    /** By path id. May be outdated: read it through `segmentHits`. */
    segmentHits?: Map<string, SegmentHits>;
  }
}

/** Returns the selected segment, or null if the path or the selection has changed since. */
export function selectedSegment(editor: Editor): SelectedSegment | null {
  const { segment, anchors, selection, doc } = editor;
  if (!segment || !stands(editor, segment.id, segment)) return null;
  if (selection.size !== 1 || anchors.size !== 1 || segment.set.size !== 2) return null;
  const path = doc.get(segment.id);
  const next = path?.type === 'path' ? (segment.index + 1) % path.anchors.length : -1;
  return segment.set.has(segment.index) && segment.set.has(next) ? segment : null;
}

/**
 * Returns the segments of a path that a marquee selected, or none if the path or the selection has changed
 * since.
 */
export function segmentHits(editor: Editor, pathId: string): readonly number[] {
  const hits = editor.segmentHits?.get(pathId);
  return hits && !hits.set.size && stands(editor, pathId, hits) ? hits.indices : [];
}

function stands({ doc, anchors }: Editor, pathId: string, { node, set }: Remembered): boolean {
  return doc.get(pathId) === node && anchors.get(pathId) === set;
}
