import type { DocumentView } from '../../../core/document/document-view';
import type { Rect } from '../../../core/geometry/types';
import { mixLight } from '../../../engines/color/icc/mix-light';
import { mixedSpace, PROCESS } from './gradient-inks';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PdfSpotInk, PlateViews } from './pdf-writer-options';

/** Draws a part of a document on a colour. */
type Draw = (doc: DocumentView, background: string) => Promise<HTMLCanvasElement>;

/**
 * Writes a picture of flattened artwork that has the inks of its colours: converted as a whole, black text and spot inks
 * would become mixtures of all process inks.
 */
export async function showPlates(
  painter: PdfFilePainter,
  context: PaintContext,
  rect: Rect,
  views: PlateViews,
  draw: Draw,
): Promise<void> {
  const { colors, options, pictures } = painter;
  const converted = await pixelsOf(await draw(views.process, options.background ?? '#ffffff'));
  const { width, height } = converted;
  const process = await colors.samples(converted.data);
  const own = new Uint8Array(process.length);
  for (const [ink, view] of views.own.entries()) {
    if (!view) continue;
    const { data } = pixelsOf(await draw(view, '#ffffff'));
    for (let i = 0; i < own.length; i += 4) own[i + ink] = 255 - data[i];
  }
  addInks(process, colors.inkSamples(own));
  const light = views.light && pixelsOf(await draw(views.light, '#ffffff')).data;
  if (light) {
    const whole = pixelsOf(await draw(painter.doc, options.background ?? '#ffffff'));
    mixLight(process, await colors.samples(whole.data), light);
  }
  const spots: { ink: PdfSpotInk; amounts: Uint8Array }[] = [];
  for (const [id, view] of views.spots) {
    const ink = options.spots?.get(id);
    if (!ink) continue;
    const { data } = pixelsOf(await draw(view, '#ffffff'));
    const amounts = Uint8Array.from({ length: width * height }, (_, i) => 255 - data[4 * i]);
    // What is converted there has the colors of these inks, too.
    if (light) mixLight(amounts, new Uint8Array(amounts.length), light);
    if (amounts.some(amount => amount > 0)) spots.push({ ink, amounts });
  }
  const object = await pictures.ofInks(
    { width, height },
    spots.length
      ? withSpots(
          process,
          spots.map(({ amounts }) => amounts),
        )
      : process,
    spots.length
      ? spotSpace(
          painter,
          spots.map(({ ink }) => ink),
        )
      : colors.spaceRef,
  );
  pictures.draw(context, object, { frame: rect, opacity: 1, blendMode: 'normal' });
}

function pixelsOf(canvas: HTMLCanvasElement): ImageData {
  const { width, height } = canvas;
  const pixels = canvas.getContext('2d')!.getImageData(0, 0, width, height);
  // Without a size the bitmap's memory is free at once.
  canvas.width = canvas.height = 0;
  return pixels;
}

function addInks(process: Uint8Array, own: Uint8Array): void {
  for (let i = 0; i < process.length; i++) process[i] = Math.min(255, process[i] + own[i]);
}

/** Samples of the process inks with those of others behind each. */
function withSpots(process: Uint8Array, spots: readonly Uint8Array[]): Uint8Array {
  const channels = 4 + spots.length;
  const samples = new Uint8Array((process.length / 4) * channels);
  for (let pixel = 0, at = 0; at < samples.length; pixel++, at += channels) {
    for (let ink = 0; ink < 4; ink++) samples[at + ink] = process[4 * pixel + ink];
    for (const [i, amounts] of spots.entries()) samples[at + 4 + i] = amounts[pixel];
  }
  return samples;
}

function spotSpace(painter: PdfFilePainter, inks: readonly PdfSpotInk[]): string {
  const alone = PROCESS.map((_, i) => PROCESS.map((__, k) => (i === k ? 1 : 0)));
  const names = [...PROCESS, ...inks.map(({ name }) => name)];
  return `${mixedSpace(painter, names, [...alone, ...inks.map(ink => painter.colors.alternateOf(ink))])} 0 R`;
}
