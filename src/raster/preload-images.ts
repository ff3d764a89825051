import { settleWithin } from '../base/settle-within';
import { sharedBounds } from '../core/bounds/node-bounds';
import { rectsIntersect } from '../core/bounds/rects';
import type { DocumentView } from '../core/document/document-view';
import type { Rect } from '../core/geometry/types';
import { decodedImage, imagesMissedBy } from '../core/render/decoded-images';
import { ioContext } from './io-context';

/** How long output waits for pictures, in milliseconds. */
export const IMAGE_WAIT = 8000;

/**
 * Resolves when the pictures within a rectangle (absent: all) and the fonts of all texts can be drawn. Never fails, and
 * answers whether every picture came in time; one that can't be decoded isn't waited for.
 */
export async function preloadImages(
  doc: DocumentView,
  rect?: Rect | null,
  timeout = IMAGE_WAIT,
): Promise<boolean> {
  const { loading } = imagesMissedBy(() =>
    doc.walk(node => {
      if (node.type !== 'image' || node.hidden) return !node.hidden;
      const bounds = rect && sharedBounds(doc, node, 'visual');
      if (!rect || (bounds && rectsIntersect(bounds, rect))) decodedImage(doc, node.asset);
      return true;
    }),
  );
  const inTime = await settleWithin(loading, timeout);
  await ioContext.app?.textFontsReady?.(doc).catch(() => {});
  await document.fonts.ready.catch(() => {});
  return inTime;
}
