import type { Point, Subpath } from '../../../core/geometry/types';
import type { TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import type { TextOutlines } from '../../text-outlines';
import { outlinesOf } from './areas';
import { type ClippedNodes, clipLetters } from './clipped-view';
import { uncoverLetters } from './covered-parts';

/** Letters that are painted alike, and what they cover together. */
export interface JoinedLetters extends TextOutlineGroup {
  filled?: Subpath[];
  /** What a mask leaves of their edges. */
  lines?: Point[][];
  /** What is left of wide lines around them, where masks or other letters take a part. */
  lineArea?: Subpath[];
  /** What is seen of their fills, where they are half-transparent. */
  uncovered?: Subpath[];
}

export type JoinedTexts = ReadonlyMap<string, readonly JoinedLetters[]>;

/**
 * Letters of scripts run into each other: what is painted alike is one shape, without holes or cuts where they meet. Masks cut
 * it like any other.
 */
export async function joinLetters(texts: TextOutlines, clipped?: ClippedNodes): Promise<JoinedTexts> {
  const joined = new Map<string, readonly JoinedLetters[]>();
  // From the uppermost: what its letters cover is taken from those below.
  for (const [id, groups] of [...texts].toReversed()) {
    const { text: region, clearText } = clipped?.get(id) ?? {};
    const letters = groups.map(async (group): Promise<JoinedLetters> => {
      const filled = await outlinesOf(GeomOp.UNITE, [{ subpaths: group.subpaths, filled: true }]);
      return { ...group, ...(region ? await clipLetters(region, filled, group) : { filled }) };
    });
    const whole = await Promise.all(letters);
    // What is too intricate for that shows through.
    const seen = clearText && (await uncoverLetters(clearText, whole).catch(() => null));
    joined.set(id, seen || whole);
  }
  return joined;
}
