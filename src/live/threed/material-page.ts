import { buildElement } from '../../shell/ui/build-element';
import { panelSection } from '../../shell/ui/small-controls';
import { drawMaterialSwatch } from './material-swatch';
import { materialPresetFields } from './threed-effect';
import { isUnlit, MATERIAL_PRESETS } from './threed-presets';
import type { ApplyThreeD, SettingRows, SliderOptions } from './threed-rows';

/** The color of material previews while no object is selected. */
export const SAMPLE_COLOR = '#5b8def';
const SURFACE: SliderOptions = { kind: 'percent', min: 0, max: 100, along: { material: 'custom' } };

/** Builds the panel page for materials. `baseColor` returns the color of the previews. */
export function materialPage(rows: SettingRows, apply: ApplyThreeD, baseColor: () => string): HTMLElement[] {
  const presets = MATERIAL_PRESETS.map(preset => {
    const canvas = buildElement('canvas', { width: 40, height: 40, 'aria-hidden': 'true' });
    const onclick = () => apply(materialPresetFields(preset.id));
    const button = buildElement('button.threed-material', { type: 'button', onclick }, canvas, preset.label);
    return { preset, canvas, button };
  });
  const status = buildElement('p.panel-note', { role: 'status' });
  let drawn = '';
  rows.follow(({ material }) => {
    const base = baseColor();
    for (const { preset, canvas, button } of presets) {
      button.ariaPressed = String(preset.id === material);
      if (base !== drawn) drawMaterialSwatch(canvas, preset, base);
    }
    drawn = base;
    const label = MATERIAL_PRESETS.find(({ id }) => id === material)?.label ?? 'Custom';
    if (status.textContent !== `Material: ${label}`) status.textContent = `Material: ${label}`;
  });
  const surface = buildElement(
    'div.threed-rows',
    rows.sliderRow('Roughness', 'roughness', SURFACE),
    rows.sliderRow('Highlight', 'specular', SURFACE),
    rows.sliderRow('Metallic', 'metallic', SURFACE),
    rows.sliderRow('Reflection', 'reflection', SURFACE),
    rows.sliderRow('Opacity', 'opacity', { ...SURFACE, min: 5 }),
  );
  rows.follow(({ material }) => surface.classList.toggle('is-muted', isUnlit(material)));
  let chosen = SAMPLE_COLOR;
  rows.follow(({ color }) => {
    chosen = color || chosen;
  });
  return [
    panelSection(
      'Presets',
      buildElement(
        'div.threed-materials',
        { role: 'group', 'aria-label': 'Material presets' },
        presets.map(({ button }) => button),
      ),
      status,
    ),
    panelSection(
      'Surface',
      rows.checkbox(
        "Use the object's color",
        ({ color }) => !color,
        checked => ({ color: checked ? '' : chosen }),
      ),
      rows.onlyIf(rows.color('Base color', 'color', SAMPLE_COLOR), ({ color }) => !!color),
      surface,
    ),
  ];
}
