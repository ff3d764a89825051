import { artworkReady } from '../../src/base/artwork-modules';
import { Preferences } from '../../src/core/document/preferences';
import { installFeatures } from '../../src/install';
import { readSvgFileText, svgToDocument } from '../../src/io/svg/reader/open-svg';
import { renderRegion } from '../../src/raster/render-region';
import { startApp } from '../../src/shell/app/start-app';
import { addOfflineFonts } from '../../src/type/fonts/catalog';
import { unlikePixels } from '../fixtures/unlike-pixels';

export interface Comparison {
  /** The share of pixels that look different; nothing without a reference. */
  unlike: number | null;
  warnings: string[];
  /** What the program has drawn, as a data address. */
  picture: string;
}

const ready = (async () => {
  document.body.innerHTML = '<div id="app"></div>';
  await startApp({ prefs: new Preferences(null), install: installFeatures, sdkTimeout: 0 });
  addOfflineFonts();
  await artworkReady();
})();

/** Opens a drawing and compares it with its reference picture; both are data addresses. */
export async function compare(file: string, reference: string | null): Promise<Comparison> {
  await ready;
  const text = await readSvgFileText(await (await fetch(file)).blob());
  const doc = await svgToDocument(text);
  const [{ x, y, w, h }] = doc.artboards;
  const expected = reference === null ? null : await decoded(reference);
  const { width, height } = expected ?? { width: 500, height: 500 };
  const scale = expected ? width / w : Math.min(1, width / w, height / h);
  const drawn = await renderRegion(doc, { x, y, w: width / scale, h: height / scale }, { scale });
  return {
    unlike: expected && unlikePixels(onWhite(drawn, width, height), onWhite(expected, width, height)),
    warnings: doc.importWarnings ?? [],
    picture: drawn.toDataURL(),
  };
}

async function decoded(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  await image.decode();
  return image;
}

function onWhite(picture: CanvasImageSource, width: number, height: number): ImageData {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, width, height);
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, width, height);
}
