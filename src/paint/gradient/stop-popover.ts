import type { Node } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { changeInStep } from '../../editing/operations/held-step';
import { isGradientPaint } from '../../engines/paint/gradient';
import { moveStop, updateStop } from '../../engines/paint/gradient-edits';
import { withStopColor } from '../../engines/paint/swatch-link';
import { followDocument } from '../../shell/panels/follow-document';
import { buildElement } from '../../shell/ui/build-element';
import { colorPickerField } from '../../shell/ui/color-picker-field';
import { numberField } from '../../shell/ui/number-field';
import { closePopover, openPopover } from '../../shell/ui/popover';
import { gradientStopState } from '../focus/gradient-stop-state';
import { editedPaintOf } from './edited-paints';
import { deleteGradientStop, updateGradients } from './gradient-gestures';
import '../../shell/panels/paint-popover.css';

/** Opens a popover at the pointer that edits one gradient stop. */
export function editStop(editor: Editor, node: Node, stop: number, event: ToolEvent): void {
  const paint = editedPaintOf(editor, node);
  if (!isGradientPaint(paint)) return;
  let index = stop;
  const coalesce = `${node.id}-stop-${Date.now()}`;
  const change = (label: string, edit: (paint: GradientPaint) => GradientPaint): void =>
    changeInStep(editor.doc, label, coalesce, () => updateGradients(editor, [node.id], edit));
  gradientStopState.setStop(index);

  const { color, opacity = 1, offset } = paint.stops[index];
  const percent = { kind: 'percent', min: 0, max: 100, width: 'calc(3.6em + 18px)' } as const;
  const picker = colorPickerField({
    value: color,
    label: `Stop ${index + 1} color`,
    onInput: hex => change('Gradient Stop Color', current => withStopColor(current, index, { color: hex })),
  });
  const opacityField = numberField({
    ...percent,
    label: 'Opacity',
    value: opacity * 100,
    onCommit: value =>
      change('Gradient Stop Opacity', current => updateStop(current, index, { opacity: value / 100 })),
  });
  const locationField = numberField({
    ...percent,
    label: 'Location',
    value: offset * 100,
    onCommit: value =>
      change('Gradient Stop Location', current => {
        const moved = moveStop(current, index, value / 100);
        index = moved.index;
        gradientStopState.setStop(index);
        return moved.paint;
      }),
  });
  const content = buildElement(
    'div.paint-popover',
    buildElement('h3', `Stop ${index + 1}`),
    picker.el,
    buildElement('div.paint-popover-row', opacityField.el, locationField.el),
    buildElement(
      'div.paint-popover-actions',
      buildElement(
        'button.btn.small',
        {
          type: 'button',
          disabled: paint.stops.length <= 2,
          onclick: () => {
            deleteGradientStop(editor, node, index);
            closePopover();
          },
        },
        'Delete Stop',
      ),
    ),
  );
  const stopFollowing = followDocument(editor.doc, () => {
    const current = editedPaintOf(editor, node);
    const shown = isGradientPaint(current) && current.stops[index];
    if (!shown) return;
    picker.set(shown.color);
    opacityField.set((shown.opacity ?? 1) * 100);
    locationField.set(shown.offset * 100);
  });
  const { clientX, clientY } = event.native;
  openPopover({ getBoundingClientRect: () => new DOMRect(clientX, clientY, 0, 0) }, content, {
    label: 'Gradient stop',
    placement: 'below',
    onClose: stopFollowing,
  });
}
