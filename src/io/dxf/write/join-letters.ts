import type { DocumentView } from '../../../core/document/document-view';
import type { Point, Subpath } from '../../../core/geometry/types';
import { outlineStyle, type TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import type { TextOutlines } from '../../text-outlines';
import { outlinesOf, wideLetterLines } from './areas';
import { type ClippedNodes, type ClipRegion, cutTo } from './clipped-view';
import { clipPolylineInside } from './cut-lines';
import { polylineOf } from './flat-lines';

/** Letters that are painted alike, and what they cover together. */
export interface JoinedLetters extends TextOutlineGroup {
  filled?: Subpath[];
  /** What a mask leaves of their edges. */
  lines?: Point[][];
  /** What the line around them covers, where it is wider than any that drawings know. */
  lineArea?: Subpath[];
}

export type JoinedTexts = ReadonlyMap<string, readonly JoinedLetters[]>;

/**
 * Letters of scripts run into each other: what is painted alike is one shape, without holes or cuts where they meet. Masks cut
 * it like any other.
 */
export async function joinLetters(
  view: DocumentView,
  texts: TextOutlines,
  clipped?: ClippedNodes,
): Promise<JoinedTexts> {
  const joined = new Map<string, readonly JoinedLetters[]>();
  for (const [id, groups] of texts) {
    const text = view.get(id);
    // Letters of opacity masks only say what is seen of others.
    if (text?.type !== 'text') continue;
    const region = clipped?.get(id)?.mask;
    const letters = groups.map(async (group): Promise<JoinedLetters> => {
      const { subpaths, stretch } = group;
      const filled = await outlinesOf(GeomOp.UNITE, [{ subpaths, filled: true }]);
      const lineArea = await wideLetterLines(outlineStyle(text, group), subpaths, stretch);
      const whole = { ...group, filled, lineArea };
      return region ? clipLetters(region, whole) : whole;
    });
    joined.set(id, await Promise.all(letters));
  }
  return joined;
}

/** What a mask leaves of letters: of their area, of their edges, and of wide lines along these. */
async function clipLetters(region: ClipRegion, letters: JoinedLetters): Promise<JoinedLetters> {
  const { subpaths, filled = subpaths, lineArea } = letters;
  const area = await cutTo(region, filled);
  const edges = subpaths.map(({ anchors, closed }) => polylineOf(anchors, closed));
  return {
    ...letters,
    ...{ subpaths: area, filled: area },
    lineArea: lineArea && (await cutTo(region, lineArea)),
    lines: edges.flatMap(line => clipPolylineInside(line, region.polygons)),
  };
}
