/*
 * Builds rectangles, rounded rectangles and ellipses from a box that is either dragged out or
 * entered as a size after a click. Both ways end in `buildIn`, which turns the box into closed
 * anchors and a `shape` record with center and size. The last entered size is kept in the
 * preferences under `sizeKey`, so the two rectangle tools share one size and the ellipse has its
 * own. A subclass adds a dialog value by overriding `furtherFields` and `takeValues` together.
 */
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import type { ToolSettings } from '../options/tool-settings';
import type { PathItem } from './shape-items';
import { type ShapeClick, type ShapeDrag, ShapeTool } from './shape-tool';

const LEAST_SIZE = 0.01;

/** A tool whose shape fills the dragged rectangle. */
abstract class BoxShapeTool extends ShapeTool {
  /** The preference with the last entered size. */
  protected abstract readonly sizeKey: 'lastRect' | 'lastEllipse';

  protected abstract buildIn(box: Rect): PathItem;

  build(drag: ShapeDrag): PathItem {
    return this.buildIn(this.box(drag));
  }

  /** Changes the defaults of the next dialog. */
  override settings(): ToolSettings {
    // The radius field keeps its own minimum of 0, because 0 is a valid radius, while width and
    // height must stay above 0.
    return {
      fields: this.fields.map(field => (field.key === 'r' ? field : { ...field, min: LEAST_SIZE })),
      set: (key, value) => {
        // Each call brings a single value, so the other dimension is taken from the stored size:
        // with 100 × 100 stored, setting `w` to 40 stores 40 × 100.
        if (key === 'w' || key === 'h')
          this.app.prefs.set(this.sizeKey, { ...this.lastSize, [key]: Number(value) });
        else this.takeValues({ [key]: value });
      },
    };
  }

  /**
   * Asks for a size and inserts the shape at the clicked point: its center with Alt, otherwise its top left
   * corner.
   */
  override async clickDialog(x: number, y: number, { alt }: ShapeClick): Promise<void> {
    const { prefs, dialogs } = this.app;
    const values = await dialogs.form({ title: this.title, fields: this.fields });
    // Without values both numbers are NaN. The negated comparisons reject NaN as well as 0 and
    // negative sizes, so nothing is stored or inserted.
    const [w, h] = [Number(values?.w), Number(values?.h)];
    if (!values || !(w > 0) || !(h > 0)) return;
    prefs.set(this.sizeKey, { w, h });
    // Must come before `buildIn`, which reads the radius that the rounded rectangle stores here.
    this.takeValues(values);
    // A 40 × 20 shape clicked at (50, 50) gets its top left corner at (30, 40) with Alt, otherwise
    // at (50, 50).
    this.insertExact(this.buildIn({ x: alt ? x - w / 2 : x, y: alt ? y - h / 2 : y, w, h }));
  }

  private get lastSize(): { w: number; h: number } {
    return this.app.prefs.get(this.sizeKey) ?? { w: 100, h: 100 };
  }

  private get fields(): FormField[] {
    const { w, h } = this.lastSize;
    return [
      { key: 'w', label: 'Width', type: 'length', value: w },
      { key: 'h', label: 'Height', type: 'length', value: h },
      ...this.furtherFields(),
    ];
  }

  /** Additional fields of the dialog. `takeValues` stores their values. */
  protected furtherFields(): FormField[] {
    return [];
  }
  protected takeValues(_values: FormValues): void {}
}

export class RectangleTool extends BoxShapeTool {
  static override readonly id: string = 'rectangle';
  static override readonly label: string = 'Rectangle Tool';
  static override readonly shortcut: string = 'M';
  static override readonly icon: string = 'tool-rectangle';
  static override readonly hint: string =
    'Drag to draw a rectangle | Shift for a square | Option to draw from the center | Click to enter a size';

  protected readonly sizeKey = 'lastRect';

  get radius(): number {
    return 0;
  }

  /**
   * Ignores the value, so a plain rectangle keeps square corners. The rounded rectangle overrides
   * both accessors and reuses `buildIn`.
   */
  set radius(_radius: number) {}

  protected buildIn({ x, y, w, h }: Rect): PathItem {
    const r = this.radius;
    return {
      anchors: roundedRectAnchors(x, y, w, h, r),
      closed: true,
      shape: { kind: 'rect', cx: x + w / 2, cy: y + h / 2, w, h, radii: [r, r, r, r], angle: 0 },
    };
  }
}

export class RoundedRectangleTool extends RectangleTool {
  static override readonly id: string = 'rounded-rectangle';
  static override readonly label: string = 'Rounded Rectangle Tool';
  static override readonly shortcut: string = '';
  static override readonly icon: string = 'tool-rounded-rectangle';
  static override readonly hint: string =
    'Drag to draw a rounded rectangle | Up/Down Arrow changes the corner radius while dragging';

  override get radius(): number {
    return Math.max(0, this.app.prefs.get('cornerRadius'));
  }

  override set radius(radius: number) {
    this.app.prefs.set('cornerRadius', Math.max(0, radius));
  }

  override arrow(step: number): boolean {
    // Reads and writes through the accessors, so the result can't be negative: a step of -10 from
    // a radius of 5 stores 0.
    this.radius += step;
    return true;
  }

  /** The left arrow key removes the rounding, the right one sets the maximum radius. */
  override onKeyDown(event: KeyboardEvent): boolean {
    const { drag } = this;
    if (!drag?.moved || (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight'))
      return super.onKeyDown(event);
    const { w, h } = this.box(drag);
    // Half of the shorter side is the largest radius that fits: 15 for a box of 80 × 30.
    this.radius = event.key === 'ArrowLeft' ? 0 : Math.min(w, h) / 2;
    this.update(null);
    return true;
  }

  protected override furtherFields(): FormField[] {
    return [{ key: 'r', label: 'Corner Radius', type: 'length', min: 0, value: this.radius }];
  }

  /**
   * `settings` passes one value at a time but handles `w` and `h` itself, so `r` is present here
   * in that case too.
   */
  protected override takeValues({ r }: FormValues): void {
    this.radius = Number(r);
  }
}

export class EllipseTool extends BoxShapeTool {
  static override readonly id: string = 'ellipse';
  static override readonly label: string = 'Ellipse Tool';
  static override readonly shortcut: string = 'L';
  static override readonly icon: string = 'tool-ellipse';
  static override readonly hint: string =
    'Drag to draw an ellipse | Shift for a circle | Option to draw from the center | Click to enter a size';

  protected readonly sizeKey = 'lastEllipse';

  /**
   * The box has its origin at the top left, the shape record at the center: a 40 × 60 box at (10,
   * 20) gives the center (30, 50).
   */
  protected buildIn({ x, y, w, h }: Rect): PathItem {
    return {
      anchors: ellipseAnchors(x, y, w, h),
      closed: true,
      shape: { kind: 'ellipse', cx: x + w / 2, cy: y + h / 2, w, h, angle: 0 },
    };
  }
}
