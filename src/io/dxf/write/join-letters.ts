import type { Subpath } from '../../../core/geometry/types';
import type { TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import type { TextOutlines } from '../../text-outlines';
import { outlinesOf } from './clipped-view';

/** Letters that are painted alike, and what they cover together. */
interface JoinedLetters extends TextOutlineGroup {
  filled?: Subpath[];
}

export type JoinedTexts = ReadonlyMap<string, readonly JoinedLetters[]>;

/** Letters of scripts run into each other: what is painted alike is one shape, without holes or cuts where they meet. */
export async function joinLetters(texts: TextOutlines): Promise<JoinedTexts> {
  const joined = new Map<string, readonly JoinedLetters[]>();
  for (const [id, groups] of texts) {
    const shapes = groups.map(({ subpaths }) => outlinesOf(GeomOp.UNITE, [{ subpaths, filled: true }]));
    const filled = await Promise.all(shapes);
    joined.set(
      id,
      groups.map((group, i) => ({ ...group, filled: filled[i] })),
    );
  }
  return joined;
}
