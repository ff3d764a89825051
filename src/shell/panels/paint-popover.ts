import { DEFAULT_GRADIENT } from '../../paint/model/gradient-edits';
import { MIXED } from '../../paint/model/paint';
import type { Paint } from '../../paint/model/paint-types';
import type { App } from '../app/app';
import { applyStyleToSelection, commonStyleValue, FIRST_COLORS } from '../ui/apply-paint';
import { buildElement } from '../ui/build-element';
import { colorPickerField } from '../ui/color-picker-field';
import { paintSwatch } from '../ui/paint-swatch';
import { openPopover, type PopoverAnchor } from '../ui/popover';
import { setTabStop, stepFocus } from '../ui/tab-stop';
import './paint-popover.css';

const COLUMNS = 10;

/** Restyles the selection's fill or stroke from the document's swatches or a picked colour, in one undo step. */
export function openPaintPopover(app: App, anchor: PopoverAnchor, which: 'fill' | 'stroke'): void {
  const { editor } = app;
  if (!editor) return;
  const common = commonStyleValue(editor, which);
  const current = common === MIXED ? null : common;
  const title = which === 'fill' ? 'Fill' : 'Stroke';
  const coalesce = `paint-${which}-${Date.now()}`;
  const apply = (paint: Paint | null): void =>
    applyStyleToSelection(editor, { [which]: paint }, `Change ${title}`, coalesce);

  const picker = colorPickerField({
    value: current?.type === 'solid' ? current.color : FIRST_COLORS[which],
    label: title,
    onInput: color => apply({ type: 'solid', color }),
  });
  const option = (label: string, paint: Paint | null): HTMLElement =>
    buildElement(
      'button',
      {
        type: 'button',
        role: 'option',
        'aria-label': label,
        'data-tip': label,
        // A copy, so that the paint doesn't follow later changes of the swatch.
        onclick: () => apply(paint && structuredClone(paint)),
      },
      paintSwatch(paint),
    );
  const swatches = [
    option('None', null),
    ...editor.doc.root.swatches.map(swatch => option(swatch.name, swatch.paint)),
  ];
  setTabStop(swatches, swatches[0]);
  const grid = buildElement(
    'div.paint-popover-swatches',
    {
      role: 'listbox',
      'aria-label': `${title} swatches`,
      style: { '--columns': COLUMNS },
      onkeydown: event =>
        stepFocus(event, swatches, {
          ArrowLeft: -1,
          ArrowRight: 1,
          ArrowUp: -COLUMNS,
          ArrowDown: COLUMNS,
        }),
    },
    swatches,
  );
  const gradient = current && current.type !== 'solid' ? current : DEFAULT_GRADIENT;
  const content = buildElement(
    'div.paint-popover',
    buildElement('h3', title),
    grid,
    picker.el,
    buildElement(
      'div.paint-popover-actions',
      buildElement('button.btn.small', { type: 'button', onclick: () => apply(gradient) }, 'Gradient'),
    ),
  );
  openPopover(anchor, content, { label: `${title} color` });
}
