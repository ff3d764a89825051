import type { DocumentView } from '../../core/document/document-view';
import { shownLayers } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { artworkDrawable, artworkSettled } from '../../core/live/settled-artwork';
import { paperMatters } from '../../core/render/paper-matters';
import type { PrintSettings } from '../../io/print/print-settings';
import { bakeForSvg, svgDocument } from '../../io/svg/writer/svg-document';
import { textOutlinesForIds } from '../../io/text-outlines';
import { picturePieces } from '../../raster/picture-pieces';
import { preloadImages } from '../../raster/preload-images';
import { type ArtworkOnGround, renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { svgElement } from '../../shell/ui/svg-element';
import { printLayersView } from './document-views';
import {
  type PrintPlate,
  plateView,
  pressProof,
  printedView,
  printNeedsRaster,
  printRasterPpi,
  proofPixels,
  showsOverprints,
} from './print-plates';
import { parseSafely } from './safe-markup';

/** Draws regions of a document for printing, as vector shapes if possible. */
export class PrintedArtwork {
  /** Object URLs of images, which must be revoked after printing. */
  readonly urls: string[] = [];
  private readonly app: App;
  private readonly doc: DocumentView;
  private readonly settings: PrintSettings;
  /** Warnings for the user about differences between the settings and the printed result. */
  readonly warnings = new Set<string>();

  /** Shared by all plates. */
  private artwork: ArtworkOnGround | null = null;

  constructor(app: App, doc: DocumentView, settings: PrintSettings) {
    this.app = app;
    this.doc = doc;
    this.settings = settings;
  }

  /** Draws a region of the document at the given scale. Returns null for an image that can't be created. */
  draw(rect: Rect, scale: number, plate: PrintPlate, idPrefix: string): Promise<SVGElement | null> {
    return printNeedsRaster(this.settings)
      ? this.drawPicture(rect, scale, plate)
      : this.drawShapes(rect, scale, idPrefix);
  }

  private async drawShapes(rect: Rect, scale: number, idPrefix: string): Promise<SVGElement> {
    const view = await this.readyShapes(rect);
    const onWarning = (sentence: string) => void this.warnings.add(sentence);
    const outlines =
      this.settings.textMode === 'outlines'
        ? await textOutlinesForIds(this.app, view, {
            ids: shownLayers(view),
            areas: [rect],
            onFailure: onWarning,
          })
        : null;
    const svg = svgDocument(view, {
      rect,
      outlines,
      idPrefix,
      onWarning,
      precision: 3,
      minify: true,
      responsive: true,
      writeIds: false,
      isPart: true,
      textMode: outlines ? 'outlines' : 'text',
    });
    const drawing = parseSafely(svg);
    const size = { width: rect.w * scale, height: rect.h * scale, preserveAspectRatio: 'none' };
    for (const [name, value] of Object.entries(size)) drawing.setAttribute(name, String(value));
    drawing.style.overflow = 'hidden';
    sharpenPatterns(drawing);
    // Blend modes need white paper below the artwork, but browsers blend with a transparent background.
    if (paperMatters(view))
      drawing.prepend(svgElement('rect', { width: rect.w, height: rect.h, fill: '#ffffff' }));
    return drawing;
  }

  /** Returns the document with live objects expanded, since their texts can only be outlined afterwards. */
  private async readyShapes(rect: Rect): Promise<DocumentView> {
    const view = printLayersView(this.doc, this.settings.layers);
    const areas = [rect];
    await preloadImages(view, { areas });
    await artworkDrawable(view, shownLayers(view), { areas });
    return bakeForSvg(view, { areas });
  }

  private async drawPicture(rect: Rect, scale: number, plate: PrintPlate): Promise<SVGElement | null> {
    const pixels = (printRasterPpi(this.app, this.settings) * scale) / 72;
    const images: SVGElement[] = [];
    for (const piece of picturePieces(rect, pixels)) {
      const image = await this.plateRaster(piece, scale, plate, pixels);
      image?.setAttribute('x', String((piece.x - rect.x) * scale));
      image?.setAttribute('y', String((piece.y - rect.y) * scale));
      if (image) images.push(image);
    }
    return images.length
      ? svgElement('svg', { width: rect.w * scale, height: rect.h * scale }, ...images)
      : null;
  }

  private async plateRaster(
    rect: Rect,
    scale: number,
    plate: PrintPlate,
    pixels: number,
  ): Promise<SVGElement | null> {
    const { doc, ids } = this.allInks();
    // Plates are made from the artwork as it is at that moment.
    await artworkSettled(doc, ids, { areas: [rect] });
    const canvas = await this.composite(plateView(this.app, this.doc, this.settings, plate), rect, pixels);
    const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'));
    if (!blob) return null;
    const href = URL.createObjectURL(blob);
    this.urls.push(href);
    // The canvas has whole pixels, so its size can differ slightly from the rectangle.
    const width = (canvas.width / pixels) * scale;
    const height = (canvas.height / pixels) * scale;
    return svgElement('image', { href, width, height, preserveAspectRatio: 'none' });
  }

  /** Renders all inks together, in the colors of the simulated press if there is one. */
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

  private allInks(): ArtworkOnGround {
    const doc = printedView(this.doc, this.settings);
    return { doc, ids: shownLayers(doc) };
  }

  private render(view: DocumentView, rect: Rect, scale: number): Promise<HTMLCanvasElement> {
    const overprint = showsOverprints(this.settings);
    const addsWhite = this.settings.mode === 'separations';
    const artwork = addsWhite ? (this.artwork ??= this.allInks()) : undefined;
    return renderRegion(view, rect, { scale, overprint, addsWhite, artwork, background: '#ffffff' });
  }
}

/**
 * Adds a filter without visible effect to elements with patterns. Without it, Chromium prints them at a low
 * resolution.
 */
function sharpenPatterns(drawing: SVGSVGElement): void {
  const patterns = new Set(Array.from(drawing.querySelectorAll('pattern'), ({ id }) => `url(#${id})`));
  if (!patterns.size) return;
  for (const element of drawing.querySelectorAll<SVGElement>('[fill^="url("], [stroke^="url("]')) {
    const paints = ['fill', 'stroke'].map(name => element.getAttribute(name) ?? '');
    if (!paints.some(paint => patterns.has(paint))) continue;
    // `tspan` elements can't have filters.
    const whole = element.closest<SVGElement>(':not(tspan)');
    if (whole && !whole.hasAttribute('filter')) whole.style.filter = 'brightness(1)';
  }
}
