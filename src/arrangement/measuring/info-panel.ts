/*
 * Shows live measurements and the paints of the selection as text in a panel. Pointer events
 * arrive through a wrapped status callback and are kept as the current position and the start of
 * the drag; changes of the measured line arrive as an app event. Both only request a refresh, and
 * the update then computes all values anew from the editor, the pointer and the measurement.
 */
import { roundTo } from '../../base/numbers';
import { wrap } from '../../base/plug';
import { declarePreferences } from '../../core/document/preferences';
import { formatLength } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { rulerOrigin } from '../../core/editor/ruler-origin';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { measuredFrame } from '../../editing/gestures/measured-frame';
import { commonStyleValue } from '../../editing/operations/apply-paint';
import { MIXED } from '../../engines/paint/paint';
import { paintDescription } from '../../engines/paint/paint-description';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';
import { emptyNote } from '../../shell/ui/small-controls';
import { measureSegment } from './measure';
import './info-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    infoShowOptions: boolean;
  }
}
// The declaration above only informs the type checker; this call supplies the default value.
declarePreferences({ infoShowOptions: true });

/**
 * The order is that of the grid. The strings are both the visible labels and the keys under which
 * `measures` returns its values.
 */
const CELLS = ['X', 'W', 'Y', 'H', 'D', '∠'] as const;
type Cell = (typeof CELLS)[number];

const PAINTS = [
  ['fill', 'Fill'],
  ['stroke', 'Stroke'],
] as const;

/** Shows the pointer position, the size of the selection and its paints. */
export class InfoPanel extends Panel {
  private readonly cells = new Map<Cell, HTMLElement>();
  /**
   * The rows are built once, and `showPaints` only changes their contents.
   */
  private readonly paints = PAINTS.map(([which, label]) => {
    const swatch = paintSwatch(null);
    const text = buildElement('span.info-paint-text');
    return { which, swatch, text, el: buildElement('div.info-paint', label, swatch, text) };
  });
  private readonly note = emptyNote('Open a document to see measurements.');
  private readonly content = buildElement('div.info-content');
  private pointer: Point | null = null;
  /** The start of the current drag. */
  private dragStart: Point | null = null;
  /**
   * Visibility is tested inside the callback, so a request that arrives for a hidden panel leaves
   * its cells alone.
   */
  private readonly refreshSoon = oncePerFrame(() => this.visible && this.update());

  override build(): void {
    const { app } = this;
    const grid = buildElement(
      'dl.info-grid',
      CELLS.map(cell => {
        const value = buildElement('dd');
        this.cells.set(cell, value);
        return buildElement('div', buildElement('dt', cell), value);
      }),
    );
    this.content.append(grid, ...this.paints.map(({ el }) => el));
    this.el.append(this.note, this.content);
    app.on('measure', this.refreshSoon);
    const follow = (event: ToolEvent | null): void => this.followPointer(event);
    // The earlier callback, if there is one, must still run, or whatever showed the pointer status
    // before would stop working.
    wrap(app, 'setPointerStatus', earlier => event => {
      earlier?.(event);
      follow(event);
    });
  }

  override update(): void {
    const { editor } = this;
    this.note.hidden = !!editor;
    this.content.hidden = !editor;
    if (!editor) return;
    const values = this.measures(editor);
    // Values left out of the partial record blank their cells, which is how the distance and angle
    // disappear after a drag.
    for (const [cell, el] of this.cells) el.textContent = values[cell] ?? '';
    this.showPaints(editor);
  }

  override menu(): MenuSpec[] {
    return [this.optionsEntry('infoShowOptions')];
  }

  private followPointer(event: ToolEvent | null): void {
    // Without an event, the last known position stays on display.
    if (!event) return;
    const { x, y, native } = event;
    this.pointer = { x, y };
    // The lowest bit of `buttons` stands for the primary button. Events without that property
    // count as not pressed.
    const isPressed = 'buttons' in native && (native.buttons & 1) === 1;
    // The first pressed position is kept until an event arrives without the button. Pressing at
    // (10, 20) and moving to (40, 60) thus measures 30 by 40, a distance of 50.
    this.dragStart = isPressed ? (this.dragStart ?? this.pointer) : null;
    this.refreshSoon();
  }

  private measures(editor: Editor): Partial<Record<Cell, string>> {
    const { app, pointer, dragStart } = this;
    const { units } = editor.doc.root;
    const length = (points: number) => formatLength(points, units);
    const origin = rulerOrigin(editor);
    // Before the first pointer event this is null, and spreading null below adds no cells.
    const place = pointer && { X: length(pointer.x - origin.x), Y: length(pointer.y - origin.y) };
    const direction = (distance: number, angle: number) => ({
      D: length(distance),
      '∠': `${roundTo(angle, 2)}°`,
    });
    // A measured line takes over W and H from the selection. They show its extent without a sign,
    // while the angle keeps the direction.
    if (app.toolId === 'measure' && app.measure) {
      const { dx, dy, distance, angle } = measureSegment(app.measure);
      return { ...place, W: length(Math.abs(dx)), H: length(Math.abs(dy)), ...direction(distance, angle) };
    }
    const frame = measuredFrame(editor);
    const size = frame && { W: length(frame.w), H: length(frame.h) };
    if (!pointer || !dragStart) return { ...place, ...size };
    const drag = measureSegment({ x1: dragStart.x, y1: dragStart.y, x2: pointer.x, y2: pointer.y });
    // During a drag, W and H still describe the selection; only the distance and angle come from
    // the pointer.
    return { ...place, ...size, ...direction(drag.distance, drag.angle) };
  }

  private showPaints(editor: Editor): void {
    const { prefs } = this.app;
    const { doc } = editor;
    const isShown = prefs.get('infoShowOptions');
    for (const { which, swatch, text, el } of this.paints) {
      el.hidden = !isShown;
      if (!isShown) continue;
      const paint = commonStyleValue(editor, which);
      // The swatch can't take the mixed marker as a paint, so it gets null and a separate flag.
      updatePaintSwatch(swatch, paint === MIXED ? null : paint, paint === MIXED);
      // The width is only looked up for a stroke with one common paint. Widths that differ give a
      // marker instead of a number, and the text then leaves the weight out.
      const weight =
        which === 'stroke' && paint && paint !== MIXED && commonStyleValue(editor, 'strokeWidth');
      const words = paintDescription(paint, doc.root.colorMode, doc);
      const hasWeight = typeof weight === 'number';
      text.textContent = hasWeight ? `${words}, ${formatLength(weight, prefs.get('strokeUnits'))}` : words;
    }
  }
}
