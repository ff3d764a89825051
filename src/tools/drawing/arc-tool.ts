import { clamp } from '../../base/numbers';
import { arcAnchors } from '../../core/geometry/shapes';
import type { Point } from '../../core/geometry/types';
import { evenSides } from '../../editing/gestures/drag-rect';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import type { PathItem } from './shape-items';
import type { ShapeDrag } from './shape-tool';
import { ShapeToolWithOptions } from './shape-tool-with-options';

interface ArcOptions {
  /** The size of an arc created with the dialog. */
  lx: number;
  ly: number;
  closed: boolean;
  /** The axis along which the arc starts. */
  base: 'x' | 'y';
  /** From −100 (concave) to 100 (convex). */
  slope: number;
  fill: boolean;
}

export class ArcTool extends ShapeToolWithOptions<ArcOptions> {
  static override readonly defaults: ArcOptions = {
    lx: 100,
    ly: 100,
    closed: false,
    base: 'x',
    slope: 50,
    fill: false,
  };

  override get optionsTitle(): string {
    return 'Arc Segment Tool Options';
  }

  get optionFields(): FormField[] {
    const { lx, ly, closed, base, slope, fill } = this.options;
    return [
      { key: 'lx', label: 'Length X-Axis', type: 'length', value: lx, min: 0 },
      { key: 'ly', label: 'Length Y-Axis', type: 'length', value: ly, min: 0 },
      {
        key: 'closed',
        label: 'Type',
        type: 'radio',
        value: closed ? 'closed' : 'open',
        options: [
          { value: 'open', label: 'Open' },
          { value: 'closed', label: 'Closed' },
        ],
      },
      {
        key: 'base',
        label: 'Base Along',
        type: 'radio',
        value: base,
        options: [
          { value: 'x', label: 'X Axis' },
          { value: 'y', label: 'Y Axis' },
        ],
      },
      {
        key: 'slope',
        label: 'Slope (concave -100 to convex 100)',
        type: 'range',
        value: slope,
        min: -100,
        max: 100,
      },
      { key: 'fill', label: 'Fill Arc', type: 'checkbox', value: fill },
    ];
  }

  override readOptions({ lx, ly, closed, base, slope, fill }: FormValues): ArcOptions {
    return {
      lx: Number(lx),
      ly: Number(ly),
      closed: closed === 'closed',
      base: base === 'y' ? 'y' : 'x',
      slope: clamp(Number(slope ?? this.options.slope), -100, 100),
      fill: !!fill,
    };
  }

  build({ x0, y0, x, y, shift, alt }: ShapeDrag): PathItem {
    const side = shift ? evenSides(x - x0, y - y0) : { x: x - x0, y: y - y0 };
    const start = alt ? { x: x0 - side.x, y: y0 - side.y } : { x: x0, y: y0 };
    return this.arc(start, { x: x0 + side.x, y: y0 + side.y });
  }

  exact(x: number, y: number, { lx, ly }: ArcOptions): PathItem | null {
    return lx > 0 && ly > 0 ? this.arc({ x, y }, { x: x + lx, y: y + ly }) : null;
  }

  override arrow(step: number): boolean {
    this.setOptions({ slope: clamp(this.options.slope + 10 * step, -100, 100) });
    return true;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const { slope, closed, base } = this.options;
    const changes: Record<string, Partial<ArcOptions>> = {
      x: { slope: -slope },
      c: { closed: !closed },
      f: { base: base === 'y' ? 'x' : 'y' },
    };
    const change = changes[event.key.toLowerCase()];
    return this.drag?.moved && change ? this.redrawWith(change) : super.onKeyDown(event);
  }

  private arc(start: Point, end: Point): PathItem {
    const { slope, base, closed, fill } = this.options;
    return {
      anchors: arcAnchors(start.x, start.y, end.x, end.y, { slope, base, closed }),
      closed,
      style: this.fillStyle(fill || closed),
    };
  }
}
