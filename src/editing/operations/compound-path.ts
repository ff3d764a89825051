import { geometricBounds } from '../../core/bounds/node-bounds';
import { isPathOrCompound, paintingOf } from '../../core/document/appearance';
import { createCompound } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { inheritedFrom } from '../../core/document/in-place-of';
import type { CompoundNode, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { reverseAnchors, signedArea } from '../../core/geometry/curves';
import type { Rect } from '../../core/geometry/types';
import { reshapePath } from '../gestures/reshape-path';
import { dissolve } from './grouping';
import { gatherInto, selectedObjects } from './selected-objects';

/** How far a path may extend beyond another one and still count as inside, in points. */
const TOLERANCE = 1e-6;

/** Combines the selected paths, including those in groups. Paths inside others become holes. */
export function makeCompoundPath(editor: Editor): void {
  const { doc } = editor;
  const top = selectedObjects(editor);
  const paths = top.flatMap(id => pathsIn(doc, id));
  if (!paths.length) return;
  const topmost = doc.get(top.at(-1)!)!;
  const painting = paintingOf(isPathOrCompound(topmost) ? topmost : paths[0]);
  const holes = findHoles(doc, paths);
  doc.transact('Make Compound Path', () => {
    const members = paths.map(path => path.id);
    const id = gatherInto(editor, createCompound(), top, members);
    doc.update(id, { ...painting, ...inheritedFrom(topmost, []) });
    // Text wrap now belongs to the compound path. Otherwise text would still flow around single paths after a
    // release.
    if (topmost.textWrap)
      for (const path of paths) if (path.textWrap) doc.update(path.id, { textWrap: undefined });
    for (const path of paths)
      reshapePath(doc, path, holes.has(path) ? reverseAnchors(path.anchors) : path.anchors);
    editor.select([id]);
  });
}

/** Releases the selected compound paths. Each path keeps the common appearance. */
export function releaseCompoundPath(editor: Editor): void {
  const { doc } = editor;
  const compounds = editor
    .topSelection()
    .map(id => doc.get(id))
    .filter((node): node is CompoundNode => node?.type === 'compound');
  if (!compounds.length) return;
  doc.transact('Release Compound Path', () => {
    const released = dissolve(
      doc,
      compounds.map(({ id }) => id),
    );
    for (const compound of compounds)
      for (const id of compound.children) doc.update(id, paintingOf(compound));
    editor.select(released);
  });
}

/** Returns the paths of an object in document order. */
function pathsIn(doc: Document, id: string): PathNode[] {
  const node = doc.get(id);
  if (node?.type === 'path') return [node];
  const holds = node?.type === 'compound' || node?.type === 'group';
  return holds ? node.children.flatMap(child => pathsIn(doc, child)) : [];
}

/**
 * Returns the paths to reverse so that they become holes: those inside another path with the same direction
 * as the largest path.
 */
function findHoles(doc: Document, paths: readonly PathNode[]): Set<PathNode> {
  const areas = paths.map(path => signedArea(path.anchors));
  const largest = areas.reduce((most, area) => (Math.abs(area) > Math.abs(most) ? area : most), 0);
  const direction = Math.sign(largest) || 1;
  const inside = insideOthers(paths.map(path => geometricBounds(doc, path)));
  return new Set(paths.filter((_, i) => Math.sign(areas[i]) === direction && inside(i)));
}

/** Returns a function that tells if a rectangle lies inside a larger one. */
function insideOthers(rects: readonly (Rect | null)[]): (index: number) => boolean {
  // A flat array is faster: every rectangle is compared with all others.
  const edges = new Float64Array(4 * rects.length);
  rects.forEach((rect, i) => {
    const { x, y, w, h } = rect ?? { x: Number.NaN, y: 0, w: 0, h: 0 };
    edges.set([x, y, x + w, y + h], 4 * i);
  });
  return index => {
    const [left, top, right, bottom] = edges.subarray(4 * index, 4 * index + 4);
    const [w, h] = [right - left, bottom - top];
    for (let k = 0; k < edges.length; k += 4) {
      if (!(edges[k] <= left + TOLERANCE) || edges[k + 2] < right - TOLERANCE) continue;
      if (edges[k + 1] > top + TOLERANCE || edges[k + 3] < bottom - TOLERANCE) continue;
      if (edges[k + 2] - edges[k] > w || edges[k + 3] - edges[k + 1] > h) return true;
    }
    return false;
  };
}
