import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { liesBeneath } from '../../core/render/effect-table';
import { offscreenLayerPool } from '../../core/render/offscreen-layers';
import { KNOCKOUT, registerRasterEffect } from '../../core/render/raster-effects';
import { hexToRgb, mixColors } from '../../engines/paint/color';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { asShape } from './mixed-light';
import type { PlateInk } from './on-plate';
import { drawnLike, WHITE } from './plate-paints';
import { spotInks } from './spot-inks';

/** Returns the ink of a spot plate. `id` is that of its swatch. */
export function spotInk(doc: DocumentView, id: string): PlateInk {
  const own = spotInks(doc).find(ink => ink.id === id)?.color ?? WHITE;
  // In pictures, white ink would be indistinguishable from paper.
  const shown = own === WHITE ? '#000000' : own;
  const amountOf = ({ swatchId, color, tint }: ColorFields) =>
    swatchId === id ? spotCoverage(color, own, tint) : 0;
  return {
    plate: null,
    amountOf,
    inPicture: color => mixColors(WHITE, shown, amountOf(color)),
    toInk: object => inSpotInk(shown, object),
  };
}

/** An effect that converts the pixels of an object to the amount of a spot ink. */
const IN_SPOT_INK = 'inSpotInk';

/**
 * Returns the effect that extracts a spot ink from a rendered object. Filters can add darkness, such as
 * shadows, which prints with process inks. It is measured on a copy of the object without ink and subtracted.
 */
function inSpotInk(ink: string, object: Node): Effect {
  const filters = object.effects?.filter(effect => !liesBeneath(effect)) ?? [];
  const blank = { ...asShape(object), effects: [{ type: KNOCKOUT }, ...filters] };
  return { type: IN_SPOT_INK, ink, blank };
}

registerRasterEffect(IN_SPOT_INK, (layer, { ink, blank }, scale, place) => {
  const { canvas, context } = layer;
  const ground = drawnLike(layer, blank as Node, scale, place);
  const [picture, { data: without }] = [context, ground.context].map(each =>
    each.getImageData(0, 0, canvas.width, canvas.height),
  );
  offscreenLayerPool.release(ground);
  const { data } = picture;
  const { r, g, b } = hexToRgb(ink as string);
  const dark = [255 - r, 255 - g, 255 - b];
  const all = dark.reduce((sum, value) => sum + value * value, 0) / 255;
  for (let i = 0; i < data.length; i += 4) {
    if (!data[i + 3]) continue;
    let amount = 0;
    for (let c = 0; c < 3; c++) amount += ((without[i + 3] ? without[i + c] : 255) - data[i + c]) * dark[c];
    data[i] = data[i + 1] = data[i + 2] = 255 - amount / all;
  }
  context.putImageData(picture, 0, 0);
  return null;
});
