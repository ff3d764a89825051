/*
 * Lets the user distort objects by dragging the four corners of a box, or moving them with the
 * arrow keys. Corners and outlines are kept relative to the box, where 0 and 1 are its edges, and
 * are converted to view units only for drawing. Each pointer or key event ends in a move, which
 * replaces the corners, redraws everything and reports the change. The dialog reads its result
 * straight from the editor's corners.
 */
import { clamp } from '../../base/numbers';
import { flattenSubpath } from '../../core/geometry/curves';
import type { Point, Rect } from '../../core/geometry/types';
import { rawSubpaths } from '../../core/live/path-effects';
import { outlineLeaves } from '../../core/render/selection-outlines';
import { ARROW_DIRECTIONS } from '../../editing/gestures/arrow-directions';
import { UNIT_SQUARE_CORNERS } from '../../engines/distortion/effect-options';
import { bilinearCornerMap } from '../../engines/distortion/free-distort';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { svgElement } from '../../shell/ui/svg-element';
import type { EffectDialog, EffectDialogContext } from './custom-effect-dialog';

interface FreeDistort {
  corners: readonly Readonly<Point>[];
}

const VIEW = { w: 320, h: 220 };
/**
 * The order must match that of the corner arrays, since a label and its corner are paired by
 * index.
 */
const CORNERS = ['Top left corner', 'Top right corner', 'Bottom right corner', 'Bottom left corner'];
const HANDLE = 12;
/** How far corners can be dragged, as a multiple of the box size. */
const [LEAST, MOST] = [-1, 2];
const UNIT_SQUARE: Rect = { x: 0, y: 0, w: 1, h: 1 };

export const freeDistortDialog: EffectDialog<FreeDistort> = {
  className: 'fx-free-distort',
  build(context) {
    const editor = new CornerEditor(context);
    const reset = buildElement(
      'button.btn.small',
      { type: 'button', onclick: () => editor.reset() },
      'Reset',
    );
    return {
      body: [editor.el, reset],
      read: () => ({ corners: editor.corners }),
      // With the first handle focused, the arrow keys work as soon as the dialog opens.
      focus: () => editor.handles[0] as unknown as HTMLElement,
    };
  },
};

/** Returns the outlines of the objects as polygons, or their bounding box if they have none. */
function freeDistortPreviewOutlines({
  doc,
  targets,
  bounds,
}: Pick<EffectDialogContext<unknown>, 'doc' | 'targets' | 'bounds'>): { points: Point[]; closed: boolean }[] {
  const leaves = targets.flatMap(node => outlineLeaves(doc, node));
  const outlines = leaves
    .filter(({ type }) => type === 'path' || type === 'compound')
    .flatMap(node => rawSubpaths(doc, node))
    .map(({ anchors, closed }) => ({ points: flattenSubpath(anchors, closed, 0.5), closed }));
  // Objects of other types contribute no outlines, so a selection without paths is shown as its
  // box.
  if (outlines.length) return outlines;
  const { x, y, w, h } = bounds;
  const points = UNIT_SQUARE_CORNERS.map(corner => ({ x: x + corner.x * w, y: y + corner.y * h }));
  return [{ points, closed: true }];
}

/** Shows the objects in a box with draggable corners. */
class CornerEditor {
  /**
   * The array is replaced and not changed in place, because it may be the starting value or the
   * shared constant that reset assigns.
   */
  corners: readonly Readonly<Point>[];
  readonly el: SVGSVGElement;
  readonly handles: SVGElement[];
  private readonly artwork = svgElement('path', { class: 'fx-distort-artwork' });
  private readonly frame = svgElement('path', { class: 'fx-distort-frame' });
  /**
   * Kept undistorted, so that each drawing bends the original points and not the result of the
   * previous one.
   */
  private readonly outlines: { points: Point[]; closed: boolean }[];
  /** The width and height of the box in view units. */
  private readonly size: { w: number; h: number };
  private readonly changed: () => void;

  constructor(context: EffectDialogContext<FreeDistort>) {
    const { start, bounds, changed } = context;
    const { x, y } = bounds;
    // A flat object has no width or height. Using 1 instead keeps the divisions below from giving
    // infinite or undefined positions.
    const w = bounds.w > 0 ? bounds.w : 1;
    const h = bounds.h > 0 ? bounds.h : 1;
    // The box fills at most half the view each way, leaving room for corners outside it. For 200
    // by 100 the factor is min(160 / 200, 110 / 100) = 0.8, and the box becomes 160 by 80.
    const fit = Math.min(VIEW.w / 2 / w, VIEW.h / 2 / h);
    this.size = { w: w * fit, h: h * fit };
    this.outlines = freeDistortPreviewOutlines({ ...context, bounds: { x, y, w, h } }).map(outline => ({
      ...outline,
      points: outline.points.map(point => ({ x: (point.x - x) / w, y: (point.y - y) / h })),
    }));
    this.corners = start.corners;
    this.changed = changed;
    this.handles = CORNERS.map((label, i) => this.makeHandle(label, i));
    this.el = svgElement(
      'svg',
      {
        viewBox: `0 0 ${VIEW.w} ${VIEW.h}`,
        role: 'group',
        'aria-label': 'Corners of the distortion. Drag a corner, or focus it and use the arrow keys.',
      },
      this.artwork,
      this.frame,
      ...this.handles,
    );
    // Drawing reads the size, outlines, corners and handles, so all of them must be set by now.
    this.draw();
  }

  reset(): void {
    this.corners = UNIT_SQUARE_CORNERS;
    this.draw();
    this.changed();
  }

  private move(index: number, { x, y }: Point): void {
    // A corner pulled to 2.3 stops at 2, so it can leave the box by one box size at most on either
    // side.
    const corner = { x: clamp(x, LEAST, MOST), y: clamp(y, LEAST, MOST) };
    this.corners = this.corners.with(index, corner);
    this.draw();
    this.changed();
  }

  private makeHandle(label: string, index: number): SVGElement {
    const handle = svgElement('rect', {
      class: 'fx-distort-handle',
      width: HANDLE,
      height: HANDLE,
      tabindex: 0,
      role: 'slider',
      'aria-label': label,
    });
    handle.addEventListener('pointerdown', press => {
      if (press.button !== 0) return;
      press.preventDefault();
      handle.focus();
      followPointer(handle as unknown as HTMLElement, press, event => this.move(index, this.pointAt(event)));
    });
    handle.addEventListener('keydown', event => {
      // Keys without a direction are left alone, so that Tab and others keep their usual effect.
      const step = ARROW_DIRECTIONS[event.key];
      if (!step) return;
      event.preventDefault();
      // One press moves the corner by 1% of the box, or by 10% with Shift.
      const far = event.shiftKey ? 0.1 : 0.01;
      const { x, y } = this.corners[index];
      this.move(index, { x: x + step[0] * far, y: y + step[1] * far });
    });
    return handle;
  }

  /** Returns the pointer position relative to the box, where 1 is its full size. */
  private pointAt({ clientX, clientY }: PointerEvent): Point {
    const { left, top, width, height } = this.el.getBoundingClientRect();
    // An SVG keeps its proportions by default and is centered in its element, so the smaller ratio
    // is the scale in use. At 640 by 220 pixels it is min(2, 1) = 1.
    const scale = Math.min(width / VIEW.w, height / VIEW.h);
    const x = (clientX - left - width / 2) / scale;
    const y = (clientY - top - height / 2) / scale;
    // The offset is measured from the center of the box. With a box 160 wide, 80 units to the
    // right give 80 / 160 + 0.5 = 1, its right edge.
    return { x: x / this.size.w + 0.5, y: y / this.size.h + 0.5 };
  }

  private toView({ x, y }: Readonly<Point>): string {
    const { w, h } = this.size;
    // Reverses pointAt within the view: for a box 160 wide, 0 lands at 160 - 80 = 80. The pair is
    // returned as text that fits directly into path data.
    return `${(VIEW.w / 2 + (x - 0.5) * w).toFixed(1)} ${(VIEW.h / 2 + (y - 0.5) * h).toFixed(1)}`;
  }

  private draw(): void {
    const map = bilinearCornerMap(this.corners, UNIT_SQUARE);
    // The map writes its result into this one object, which can be reused because toView turns it
    // into text before the next point.
    const at = { x: 0, y: 0 };
    const bent = this.outlines.map(({ points, closed }) => {
      const places = points.map(({ x, y }) => {
        map(x, y, at);
        return this.toView(at);
      });
      // An outline without points is skipped, since a bare M would make the path data invalid.
      return places.length ? `M${places.join('L')}${closed ? 'Z' : ''}` : '';
    });
    this.artwork.setAttribute('d', bent.join(''));
    this.frame.setAttribute('d', `M${this.corners.map(corner => this.toView(corner)).join('L')}Z`);
    this.handles.forEach((handle, i) => {
      const { x, y } = this.corners[i];
      // Reading the numbers back from the text gives the handle the same rounding as the frame.
      // Half the handle size is then taken off to center it on the corner.
      const [left, top] = this.toView({ x, y }).split(' ').map(Number);
      handle.setAttribute('x', (left - HANDLE / 2).toFixed(1));
      handle.setAttribute('y', (top - HANDLE / 2).toFixed(1));
      // This attribute holds a single number, so it gives only the horizontal position, and the
      // text below names both.
      handle.setAttribute('aria-valuenow', String(Math.round(x * 100)));
      handle.setAttribute('aria-valuetext', `${Math.round(x * 100)}% across, ${Math.round(y * 100)}% down`);
    });
  }
}
