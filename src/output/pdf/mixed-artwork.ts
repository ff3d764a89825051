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
 * Whether a spot ink is rasterized together with other colors and so loses its plate. In CMYK files, images
 * of effects keep their spot inks.
 */
export function mixesSpotInks(doc: DocumentView, isInked: boolean): boolean {
  if (!spotInks(doc).length) return false;
  const isSpot = isSpotIn(doc);
  let mixes = false;
  const visit = (node: Node, inPicture: boolean) => {
    // Meshes don't record which of their colors were spot inks.
    mixes ||= (node.type as string) === 'mesh';
    mixes ||= inPicture && !isInked && paintsOf(node).some(paint => colorsOf(paint).some(isSpot));
  };
  try {
    walkPrinted(bakeDocument(doc), visit, { isPicture });
  } catch {
    // Errors in the artwork are reported when it is written.
  }
  return mixes;
}

/** Whether an RGB file shows an object as an image. Shadows and fades alone don't count. */
function isPicture(node: Node): boolean {
  const acts = new Set(activeRasterEffects(node)?.map(actOf));
  acts.delete('casts');
  return acts.size > 1 || acts.has('blurs') || acts.has('repaints');
}
