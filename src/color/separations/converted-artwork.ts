import { sharedBounds } from '../../core/bounds/node-bounds';
import { transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { layOver, type RasterEffectContext, registerRasterEffect } from '../../core/render/raster-effects';
import type { Press } from '../../engines/color/icc/press';
import type { Artwork, ArtworkInInk } from './artwork-in-ink';

/** A press and the index of one of its process inks. */
export interface ProcessPlate {
  press: Press;
  ink: number;
}

/** Describes how a plate shows artwork that blends in RGB. */
export interface Conversion {
  /** Whether even nearly transparent parts are replaced completely. */
  isFaint: boolean;
  /** Null for spot plates, on which such artwork leaves no ink. */
  plate: ProcessPlate | null;
  inInk: ArtworkInInk;
  artworkFor(drawn: RasterEffectContext['drawn']): Artwork;
}

/** Returns an effect that fills the visible part of a layer with converted artwork. */
export const convertedArtwork = (conversion: Conversion): Effect => ({ type: CONVERTED, conversion });

const CONVERTED = 'convertedArtwork';

/** How often artwork is laid over itself, so that its faint parts cover, too, but still fade in. */
const LAYERS = 16;
/** The coverage for each alpha. */
const COVERS = Uint8Array.from({ length: 256 }, (_, alpha) =>
  Math.round(255 * (1 - (1 - alpha / 255) ** LAYERS)),
);

registerRasterEffect(
  CONVERTED,
  ({ canvas, context }, effect, scale, { doc, node, transform, x, y, drawn, target }) => {
    const { isFaint, plate, inInk, artworkFor } = effect.conversion as Conversion;
    const seen = pixelsOnLayer(canvas, doc, node, { transform, x, y });
    if (!seen) return null;
    const picture = context.getImageData(seen.x, seen.y, seen.w, seen.h);
    const pixels = new Uint32Array(picture.data.buffer);
    const coverOf = (i: number) => (isFaint ? COVERS[pixels[i] >>> 24] : pixels[i] >>> 24);
    const artwork = artworkFor(drawn);
    if (!plate && artwork.isOnPaper)
      for (let i = 0; i < pixels.length; i++) pixels[i] = (coverOf(i) << 24) | 0xffffff;
    else {
      const covers = target && !artwork.isOnPaper ? Uint8Array.from(pixels, (_, i) => coverOf(i)) : null;
      const rect = { ...seen, x: seen.x + x, y: seen.y + y };
      const { papers, alpha } = inInk.get(artwork, rect, { transform, scale }, plate?.press ?? null);
      for (let i = 0; i < pixels.length; i++) {
        const paper = plate ? (papers[i] >>> (8 * plate.ink)) & 255 : 255;
        pixels[i] = (((coverOf(i) * alpha[i]) / 255) << 24) | (paper * 0x010101);
      }
      // The contents of a group can be transparent, so earlier drawing is erased first.
      if (covers) {
        const rest = new ImageData(seen.w, seen.h);
        for (let i = 0; i < pixels.length; i++) {
          const alpha = pixels[i] >>> 24;
          rest.data[4 * i + 3] = alpha < 255 ? (255 * (covers[i] - alpha)) / (255 - alpha) : 0;
        }
        context.putImageData(rest, seen.x, seen.y);
        layOver(target!, canvas, x, y, 'destination-out');
      }
    }
    context.putImageData(picture, seen.x, seen.y);
    return null;
  },
);

/** Returns the pixels of a layer in which a node can be visible. */
export function pixelsOnLayer(
  { width, height }: HTMLCanvasElement,
  doc: DocumentView,
  node: Node,
  { transform: [a, b, c, d, e, f], ...corner }: Pick<RasterEffectContext, 'transform' | 'x' | 'y'>,
): Rect | null {
  const bounds = sharedBounds(doc, node, 'painted');
  if (!bounds) return null;
  const { x, y, w, h } = transformRectBounds(bounds, [a, b, c, d, e - corner.x, f - corner.y]);
  const [left, top] = [Math.max(0, Math.floor(x) - 1), Math.max(0, Math.floor(y) - 1)];
  const [right, bottom] = [Math.min(width, Math.ceil(x + w) + 1), Math.min(height, Math.ceil(y + h) + 1)];
  return right > left && bottom > top ? { x: left, y: top, w: right - left, h: bottom - top } : null;
}
