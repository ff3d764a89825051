import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { applyLiveCorners, liveCornerRadii } from '../../core/geometry/corners';
import { insertAnchorAt, segmentCount } from '../../core/geometry/curves';
import { removeAnchorsAndRefit } from '../../core/geometry/refit-anchors';
import type { Anchor } from '../../core/geometry/types';
import { reshapePath } from '../../editing/gestures/reshape-path';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { removeObjects } from '../../editing/operations/selected-objects';
import type { App } from '../../shell/app/app';
import { reshapedPathItems } from './edit-paths';

/** Commands that add or remove anchor points. */

/** Returns the path itself, or the members of a compound path. */
export function pathsOf(doc: Document, item: PathItem): PathNode[] {
  return item.type === 'path' ? [item] : doc.children(item.id).filter(child => child.type === 'path');
}

/** Adds an anchor in the middle of each segment of the selected paths. */
export function addAnchorPoints(editor: Editor): boolean {
  const { doc } = editor;
  const items = reshapedPathItems(editor);
  if (!items.length) return false;
  doc.transact('Add Anchor Points', () => {
    for (const path of items.flatMap(item => pathsOf(doc, item)))
      reshapePath(doc, path, addMidpointAnchors(path.anchors, path.closed));
    // Clears the selected anchors, whose indexes have changed.
    editor.select([...editor.selection]);
  });
  return true;
}

/** Splits each segment of a path in half without changing its shape. */
export function addMidpointAnchors(anchors: readonly Anchor[], closed: boolean): Anchor[] {
  if (!segmentCount(anchors, closed)) return [...anchors];
  const added = [anchors[0]];
  for (const anchor of [...anchors.slice(1), ...(closed ? [anchors[0]] : [])])
    added.push(...insertAnchorAt([added.pop()!, anchor], false, 0, 0.5));
  if (closed) {
    const { ix, iy } = added.pop()!;
    added[0] = { ...added[0], ix, iy };
  }
  // A live corner uses at most half of an edge, so it could shrink on shorter edges. Convert the corners to
  // anchors first.
  const shrinks = liveCornerRadii(added, closed).some(({ limited }) => limited);
  return shrinks ? addMidpointAnchors(applyLiveCorners([...anchors], closed), closed) : added;
}

/** Removes the selected anchors. The neighboring curves are adjusted to keep the shape. */
export function removeAnchorPoints(app: App): boolean {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  const chosen = [...editor.anchors].flatMap(([id, indexes]) => {
    const path = doc.get(id);
    return path?.type === 'path' && indexes.size ? { path, indexes } : [];
  });
  if (!chosen.length) {
    app.notify('Select anchor points with the Direct Selection tool.');
    return false;
  }
  const edits = chosen.map(({ path, indexes }) => ({
    path,
    anchors: removeAnchorsAndRefit(path.anchors, path.closed, indexes),
  }));
  doc.transact('Remove Anchor Points', () => {
    for (const { path, anchors } of edits)
      if (anchors && anchors !== path.anchors) reshapePath(doc, path, [...anchors]);
    removeObjects(
      editor,
      edits.flatMap(({ path, anchors }) => (anchors ? [] : path.id)),
    );
    editor.select(edits.map(({ path }) => path.id));
  });
  return edits.some(({ path, anchors }) => anchors !== path.anchors);
}
