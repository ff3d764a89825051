import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { sampleLevels } from './color-levels';
import type { ProofLook } from './plate-look';
import { separationsCpu } from './separations-cpu';

/** The maximum number of pixels to process. Larger images are scaled down first. */
const MOST_PIXELS = 1_500_000;

/** Reused bitmaps by purpose. */
const readable = new Map<string, CanvasRenderingContext2D>();

/** Renders a proof without a GPU. Returns the same canvas each time. */
export function renderOnCpu(
  source: HTMLCanvasElement,
  look: ProofLook<HTMLCanvasElement>,
  transform: ColorTransform,
  mostPixels = MOST_PIXELS,
): HTMLCanvasElement {
  const ratio = Math.min(1, Math.sqrt(mostPixels / (source.width * source.height)));
  const width = Math.max(1, Math.round(source.width * ratio));
  const height = Math.max(1, Math.round(source.height * ratio));
  const read = (name: string, picture: HTMLCanvasElement) => {
    let context = readable.get(name);
    if (context?.canvas.width !== width || context.canvas.height !== height) {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      context = canvas.getContext('2d', { willReadFrequently: true })!;
      readable.set(name, context);
    }
    context.drawImage(picture, 0, 0, width, height);
    return { context, pixels: context.getImageData(0, 0, width, height) };
  };
  const spots = look.spots?.map((spot, i) => ({
    ...spot,
    coverage: read(`spot${i}`, spot.coverage).pixels.data,
  }));
  const inks = look.plates?.map((plate, i) => plate && read(`plate${i}`, plate));
  const plates = inks?.map(ink => ink?.pixels.data ?? null);
  // Plates replace the source, which needn't be read then. The print takes the place of one of them.
  const { context, pixels } = inks?.find(ink => !!ink) ?? read('main', source);
  separationsCpu(pixels.data, { ...look, plates, spots }, sampleLevels(transform));
  context.putImageData(pixels, 0, 0);
  return context.canvas;
}
