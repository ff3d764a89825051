/*
 * Opens a drawing with the program's own readers, renders one region of it and measures how many
 * pixels differ from a reference picture. Each call to compare first waits for one shared start of
 * the program, then picks an opener by the MIME type of the file; all openers end in the same kind
 * of document. The rendered region and the reference both pass through onWhite, which gives them
 * equal size and an opaque ground before their pixels are counted.
 */
import { artworkReady } from '../../src/base/artwork-modules';
import { Preferences } from '../../src/core/document/preferences';
import type { Rect } from '../../src/core/geometry/types';
import { PdfDocument } from '../../src/engines/pdf/objects/pdf-document';
import { addOfflineFonts, fontList } from '../../src/engines/type/fonts/catalog';
import type { ImportedDocument } from '../../src/files/imported-document';
import { installFeatures } from '../../src/install';
import { documentFromImport } from '../../src/io/import-document';
import { readSvgFileText, svgToDocument } from '../../src/io/svg/reader/open-svg';
import { renderRegion } from '../../src/raster/render-region';
import { startApp } from '../../src/shell/app/start-app';
import { unlikePixels } from '../fixtures/unlike-pixels';

export interface Comparison {
  /** The share of pixels that look different; nothing without a reference. */
  unlike: number | null;
  /** The same after both pictures were blurred, which forgives lines that lie a pixel beside. */
  blurred: number | null;
  warnings: string[];
  /** What the program has drawn, as a data address. */
  picture: string;
}

/**
 * Runs once, when the module loads. All calls of compare await this same promise, so the offline
 * fonts are in place before openPdf or openEps asks fontList for families, and a failed start
 * rejects each comparison.
 */
const ready = (async () => {
  document.body.innerHTML = '<div id="app"></div>';
  await startApp({ prefs: new Preferences(null), install: installFeatures, sdkTimeout: 0 });
  addOfflineFonts();
  await artworkReady();
})();

export interface CompareOptions {
  password?: string;
  /** How text of PDF files is read. */
  textMode?: 'auto' | 'outlines' | 'text';
  /** What the reference picture shows, where that isn't the artboard. */
  page?: Rect;
}

const BLUR = 1.5;

/** Opens a drawing and compares its first page with its reference picture; both are data addresses. */
export async function compare(
  file: string,
  reference: string | null,
  options: CompareOptions = {},
): Promise<Comparison> {
  await ready;
  const blob = await (await fetch(file)).blob();
  // Any type besides these two falls through to openSvg.
  const open = { 'application/pdf': openPdf, 'application/postscript': openEps }[blob.type] ?? openSvg;
  const doc = await open(blob, options);
  const [{ x, y, w, h }] = options.page ? [options.page] : doc.artboards;
  const expected = reference === null ? null : await decoded(reference);
  const { width, height } = expected ?? { width: 500, height: 500 };
  // With a reference, its width sets the scale: 800 pixels for a page 400 wide give 2, and the
  // region's height becomes the reference's height / 2, so both pictures match in size even if the
  // page has other proportions. Without one, the page is shrunk to fit 500 by 500 but not
  // enlarged: 1000 by 250 gives 0.5.
  const scale = expected ? width / w : Math.min(1, width / w, height / h);
  const drawn = await renderRegion(doc, { x, y, w: width / scale, h: height / scale }, { scale });
  const unlike = (blur = 0) =>
    expected && unlikePixels(onWhite(drawn, width, height, blur), onWhite(expected, width, height, blur));
  return {
    unlike: unlike(),
    blurred: unlike(BLUR),
    warnings: doc.importWarnings ?? [],
    picture: drawn.toDataURL(),
  };
}

async function openSvg(blob: Blob): Promise<ImportedDocument> {
  return svgToDocument(await readSvgFileText(blob));
}

async function openPdf(blob: Blob, { password, textMode }: CompareOptions): Promise<ImportedDocument> {
  const { importPdfPages } = await import('../../src/io/pdf/read/import-pages');
  const source = new PdfDocument(new Uint8Array(await blob.arrayBuffer()), { password });
  const families = fontList().map(({ family }) => family);
  return importPdfPages(source, { pages: [0], box: 'crop', textMode, families });
}

async function openEps(blob: Blob): Promise<ImportedDocument> {
  const { importEps } = await import('../../src/io/postscript/import-eps');
  const bytes = new Uint8Array(await blob.arrayBuffer());
  return documentFromImport(await importEps(bytes, { families: fontList().map(({ family }) => family) }));
}

/**
 * Waits for decode because an image has no width or height before it is loaded, and compare
 * derives the scale from them.
 */
async function decoded(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  await image.decode();
  return image;
}

function onWhite(picture: CanvasImageSource, width: number, height: number, blur: number): ImageData {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, width, height);
  // Set after the white ground is filled, so that only the picture is blurred and the ground stays
  // opaque up to the edges.
  if (blur) context.filter = `blur(${blur}px)`;
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, width, height);
}
