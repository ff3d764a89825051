/*
 * Draws regular polygons and stars, by dragging from the center or from values entered in a
 * dialog. The base class calls `build` on each update of a drag and inserts or rebuilds the
 * result, while null means that there is nothing to draw yet. Both tools keep their counts in
 * fields, so the arrow keys, the settings and the dialog change the same value, which lasts from
 * one shape to the next. Each result carries its live shape next to the computed outline.
 */
import { clamp } from '../../base/numbers';
import { defaultStarInnerRadius, liveShapeOutline } from '../../core/geometry/shapes';
import type { LiveShape, PolygonShape, StarShape } from '../../core/geometry/types';
import type { ToolSettings } from '../options/tool-settings';
import type { PathItem } from './shape-items';
import { type ShapeDrag, ShapeTool } from './shape-tool';

/** The minimum and maximum number of sides or points. */
const LEAST = 3;
const MOST = 1000;

/** Returns the rotation at which the first vertex points toward the pointer, or up with Shift. In degrees. */
export function dragAngle({ x0, y0, x, y, shift }: ShapeDrag): number {
  // `atan2` gives 0 for a pointer to the right, and y grows downward, while a rotation of 0 points
  // up. Hence the 90: straight up is -90 + 90 = 0, to the right is 0 + 90 = 90.
  return shift ? 0 : (Math.atan2(y - y0, x - x0) * 180) / Math.PI + 90;
}

/** Returns the distance between the press and the pointer. */
export function dragRadius({ x0, y0, x, y }: ShapeDrag): number {
  return Math.hypot(x - x0, y - y0);
}

export class PolygonTool extends ShapeTool {
  sides = 6;

  build(drag: ShapeDrag): PathItem | null {
    return this.polygon(drag.x0, drag.y0, dragRadius(drag), dragAngle(drag));
  }

  override arrow(step: number): boolean {
    // Returns true even at a limit, where the count stays as it is, so the key still counts as
    // handled.
    this.sides = clamp(this.sides + step, LEAST, MOST);
    return true;
  }

  override settings(): ToolSettings {
    return {
      fields: [countField('sides', 'Sides', this.sides)],
      set: (_key, value) => {
        this.sides = Number(value);
      },
    };
  }

  override async clickDialog(x: number, y: number): Promise<void> {
    const values = await this.app.dialogs.form<{ r: number; sides: number }>({
      title: this.title,
      fields: [
        { key: 'r', label: 'Radius', type: 'length', value: 50 },
        countField('sides', 'Sides', this.sides),
      ],
    });
    // The negated comparison also catches NaN. The check comes first so that a rejected dialog
    // leaves the side count unchanged.
    if (!values || !(values.r > 0)) return;
    this.sides = values.sides;
    this.insertExact(this.polygon(x, y, values.r, 0));
  }

  private polygon(cx: number, cy: number, r: number, angle: number): PathItem | null {
    const shape: PolygonShape = { kind: 'polygon', cx, cy, r, sides: this.sides, angle };
    return r > 0 ? outlined(shape) : null;
  }
}

export class StarTool extends ShapeTool {
  points = 5;
  /** The inner radius as a fraction of the outer one. */
  ratio = 0.5;
  /** The inner radius held constant by Mod, and that of the last drawn star. Reset with each drag. */
  private inner: { drag: ShapeDrag; held: number | null; last: number | null } | null = null;

  build(drag: ShapeDrag): PathItem | null {
    const r = dragRadius(drag);
    // Testing `r` first also keeps `innerRadius` from dividing by zero.
    return r > 0 ? this.star(drag.x0, drag.y0, r, this.innerRadius(drag, r), dragAngle(drag)) : null;
  }

  override arrow(step: number): boolean {
    this.points = clamp(this.points + step, LEAST, MOST);
    return true;
  }

  override settings(): ToolSettings {
    return {
      fields: [countField('points', 'Points', this.points)],
      set: (_key, value) => {
        this.points = Number(value);
      },
    };
  }

  override async clickDialog(x: number, y: number): Promise<void> {
    const values = await this.app.dialogs.form<{ r1: number; r2: number; points: number }>({
      title: this.title,
      fields: [
        { key: 'r1', label: 'Radius 1', type: 'length', value: 50 },
        { key: 'r2', label: 'Radius 2', type: 'length', value: 25 },
        countField('points', 'Points', this.points),
      ],
    });
    if (!values || !(values.r1 > 0)) return;
    this.points = values.points;
    // A negative inner radius becomes 0. The values entered here don't change `ratio`, which only
    // drags use.
    this.insertExact(this.star(x, y, values.r1, Math.max(0, values.r2), 0));
  }

  /**
   * Mod takes precedence over Alt. Example with ratio 0.5: at radius 100 the inner radius is 50,
   * and with Mod held it is still 50 at radius 200. Releasing Mod there sets the ratio to 50 / 200
   * = 0.25, so radius 300 gives 75.
   */
  private innerRadius(drag: ShapeDrag, r: number): number {
    // Every press creates a new drag object, so comparing identity is enough to notice a new drag.
    if (this.inner?.drag !== drag) this.inner = { drag, held: null, last: null };
    const { inner } = this;
    if (drag.mod) inner.held ??= inner.last ?? r * this.ratio;
    else if (inner.held !== null) {
      // After Mod is released, keep the reached proportion.
      this.ratio = Math.min(1, inner.held / r);
      // Cleared only after the ratio is computed from it, so that the return below uses the new
      // ratio. That ratio also applies to later drags.
      inner.held = null;
    } else if (drag.alt) return (inner.last = defaultStarInnerRadius(r, this.points));
    return (inner.last = inner.held ?? r * this.ratio);
  }

  private star(cx: number, cy: number, r1: number, r2: number, angle: number): PathItem {
    const shape: StarShape = { kind: 'star', cx, cy, r1, r2, points: this.points, angle };
    return outlined(shape);
  }
}

function outlined(shape: LiveShape): PathItem {
  return { anchors: liveShapeOutline(shape) ?? [], closed: true, shape };
}

/**
 * Gives both tools the same limits in settings and dialogs as the arrow keys have.
 */
function countField<K extends string>(key: K, label: string, value: number) {
  return { key, label, type: 'number', integer: true, value, min: LEAST, max: MOST } as const;
}
