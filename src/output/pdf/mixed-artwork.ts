import { paintsOf } from '../../color/plain-paints';
import { walkPrinted } from '../../color/separations/own-inks';
import { isSpotIn } from '../../color/separations/plate-paints';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { actOf } from '../../core/render/effect-table';
import { activeRasterEffects } from '../../core/render/raster-effects';
import { colorsOf } from '../../engines/paint/gradient';
import { bakeDocument } from '../../io/baked-document';

/**
 * Whether some spot ink is mixed with other colors into a picture, and so leaves its plate. In files of inks, pictures of what
 * effects make of an object have its own.
 */
export function mixesSpotInks(doc: DocumentView, isInked: boolean): boolean {
  if (!spotInks(doc).length) return false;
  const isSpot = isSpotIn(doc);
  let mixes = false;
  const visit = (node: Node, inPicture: boolean) => {
    // Nobody knows any more which of a mesh's colors were such an ink.
    mixes ||= (node.type as string) === 'mesh';
    mixes ||= inPicture && !isInked && paintsOf(node).some(paint => colorsOf(paint).some(isSpot));
  };
  try {
    walkPrinted(bakeDocument(doc), visit, { isPicture });
  } catch {
    // Artwork that can't be made is told of when it is written.
  }
  return mixes;
}

/** Whether a file without plates shows a picture in the place of an object, and not only of shadows or how it fades. */
function isPicture(node: Node): boolean {
  const acts = new Set(activeRasterEffects(node)?.map(actOf));
  acts.delete('casts');
  return acts.size > 1 || acts.has('blurs') || acts.has('repaints');
}
