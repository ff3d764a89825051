/*
 * Builds the controls that show and change the paint, stroke weight, opacity and blending mode of
 * the selection. The number fields and the drop-down send their values through apply, which does
 * nothing while the app has no editor. The paint button changes nothing itself: a click opens a
 * popover, and the button shows a new paint only when its owner calls refresh.
 */
import type { Editor } from '../../core/editor/editor';
import { BLEND_MODES } from '../../core/render/blend-modes';
import { MIXED } from '../../paint/model/paint';
import { applyStyleToSelection, commonStyleValue, takesPaint } from '../../tools/operations/apply-paint';
import type { StylePatch } from '../../tools/operations/paint-style-hooks';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { type NumberField, type NumberFieldOptions, numberField } from '../ui/number-field';
import { BLEND_MODE_LABELS, paintSwatch, updatePaintSwatch } from '../ui/paint-swatch';
import { type SelectField, selectField } from '../ui/small-controls';
import { openPaintPopover } from './paint-popover';

/** Shows the selection's fill or stroke; a click opens the colours to change it. */
export function paintButton(
  app: App,
  which: 'fill' | 'stroke',
  label: string,
): { button: HTMLButtonElement; refresh(editor: Editor): void } {
  const swatch = paintSwatch(null);
  // The explicit type lets the click handler refer to the button inside the button's own
  // initializer.
  const button: HTMLButtonElement = buildElement(
    'button.paint-button',
    {
      type: 'button',
      'aria-label': label,
      'aria-haspopup': 'dialog',
      'data-tip': label,
      onclick: () => openPaintPopover(app, button, which),
    },
    swatch,
  );
  return {
    button,
    refresh(editor) {
      button.disabled = !takesPaint(editor);
      // A disabled button shows an empty swatch. Mixed paints are passed on as null plus a flag,
      // because MIXED is a marker and not a paint that can be drawn.
      const paint = button.disabled ? null : commonStyleValue(editor, which);
      updatePaintSwatch(swatch, paint === MIXED ? null : paint, paint === MIXED);
    },
  };
}

/** Changes the selection's stroke weight; dragging the value is one undo step. */
export function strokeWeightField(app: App, options: NumberFieldOptions = {}): NumberField {
  return numberField({
    ariaLabel: 'Stroke weight',
    min: 0,
    ...options,
    // This comes after the spread options, so a caller can replace the label or the minimum but
    // not the commit handler. The key is passed only while the change is live; otherwise the
    // argument is false.
    onCommit: (strokeWidth, { live }) =>
      apply(app, { strokeWidth }, 'Stroke Weight', live && 'stroke-weight'),
  });
}

export function opacityField(app: App, options: NumberFieldOptions = {}): NumberField {
  return numberField({
    ariaLabel: 'Opacity',
    kind: 'percent',
    min: 0,
    max: 100,
    ...options,
    // The field works in percent and the style in fractions, so 50 is stored as 0.5.
    onCommit: (value, { live }) => apply(app, { opacity: value / 100 }, 'Opacity', live && 'opacity'),
  });
}

export function blendModeField(app: App): SelectField {
  // The cast in the callback holds because the entries are made from BLEND_MODES. No key is
  // passed, so choices aren't joined by one.
  return selectField(
    'Blending mode',
    BLEND_MODES.map(value => ({ value, label: BLEND_MODE_LABELS[value] })),
    'normal',
    value => apply(app, { blendMode: value as (typeof BLEND_MODES)[number] }, 'Blending Mode'),
  );
}

function apply(app: App, patch: StylePatch, label: string, coalesce?: string | false): void {
  // Turns both false and undefined into null, which stands for no joining with an earlier change.
  if (app.editor) applyStyleToSelection(app.editor, patch, label, coalesce || null);
}
