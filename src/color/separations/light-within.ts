import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import { isLight, liesBeneath } from '../../core/render/effect-table';
import { COVER, layOver, registerRasterEffect } from '../../core/render/raster-effects';
import type { Artwork, ArtworkInInk } from './artwork-in-ink';
import { type ProcessPlate, pixelsOnLayer } from './converted-artwork';
import { asShape } from './mixed-light';

/** Where the light of an object is found, and what it is converted with. */
export interface Lighting {
  /** The document in which the object has its own colours, and a name for it. */
  home: DocumentView;
  key: string;
  /** Null for a spot ink: light has none. */
  plate: ProcessPlate | null;
  inInk: ArtworkInInk;
}

/**
 * An object on a plate with the light within it. No ink can be lit by itself, since black has no yellow that would be left:
 * what the light and all colours of the object make together is converted, and covers it.
 */
export function withLightWithin(source: Node, printed: Node, { home, key, plate, inInk }: Lighting): Node {
  const own = source.effects ?? [];
  const cover = (effect: Effect): Effect => {
    if (!isLight(effect)) return effect;
    const at = own.indexOf(effect);
    const before = own.slice(0, at).filter(each => !liesBeneath(each));
    const lit = { ...asShape(source), effects: [...before, { ...effect, [COVER]: true }] } as Node;
    const artwork: Artwork = {
      ...{ key: [key, source.id, at].join(), doc: home, nodes: [lit] },
      isOnPaper: false,
    };
    return { type: LIGHT, light: { artwork, plate, inInk } };
  };
  return { ...printed, effects: printed.effects!.map(cover) } as Node;
}

/** An effect that lays converted artwork over an object. */
const LIGHT = 'lightWithin';

registerRasterEffect(LIGHT, ({ canvas, context }, effect, scale, pool, { transform, x, y }) => {
  const { artwork, plate, inInk } = effect.light as Pick<Lighting, 'plate' | 'inInk'> & { artwork: Artwork };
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
  const cover = pool.acquire(seen.w, seen.h);
  cover.context.putImageData(picture, 0, 0);
  layOver(context, cover.canvas, seen.x, seen.y);
  pool.release(cover);
  return null;
});
