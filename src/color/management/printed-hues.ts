import { resolveProfileId } from '../../engines/color/profiles/profile-registry';
import { proofTransform } from '../../engines/color/profiles/profile-transforms';
import { isPrepared } from '../proof/prepared-transforms';
import type { ColorSettings } from './color-settings';

/**
 * Draws a strip of all hues, with the printed colors of the CMYK working space below. These are missing until
 * `proofEvents` reports that the conversion is ready.
 */
export function drawPrintedHuesStrip(canvas: HTMLCanvasElement, settings: ColorSettings): void {
  const context = canvas.getContext('2d');
  if (!context?.createImageData) return;
  const { width, height } = canvas;
  const { intent, bpc } = settings;
  const device = resolveProfileId(settings.cmyk, 'CMYK');
  const proof = proofTransform(resolveProfileId(settings.rgb, 'RGB'), device, { intent, bpc });
  const transform = proof && isPrepared(proof) ? proof : null;
  const image = context.createImageData(width, height);
  for (let x = 0; x < width; x++) {
    const hue = hueAt((6 * x) / width);
    const printed = transform?.convert(hue) ?? hue;
    for (let y = 0; y < height; y++) {
      const color = y < height / 2 ? hue : printed;
      image.data.set([...color.slice(0, 3).map(value => Math.round(value * 255)), 255], 4 * (y * width + x));
    }
  }
  context.putImageData(image, 0, 0);
}

/** Returns the pure color at a position on the color wheel, from 0 to 6. */
function hueAt(place: number): number[] {
  const sector = Math.floor(place);
  const f = place - sector;
  const hues = [
    [1, f, 0],
    [1 - f, 1, 0],
    [0, 1, f],
    [0, 1 - f, 1],
    [f, 0, 1],
    [1, 0, 1 - f],
  ];
  return hues[sector] ?? [1, 0, 0];
}
