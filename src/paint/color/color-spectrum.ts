import { clamp } from '../../base/numbers';
import { hexToRgb } from '../../engines/paint/color';
import { spectrumColor } from '../../engines/paint/color-modes';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';

const WIDTH = 200;
const HEIGHT = 40;

/** How far an arrow key goes, across and down, in pixels of the bar. */
const STEPS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** A bar of all pure colours with their tints and shades, to pick from by pressing or dragging, and by the arrow keys then. */
export function colorSpectrum(onStart: () => unknown, onPick: (hex: string) => unknown): HTMLCanvasElement {
  let [x, y] = [0, 0];
  const pick = (nextX: number, nextY: number): void => {
    [x, y] = [clamp(nextX, 0, 1), clamp(nextY, 0, 1)];
    onPick(spectrumColor(x, y));
  };
  const canvas = buildElement('canvas.color-spectrum', {
    width: WIDTH,
    height: HEIGHT,
    role: 'img',
    // The sliders are there for whoever comes by keyboard.
    tabindex: '-1',
    'data-keeps-keys': 'arrows',
    'aria-label': 'Color spectrum. Click or drag to pick a color.',
    onpointerdown: press => {
      if (press.button !== 0) return;
      const pickAt = ({ clientX, clientY }: PointerEvent): void => {
        const { left, top, width, height } = canvas.getBoundingClientRect();
        pick((clientX - left) / width, (clientY - top) / height);
      };
      press.preventDefault();
      canvas.focus({ preventScroll: true });
      onStart();
      followPointer(canvas, press, pickAt);
      pickAt(press);
    },
    onkeydown: event => {
      const step = STEPS[event.key];
      if (!step) return;
      event.preventDefault();
      event.stopPropagation();
      if (!event.repeat) onStart();
      const size = event.shiftKey ? 10 : 1;
      pick(x + (step[0] * size) / WIDTH, y + (step[1] * size) / HEIGHT);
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
