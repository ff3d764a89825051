import { dataUrlToBytes } from '../../../base/image-bytes';
import type { Asset } from '../../../core/document/node';
import { blackForGray } from '../../../engines/color/icc/black-for-gray';
import { colorConverter } from '../../../engines/paint/color';
import { pixelsToDataUrl } from '../../../raster/image-pixels';

/**
 * Changes grayscale pictures to look like black ink, which prints them. Otherwise they would get darker each
 * time a file is opened and saved.
 */
export async function showAsBlackInk(ids: Iterable<string>, assets: Map<string, Asset>): Promise<void> {
  if (typeof OffscreenCanvas === 'undefined') return;
  const looks = looksOfBlack();
  for (const id of ids) {
    const asset = assets.get(id);
    const file = asset && dataUrlToBytes(asset.data);
    // A damaged picture stays unchanged.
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

/** Maps each value of the black plate, from full ink to none, to the gray that looks the same. */
function looksOfBlack(): Uint8Array {
  const plate = blackForGray(colorConverter.toRgb);
  let gray = 0;
  return Uint8Array.from({ length: 256 }, (_, shade) => {
    while (gray < 255 && Math.abs(plate[gray + 1] - shade) <= Math.abs(plate[gray] - shade)) gray++;
    return gray;
  });
}
