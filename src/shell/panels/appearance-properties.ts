/*
 * Builds the Appearance section with controls for fill, stroke, opacity, blending and effects.
 * Edits to weight, opacity and blending go through one shared function to the editor that is open
 * at that moment, while the paint buttons open a popover. In the other direction, `refresh` reads
 * the common style values of the given editor and puts them into the controls, with a separate
 * display for values that differ.
 */
import type { Editor } from '../../core/editor/editor';
import { BLEND_MODES } from '../../core/render/blend-modes';
import { MIXED } from '../../paint/model/paint';
import type { App } from '../app/app';
import { applyStyleToSelection, commonStyleValue } from '../ui/apply-paint';
import { buildElement, type ElementChild } from '../ui/build-element';
import { icon } from '../ui/icons';
import { numberField } from '../ui/number-field';
import type { StylePatch } from '../ui/paint-style-hooks';
import { BLEND_MODE_LABELS, paintSwatch, updatePaintSwatch } from '../ui/paint-swatch';
import { iconButton, panelSection, propertyRow, selectField } from '../ui/small-controls';
import { openPaintPopover } from './paint-popover';

/** Fill, stroke, opacity and blending of the selection, or of new artwork when nothing is selected. */
export function appearanceProperties(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  const apply = (patch: StylePatch, label: string, coalesce?: string | false) => {
    // Live values bring a key and final ones bring false, which becomes null here, as does a key
    // left out.
    if (app.editor) applyStyleToSelection(app.editor, patch, label, coalesce || null);
  };
  const paint = (which: 'fill' | 'stroke', label: string) => {
    const swatch = paintSwatch(null);
    // The type is written out because the click handler refers to the button inside its own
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
    const refresh = (editor: Editor) => {
      const value = commonStyleValue(editor, which);
      // Differing paints have no single value to draw, so the swatch gets null and a flag instead.
      if (value === MIXED) updatePaintSwatch(swatch, null, true);
      else updatePaintSwatch(swatch, value);
    };
    return { button, refresh };
  };
  const link = (label: string, panel: string) =>
    buildElement('button.link-button', { type: 'button', onclick: () => app.openPanel(panel) }, label);

  const fill = paint('fill', 'Fill color');
  const stroke = paint('stroke', 'Stroke color');
  const weight = numberField({
    ariaLabel: 'Stroke weight',
    min: 0,
    onCommit: (strokeWidth, { live }) => apply({ strokeWidth }, 'Stroke Weight', live && 'stroke-weight'),
  });
  const opacity = numberField({
    ariaLabel: 'Opacity',
    kind: 'percent',
    min: 0,
    max: 100,
    // The field counts in percent and the style from 0 to 1: 40 is applied as 0.4, and `refresh`
    // turns it back into 40.
    onCommit: (value, { live }) => apply({ opacity: value / 100 }, 'Opacity', live && 'opacity'),
  });
  const blending = selectField(
    'Blending mode',
    BLEND_MODES.map(value => ({ value, label: BLEND_MODE_LABELS[value] })),
    'normal',
    value => apply({ blendMode: value as (typeof BLEND_MODES)[number] }, 'Blending Mode'),
  );
  // The button is passed to the effect menu from its own handler, which runs only after the
  // constant is set. Without such a menu, the Appearance panel opens.
  const addEffect = iconButton('plus', 'Add New Effect', () =>
    app.showEffectMenu ? app.showEffectMenu(addEffect) : app.openPanel('appearance'),
  );

  const row = (...children: ElementChild[]) => buildElement('div.appearance-row', children);
  return {
    el: panelSection(
      'Appearance',
      row(fill.button, buildElement('span', 'Fill')),
      row(stroke.button, link('Stroke', 'stroke'), weight.el),
      row(buildElement('span.row-icon', icon('contrast')), link('Opacity', 'transparency'), opacity.el),
      propertyRow('Blending', blending.el),
      row(link('Effects', 'appearance'), addEffect),
    ),
    refresh(editor) {
      fill.refresh(editor);
      stroke.refresh(editor);
      // Read anew each time, so a changed unit preference appears with the next refresh.
      weight.setUnit(app.prefs.get('strokeUnits') ?? 'pt');
      weight.set(commonStyleValue(editor, 'strokeWidth') ?? 0);
      const value = commonStyleValue(editor, 'opacity');
      // The mixed marker is passed on as it is, since it can't be multiplied; a missing opacity
      // counts as 1 and shows 100.
      opacity.set(value === MIXED ? value : (value ?? 1) * 100);
      const mode = commonStyleValue(editor, 'blendMode');
      // Null stands for differing modes, while a missing mode shows as normal.
      blending.set(mode === MIXED ? null : (mode ?? 'normal'));
    },
  };
}
