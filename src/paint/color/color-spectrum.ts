import { hexToRgb } from '../../engines/paint/color';
import { spectrumColor } from '../../engines/paint/color-modes';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';

const WIDTH = 200;
const HEIGHT = 40;

/** A bar with all hues, tints and shades. Press or drag to pick a color. */
export function colorSpectrum(onStart: () => unknown, onPick: (hex: string) => unknown): HTMLCanvasElement {
  const canvas = buildElement('canvas.color-spectrum', {
    width: WIDTH,
    height: HEIGHT,
    role: 'img',
    'aria-label': 'Color spectrum. Click or drag to pick a color.',
    onpointerdown: press => {
      if (press.button !== 0) return;
      const pickAt = ({ clientX, clientY }: PointerEvent): void => {
        const { left, top, width, height } = canvas.getBoundingClientRect();
        onPick(spectrumColor((clientX - left) / width, (clientY - top) / height));
      };
      press.preventDefault();
      onStart();
      followPointer(canvas, press, pickAt);
      pickAt(press);
    },
  });
  drawSpectrum(canvas);
  return canvas;
}

function drawSpectrum(canvas: HTMLCanvasElement): void {
  const image = new ImageData(WIDTH, HEIGHT);
  for (let y = 0, at = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++, at += 4) {
      const { r, g, b } = hexToRgb(spectrumColor(x / (WIDTH - 1), y / (HEIGHT - 1)));
      image.data.set([r, g, b, 255], at);
    }
  }
  canvas.getContext('2d')?.putImageData(image, 0, 0);
}
