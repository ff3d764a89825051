/*
 * Puts the shared style controls together as the Appearance section and adds links to the panels
 * with further options. The controls are made once, and `refresh` fills them with the values for
 * the given editor.
 */
import type { Editor } from '../../core/editor/editor';
import { commonStyleValue, takesPaint } from '../../editing/operations/apply-paint';
import type { App } from '../../shell/app/app';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { iconButton, panelSection, propertyRow } from '../../shell/ui/small-controls';
import {
  blendModeField,
  opacityField,
  paintButton,
  refreshBlending,
  strokeWeightField,
} from './style-controls';

/** Creates the controls for fill, stroke, opacity and blending of the selection or of new artwork. */
export function appearanceProperties(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  const link = (label: string, panel: string) =>
    buildElement('button.link-button', { type: 'button', onclick: () => app.openPanel(panel) }, label);

  const fill = paintButton(app, 'fill', 'Fill color');
  const stroke = paintButton(app, 'stroke', 'Stroke color');
  const weight = strokeWeightField(app);
  const opacity = opacityField(app);
  const blending = blendModeField(app);
  // The handler can refer to `addEffect` because it runs on a click, when the constant has long
  // been set. If the app has no effect menu, the Appearance panel opens instead.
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
      // Stroke weights have a unit of their own in the preferences, apart from the unit of the
      // document. It is read on each refresh, so a changed preference shows up here.
      weight.setUnit(app.prefs.get('strokeUnits'));
      weight.input.disabled = !takesPaint(editor);
      // If there is no common value, that is, the answer is null or undefined, the field shows 0.
      weight.set(commonStyleValue(editor, 'strokeWidth') ?? 0);
      refreshBlending(editor, opacity, blending);
    },
  };
}
