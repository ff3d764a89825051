import type { BlendMode, StyleFields } from '../../core/document/node';
import type { Mixed } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { BLEND_MODES } from '../../core/render/blend-modes';
import { applyStyleToSelection, commonStyleValue, takesPaint } from '../../editing/operations/apply-paint';
import {
  applyTransparency,
  commonTransparencyValue,
  type TransparencyPatch,
} from '../../editing/operations/apply-transparency';
import { changeEach } from '../../editing/operations/change-each';
import { applyElsewhere, commonElsewhere } from '../../editing/operations/paint-style-hooks';
import { tellPanelEdit } from '../../editing/operations/panel-edits';
import { MIXED } from '../../engines/paint/paint';
import { paintName } from '../../engines/paint/paint-description';
import type { App } from '../../shell/app/app';
import { openPaintPopover } from '../../shell/panels/paint-popover';
import { buildElement } from '../../shell/ui/build-element';
import { type NumberField, type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { BLEND_MODE_LABELS, paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';
import { type SelectField, selectField } from '../../shell/ui/small-controls';

/** Creates a button that shows the selection's fill or stroke and opens a color popover. */
export function paintButton(
  app: App,
  which: 'fill' | 'stroke',
  label: string,
): { button: HTMLButtonElement; refresh(editor: Editor): void } {
  const swatch = paintSwatch(null);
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
      const paint = button.disabled ? null : commonStyleValue(editor, which);
      updatePaintSwatch(swatch, paint === MIXED ? null : paint, paint === MIXED);
      button.setAttribute('aria-description', paintName(editor.doc, paint));
    },
  };
}

/** Creates the stroke weight field. Dragging the value creates one undo step. */
export function strokeWeightField(app: App, options: NumberFieldOptions = {}): NumberField {
  return numberField({
    ariaLabel: 'Stroke weight',
    min: 0,
    ...options,
    onCommit: (weight, { live }) => {
      const { editor } = app;
      if (!editor) return;
      applyStyleToSelection(editor, { strokeWidth: weight }, 'Stroke Weight', live ? 'stroke-weight' : null);
    },
    onStep: by => app.editor && changeEach(app.editor, 'strokeWeight', { by }, 'Stroke Weight'),
  });
}

export function opacityField(app: App, options: NumberFieldOptions = {}): NumberField {
  return numberField({
    ariaLabel: 'Opacity',
    kind: 'percent',
    min: 0,
    max: 100,
    ...options,
    onCommit: (value, { live }) => blend(app, { opacity: value / 100 }, 'Opacity', live && 'opacity'),
    onStep: by => app.editor && changeEach(app.editor, 'opacity', { by }, 'Opacity'),
  });
}

export function blendModeField(app: App): SelectField {
  return selectField(
    'Blending mode',
    BLEND_MODES.map(value => ({ value, label: BLEND_MODE_LABELS[value] })),
    'normal',
    value => blend(app, { blendMode: value as BlendMode }, 'Blending Mode'),
  );
}

/** Updates both controls to the values that the selection has in common. */
export function refreshBlending(editor: Editor, opacity: NumberField, blending: SelectField): void {
  const common = <K extends 'opacity' | 'blendMode'>(key: K, missing: StyleFields[K]) =>
    (commonElsewhere(editor, key) as StyleFields[K] | Mixed | undefined) ??
    commonTransparencyValue(editor, key, missing);
  const value = common('opacity', 1);
  opacity.set(value === MIXED ? value : value * 100);
  const mode = common('blendMode', 'normal');
  blending.set(mode === MIXED ? null : mode);
}

/** Applies opacity or blending to whole objects, or to their selected parts. */
function blend(app: App, patch: TransparencyPatch, label: string, coalesce?: string | false): void {
  const { editor } = app;
  if (!editor) return;
  if (applyElsewhere(editor, patch, label, coalesce || null)) tellPanelEdit(editor, 'style', patch, label);
  else applyTransparency(editor, patch, label, coalesce || null);
}
