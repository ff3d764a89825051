import { dataUrlToBytes } from '../../../base/image-bytes';
import type { Asset } from '../../../core/document/node';
import { blackForGray } from '../../../engines/color/icc/black-for-gray';
import { colorConverter } from '../../../engines/paint/color';
import { pixelsToDataUrl } from '../../../raster/image-pixels';

/**
 * Has pictures in shades of gray look as a press prints them: in its files each shade is an amount of black ink. They would
 * otherwise get darker each time that they are opened and written.
 */
export async function showAsBlackInk(ids: Iterable<string>, assets: Map<string, Asset>): Promise<void> {
  if (typeof OffscreenCanvas === 'undefined') return;
  const looks = looksOfBlack();
  for (const id of ids) {
    const asset = assets.get(id);
    const file = asset && dataUrlToBytes(asset.data);
    // A damaged picture stays as it is.
    const image = file && (await createImageBitmap(new Blob([file.bytes])).catch(() => null));
    if (!image) continue;
    const { width, height } = image;
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    context.drawImage(image, 0, 0);
    image.close();
    const pixels = context.getImageData(0, 0, width, height);
    const { data } = pixels;
    for (let i = 0; i < data.length; i++) if (i % 4 < 3) data[i] = looks[data[i]];
    assets.set(id, { ...asset, data: await pixelsToDataUrl(pixels, asset.mime) });
  }
}

/** The gray that looks like black ink, for each shade of its plate from all ink to none. */
function looksOfBlack(): Uint8Array {
  const plate = blackForGray(colorConverter.toRgb);
  let gray = 0;
  return Uint8Array.from({ length: 256 }, (_, shade) => {
    while (gray < 255 && Math.abs(plate[gray + 1] - shade) <= Math.abs(plate[gray] - shade)) gray++;
    return gray;
  });
}
