/*
 * Builds the square and the strip in which a color is picked, both drawn pixel by pixel on
 * canvases. The color object passed in is changed in place, and the closure itself holds only the
 * current channel. Pointer drags and arrow keys end in the same two functions, which change the
 * color, repaint the other canvas, move the knobs and then run the callback. Code that changes the
 * color from outside must ask for a redraw itself.
 */
import { hsvToRgb, type Rgb } from '../../engines/paint/color';
import type { PickerColor } from '../../engines/paint/picker-color';
import { fieldColor, type PickerChannel } from '../../engines/paint/picker-field';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { oncePerFrame } from '../../shell/ui/once-per-frame';

/** The square color field with its slider. */
export interface ColorField {
  readonly el: HTMLElement;
  /**
   * Exposed so that a dialog can give it the initial focus.
   */
  readonly knob: HTMLElement;
  readonly channel: PickerChannel;
  setChannel(channel: PickerChannel): void;
  /** Updates the display after the color changed. */
  redraw(): void;
}

const SIZE = 256;
const STEPS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Edits `color`: the slider sets one channel, the square sets the other two. */
export function colorField(
  color: PickerColor,
  startChannel: PickerChannel,
  onPick: () => unknown,
): ColorField {
  let channel = startChannel;
  const square = buildElement('canvas', { width: SIZE, height: SIZE, 'aria-hidden': 'true' });
  const strip = buildElement('canvas', { width: 1, height: SIZE, 'aria-hidden': 'true' });
  const knob = buildElement('div.picker-knob', {
    role: 'slider',
    tabindex: '0',
    'aria-label': 'Color field',
    'aria-valuemin': '0',
    'aria-valuemax': '100',
    onkeydown: event => {
      const move = stepOf(event);
      if (!move) return;
      const { x, y } = color.position(channel);
      pick(x + move[0], y + move[1]);
    },
  });
  const stripKnob = buildElement('div.picker-strip-knob', {
    role: 'slider',
    tabindex: '0',
    'aria-label': 'Channel slider',
    'aria-orientation': 'vertical',
    'aria-valuemin': '0',
    'aria-valuemax': '100',
    onkeydown: event => {
      const move = stepOf(event);
      if (move) slide(color.position(channel).t + move[1]);
    },
  });

  // These pixels depend only on the channel and the slider's position, so moving within the square
  // doesn't repaint it.
  const drawSquare = oncePerFrame(() => {
    const { t } = color.position(channel);
    drawPixels(square, (x, y) => fieldColor(channel, x, y, t));
  });
  // The strip runs from top to bottom: for hue, t = 0 is 360°, t = 0.25 is 270° and t = 1 is 0°.
  const drawStrip = oncePerFrame(() => {
    const { x, y } = color.position(channel);
    drawPixels(strip, (_x, t) =>
      // The hue slider shows saturated colors: with the saturation of a gray, all hues would look the same.
      channel === 'h' ? hsvToRgb({ h: (1 - t) * 360, s: 100, v: 100 }) : fieldColor(channel, x, y, t),
    );
  });
  const showKnobs = (): void => {
    const { x, y, t } = color.position(channel);
    knob.style.left = `${x * 100}%`;
    knob.style.top = `${y * 100}%`;
    knob.style.background = color.hex;
    knob.setAttribute('aria-valuenow', String(Math.round(x * 100)));
    knob.setAttribute('aria-valuetext', color.hex.toUpperCase());
    stripKnob.style.top = `${t * 100}%`;
    // t grows downward but the announced value grows upward: at t = 0.25 the knob reads as 75.
    stripKnob.setAttribute('aria-valuenow', String(Math.round((1 - t) * 100)));
  };
  // The callback comes last, so it sees the changed color.
  const pick = (x: number, y: number): void => {
    color.pick(channel, x, y);
    drawStrip();
    showKnobs();
    onPick();
  };
  const slide = (t: number): void => {
    color.slide(channel, t);
    drawSquare();
    showKnobs();
    onPick();
  };
  const redraw = (): void => {
    drawSquare();
    drawStrip();
    showKnobs();
  };

  const area = (
    name: string,
    canvas: HTMLElement,
    handle: HTMLElement,
    take: (x: number, y: number) => void,
  ) =>
    buildElement(
      `div.${name}`,
      {
        onpointerdown: press => {
          if (press.button !== 0) return;
          // Measured once per press and used for the whole drag. A pointer outside the box gives
          // values below 0 or above 1.
          const box = canvas.getBoundingClientRect();
          const follow = ({ clientX, clientY }: PointerEvent): void =>
            take((clientX - box.left) / box.width, (clientY - box.top) / box.height);
          press.preventDefault();
          // Arrow keys then continue from the picked place.
          handle.focus({ preventScroll: true });
          followPointer(press.currentTarget as HTMLElement, press, follow);
          // Handles the press as the first position, so a click without any movement also picks a
          // color.
          follow(press);
        },
      },
      canvas,
      handle,
    );
  return {
    el: buildElement(
      'div.picker-models',
      area('picker-square', square, knob, pick),
      area('picker-strip', strip, stripKnob, (_x, t) => slide(t)),
    ),
    knob,
    get channel() {
      return channel;
    },
    // Both canvases show other channels afterwards, so everything is redrawn. The color stays the
    // same, so the callback isn't run.
    setChannel(next) {
      channel = next;
      redraw();
    },
    redraw,
  };
}

/** Returns the movement for an arrow key, ten times as far with Shift. Consumes the event. */
function stepOf(event: KeyboardEvent): [x: number, y: number] | null {
  const direction = STEPS[event.key];
  // Other keys, such as Tab, keep their default action.
  if (!direction) return null;
  event.preventDefault();
  // Fractions of the field's side: Shift with the left arrow gives -0.1 for x.
  const size = event.shiftKey ? 0.1 : 0.01;
  return [direction[0] * size, direction[1] * size];
}

/** Fills a canvas with `colorAt`, which gets coordinates from 0 to 1. */
function drawPixels(canvas: HTMLCanvasElement, colorAt: (x: number, y: number) => Rgb): void {
  const { width, height } = canvas;
  const image = new ImageData(width, height);
  for (let row = 0, at = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      // Dividing by the size minus one puts the last pixel at exactly 1. The strip is one pixel
      // wide, where that would be 0 / 0, so x is fixed at 0.
      const { r, g, b } = colorAt(width > 1 ? column / (width - 1) : 0, row / (height - 1));
      image.data[at++] = r;
      image.data[at++] = g;
      image.data[at++] = b;
      image.data[at++] = 255;
    }
  }
  canvas.getContext('2d')?.putImageData(image, 0, 0);
}
