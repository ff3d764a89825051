import { UserError } from '../../base/user-error';
import { childRecords } from '../../core/document/document-view';
import type { Node, NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { reverseAnchors } from '../../core/geometry/curves';
import { distanceBetween } from '../../core/geometry/points';
import type { Anchor } from '../../core/geometry/types';
import { isPlainGroup } from '../../core/live/live-kinds';
import { arrowheadsFrom } from '../../engines/paint/arrowheads';
import { reshapePath } from '../gestures/reshape-path';
import { LooseEnds, MERGED } from './loose-ends';
import { removeObjects } from './selected-objects';

/** A path that becomes part of a joined line. */
export interface JoinedPiece {
  path: PathNode;
  /** True if the path is reversed in the line. */
  reversed: boolean;
}

/** Return data that features store along a path, for the path `into` that becomes the joined line. */
export const joinHooks = new Set<(into: PathNode, pieces: readonly JoinedPiece[]) => NodePatch>();

/** Paths in the order in which they are joined. */
interface Line {
  /** The path that becomes the joined line. */
  into: PathNode;
  pieces: readonly JoinedPiece[];
  closes: boolean;
}

/**
 * Joins the two selected end points. If there aren't exactly two, closes a single open path or joins several,
 * always at the nearest ends. A line that returns to its start is closed, and the remaining paths form the
 * next line.
 */
export function joinPaths(editor: Editor): void {
  const { doc } = editor;
  const paths = selectedOpenPaths(editor);
  if (!paths.length) throw new UserError('Select an open path or two open endpoints to join.');
  const lines = pickedLine(editor, paths) ?? (paths.length > 1 ? chains(paths) : [closing(paths[0])]);
  doc.transact('Join', () => {
    for (const { into, pieces, closes } of lines) {
      if (pieces.length > 1) joinInto(editor, into, pieces);
      const line = doc.get(into.id) as PathNode;
      if (closes) reshapePath(doc, line, closeAnchors(line.anchors), { closed: true });
    }
    editor.select(lines.map(({ into }) => into.id));
  });
}

const closing = (path: PathNode): Line => ({
  into: path,
  pieces: [{ path, reversed: false }],
  closes: true,
});

/** Returns the selected open paths in paint order, including those in selected groups. */
function selectedOpenPaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths: PathNode[] = [];
  const visit = (node: Node | undefined, isTop = false): void => {
    if (!node || (!isTop && (node.hidden || node.locked))) return;
    if (node.type === 'path' && !node.closed && node.anchors.length) paths.push(node);
    else if (isPlainGroup(node)) {
      // The clipping path must not be joined.
      const children = childRecords(doc, node);
      for (const child of node.clip ? children.slice(0, -1) : children) visit(child);
    }
  };
  for (const id of editor.topSelection()) visit(doc.get(id), true);
  return paths;
}

/** Returns the line that joins two selected end points, or null unless exactly these are selected. */
function pickedLine(editor: Editor, paths: readonly PathNode[]): Line[] | null {
  const picked = paths.flatMap(path =>
    editor.isPartiallySelected(path.id)
      ? Array.from(editor.selectedAnchors(path.id), i => ({ path, i }))
      : [],
  );
  const isEnd = ({ path, i }: (typeof picked)[number]) => i === 0 || i === path.anchors.length - 1;
  if (picked.length !== 2 || !picked.every(isEnd)) return null;
  const [before, after] = picked;
  if (before.path === after.path) return [closing(before.path)];
  const pieces = [
    { path: before.path, reversed: before.i === 0 },
    { path: after.path, reversed: after.i > 0 },
  ];
  return [{ into: before.path, pieces, closes: false }];
}

/** Turns one of the paths into the joined line and removes the others. Must run inside a transaction. */
export function joinInto(editor: Editor, into: PathNode, pieces: readonly JoinedPiece[]): void {
  const kept: NodePatch = Object.assign({}, ...[...joinHooks].map(hook => hook(into, pieces)));
  const [first, last] = [pieces[0], pieces.at(-1)!];
  const heads = arrowheadsFrom(
    { ...into, ...kept } as PathNode,
    { path: first.path, end: first.reversed ? 'end' : 'start' },
    { path: last.path, end: last.reversed ? 'start' : 'end' },
  );
  reshapePath(editor.doc, into, [...pieces.map(lineOf).reduce(joinAnchorLists)], { ...kept, ...heads });
  removeObjects(
    editor,
    pieces.flatMap(({ path }) => (path === into ? [] : path.id)),
  );
}

/** Returns the anchors of a path that is closed. Merges the last anchor with the first if they coincide. */
export function closeAnchors(anchors: readonly Anchor[]): Anchor[] {
  const [first, last] = [anchors[0], anchors.at(-1)!];
  if (anchors.length < 3 || distanceBetween(first, last) >= MERGED) return [...anchors];
  return [{ ...first, ix: last.ix, iy: last.iy }, ...anchors.slice(1, -1)];
}

/**
 * Builds lines by repeatedly adding the path with the nearest end, until a line is closed or no paths are
 * left.
 */
function chains(paths: readonly PathNode[]): Line[] {
  const lines: Line[] = [];
  const left = new LooseEnds(paths);
  while (left.size) {
    const into = left.takeFirst();
    const pieces: JoinedPiece[] = [{ path: into, reversed: false }];
    let anchors = into.anchors.length;
    const ends = () => [lineOf(pieces[0])[0], lineOf(pieces.at(-1)!).at(-1)!] as const;
    const isRound = () => anchors > 2 && distanceBetween(...ends()) < MERGED;
    while (left.size && !isRound()) {
      const { path, atEnd, reversed } = left.takeNearest(ends());
      pieces.splice(atEnd ? pieces.length : 0, 0, { path, reversed });
      anchors += path.anchors.length;
    }
    lines.push({ into, pieces, closes: isRound() });
  }
  return lines;
}

function lineOf({ path, reversed }: JoinedPiece): readonly Anchor[] {
  return reversed ? reverseAnchors(path.anchors) : path.anchors;
}

/** Concatenates two lines. Ends that coincide are merged into one anchor. */
function joinAnchorLists(before: readonly Anchor[], after: readonly Anchor[]): readonly Anchor[] {
  const [last, first] = [before.at(-1)!, after[0]];
  if (distanceBetween(last, first) >= MERGED) return [...before, ...after];
  return [...before.slice(0, -1), { ...last, ox: first.ox, oy: first.oy }, ...after.slice(1)];
}
