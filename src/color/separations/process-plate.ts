import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields } from '../../core/document/paint-types';
import { registerRasterEffect } from '../../core/render/raster-effects';
import { type Press, showInk } from '../../engines/color/icc/press';
import { LEAST_INK, PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import { hexToRgb } from '../../engines/paint/color';
import type { ProcessPlate } from './converted-artwork';
import type { PlateInk } from './on-plate';
import { ownInksIn } from './own-inks';
import { isSpotIn, WHITE } from './plate-paints';

const NO_INK: readonly number[] = [0, 0, 0, 0];
const convertedBy = new WeakMap<Press, Map<string, ArrayLike<number>>>();

/**
 * Returns a function that finds the process inks of a color, from 0 to 1. Uses the color's own inks or
 * converts it. Spot colors have none.
 */
export function processInksIn(doc: DocumentView, press: Press): (color: ColorFields) => ArrayLike<number> {
  const isSpot = isSpotIn(doc);
  const inksOf = ownInksIn(doc);
  const converted = convertedBy.get(press) ?? new Map<string, ArrayLike<number>>();
  convertedBy.set(press, converted);
  return color => {
    if (isSpot(color)) return NO_INK;
    const named = inksOf(color);
    if (named) return press.numbers?.convert(named) ?? named;
    let inks = converted.get(color.color);
    if (!inks) {
      const { r, g, b } = hexToRgb(color.color);
      converted.set(color.color, (inks = press.convert([r / 255, g / 255, b / 255])));
    }
    return inks;
  };
}

/** Returns the ink of a process plate. */
export function processInk(doc: DocumentView, press: Press, ink: ProcessInk): PlateInk {
  const plate = { press, ink: PROCESS_INKS.indexOf(ink) };
  const isSpot = isSpotIn(doc);
  const inksOf = processInksIn(doc, press);
  return {
    plate,
    amountOf(color) {
      const amount = inksOf(color)[plate.ink];
      return amount < LEAST_INK ? 0 : amount;
    },
    inPicture: color => (isSpot(color) ? WHITE : color.color),
    toInk: () => ({ type: IN_INK, ...plate }),
  };
}

/** An effect that converts the pixels of an object to the amount of one ink. */
const IN_INK = 'inInk';

registerRasterEffect(IN_INK, ({ canvas, context }, effect) => {
  const { press, ink } = effect as unknown as ProcessPlate;
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
  showInk(pixels.data, press, ink);
  context.putImageData(pixels, 0, 0);
  return null;
});
