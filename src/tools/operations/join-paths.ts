import { UserError } from '../../base/user-error';
import type { NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { reverseAnchors } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { reshapePath } from '../base/reshape-path';
import { removeObjects } from './selected-objects';

/** Ends that are nearer than this, in points, become one anchor. */
const MERGED = 0.01;

/** A path that becomes a part of a longer line. */
export interface JoinedPiece {
  path: PathNode;
  /** The line runs the other way there. */
  reversed: boolean;
}

/** What features keep beside the anchors of a path, for the path `into` that becomes a whole line. */
export const joinHooks = new Set<(into: PathNode, pieces: readonly JoinedPiece[]) => NodePatch>();

/** Closes the one selected open path, or joins several to one, each time by the ends that are nearest. */
export function joinPaths(editor: Editor): void {
  const { doc } = editor;
  const paths = editor
    .topSelection()
    .map(id => doc.get(id))
    .filter((node): node is PathNode => node?.type === 'path' && !node.closed && node.anchors.length > 0);
  const [first, ...others] = paths;
  if (!first) throw new UserError('Select an open path or two open endpoints to join.');
  doc.transact('Join', () => {
    if (others.length) joinInto(editor, first, chain(first, others));
    else reshapePath(doc, first, closeAnchors(first.anchors), { closed: true });
    editor.select([first.id]);
  });
}

/** Makes one of the paths the whole line and removes the others, inside a transaction. */
export function joinInto(editor: Editor, into: PathNode, pieces: readonly JoinedPiece[]): void {
  const patches = [...joinHooks].map(hook => hook(into, pieces));
  reshapePath(editor.doc, into, [...pieces.map(lineOf).reduce(joinLines)], Object.assign({}, ...patches));
  removeObjects(
    editor,
    pieces.flatMap(({ path }) => (path === into ? [] : path.id)),
  );
}

/** The anchors of a path as it closes; a last one that lies on the first becomes one with it. */
export function closeAnchors(anchors: readonly Anchor[]): Anchor[] {
  const [first, last] = [anchors[0], anchors.at(-1)!];
  if (anchors.length < 3 || distance(first, last) >= MERGED) return [...anchors];
  return [{ ...first, ix: last.ix, iy: last.iy }, ...anchors.slice(1, -1)];
}

/** Adds one path after the other to the start or end of a growing line. */
function chain(first: PathNode, paths: readonly PathNode[]): JoinedPiece[] {
  const pieces: JoinedPiece[] = [{ path: first, reversed: false }];
  const left = [...paths];
  while (left.length) {
    const ends = [lineOf(pieces[0])[0], lineOf(pieces.at(-1)!).at(-1)!] as const;
    const { index, atEnd, reversed } = nearestEnds(
      ends,
      left.map(path => path.anchors),
    );
    const [path] = left.splice(index, 1);
    pieces.splice(atEnd ? pieces.length : 0, 0, { path, reversed });
  }
  return pieces;
}

function lineOf({ path, reversed }: JoinedPiece): readonly Anchor[] {
  return reversed ? reverseAnchors(path.anchors) : path.anchors;
}

/** Which line comes next, at which end, and whether it has to be turned round for that. */
interface Fit {
  index: number;
  atEnd: boolean;
  reversed: boolean;
}

function nearestEnds(
  [head, tail]: readonly [Anchor, Anchor],
  candidates: readonly (readonly Anchor[])[],
): Fit {
  let best: Fit = { index: 0, atEnd: true, reversed: false };
  let least = Number.POSITIVE_INFINITY;
  const consider = (length: number, fit: Fit) => {
    if (length >= least) return;
    least = length;
    best = fit;
  };
  candidates.forEach((anchors, index) => {
    const [start, end] = [anchors[0], anchors.at(-1)!];
    consider(distance(tail, start), { index, atEnd: true, reversed: false });
    consider(distance(tail, end), { index, atEnd: true, reversed: true });
    consider(distance(head, end), { index, atEnd: false, reversed: false });
    consider(distance(head, start), { index, atEnd: false, reversed: true });
  });
  return best;
}

/** Two lines in a row; ends that meet become one anchor with the handles of both. */
function joinLines(before: readonly Anchor[], after: readonly Anchor[]): readonly Anchor[] {
  const [last, first] = [before.at(-1)!, after[0]];
  if (distance(last, first) >= MERGED) return [...before, ...after];
  return [...before.slice(0, -1), { ...last, ox: first.ox, oy: first.oy }, ...after.slice(1)];
}

function distance(a: Anchor, b: Anchor): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}
