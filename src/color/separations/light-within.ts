import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import { isLight, liesBeneath } from '../../core/render/effect-table';
import { offscreenLayerPool } from '../../core/render/offscreen-layers';
import { COVER, layOver, registerRasterEffect } from '../../core/render/raster-effects';
import type { Artwork, ArtworkInInk } from './artwork-in-ink';
import { type ProcessPlate, pixelsOnLayer } from './converted-artwork';
import { asShape } from './mixed-light';

/** What is needed to convert the inner glow of an object to inks. */
export interface GlowPlace {
  /** The document that contains the object in its original colors, and its cache key. */
  home: DocumentView;
  key: string;
  /** Null for spot plates, on which light leaves no ink. */
  plate: ProcessPlate | null;
  inInk: ArtworkInInk;
}

/**
 * Converts the inner glows of an object for a plate. Glows can't be applied to single inks, since they work
 * on the combined color. So the object is rendered in color with its glow, converted, and drawn on top.
 */
export function withLightWithin(source: Node, printed: Node, { home, key, plate, inInk }: GlowPlace): Node {
  const own = source.effects ?? [];
  const cover = (effect: Effect): Effect => {
    if (!isLight(effect)) return effect;
    const at = own.indexOf(effect);
    const before = own.slice(0, at).filter(each => !liesBeneath(each));
    const lit = { ...asShape(source), effects: [...before, { ...effect, [COVER]: true }] } as Node;
    const artwork: Artwork = {
      key: [key, source.id, at].join(),
      doc: home,
      nodes: [lit],
      isOnPaper: false,
    };
    return { type: LIGHT, light: { artwork, plate, inInk } };
  };
  return { ...printed, effects: printed.effects!.map(cover) } as Node;
}

/** An effect that draws converted artwork over an object. */
const LIGHT = 'lightWithin';

registerRasterEffect(LIGHT, ({ canvas, context }, effect, scale, { transform, x, y }) => {
  const { artwork, plate, inInk } = effect.light as Pick<GlowPlace, 'plate' | 'inInk'> & { artwork: Artwork };
  const seen = pixelsOnLayer(canvas, artwork.doc, artwork.nodes[0]!, { transform, x, y });
  if (!seen) return null;
  const rect = { ...seen, x: seen.x + x, y: seen.y + y };
  const { papers, alpha } = inInk.get(artwork, rect, { transform, scale }, plate?.press ?? null);
  const picture = new ImageData(seen.w, seen.h);
  const pixels = new Uint32Array(picture.data.buffer);
  for (let i = 0; i < pixels.length; i++) {
    const paper = plate ? (papers[i] >>> (8 * plate.ink)) & 255 : 255;
    pixels[i] = (alpha[i] << 24) | (paper * 0x010101);
  }
  const cover = offscreenLayerPool.acquire(seen.w, seen.h);
  cover.context.putImageData(picture, 0, 0);
  layOver(context, cover.canvas, seen.x, seen.y);
  offscreenLayerPool.release(cover);
  return null;
});
