import type { Paint } from '../../core/document/paint-types';
import { applyStyleToSelection, commonStyleValue, FIRST_COLORS } from '../../editing/operations/apply-paint';
import { applySwatch } from '../../editing/operations/apply-swatch';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';
import { MIXED, matchingSwatchId } from '../../engines/paint/paint';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { colorPickerField } from '../ui/color-picker-field';
import { openPopover, type PopoverAnchor } from '../ui/popover';
import { swatchGrid } from '../ui/swatch-grid';
import { followDocument } from './follow-document';
import './paint-popover.css';

/**
 * Opens a popover with swatches and a color picker for the selection's fill or stroke. All changes form one
 * undo step.
 */
export function openPaintPopover(app: App, anchor: PopoverAnchor, which: 'fill' | 'stroke'): void {
  const { editor } = app;
  if (!editor) return;
  const currentPaint = (): Paint | null => {
    const common = commonStyleValue(editor, which);
    return common === MIXED ? null : common;
  };
  const current = currentPaint();
  const title = which === 'fill' ? 'Fill' : 'Stroke';
  const coalesce = `paint-${which}-${Date.now()}`;
  const apply = (paint: Paint | null): void =>
    applyStyleToSelection(editor, { [which]: paint }, `Change ${title}`, coalesce);

  const picker = colorPickerField({
    value: current?.type === 'solid' ? current.color : FIRST_COLORS[which],
    isSuggested: current?.type !== 'solid',
    label: title,
    onInput: color => apply({ type: 'solid', color }),
  });
  const { swatches } = editor.doc.root;
  const choices = [
    { name: 'None', paint: null, choose: () => apply(null) },
    ...swatches.map(swatch => ({
      name: swatch.name,
      paint: swatch.paint,
      choose: () => {
        applySwatch(editor, which, swatch, coalesce);
        showPaint();
      },
    })),
  ];
  const grid = swatchGrid(`${title} swatches`, choices, () => {
    const paint = commonStyleValue(editor, which);
    if (!paint) return 0;
    const id = paint === MIXED ? null : matchingSwatchId(editor.doc, paint);
    const at = swatches.findIndex(swatch => swatch.id === id);
    return at < 0 ? -1 : at + 1;
  });
  const gradient = current && current.type !== 'solid' ? current : DEFAULT_GRADIENT;
  const content = buildElement(
    'div.paint-popover',
    buildElement('h3', title),
    grid.el,
    picker.el,
    buildElement(
      'div.paint-popover-actions',
      buildElement('button.btn.small', { type: 'button', onclick: () => apply(gradient) }, 'Gradient'),
    ),
  );
  const showPaint = (): void => {
    const paint = currentPaint();
    picker.set(paint?.type === 'solid' ? paint.color : null);
    grid.refresh();
  };
  const stop = followDocument(editor.doc, showPaint);
  openPopover(anchor, content, { label: `${title} color`, onClose: stop });
}
