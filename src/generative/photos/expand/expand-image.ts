import type { WorkControls } from '../../../base/long-work';
import { UserError } from '../../../base/user-error';
import type { ImageNode, Sides } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { IDENTITY_MATRIX, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { loadImagePixels, naturalImageSize } from '../../../raster/image-pixels';
import type { GenerativeProvider } from '../../service/access';
import { replacePixels } from '../replace-pixels';
import { extendImageOnDevice } from './extend-on-device';
import { generateMargins } from './generate-margins';
import { expandMarginsToPixels, marginsForRect } from './margins';

/** The area to cover: a rectangle on the page, or margins in the image's own units. */
export type WantedArea = { rect: Rect } | { margins: Sides };

export interface ExpandOptions extends WorkControls {
  /** The service that paints the new areas. Without one, the picture is extended on the device. */
  provider?: GenerativeProvider | null;
  prompt?: string;
  /** The label of the undo step. */
  label?: string;
}

const MAX_SIDE = 8192;

/**
 * Extends a placed image beyond its edges without moving the existing picture. Returns false if the image has
 * changed in the meantime.
 */
export async function expandImage(
  { doc }: Pick<Editor, 'doc'>,
  id: string,
  area: WantedArea,
  { provider, prompt = '', label = 'Expand Image', onProgress, signal }: ExpandOptions = {},
): Promise<boolean> {
  const image = doc.get(id) as ImageNode | undefined;
  if (image?.type !== 'image') throw new UserError('Select a placed image.');
  const size = await naturalImageSize(doc, image.asset);
  const margins =
    'rect' in area
      ? marginsForRect(image, size, area.rect)
      : expandMarginsToPixels(image, size, area.margins);
  if (!margins) throw new UserError('The image already covers that area.');
  const { left, right, top, bottom } = margins.pixels;
  const [width, height] = [size.width + left + right, size.height + top + bottom];
  if (width > MAX_SIDE || height > MAX_SIDE)
    throw new UserError(
      `The expanded image would be ${width} x ${height} pixels; the limit is ${MAX_SIDE} on each side. Expand by less.`,
    );
  const pixels = await loadImagePixels(doc, image.asset);
  const controls = { onProgress, signal };
  const expanded = provider
    ? await generateMargins(provider, pixels, margins.pixels, prompt, controls)
    : await extendImageOnDevice(pixels, margins.pixels, controls);
  const { local } = margins;
  return replacePixels(doc, image, expanded, {
    label,
    signal,
    patch: now => ({
      width: now.width + local.left + local.right,
      height: now.height + local.top + local.bottom,
      transform: multiplyMatrix(now.transform ?? IDENTITY_MATRIX, translateMatrix(-local.left, -local.top)),
      // Without a frame, a replacement picture fills the expanded size.
      frame: undefined,
    }),
  });
}
