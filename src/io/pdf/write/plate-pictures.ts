import type { DocumentView } from '../../../core/document/document-view';
import type { Rect } from '../../../core/geometry/types';
import { rgbToHex } from '../../../engines/paint/color';
import { PROCESS, spaceOfInks } from './gradient-inks';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PdfSpotInk, PlateViews } from './pdf-writer-options';

/** Draws a part of a document on a background color. */
type Draw = (doc: DocumentView, background: string) => Promise<ImageData>;

/** The amounts of ink for each pixel of a picture, from 0 to 255. */
export interface Inks {
  width: number;
  height: number;
  /** Cyan, magenta, yellow and black for each pixel. */
  process: Uint8Array;
  spots: { ink: PdfSpotInk; amounts: Uint8Array }[];
  /** All inks for each pixel in turn. Created on first use. */
  mixed?: Uint8Array<ArrayBuffer>;
}

/** Writes a picture of flattened artwork, masked with the opacity of `cover`. */
export async function showInks(
  painter: PdfFilePainter,
  context: PaintContext,
  rect: Rect,
  inks: Inks,
  cover?: ImageData,
): Promise<void> {
  const mask = cover
    ? ` /SMask ${painter.pictures.grays(cover, pixel => cover.data[4 * pixel + 3])} 0 R`
    : '';
  const object = await inkPicture(painter, inks, { mask });
  painter.pictures.draw(context, object, { frame: rect, opacity: 1, blendMode: 'normal' });
}

/**
 * Separates artwork into the inks of its colors. Converted as a whole, black text and spot inks would become
 * mixtures of process inks.
 */
export async function inksOf(painter: PdfFilePainter, views: PlateViews, draw: Draw): Promise<Inks> {
  const { colors, options } = painter;
  const paper = colors.colorValues(options.background ?? '#ffffff');
  let size = { width: 0, height: 0 };
  let process = new Uint8Array();
  for (const [ink, view] of views.process.entries()) {
    const level = 255 * (1 - paper[ink]);
    const { data, width, height } = await draw(view, rgbToHex({ r: level, g: level, b: level }));
    if (!ink) [size, process] = [{ width, height }, new Uint8Array(data.length)];
    for (let i = 0; i < data.length; i += 4) process[i + ink] = 255 - data[i];
  }
  const { width, height } = size;
  const spots: Inks['spots'] = [];
  for (const [id, view] of views.spots) {
    const ink = options.spots?.get(id);
    if (!ink) continue;
    const { data } = await draw(view, '#ffffff');
    const amounts = Uint8Array.from({ length: width * height }, (_, i) => 255 - data[4 * i]);
    if (amounts.some(amount => amount > 0)) spots.push({ ink, amounts });
  }
  return { width, height, process, spots };
}

/** Returns the pixels of a canvas, and clears the canvas. */
export function pixelsOf(canvas: HTMLCanvasElement): ImageData {
  const { width, height } = canvas;
  const pixels = canvas.getContext('2d')!.getImageData(0, 0, width, height);
  // Frees the bitmap's memory at once.
  canvas.width = canvas.height = 0;
  return pixels;
}

/**
 * Adds a picture with these inks and returns its object. If it `overprints`, it leaves out inks that it
 * doesn't use. `mask` is the entry for its opacity.
 */
export async function inkPicture(
  painter: PdfFilePainter,
  inks: Inks,
  { overprints = false, mask = '' } = {},
): Promise<number> {
  const { width, height, process, spots } = inks;
  const { colors, pictures } = painter;
  const isUsed = (ink: number) => process.some((amount, at) => amount > 0 && at % PROCESS.length === ink);
  const used = PROCESS.map((_, ink) => ink).filter(ink => !overprints || isUsed(ink));
  if (used.length === PROCESS.length && !spots.length)
    return pictures.ofInks({ width, height }, process, colors.spaceRef, mask);
  const space = spaceOfInks(
    painter,
    used,
    spots.map(({ ink }) => ink),
  );
  if (!inks.mixed) {
    const components = used.length + spots.length;
    // Without any ink, there still is one component.
    const samples = new Uint8Array(width * height * Math.max(1, components));
    for (let pixel = 0, at = 0; at < components * width * height; pixel++) {
      for (const ink of used) samples[at++] = process[PROCESS.length * pixel + ink];
      for (const { amounts } of spots) samples[at++] = amounts[pixel];
    }
    inks.mixed = samples;
  }
  return pictures.ofInks({ width, height }, inks.mixed, `${space} 0 R`, mask);
}
