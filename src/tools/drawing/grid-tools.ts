/*
 * Draws rectangular and polar grids as lists of separate shapes that fill a dragged box or a box
 * of an entered size. The shared base class handles the box and the keys, while each grid supplies
 * its defaults, dialog fields, key table and `buildIn`. Keys pressed during a drag and the dialog
 * work on the same options, from which `buildIn` reads the number of lines, their skew and the
 * fill.
 */
import { clamp } from '../../base/numbers';
import { lineAnchors, polarGridLines, rectGridLines } from '../../core/geometry/shapes';
import type { Anchor, Rect } from '../../core/geometry/types';
import type { FormField } from '../../shell/ui/dialog-types';
import type { ShapeItem } from './shape-items';
import type { ShapeDrag } from './shape-tool';
import { ShapeToolWithOptions } from './shape-tool-with-options';

interface GridOptions {
  /** The size of a grid created with the dialog. */
  w: number;
  h: number;
  /**
   * Applies to the closed outlines only. Single lines are created without a fill.
   */
  fill: boolean;
}

/** The keys of all numeric options. */
type NumericKey<Options> = { [K in keyof Options]: Options[K] extends number ? K : never }[keyof Options];

/** For each key pressed during a drag, the option that it changes and by how much. */
type KeySteps<Options> = Readonly<Record<string, readonly [NumericKey<Options> & string, number]>>;

/** A tool that draws a group of lines in the dragged rectangle. */
abstract class GridShapeTool<Options extends GridOptions> extends ShapeToolWithOptions<Options> {
  /** The keys that skew the lines toward one side. */
  static readonly skewKeys: KeySteps<never> | object = {};
  /** The options that the arrow keys change. */
  protected abstract readonly counts: { upDown: NumericKey<Options>; leftRight: NumericKey<Options> };

  /**
   * Takes only position and size from the box. Counts, skews and fill come from `this.options`.
   */
  protected abstract buildIn(box: Rect): ShapeItem[];

  build(drag: ShapeDrag): ShapeItem[] {
    return this.buildIn(this.box(drag));
  }

  exact(x: number, y: number, { w, h }: Options): ShapeItem[] | null {
    // The size fields allow 0, but a grid without area can't be built, so the result is null. NaN
    // fails the comparisons too.
    return w > 0 && h > 0 ? this.buildIn({ x, y, w, h }) : null;
  }

  override arrow(step: number): boolean {
    this.setOptions(this.counted(this.counts.upDown, step));
    return true;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    // The keys below have their special meaning only once a drag has moved. Before that, the base
    // class handles them.
    if (!this.drag?.moved) return super.onKeyDown(event);
    if (event.key === 'ArrowLeft') return this.redrawWith(this.counted(this.counts.leftRight, -1));
    if (event.key === 'ArrowRight') return this.redrawWith(this.counted(this.counts.leftRight, 1));
    // Static members aren't reached through the instance, so the table is read from the
    // constructor. This gives the table of the concrete tool instead of the empty one above.
    const { skewKeys } = this.constructor as typeof GridShapeTool;
    // Lower case makes the letters work while Shift is held or Caps Lock is on. For a key not in
    // the table, the empty array leaves `key` undefined.
    const [key, step] = (skewKeys as KeySteps<Options>)[event.key.toLowerCase()] ?? [];
    if (!key) return super.onKeyDown(event);
    // Keeps to the range of the skew fields: a skew of 95 raised by 10 becomes 100.
    return this.redrawWith({ [key]: clamp(Number(this.options[key]) + step, -100, 100) } as Partial<Options>);
  }

  private counted(key: NumericKey<Options>, step: number): Partial<Options> {
    // Stops at 0, which means no dividers.
    return { [key]: Math.max(0, Number(this.options[key]) + step) } as Partial<Options>;
  }
}

interface RectGridOptions extends GridOptions {
  /** Number of lines between the edges: `rows` are horizontal, `cols` vertical. */
  rows: number;
  cols: number;
  /**
   * From -100 (lines gather at the top) to 100 (bottom).
   */
  rowSkew: number;
  /**
   * From -100 (lines gather at the left) to 100 (right).
   */
  colSkew: number;
  /** If true, the edges are a rectangle instead of four lines. */
  frame: boolean;
}

export class RectangularGridTool extends GridShapeTool<RectGridOptions> {
  static override readonly defaults: RectGridOptions = {
    w: 100,
    h: 100,
    rows: 4,
    cols: 4,
    rowSkew: 0,
    colSkew: 0,
    frame: true,
    fill: false,
  };
  static override readonly skewKeys: KeySteps<RectGridOptions> = {
    f: ['rowSkew', -10],
    v: ['rowSkew', 10],
    x: ['colSkew', -10],
    c: ['colSkew', 10],
  };

  protected readonly counts = { upDown: 'rows', leftRight: 'cols' } as const;

  get optionFields(): FormField[] {
    const { w, h, rows, cols, rowSkew, colSkew, frame, fill } = this.options;
    return [
      ...sizeFields(w, h),
      countField('rows', 'Horizontal Dividers', rows),
      skewField('rowSkew', 'Horizontal Skew (top -100 to bottom 100)', rowSkew),
      countField('cols', 'Vertical Dividers', cols),
      skewField('colSkew', 'Vertical Skew (left -100 to right 100)', colSkew),
      { key: 'frame', label: 'Use Outside Rectangle as Frame', type: 'checkbox', value: frame },
      { key: 'fill', label: 'Fill Grid', type: 'checkbox', value: fill },
    ];
  }

  protected buildIn({ x, y, w, h }: Rect): ShapeItem[] {
    const { rows, cols, rowSkew, colSkew, frame, fill } = this.options;
    // The options count dividing lines, but `rectGridLines` takes the number of cells: 4 dividers
    // make 5 rows.
    const grid = rectGridLines(x, y, w, h, rows + 1, cols + 1, { rowSkew, colSkew });
    const edges = grid.frame.map(({ x, y }, i) => {
      // The modulo connects the fourth corner back to the first, which completes the four edges.
      const next = grid.frame[(i + 1) % 4];
      return line(lineAnchors(x, y, next.x, next.y));
    });
    // Only the frame is a closed shape that can be filled. With four separate edges, `fill` has no
    // effect.
    const outside = frame ? [{ anchors: grid.frame, closed: true, style: this.fillStyle(fill) }] : edges;
    return [...outside, ...grid.lines.map(line)];
  }
}

interface PolarGridOptions extends GridOptions {
  /** Number of ellipses inside the outer one. */
  rings: number;
  /** Number of lines from the center. */
  dividers: number;
  /**
   * From -100 (ellipses move inward) to 100 (outward).
   */
  ringSkew: number;
  radialSkew: number;
  /** If true, the ellipses form a compound path, in which every other ring is filled. */
  compound: boolean;
}

export class PolarGridTool extends GridShapeTool<PolarGridOptions> {
  static override readonly defaults: PolarGridOptions = {
    w: 100,
    h: 100,
    rings: 5,
    dividers: 5,
    ringSkew: 0,
    radialSkew: 0,
    compound: false,
    fill: false,
  };
  /**
   * F and V skew the dividers here, X and C the ellipses. Each press changes the skew by 10, so
   * ten presses from 0 reach the limit.
   */
  static override readonly skewKeys: KeySteps<PolarGridOptions> = {
    x: ['ringSkew', -10],
    c: ['ringSkew', 10],
    f: ['radialSkew', -10],
    v: ['radialSkew', 10],
  };

  protected readonly counts = { upDown: 'rings', leftRight: 'dividers' } as const;

  get optionFields(): FormField[] {
    const { w, h, rings, dividers, ringSkew, radialSkew, compound, fill } = this.options;
    return [
      ...sizeFields(w, h),
      countField('rings', 'Concentric Dividers', rings),
      skewField('ringSkew', 'Concentric Skew (in -100 to out 100)', ringSkew),
      countField('dividers', 'Radial Dividers', dividers),
      skewField('radialSkew', 'Radial Skew (bottom -100 to top 100)', radialSkew),
      { key: 'compound', label: 'Create Compound Path from Ellipses', type: 'checkbox', value: compound },
      { key: 'fill', label: 'Fill Grid', type: 'checkbox', value: fill },
    ];
  }

  protected buildIn({ x, y, w, h }: Rect): ShapeItem[] {
    const { rings, dividers, ringSkew, radialSkew, compound, fill } = this.options;
    // Both counts are passed unchanged, unlike those of the rectangular grid, which are raised by
    // 1.
    const grid = polarGridLines(x, y, w, h, rings, dividers, { ringSkew, radialSkew });
    const style = this.fillStyle(fill);
    const lines = grid.lines.map(line);
    // A compound path needs at least two ellipses. With 0 rings there is only the outer one, which
    // is then added as a plain closed shape.
    if (compound && grid.circles.length > 1) return [...lines, { compound: grid.circles, style }];
    return [...grid.circles.map(anchors => ({ anchors, closed: true, style })), ...lines];
  }
}

/**
 * The fill is explicitly null, so that a line stays unfilled whatever the `fill` option says.
 */
function line(anchors: Anchor[]): ShapeItem {
  return { anchors, closed: false, style: { fill: null } };
}

function sizeFields(w: number, h: number): FormField[] {
  return [
    { key: 'w', label: 'Width', type: 'length', value: w, min: 0 },
    { key: 'h', label: 'Height', type: 'length', value: h, min: 0 },
  ];
}

function countField(key: string, label: string, value: number): FormField {
  return { key, label, type: 'number', integer: true, value, min: 0, max: 999 };
}

/**
 * The limits match the clamping in `onKeyDown`, so a skew changed with the keys still fits the
 * slider.
 */
function skewField(key: string, label: string, value: number): FormField {
  return { key, label, type: 'range', value, min: -100, max: 100 };
}
