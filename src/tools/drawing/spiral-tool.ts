/*
 * Draws spirals, either by dragging from the center or from the numbers of a dialog. Both ways end
 * in `exact`, which makes the anchors; a drag supplies its own radius and then turns the result
 * toward the pointer. Decay, segments and direction come from the stored options, so changes made
 * with Mod, the arrows or R during a drag also apply to later spirals.
 */
import { clamp, roundTo } from '../../base/numbers';
import type { ToolEvent } from '../../core/editor/tool-event';
import { transformAnchors } from '../../core/geometry/curves';
import { rotateMatrix } from '../../core/geometry/matrix';
import { spiralAnchors } from '../../core/geometry/shapes';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import { dragAngle, dragRadius } from './polygon-and-star-tools';
import type { PathItem } from './shape-items';
import type { ShapeDrag } from './shape-tool';
import { ShapeToolWithOptions } from './shape-tool-with-options';

interface SpiralOptions {
  /** The outer radius of a spiral created with the dialog. */
  r: number;
  /** The percentage of the radius that remains after each quarter turn. */
  decay: number;
  /** The number of quarter turns. */
  segments: number;
  clockwise: boolean;
}

/**
 * Staying below 100 makes every quarter turn smaller than the last. Both the dialog and the drag
 * go through this, so an entry of 120 becomes 99.
 */
const clampDecay = (percent: number) => clamp(percent, 5, 99);

export class SpiralTool extends ShapeToolWithOptions<SpiralOptions> {
  static override readonly defaults: SpiralOptions = { r: 50, decay: 80, segments: 10, clockwise: true };

  /** The screen position and decay at which Mod was pressed during a drag. */
  private decayFrom: { sy: number; decay: number } | null = null;

  override get optionsTitle(): string {
    return 'Spiral';
  }

  get optionFields(): FormField[] {
    const { r, decay, segments, clockwise } = this.options;
    return [
      { key: 'r', label: 'Radius', type: 'length', value: r, min: 0 },
      { key: 'decay', label: 'Decay', type: 'percent', value: decay, min: 5, max: 150 },
      {
        key: 'segments',
        label: 'Segments',
        type: 'number',
        integer: true,
        value: segments,
        min: 2,
        max: 1000,
      },
      {
        key: 'style',
        label: 'Style',
        type: 'radio',
        value: clockwise ? 'cw' : 'ccw',
        options: [
          { value: 'cw', label: 'Clockwise' },
          { value: 'ccw', label: 'Counterclockwise' },
        ],
      },
    ];
  }

  override readOptions({ r, decay, segments, style }: FormValues): SpiralOptions {
    return {
      r: Number(r),
      decay: clampDecay(Number(decay)),
      segments: Number(segments),
      clockwise: style ? style !== 'ccw' : this.options.clockwise,
    };
  }

  build(drag: ShapeDrag): PathItem | null {
    const { x0, y0 } = drag;
    // Shift is removed for the angle only; the radius still gets the drag as it is.
    const turn = rotateMatrix(dragAngle({ ...drag, shift: false }), x0, y0);
    const spiral = this.exact(x0, y0, { ...this.options, r: dragRadius(drag) });
    return spiral && { ...spiral, anchors: transformAnchors(spiral.anchors, turn) };
  }

  exact(x: number, y: number, { r, decay, segments, clockwise }: SpiralOptions): PathItem | null {
    // Written this way, the test also rejects NaN, which a plain `r <= 0` would let through.
    if (!(r > 0)) return null;
    const anchors = spiralAnchors(x, y, r, decay / 100, segments, clockwise);
    return { anchors, closed: false, style: { fill: null } };
  }

  /** With Mod held, vertical movement changes the decay instead of the size. */
  override onPointerMove(event: ToolEvent): void {
    const { editor, drag } = this;
    if (!editor || !drag?.moved || !event.mod || this.app.input.spaceDown) {
      // Forgetting the start on any other move lets the next press of Mod measure from where the
      // pointer is then.
      this.decayFrom = null;
      super.onPointerMove(event);
      return;
    }
    // Only the first move with Mod sets this. Later ones compute from the same start, so rounding
    // doesn't add up. Four pixels upward add one percent: from 80, 40 pixels give 90, and 200
    // pixels would give 130, which is cut to 99.
    this.decayFrom ??= { sy: event.sy, decay: this.options.decay };
    const { sy, decay: before } = this.decayFrom;
    const decay = roundTo(clampDecay(before + (sy - event.sy) / 4), 1);
    this.redrawWith({ decay });
    editor.feedback = { sx: event.sx, sy: event.sy, text: `Decay: ${decay}%` };
  }

  override arrow(step: number): boolean {
    this.setOptions({ segments: clamp(this.options.segments + step, 2, 1000) });
    return true;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    // R reverses the direction only once a spiral is being dragged. Otherwise the key is left to
    // the base class.
    if (!this.drag?.moved || event.key.toLowerCase() !== 'r') return super.onKeyDown(event);
    return this.redrawWith({ clockwise: !this.options.clockwise });
  }
}
