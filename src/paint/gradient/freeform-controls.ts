/*
 * Builds the freeform block of the panel, with a mode switch and the controls of the selected
 * color point. Edits flow out through `panel.commit`: each handler reads the panel's paint when it
 * runs, derives a changed paint and commits that. `refresh` carries values the other way, from a
 * given paint into the controls. Which point is selected is not kept here but in the shared stop
 * state, read through `selectedStop`.
 */
import type { FreeformPaint, FreeformPoint } from '../../core/document/paint-types';
import { chosenColor } from '../../engines/paint/chosen-color';
import { isFreeformPaint, removeFreeformPoint, updateFreeformPoint } from '../../engines/paint/freeform';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow } from '../../shell/ui/small-controls';
import { paintPopover } from '../focus/color-popover';
import { newCoalesceKey } from '../focus/focused-paint';
import { gradientStopState, selectedStop } from '../focus/gradient-stop-state';
import { colorButton } from './color-button';
import type { GradientPanel } from './gradient-panel';

const MODES = [
  { value: 'points', label: 'Points: colors blend out from each point', text: 'Points' },
  { value: 'lines', label: 'Lines: colors spread along lines joining the points', text: 'Lines' },
] as const;

const HINTS = {
  points:
    'With the Gradient tool, click the object to add a point, drag points to move them, Delete removes the selected one.',
  lines:
    'With the Gradient tool, click the object to continue the line from the selected point (Shift+click for a point on its own), click a line to add a point on it, drag points to move them.',
};

/** The controls for freeform gradients in the Gradient panel: mode and selected color point. */
export function freeformControls(panel: GradientPanel): {
  el: HTMLElement;
  refresh(paint: FreeformPaint): void;
} {
  // Null when the panel shows another kind of paint. The handlers then commit nothing.
  const gradient = (): FreeformPaint | null => (isFreeformPaint(panel.paint) ? panel.paint : null);
  // The field works in percent and the point stores a fraction, so entering 40 passes 0.4 to
  // `patch`.
  const pointField = (label: string, undoText: string, patch: (share: number) => Partial<FreeformPoint>) =>
    numberField({
      label,
      kind: 'percent',
      min: 0,
      max: 100,
      width: 'var(--percent-width)',
      onCommit: (value, { live }) => {
        const paint = gradient();
        if (!paint) return;
        // This must come before `panel.coalesce` is read below. Live values skip it and are
        // committed with the key the panel already holds.
        if (!live) panel.startEdit();
        const changed = updateFreeformPoint(paint, selectedStop(paint.points), patch(value / 100));
        panel.commit(changed, undoText, panel.coalesce);
      },
    });

  const modes = segmentedControl<FreeformPaint['mode']>('Freeform gradient mode', MODES, null, mode => {
    const paint = gradient();
    // Points mode keeps the lines, which return with lines mode.
    if (paint) panel.commit({ ...paint, mode }, 'Freeform Gradient Mode');
  });
  const opacity = pointField('Opacity', 'Point Opacity', share => ({ opacity: share }));
  const spread = pointField('Spread', 'Point Spread', share => ({ spread: share }));

  const color = colorButton('Point color', button => {
    // Index and key are fixed when the popover opens. Later inputs keep changing this point, even
    // if another is selected meanwhile, and share one key.
    const index = selectedStop(gradient()?.points ?? []);
    const coalesce = newCoalesceKey('point-color');
    paintPopover(panel.app, button, {
      title: `Point ${index + 1} Color`,
      color() {
        panel.update();
        return gradient()?.points[index]?.color;
      },
      onInput: chosen => {
        const paint = gradient();
        if (paint)
          panel.commit(updateFreeformPoint(paint, index, chosenColor(chosen)), 'Point Color', coalesce);
      },
    });
  });
  const remove = iconButton('trash', 'Delete Color Point', () => {
    const paint = gradient();
    if (!paint) return;
    // The index is read before the selection moves, because the removal needs the old one.
    // Deleting index 2 selects 1, and deleting index 0 keeps 0.
    const index = selectedStop(paint.points);
    gradientStopState.setStop(Math.max(0, index - 1));
    panel.commit(removeFreeformPoint(paint, index), 'Delete Color Point');
  });
  const note = buildElement('p.panel-note');

  return {
    el: buildElement(
      'div.gradient-block',
      propertyRow('Draw', modes.el),
      buildElement('div.gradient-row', color.el, opacity.el, spread.el, remove),
      note,
    ),
    refresh(paint) {
      const index = selectedStop(paint.points);
      const point = paint.points[index];
      // A mode other than lines, or none at all, counts as points.
      const mode = paint.mode === 'lines' ? 'lines' : 'points';
      modes.set(mode);
      color.show(point?.color);
      // A point without its own opacity shows 100, and one without a spread shows 0.
      opacity.set((point?.opacity ?? 1) * 100);
      spread.set((point?.spread ?? 0) * 100);
      remove.disabled = paint.points.length <= 1;
      note.textContent = `Point ${index + 1} of ${paint.points.length}. ${HINTS[mode]}`;
    },
  };
}
