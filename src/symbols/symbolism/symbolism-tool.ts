import { loadOnce } from '../../base/load-once';
import type { Patches } from '../../core/bounds/transform-nodes';
import type { Transaction } from '../../core/document/history';
import type { SymbolInstance } from '../../core/document/symbol-records';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { Tool } from '../../editing/gestures/tool';
import { selectedInstances } from '../symbol-selection';
import type { BrushStep } from './instance-brushes';
import { InstanceField } from './instance-field';
import {
  type SymbolismOptions,
  type SymbolismToolKey,
  saveSymbolismOptions,
  steppedDiameter,
  symbolismOptions,
} from './symbolism-options';

const dialog = loadOnce(() => import('./symbolism-options-dialog'));

/** The interval in milliseconds at which a resting brush keeps working. */
const REST = 40;
/** The duration that a press counts for, in seconds. */
const FIRST_STEP = 1 / 30;
/**
 * The maximum duration of a step in seconds, so that the brush doesn't catch up after the page was blocked.
 */
const LONGEST_STEP = 0.1;

/** How much the strongest brush applies in a second. */
const FULL_AMOUNT = 3;

export type Modifiers = Pick<ToolEvent, 'alt' | 'shift'>;

/** The state of a stroke. */
export interface SymbolismStroke extends Modifiers {
  editor: Editor;
  tx: Transaction;
  timer: ReturnType<typeof setInterval>;
  /** The position of the brush. */
  last: Point;
  /** The last movement. */
  dir: Point | null;
  /** The time of the last step, in milliseconds. */
  time: number;
  /** The instances that the stroke can change. */
  field: InstanceField;
}

/** A round brush that changes many instances while it is pressed. */
export abstract class SymbolismTool extends Tool {
  protected abstract readonly key: SymbolismToolKey;
  /** The undo text. */
  protected abstract readonly verb: string;
  override readonly pressesApart = true;
  override readonly usesGraphicStyle = true;
  protected stroke: SymbolismStroke | null = null;
  private pos: Point | null = null;

  get options(): SymbolismOptions {
    return symbolismOptions(this.app.prefs);
  }

  /** Returns the editable selected instances, including those in selected symbol sets. */
  get targets(): SymbolInstance[] {
    return selectedInstances(this.editor).filter(({ locked, hidden }) => !locked && !hidden);
  }

  override deactivate(): void {
    this.commit();
    this.pos = null;
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    this.pos = { x: event.x, y: event.y };
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    this.onHover(event);
    if (!editor || editor.doc.tx || this.stroke || !this.canStart(event)) return;
    const tx = this.beginChange(() => editor.doc.begin(this.verb));
    if (!tx) return;
    const { x, y, alt, shift } = event;
    const timer = setInterval(() => this.work(), REST);
    const field = this.fieldOf(editor, this.targets);
    const time = performance.now();
    this.stroke = { editor, tx, timer, last: { x, y }, dir: null, alt, shift, time, field };
    this.begin(this.stroke);
    this.step(this.stroke, FIRST_STEP);
  }

  override onPointerMove(event: ToolEvent): void {
    const { stroke } = this;
    this.onHover(event);
    if (!stroke) return;
    const { x, y, alt, shift } = event;
    const moved = { x: x - stroke.last.x, y: y - stroke.last.y };
    if (Math.hypot(moved.x, moved.y) > 1e-9) stroke.dir = moved;
    Object.assign(stroke, { alt, shift });
    this.move(stroke, moved);
    stroke.last = { x, y };
    this.work();
  }

  override onPointerUp({ pointerType }: ToolEvent): void {
    this.commit();
    // Hides the brush after a touch has ended.
    if (pointerType === 'touch') this.pos = null;
    this.overlay();
  }

  override commit(): void {
    this.end(stroke => {
      this.finish(stroke);
      stroke.tx.commit();
    });
  }

  override cancel(): void {
    this.end(({ tx }) => tx.cancel());
  }

  override onKeyDown({ key }: KeyboardEvent): boolean {
    if (key === 'Escape' && this.stroke) {
      this.cancel();
      return true;
    }
    if (key !== '[' && key !== ']') return false;
    const diameter = steppedDiameter(this.options.diameter, key === ']' ? 1 : -1);
    saveSymbolismOptions(this.app.prefs, { diameter });
    this.overlay();
    if (this.editor) this.status(`Diameter: ${formatDocLength(this.editor, diameter)}`);
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, { view }: Editor): void {
    const { diameter, intensity, showBrush } = this.options;
    if (!this.pos || !showBrush) return;
    const { x, y } = view.toScreen(this.pos.x, this.pos.y);
    const radius = (diameter / 2) * view.zoom;
    const strength = intensity / 10;
    const arc = (r: number, width: number, color: string, share = 1): void => {
      context.lineWidth = width;
      context.strokeStyle = color;
      context.beginPath();
      context.arc(x, y, r, -Math.PI / 2, (2 * share - 0.5) * Math.PI);
      context.stroke();
    };
    context.save();
    arc(radius, 3, 'rgba(255,255,255,0.7)');
    arc(radius, 1, 'rgba(30,30,30,0.85)');
    const width = 1 + 3 * strength;
    arc(Math.max(1, radius - 3 - width / 2), width, `rgba(80,120,255,${0.25 + 0.5 * strength})`, strength);
    context.restore();
  }

  override async openOptions(): Promise<void> {
    const { symbolismOptionsDialog } = await dialog();
    await symbolismOptionsDialog(this.app, this.key);
    this.overlay();
  }

  /** Returns whether there are instances to change. If not, tells the user. */
  protected canStart(_held: Modifiers): boolean {
    if (this.targets.length) return true;
    this.app.notify('Select a symbol set or symbol instances first.');
    this.status('Select a symbol set or symbol instances to work on.');
    return false;
  }

  protected begin(_stroke: SymbolismStroke): void {}
  /** Called when the pointer moves. `stroke.last` is still the previous position. */
  protected move(_stroke: SymbolismStroke, _by: Point): void {}
  /** Applies the brush. The amount is derived from the elapsed time and the intensity. */
  protected apply(_stroke: SymbolismStroke, _amount: number): void {}
  protected finish(_stroke: SymbolismStroke): void {}

  protected fieldOf({ doc }: Editor, instances: readonly SymbolInstance[]): InstanceField {
    return new InstanceField(doc, instances, Math.max(8, this.options.diameter / 2));
  }

  /** Applies the changes of a brush to the instances under it. */
  protected paint(stroke: SymbolismStroke, amount: number, brush: (step: BrushStep) => Patches): void {
    const { editor, field, last, alt, dir } = stroke;
    const { diameter, methods } = this.options;
    const { key } = this;
    const patches = brush({
      doc: editor.doc,
      items: field.underBrush(last, diameter / 2),
      at: last,
      amount,
      alt,
      dir,
      method: key === 'sprayer' ? 'user' : methods[key],
      random: Math.random,
    });
    editor.doc.updateAll(patches);
    field.update(patches.keys());
  }

  /** Applies the brush for the time since the last step. */
  private work(): void {
    const { stroke } = this;
    if (!stroke) return;
    this.step(stroke, Math.min(LONGEST_STEP, (performance.now() - stroke.time) / 1000));
  }

  private step(stroke: SymbolismStroke, seconds: number): void {
    stroke.time = performance.now();
    this.apply(stroke, (this.options.intensity / 10) * seconds * FULL_AMOUNT);
    this.overlay();
  }

  private end(how: (stroke: SymbolismStroke) => void): void {
    const { stroke } = this;
    this.stroke = null;
    if (!stroke) return;
    clearInterval(stroke.timer);
    how(stroke);
    this.overlay();
  }
}
