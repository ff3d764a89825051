/*
 * Runs the surface search for the selected mockup and stores the result as its new quad. The photo
 * is loaded at a reduced size and searched in pixel coordinates, starting under the middle of the
 * artwork, and one matrix carries the corners back to the page. Loading is asynchronous, so the
 * nodes are looked up again after the last await.
 */
import { UserError } from '../../../base/user-error';
import { geometricBounds } from '../../../core/bounds/node-bounds';
import { rectCorners } from '../../../core/bounds/rects';
import type { ImageNode } from '../../../core/document/node';
import {
  applyMatrix,
  IDENTITY_MATRIX,
  invertMatrix,
  multiplyMatrix,
  scaleMatrix,
} from '../../../core/geometry/matrix';
import { transactionsEnded } from '../../../editing/operations/results';
import { loadImagePixels, naturalImageSize } from '../../../raster/image-pixels';
import type { App } from '../../../shell/app/app';
import { setMockupQuad } from '../mockup-operations';
import { mockupParts, mockupQuad, singleSelectedMockup } from '../mockup-records';
import { centroid, orderQuadCorners, type Quad } from '../quad';
import { detectSurfaceQuad, SURFACE_MAX_SIDE } from './detect-surface-quad';

/**
 * Finds the flat surface of the photo under the artwork of the selected mockup, and places the artwork on it.
 * Returns null if the photo has changed in the meantime.
 */
export async function detectSurface(app: App): Promise<Quad | null> {
  const mockup = singleSelectedMockup(app.editor);
  if (!mockup) throw new UserError('Select a mockup.');
  const { doc } = app.editor!;
  const { photo } = mockupParts(doc, mockup);
  if (!photo) throw new UserError('This mockup has no photo.');
  const natural = await naturalImageSize(doc, photo.asset);
  // The same limit as in `detectSurfaceQuad`: a photo of 4000 by 3000 is requested as 320 by 240,
  // which needs no further reduction there.
  const scale = Math.min(1, SURFACE_MAX_SIDE / Math.max(natural.width, natural.height));
  const pixels = await loadImagePixels(doc, photo.asset, {
    width: Math.max(1, Math.round(natural.width * scale)),
    height: Math.max(1, Math.round(natural.height * scale)),
  });
  await transactionsEnded(doc);
  const now = doc.get(photo.id) as ImageNode | undefined;
  const current = doc.get(mockup.id);
  // A photo that was only moved or scaled is still fine, because the matrix below uses its current
  // transform.
  if (!current || now?.parent !== mockup.id || now.asset !== photo.asset) return null;
  // Scales pixels to the size of the image node first, then applies the node's transform. Each
  // axis has its own factor, since the pixel sizes are rounded separately.
  const toPage = multiplyMatrix(
    now.transform ?? IDENTITY_MATRIX,
    scaleMatrix(now.width / pixels.width, now.height / pixels.height),
  );
  // Without a quad, the search starts at the middle of the photo's bounds.
  const { x, y } = centroid(mockupQuad(doc, current) ?? rectCorners(geometricBounds(doc, now)!));
  const start = applyMatrix(invertMatrix(toPage), x, y);
  const surface = detectSurfaceQuad(pixels, start.x, start.y);
  if (!surface)
    throw new UserError(
      'No clear flat surface was found under the art. Place the corners by hand, or move the art over the surface and try again.',
    );
  // The corners are sorted by their positions on the page, so that the artwork is upright even if the photo
  // is rotated.
  const quad = orderQuadCorners(surface.corners.map(corner => applyMatrix(toPage, corner.x, corner.y)));
  doc.transact('Detect Surface', () => {
    // Throwing here also skips the success message below.
    if (!setMockupQuad(doc, mockup.id, quad)) throw new UserError('The detected surface could not be used.');
  });
  app.notify('The art now sits on the detected surface.', { polite: true });
  return quad;
}
