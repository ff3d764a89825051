/*
 * Draws brush artwork as an SVG with two guides that can be dragged. The number fields passed to
 * the constructor are the one place where guide positions are kept: drawing reads them, and
 * dragging writes to them. `show` must be called to draw anything, and again after the fields
 * change, because a drag does not redraw by itself. The owner can do this from the events of the
 * fields.
 */
import { clamp, roundTo } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import type { ArtBrush, BrushArt } from '../../engines/brushes/brush';
import { orientedBrushArt } from '../../engines/brushes/brush-art';
import { writePathData } from '../../engines/svg/write-path-data';
import { followPointer } from '../../shell/ui/follow-pointer';
import { svgElement } from '../../shell/ui/svg-element';
import type { NumberInput } from './brush-controls';

/** Shows the artwork of a brush in path direction, with two guides around the part that stretches. */
export class GuidePicture {
  readonly el = svgElement('svg', {
    class: 'brush-guides',
    role: 'img',
    'aria-label': 'Guides on the artwork: drag to set where the art stretches',
  });
  private readonly art: BrushArt;
  private readonly fields: readonly [start: NumberInput, end: NumberInput];
  private readonly band = svgElement('rect', { class: 'brush-guide-band' });
  private readonly lines = [0, 1].map(() => svgElement('line', { class: 'brush-guide' }));
  /**
   * Null until the first `show`, so that any direction counts as new then and the artwork gets
   * drawn.
   */
  private direction: ArtBrush['direction'] | null = null;
  private disabled = false;

  /** The fields contain the guide positions in percent of the artwork's length. */
  constructor(art: BrushArt, fields: readonly [start: NumberInput, end: NumberInput]) {
    this.art = art;
    this.fields = fields;
    this.el.addEventListener('pointerdown', press => this.press(press));
  }

  /**
   * The artwork is redrawn only when the direction changes, while the guides are placed on each
   * call, as the fields may have new values.
   */
  show(direction: ArtBrush['direction'], disabled: boolean): void {
    this.disabled = disabled;
    this.el.classList.toggle('disabled', disabled);
    if (direction !== this.direction) {
      this.direction = direction;
      this.drawArt();
    }
    this.drawGuides();
  }

  /**
   * Orients the artwork anew on each access, so that its bounds match the current direction. The
   * length of the path always runs along x here.
   */
  private get shown(): BrushArt {
    return orientedBrushArt(this.art, this.direction ?? 'right');
  }

  private drawArt(): void {
    const { items, bounds } = this.shown;
    // The margin is 6 percent of the longer side. Artwork of 200 by 50 gets 12 on each side, so
    // the view box measures 224 by 74.
    const margin = 0.06 * Math.max(bounds.w, bounds.h);
    const { x, y, w, h } = bounds;
    this.el.setAttribute('viewBox', [x - margin, y - margin, w + 2 * margin, h + 2 * margin].join(' '));
    // The band and the lines are the same elements each time. They come last because SVG paints
    // later children on top.
    this.el.replaceChildren(
      ...items.map(item =>
        svgElement('path', {
          d: writePathData(item.subpaths),
          fill: colorOf(item.fill),
          stroke: colorOf(item.stroke),
          'stroke-width': item.strokeWidth,
          'fill-rule': item.fillRule,
          opacity: item.opacity,
        }),
      ),
      this.band,
      ...this.lines,
    );
  }

  private drawGuides(): void {
    const { x, y, w, h } = this.shown.bounds;
    // An empty or unreadable field counts as 0, and values outside 0 to 100 are held at the ends.
    // With x = 10 and w = 200, a field of 25 puts its guide at 60.
    const [start, end] = this.fields.map(field => x + clamp((field.read() || 0) / 100, 0, 1) * w);
    const set = (element: SVGElement, attributes: Record<string, number>): void => {
      for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
    };
    // The start may lie to the right of the end, and a rectangle cannot have a negative width,
    // hence the minimum and the absolute difference.
    set(this.band, { x: Math.min(start, end), y, width: Math.abs(end - start), height: h });
    set(this.lines[0], { x1: start, x2: start, y1: y, y2: y + h });
    set(this.lines[1], { x1: end, x2: end, y1: y, y2: y + h });
  }

  /** Drags the guide closest to the pointer. */
  private press(press: PointerEvent): void {
    if (press.button !== 0 || this.disabled) return;
    press.preventDefault();
    const { bounds } = this.shown;
    // Converts screen pixels to artwork units through the inverse matrix, then to percent of the
    // length. The matrix is fetched for each event, so scrolling or resizing during a drag does no
    // harm. The result can lie outside 0 to 100 when the pointer is in the margin.
    const percentAt = ({ clientX, clientY }: PointerEvent): number => {
      const toArt = this.el.getScreenCTM()!.inverse();
      return ((new DOMPoint(clientX, clientY).matrixTransform(toArt).x - bounds.x) / bounds.w) * 100;
    };
    const from = percentAt(press);
    const [start, end] = this.fields;
    // At equal distance the start guide is taken. The choice is made once, so a drag keeps its
    // guide even when it passes the other one.
    const field = Math.abs(start.read() - from) <= Math.abs(end.read() - from) ? start : end;
    const move = (event: PointerEvent) => field.enter(clamp(roundTo(percentAt(event), 1), 0, 100));
    // The guide jumps to the pointer at once, so a click without any movement also sets it.
    move(press);
    followPointer(this.el as unknown as HTMLElement, press, move, () =>
      field.el.dispatchEvent(new Event('change', { bubbles: true })),
    );
  }
}

function colorOf(paint: Paint | null): string {
  // Paint with color stops is simplified to its first stop. No paint, an empty stop list or any
  // other kind of paint gives `none`, which SVG leaves unpainted.
  if (paint?.type === 'solid') return paint.color;
  return (paint && 'stops' in paint && paint.stops[0]?.color) || 'none';
}
