import { sharedBounds } from '../core/bounds/node-bounds';
import { rectsIntersect } from '../core/bounds/rects';
import type { DocumentView } from '../core/document/document-view';
import type { NeededArtwork } from '../core/live/settled-artwork';
import { decodedImage, IMAGE_WAIT, imagesArrived, imagesMissedBy } from '../core/render/decoded-images';
import { ioContext } from './io-context';

export interface NeededPictures extends NeededArtwork {
  /** Timeout for images from the web, in milliseconds. */
  timeout?: number;
}

/**
 * Waits until the images in the given areas (default: all) and the fonts can be drawn. Returns whether all
 * images arrived in time, without waiting for broken ones. Only throws if it is canceled.
 */
export async function preloadImages(
  doc: DocumentView,
  { timeout = IMAGE_WAIT, ...needed }: NeededPictures = {},
): Promise<boolean> {
  const { areas, signal } = needed;
  const missed = imagesMissedBy(() =>
    doc.walk(node => {
      if (node.type !== 'image' || node.hidden) return !node.hidden;
      const bounds = areas && sharedBounds(doc, node, 'visual');
      if (!areas || (bounds && areas.some(area => rectsIntersect(bounds, area))))
        decodedImage(doc, node.asset);
      return true;
    }),
  );
  const inTime = await imagesArrived(missed, timeout);
  await ioContext.app?.textFontsReady?.(doc, needed).catch(() => {});
  signal?.throwIfAborted();
  await document.fonts.ready.catch(() => {});
  return inTime;
}
