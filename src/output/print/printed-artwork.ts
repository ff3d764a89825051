import { lightDocument, litDocument } from '../../color/separations/plate-document';
import { inflateRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import { shownLayers } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { artworkDrawable } from '../../core/live/settled-artwork';
import { paperMatters } from '../../core/render/paper-matters';
import { mixLight } from '../../engines/color/icc/mix-light';
import type { PrintSettings } from '../../io/print/print-settings';
import { bakeForSvg, svgDocument } from '../../io/svg/writer/svg-document';
import { SVG_MARGIN } from '../../io/svg/writer/svg-writer';
import { outlineTexts } from '../../io/text-outlines';
import { picturePieces } from '../../raster/picture-pieces';
import { preloadImages } from '../../raster/preload-images';
import { renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { svgElement } from '../../shell/ui/svg-element';
import { printLayersView } from './document-views';
import {
  type PrintPlate,
  plateToGray,
  plateTransform,
  plateView,
  pressProof,
  printedView,
  printNeedsRaster,
  printRasterPpi,
  proofPixels,
  showsOverprints,
} from './print-plates';
import { parseSafely } from './safe-markup';

/** Draws parts of a document for the pages that the browser prints: as shapes where that is possible. */
export class PrintedArtwork {
  /** Addresses of pictures, to be released after printing. */
  readonly urls: string[] = [];
  private readonly app: App;
  private readonly doc: DocumentView;
  private readonly settings: PrintSettings;
  /** What is printed otherwise than was asked for, as sentences for the user. */
  readonly warnings = new Set<string>();
  /** What the process plates of a sheet have in common: the colours that are converted. */
  private readonly shared = new Map<PictureKind, SharedPicture>();

  constructor(app: App, doc: DocumentView, settings: PrintSettings) {
    this.app = app;
    this.doc = doc;
    this.settings = settings;
  }

  /** A part of the document, `scale` times as large; null for a picture that can't be made. */
  draw(rect: Rect, scale: number, plate: PrintPlate, idPrefix: string): Promise<SVGElement | null> {
    return printNeedsRaster(this.settings)
      ? this.drawPicture(rect, scale, plate)
      : this.drawShapes(rect, scale, idPrefix);
  }

  private async drawShapes(rect: Rect, scale: number, idPrefix: string): Promise<SVGElement> {
    const view = await this.readyShapes(rect);
    const { textOutlines } = this.app;
    const onWarning = (sentence: string) => void this.warnings.add(sentence);
    const outlines =
      this.settings.textMode === 'outlines' && textOutlines
        ? await outlineTexts(view, textOutlines, {
            ...{ ids: shownLayers(view), areas: [rect] },
            onFailure: onWarning,
          })
        : null;
    const svg = svgDocument(view, {
      ...{ rect, outlines, idPrefix, onWarning, precision: 3 },
      ...{ minify: true, responsive: true, writeIds: false, isPart: true },
      textMode: outlines ? 'outlines' : 'text',
    });
    const drawing = parseSafely(svg);
    const size = { width: rect.w * scale, height: rect.h * scale, preserveAspectRatio: 'none' };
    for (const [name, value] of Object.entries(size)) drawing.setAttribute(name, String(value));
    drawing.style.overflow = 'hidden';
    sharpenPatterns(drawing);
    // What blends needs the paper beneath it, which browsers don't count.
    if (paperMatters(view))
      drawing.prepend(svgElement('rect', { width: rect.w, height: rect.h, fill: '#ffffff' }));
    return drawing;
  }

  /** Without live objects, whose texts can't be outlined before they are made. */
  private async readyShapes(rect: Rect): Promise<DocumentView> {
    const view = printLayersView(this.doc, this.settings.layers);
    const areas = [inflateRect(rect, SVG_MARGIN)];
    await preloadImages(view, { areas });
    await artworkDrawable(view, shownLayers(view), { areas });
    return bakeForSvg(view, { areas });
  }

  private async drawPicture(rect: Rect, scale: number, plate: PrintPlate): Promise<SVGElement | null> {
    const pixels = (printRasterPpi(this.app, this.settings) * scale) / 72;
    const images: SVGElement[] = [];
    for (const piece of picturePieces(rect, pixels)) {
      const image = await this.pictureOf(piece, scale, plate, pixels);
      image?.setAttribute('x', String((piece.x - rect.x) * scale));
      image?.setAttribute('y', String((piece.y - rect.y) * scale));
      if (image) images.push(image);
    }
    return images.length
      ? svgElement('svg', { width: rect.w * scale, height: rect.h * scale }, ...images)
      : null;
  }

  private async pictureOf(
    rect: Rect,
    scale: number,
    plate: PrintPlate,
    pixels: number,
  ): Promise<SVGElement | null> {
    const canvas = await this.composite(plateView(this.app, this.doc, this.settings, plate), rect, pixels);
    if (this.settings.mode === 'separations') await this.addLight(canvas, rect, pixels, plate);
    const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'));
    if (!blob) return null;
    const href = URL.createObjectURL(blob);
    this.urls.push(href);
    // Whole pixels are rarely as large as the rectangle.
    const width = (canvas.width / pixels) * scale;
    const height = (canvas.height / pixels) * scale;
    return svgElement('image', { href, width, height, preserveAspectRatio: 'none' });
  }

  /** All inks together, as the press makes them that is simulated. */
  private async composite(view: DocumentView, rect: Rect, scale: number): Promise<HTMLCanvasElement> {
    const canvas = await this.render(view, rect, scale);
    const proof = pressProof(this.app, this.doc, this.settings);
    if (!proof) return canvas;
    await proof.prepare();
    const context = canvas.getContext('2d')!;
    const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
    proofPixels(pixels.data, proof);
    context.putImageData(pixels, 0, 0);
    return canvas;
  }

  private render(
    view: DocumentView,
    rect: Rect,
    scale: number,
    overprint = showsOverprints(this.settings),
  ): Promise<HTMLCanvasElement> {
    const addsWhite = this.settings.mode === 'separations';
    return renderRegion(view, rect, { scale, overprint, addsWhite, background: '#ffffff' });
  }

  /** A picture that the next plates need, too. Only the last of each kind is kept, since they can be large. */
  private async sharedPicture(
    kind: PictureKind,
    view: DocumentView,
    rect: Rect,
    scale: number,
  ): Promise<HTMLCanvasElement> {
    const key = JSON.stringify(rect);
    const known = this.shared.get(kind);
    if (known?.view === view && known.key === key) return known.canvas;
    this.shared.delete(kind);
    // The whole artwork is converted as it looks, with inks that mix; single plates know themselves what overprints.
    const canvas = await this.render(view, rect, scale, kind === 'whole');
    this.shared.set(kind, { key, view, canvas });
    return canvas;
  }

  /** Where something is mixed as light, all is converted to process inks, and spot inks leave room for these. */
  private async addLight(
    canvas: HTMLCanvasElement,
    rect: Rect,
    scale: number,
    plate: PrintPlate,
  ): Promise<void> {
    const { app, doc, settings } = this;
    const view = printedView(doc, settings);
    const light = lightDocument(view, plate.id);
    const transform = light && plateTransform(app, doc, settings);
    if (!transform) return;
    const { width, height } = canvas;
    const read = (picture: HTMLCanvasElement) => picture.getContext('2d')!.getImageData(0, 0, width, height);
    const where = read(await this.sharedPicture('light', light, rect, scale)).data;
    const converted = plate.spot
      ? new Uint8ClampedArray(where.length).fill(255)
      : read(await this.sharedPicture('whole', litDocument(view), rect, scale)).data;
    if (!plate.spot) plateToGray(converted, transform, plate);
    const pixels = read(canvas);
    mixLight(pixels.data, converted, where);
    canvas.getContext('2d')!.putImageData(pixels, 0, 0);
  }
}

/** Chromium prints what is painted with a pattern in coarse blocks, unless a filter has it drawn for the printer. */
function sharpenPatterns(drawing: SVGSVGElement): void {
  const patterns = new Set(Array.from(drawing.querySelectorAll('pattern'), ({ id }) => `url(#${id})`));
  if (!patterns.size) return;
  for (const element of drawing.querySelectorAll<SVGElement>('[fill^="url("], [stroke^="url("]')) {
    const paints = ['fill', 'stroke'].map(name => element.getAttribute(name) ?? '');
    if (!paints.some(paint => patterns.has(paint))) continue;
    // Parts of a text have no filters of their own.
    const whole = element.closest<SVGElement>(':not(tspan)');
    if (whole && !whole.hasAttribute('filter')) whole.style.filter = 'brightness(1)';
  }
}

/** `whole` is the artwork as it is, and `light` says where that counts. */
type PictureKind = 'whole' | 'light';

interface SharedPicture {
  key: string;
  view: DocumentView;
  canvas: HTMLCanvasElement;
}
