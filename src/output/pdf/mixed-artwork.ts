import { paintsOf } from '../../color/plain-paints';
import { walkPrinted } from '../../color/separations/own-inks';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import { colorsOf } from '../../engines/paint/gradient';
import { bakeDocument } from '../../io/baked-document';

/**
 * Whether some spot ink is mixed with other colors into a picture, and so leaves its plate. In files of inks, pictures of what
 * effects make of an object have its own.
 */
export function mixesSpotInks(doc: DocumentView, isInked: boolean): boolean {
  const spots = new Set(spotInks(doc).map(({ id }) => id));
  if (!spots.size) return false;
  let mixes = false;
  try {
    walkPrinted(bakeDocument(doc), (node, inPicture) => {
      // Nobody knows any more which of a mesh's colors were such an ink.
      mixes ||= (node.type as string) === 'mesh';
      mixes ||=
        inPicture &&
        !isInked &&
        paintsOf(node).some(paint =>
          colorsOf(paint).some(({ swatchId }) => !!swatchId && spots.has(swatchId)),
        );
    });
  } catch {
    // Artwork that can't be made is told of when it is written.
  }
  return mixes;
}
