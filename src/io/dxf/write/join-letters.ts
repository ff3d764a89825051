import type { Point, Subpath } from '../../../core/geometry/types';
import type { TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import type { TextOutlines } from '../../text-outlines';
import { outlinesOf } from './areas';
import { type ClippedNodes, clipLetters } from './clipped-view';

/** Letters that are painted alike, and what they cover together. */
export interface JoinedLetters extends TextOutlineGroup {
  filled?: Subpath[];
  /** What a mask leaves of their edges. */
  lines?: Point[][];
  /** What a mask leaves of wide lines around them. */
  lineArea?: Subpath[];
}

export type JoinedTexts = ReadonlyMap<string, readonly JoinedLetters[]>;

/**
 * Letters of scripts run into each other: what is painted alike is one shape, without holes or cuts where they meet. Masks cut
 * it like any other.
 */
export async function joinLetters(texts: TextOutlines, clipped?: ClippedNodes): Promise<JoinedTexts> {
  const joined = new Map<string, readonly JoinedLetters[]>();
  for (const [id, groups] of texts) {
    const region = clipped?.get(id)?.text;
    const letters = groups.map(async (group): Promise<JoinedLetters> => {
      const filled = await outlinesOf(GeomOp.UNITE, [{ subpaths: group.subpaths, filled: true }]);
      return { ...group, ...(region ? await clipLetters(region, filled, group) : { filled }) };
    });
    joined.set(id, await Promise.all(letters));
  }
  return joined;
}
