/*
 * Draws chosen document objects on a canvas that can be zoomed and panned. The view is held as a
 * zoom factor and the document point at the center of the stage; buttons, wheel, drag and keys
 * change these two and request a redraw, which is combined per frame. While the view is fitted, a
 * resize fits it again; a manual change ends that until the next fit. Objects come from a callback
 * read at each fit and draw, so the owner can swap them and call redraw. The owner must call
 * dispose at the end.
 */
import { clamp } from '../../base/numbers';
import { idsBounds } from '../../core/bounds/node-bounds';
import { rectCenter } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import { drawNode } from '../../core/render/draw-node';
import { pictureHook } from '../../core/render/node-pictures';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { iconButton, smallButton } from '../../shell/ui/small-controls';
import './artwork-preview.css';

/**
 * Stops for the zoom buttons and keys. The wheel moves freely between them, and beyond either end
 * a step doubles or halves the zoom up to the limits below.
 */
const ZOOM_STEPS = [0.05, 0.1, 0.25, 0.33, 0.5, 0.67, 1, 1.5, 2, 3, 4, 6, 8, 12, 16];
const [LEAST_ZOOM, MOST_ZOOM] = [0.02, 32];
/** Distance by which arrow keys move the artwork, in screen pixels. */
const STEP = 40;

/** A zoomable preview of objects in a document, for effect dialogs. */
export class ArtworkPreview {
  readonly el: HTMLElement;
  /**
   * A frame can come due after the preview has left the page, in which case nothing is drawn.
   */
  readonly redraw = oncePerFrame(() => this.el.isConnected && this.draw());
  private readonly source: () => { doc: DocumentView; ids: readonly string[] };
  private readonly stage: HTMLElement;
  private readonly canvas = buildElement('canvas');
  private readonly zoomText = buildElement('output', { 'aria-live': 'polite' });
  private readonly ending: (() => void)[];
  private zoom = 1;
  /** The document position in the center of the preview. */
  private center = { x: 0, y: 0 };
  /** Whether the artwork is always scaled to fit. */
  private isFitted = true;

  constructor(label: string, source: () => { doc: DocumentView; ids: readonly string[] }) {
    this.source = source;
    this.stage = buildElement(
      'div.artwork-preview-stage',
      { role: 'img', 'aria-label': label, tabindex: '0' },
      this.canvas,
    );
    this.el = buildElement(
      'div.artwork-preview',
      this.stage,
      buildElement(
        'div.artwork-preview-bar',
        iconButton('minus', 'Zoom out', () => this.step(-1)),
        this.zoomText,
        iconButton('plus', 'Zoom in', () => this.step(1)),
        Object.assign(
          smallButton('Fit', () => this.fit()),
          { ariaLabel: 'Fit in preview' },
        ),
      ),
    );
    this.stage.addEventListener('pointerdown', event => this.pan(event));
    // The listener must not be passive, or preventDefault could not stop the page from scrolling.
    this.stage.addEventListener('wheel', event => this.wheel(event), { passive: false });
    this.stage.addEventListener('keydown', event => this.press(event));
    const size = new ResizeObserver(() => (this.isFitted ? this.fit() : this.redraw()));
    size.observe(this.stage);
    // Pictures that finish loading later trigger another draw. Both registrations outlive the
    // element unless dispose ends them.
    this.ending = [() => size.disconnect(), pictureHook.on('done', this.redraw)];
  }

  dispose(): void {
    for (const end of this.ending) end();
  }

  fit(): void {
    const { doc, ids } = this.source();
    const bounds = idsBounds(doc, ids, true);
    // Without bounds, or with a zero width or height, zoom and center stay as they are. The view
    // still counts as fitted, so the next resize tries again.
    if (bounds?.w && bounds.h) {
      const { w, h } = this.size();
      // The factor 0.88 leaves a margin, and small artwork is enlarged at most 4 times. On a 400
      // by 300 stage, artwork of 200 by 100 gives min(2, 3) * 0.88 = 1.76.
      this.setZoom(Math.min(4, Math.min(w / bounds.w, h / bounds.h) * 0.88));
      this.center = rectCenter(bounds);
    }
    this.isFitted = true;
    this.redraw();
  }

  private size(): { w: number; h: number } {
    // A stage without layout measures 0, which would make the fitted zoom useless, so a default
    // size steps in.
    return { w: this.stage.clientWidth || 400, h: this.stage.clientHeight || 300 };
  }

  private draw(): void {
    const { w, h } = this.size();
    const { zoom, center, canvas } = this;
    const scale = zoom * devicePixelRatio;
    // Setting the size also clears the canvas, so no separate clearing is needed before drawing.
    canvas.width = Math.max(1, Math.round(w * devicePixelRatio));
    canvas.height = Math.max(1, Math.round(h * devicePixelRatio));
    const context = canvas.getContext('2d')!;
    // Puts the center point in the middle of the canvas. With scale 2, a canvas 400 wide and
    // center.x 50, the offset is 200 - 100 = 100, and x 50 lands on 50 * 2 + 100 = 200.
    context.setTransform(
      scale,
      0,
      0,
      scale,
      canvas.width / 2 - center.x * scale,
      canvas.height / 2 - center.y * scale,
    );
    const viewRect = { x: center.x - w / 2 / zoom, y: center.y - h / 2 / zoom, w: w / zoom, h: h / zoom };
    const { doc, ids } = this.source();
    for (const id of ids)
      drawNode(context, doc, doc.get(id), { scale, viewRect, hairline: 1 / zoom, drafts: 'preview' });
  }

  private setZoom(zoom: number): void {
    this.zoom = clamp(zoom, LEAST_ZOOM, MOST_ZOOM);
    this.zoomText.textContent = `${Math.round(this.zoom * 100)}%`;
  }

  private step(direction: 1 | -1): void {
    const { zoom } = this;
    // The 0.1% tolerance keeps rounding from finding the current stop again. From 1.76, a step in
    // gives 2 and a step out gives 1.5.
    const next =
      direction > 0
        ? (ZOOM_STEPS.find(each => each > zoom * 1.001) ?? zoom * 2)
        : (ZOOM_STEPS.findLast(each => each < zoom / 1.001) ?? zoom / 2);
    this.setZoom(next);
    this.moved();
  }

  private moved(): void {
    this.isFitted = false;
    this.redraw();
  }

  private move(dx: number, dy: number): void {
    // Takes screen pixels. The center moves against the artwork: at zoom 2, moving the artwork 40
    // pixels right shifts the center 20 units left.
    this.center = { x: this.center.x - dx / this.zoom, y: this.center.y - dy / this.zoom };
    this.moved();
  }

  private pan(press: PointerEvent): void {
    if (press.button !== 0) return;
    let last = press;
    this.stage.classList.add('dragging');
    followPointer(
      this.stage,
      press,
      event => {
        this.move(event.clientX - last.clientX, event.clientY - last.clientY);
        last = event;
      },
      () => this.stage.classList.remove('dragging'),
    );
  }

  /** Zooms around the pointer. */
  private wheel(event: WheelEvent): void {
    event.preventDefault();
    const box = this.stage.getBoundingClientRect();
    const x = event.clientX - box.x - box.width / 2;
    const y = event.clientY - box.y - box.height / 2;
    const before = this.zoom;
    this.setZoom(before * Math.exp(-event.deltaY * 0.0015));
    // Keeps the document point under the pointer in place. From zoom 1 to 2 with the pointer 100
    // pixels right of center, share is 0.5 and the center moves 50 units, leaving the point 50 * 2
    // = 100 pixels away. It uses the clamped zoom, so at a limit share is 0 and nothing drifts.
    const share = 1 / before - 1 / this.zoom;
    this.center = { x: this.center.x + x * share, y: this.center.y + y * share };
    this.moved();
  }

  private press(event: KeyboardEvent): void {
    const actions: Record<string, () => void> = {
      '+': () => this.step(1),
      '=': () => this.step(1),
      '-': () => this.step(-1),
      _: () => this.step(-1),
      '0': () => this.fit(),
      // The arrows move the view, so the artwork goes the opposite way: ArrowLeft shifts it right
      // and reveals what lies to the left.
      ArrowLeft: () => this.move(STEP, 0),
      ArrowRight: () => this.move(-STEP, 0),
      ArrowUp: () => this.move(0, STEP),
      ArrowDown: () => this.move(0, -STEP),
    };
    // Combinations with Ctrl, Meta or Alt pass through, so browser shortcuts such as page zoom
    // keep working.
    const act = !event.ctrlKey && !event.metaKey && !event.altKey && actions[event.key];
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  }
}
