/*
 * Draws a preview of some objects and turns drags on it into rectangles on the page. Three
 * coordinate systems meet here: the page, the stage of 248 x 140 units, and the screen, where the
 * stage may have another size. A drag is only reported through the callback, so the owner has to
 * call mark to make the region visible. The frame passed to show is the base of all conversions,
 * and until it is set, drags are ignored.
 */
import type { Document } from '../../../core/document/document';
import type { Rect } from '../../../core/geometry/types';
import { renderRegion } from '../../../raster/render-region';
import { buildElement } from '../../../shell/ui/build-element';
import { followPointer } from '../../../shell/ui/follow-pointer';

const WIDTH = 248;
const HEIGHT = 140;
/** Shorter drags count as clicks, in pixels of the preview. */
const LEAST = 4;

/** Shows a preview of objects, on which the user can mark a rectangular region. */
export class RegionStage {
  private readonly canvas = buildElement('canvas', { width: WIDTH, height: HEIGHT });
  private readonly box = buildElement('div.match-region', { hidden: true });
  readonly el = buildElement(
    'div.match-stage',
    {
      role: 'img',
      'aria-label': 'Selection preview. Drag to choose the region with the lettering.',
      onpointerdown: event => this.draw(event),
    },
    this.canvas,
    this.box,
  );
  private readonly onRegion: (region: Rect | null) => void;
  private frame: Rect | null = null;
  /**
   * Counts the calls of show, so that a slow rendering can tell that a newer one has started.
   */
  private shown = 0;

  constructor(onRegion: (region: Rect | null) => void) {
    this.onRegion = onRegion;
  }

  /** Shows the objects inside a rectangle of the page. */
  async show(doc: Document, ids: readonly string[], frame: Rect): Promise<void> {
    // Set before the wait, so that marks and drags already refer to the new frame while its
    // picture is rendered.
    this.frame = frame;
    const turn = ++this.shown;
    const { scale, x, y } = this.fit(frame);
    // Whole numbers up to 2: a screen ratio of 1.25 is rendered at 2, and so is one of 3.
    const ratio = Math.min(2, Math.ceil(devicePixelRatio));
    const options = { ids: doc.sortByPaintOrder(ids), scale: scale * ratio, isPreview: true };
    const picture = await renderRegion(doc, frame, options).catch(() => null);
    if (turn !== this.shown) return;
    // Setting the size also clears the canvas, so the old picture disappears even if rendering
    // failed.
    Object.assign(this.canvas, { width: WIDTH * ratio, height: HEIGHT * ratio });
    if (picture) this.canvas.getContext('2d')!.drawImage(picture, x * ratio, y * ratio);
  }

  mark(region: Rect | null): void {
    this.box.hidden = !region;
    if (!region || !this.frame) return;
    const { scale, x, y } = this.fit(this.frame);
    // Percentages keep the box in place when the stage is displayed at another size.
    const share = (value: number, whole: number) => `${(100 * value) / whole}%`;
    Object.assign(this.box.style, {
      left: share(x + (region.x - this.frame.x) * scale, WIDTH),
      top: share(y + (region.y - this.frame.y) * scale, HEIGHT),
      width: share(region.w * scale, WIDTH),
      height: share(region.h * scale, HEIGHT),
    });
  }

  /**
   * Centers the frame at the largest scale that fits. A frame of 496 x 140 gets the scale min(0.5,
   * 1) = 0.5 and the offsets x = 0 and y = 35.
   */
  private fit({ w, h }: Rect) {
    const scale = Math.min(WIDTH / w, HEIGHT / h);
    return { scale, x: (WIDTH - w * scale) / 2, y: (HEIGHT - h * scale) / 2 };
  }

  private draw(press: PointerEvent): void {
    const { frame } = this;
    if (press.button || !frame) return;
    press.preventDefault();
    const { scale, x, y } = this.fit(frame);
    const placeOf = (event: PointerEvent) => {
      // Measured for each event, so scrolling or resizing during a drag does no harm to the
      // conversion.
      const { left, top, width, height } = this.canvas.getBoundingClientRect();
      return [((event.clientX - left) * WIDTH) / width, ((event.clientY - top) * HEIGHT) / height];
    };
    const [x0, y0] = placeOf(press);
    const follow = (event: PointerEvent): void => {
      const [x1, y1] = placeOf(event);
      const [w, h] = [Math.abs(x1 - x0), Math.abs(y1 - y0)];
      const region = {
        x: frame.x + (Math.min(x0, x1) - x) / scale,
        y: frame.y + (Math.min(y0, y1) - y) / scale,
        w: w / scale,
        h: h / scale,
      };
      // A drag must reach the least size in both directions. Anything smaller reports null, so a
      // click stands for no region.
      this.onRegion(w >= LEAST && h >= LEAST ? region : null);
    };
    // The release is followed as well, so a click without any movement is reported too. A canceled
    // pointer adds no report of its own.
    followPointer(this.el, press, follow, event => event.type === 'pointerup' && follow(event));
  }
}
