import { createCompound, createPath } from '../../core/document/create-node';
import { newId } from '../../core/document/ids';
import type { Node, Subtree, TextNode } from '../../core/document/node';
import { crossesItself } from '../../core/geometry/crossing-outlines';
import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';

/** A clip, in document points. It is kept by the graphics states of an importer and compared by identity. */
export interface ClipEntry {
  type: 'clip';
  subpaths: Subpath[];
  evenOdd: boolean;
  /** Clips by letters in place of the subpaths. */
  text?: TextNode;
}

/** Artwork by whose brightness objects show. */
export interface SoftMaskEntry {
  type: 'smask';
  art: Subtree;
  /** Absent means true: what lies beyond the artwork is hidden. */
  clip?: boolean;
  invert?: boolean;
}

/** One entry of a wrap stack, outermost first. */
export type WrapEntry = ClipEntry | SoftMaskEntry;

/** Marks a rectangle that stands for a gradient without an outline of its own: its clip then takes the gradient. */
export interface ShadingFill {
  shadingFill?: true;
}

const UNPAINTED = { fill: null, stroke: null };

/** The path that clips like an entry, before its parts if it has any. The records are new with each call. */
export function maskNodes({ subpaths, evenOdd, text }: ClipEntry): [Node, ...Node[]] {
  if (text) return [{ ...text, id: newId('t') }];
  const outlines = subpaths.map(({ anchors }) => anchors).filter(({ length }) => length > 1);
  // Without an outline everything is clipped away.
  if (!outlines.length) return [createPath([makeAnchor(0, 0), makeAnchor(0, 0)], true, UNPAINTED)];
  return filledOutlines(outlines, evenOdd);
}

/** Closed outlines as one node without paint: a path where that is enough, else a compound before its parts. */
function filledOutlines(outlines: readonly Anchor[][], evenOdd: boolean): [Node, ...Node[]] {
  const [first, ...others] = outlines.map(anchors => createPath(anchors, true, UNPAINTED));
  // Only compounds have a rule by which they are filled.
  if (!others.length && !(evenOdd && crossesItself(first.anchors))) return [first];
  const parts = [first, ...others];
  const ids = parts.map(({ id }) => id);
  return [createCompound(ids, UNPAINTED, { fillRule: evenOdd ? 'evenodd' : 'nonzero' }), ...parts];
}
