import type { DocumentView } from '../../../core/document/document-view';
import type { Point, Subpath } from '../../../core/geometry/types';
import { outlineStyle, type TextOutlineGroup } from '../../../core/text/outlines-by-paint';
import { GeomOp } from '../../../engines/geometry/geometry-codec';
import type { TextOutlines } from '../../text-outlines';
import { outlinesOf, wideLetterLines } from './areas';
import { type ClippedArtwork, type ClipRegion, cutTo } from './clip-artwork';
import { clipPolylineInside } from './cut-lines';
import { polylineOf } from './flat-lines';

/** Letters with the same paint, and the area that they cover together. */
export interface JoinedLetters extends TextOutlineGroup {
  filled?: Subpath[];
  /** The visible edges, if a mask has cut them. */
  lines?: Point[][];
  /** The area of their stroke, if that is wider than any lineweight. */
  lineArea?: Subpath[];
}

export type JoinedTexts = ReadonlyMap<string, readonly JoinedLetters[]>;

/**
 * Unites overlapping letters with the same paint, as in script fonts, to avoid holes and cuts where they
 * meet. Also applies clipping masks.
 */
export async function joinLetters(
  view: DocumentView,
  texts: TextOutlines,
  clipped?: ClippedArtwork,
): Promise<JoinedTexts> {
  const joined = new Map<string, readonly JoinedLetters[]>();
  for (const [id, groups] of texts) {
    const text = view.get(id);
    // Letters in opacity masks aren't visible themselves.
    if (text?.type !== 'text') continue;
    const region = clipped?.texts.get(id);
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

/** Cuts letters at a mask: their area, their edges, and wide strokes around them. */
async function clipLetters(region: ClipRegion, letters: JoinedLetters): Promise<JoinedLetters> {
  const { subpaths, filled = subpaths, lineArea } = letters;
  const area = await cutTo(region, filled);
  const edges = subpaths.map(({ anchors, closed }) => polylineOf(anchors, closed));
  return {
    ...letters,
    subpaths: area,
    filled: area,
    lineArea: lineArea && (await cutTo(region, lineArea)),
    lines: edges.flatMap(line => clipPolylineInside(line, region.polygons)),
  };
}
