import { createCompound, createPath } from '../../core/document/create-node';
import { newId } from '../../core/document/ids';
import type { Node, Subtree, TextNode } from '../../core/document/node';
import { crossesItself } from '../../core/geometry/crossing-outlines';
import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor, Subpath } from '../../core/geometry/types';

/** A clip in document points. Kept in the graphics states of an importer and compared by identity. */
export interface ClipEntry {
  type: 'clip';
  subpaths: Subpath[];
  evenOdd: boolean;
  /** Clips to letters instead of the subpaths. */
  text?: TextNode;
}

/** Artwork whose brightness masks objects. */
export interface SoftMaskEntry {
  type: 'smask';
  art: Subtree;
  /** Absent means true: everything outside the artwork is hidden. */
  clip?: boolean;
  invert?: boolean;
}

/** An entry of a wrap stack, which lists the outermost first. */
export type WrapEntry = ClipEntry | SoftMaskEntry;

/**
 * Marks a rectangle that represents a gradient without an outline. The gradient is later moved to its
 * clipping path.
 */
export interface ShadingFill {
  shadingFill?: true;
}

const UNPAINTED = { fill: null, stroke: null };

/**
 * Returns the clipping path of an entry, followed by its parts if it is a compound path. Creates new records
 * on each call.
 */
export function maskNodes({ subpaths, evenOdd, text }: ClipEntry): [Node, ...Node[]] {
  if (text) return [{ ...text, id: newId('t') }];
  const outlines = subpaths.map(({ anchors }) => anchors).filter(({ length }) => length > 1);
  // A clip without an outline hides everything.
  if (!outlines.length) return [createPath([makeAnchor(0, 0), makeAnchor(0, 0)], true, UNPAINTED)];
  return filledOutlines(outlines, evenOdd);
}

/** Returns closed outlines as an unpainted path, or as a compound path followed by its parts. */
function filledOutlines(outlines: readonly Anchor[][], evenOdd: boolean): [Node, ...Node[]] {
  const [first, ...others] = outlines.map(anchors => createPath(anchors, true, UNPAINTED));
  // Only compound paths have a fill rule.
  if (!others.length && !(evenOdd && crossesItself(first.anchors))) return [first];
  const parts = [first, ...others];
  const ids = parts.map(({ id }) => id);
  return [createCompound(ids, UNPAINTED, { fillRule: evenOdd ? 'evenodd' : 'nonzero' }), ...parts];
}
