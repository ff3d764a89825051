import { paintsOf } from '../../color/plain-paints';
import { walkPrinted } from '../../color/separations/own-inks';
import { isSpotIn } from '../../color/separations/plate-paints';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { actOf } from '../../core/render/effect-table';
import { activeRasterEffects } from '../../core/render/raster-effects';
import { colorsOf } from '../../engines/paint/gradient';
import { bakeDocument, unbaked } from '../../io/baked-document';
import { threeDSourceItems } from '../../live/threed/source-items';
import { findThreeDEffect } from '../../live/threed/threed-effect';
import { isUnlit } from '../../live/threed/threed-presets';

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

/** Returns the names of the spot inks that lighting on 3D objects turns into other colors. */
export function litSpotInks(doc: DocumentView): string[] {
  const inks = spotInks(doc);
  if (!inks.length) return [];
  const lit = new Set<string | undefined>();
  const baked = bakeDocument(doc);
  const visit = (node: Node) => {
    const source = unbaked(node);
    const effect = findThreeDEffect(source);
    if (!effect || effect.color || isUnlit(effect.material)) return;
    // Rotated gradients keep their colors.
    for (const { paint } of threeDSourceItems(baked, source).items)
      if (effect.kind !== 'rotate' || paint.type === 'solid')
        for (const { swatchId } of colorsOf(paint)) lit.add(swatchId);
  };
  try {
    walkPrinted(baked, visit);
  } catch {
    // Errors in the artwork are reported when it is written.
  }
  return inks.flatMap(({ id, name }) => (lit.has(id) ? name : []));
}

/** Whether an RGB file shows an object as an image. Shadows and fades alone don't count. */
function isPicture(node: Node): boolean {
  const acts = new Set(activeRasterEffects(node)?.map(actOf));
  acts.delete('casts');
  return acts.size > 1 || acts.has('blurs') || acts.has('repaints');
}
