import { buildElement } from '../../shell/ui/build-element';
import { panelSection } from '../../shell/ui/small-controls';
import { lightBallWidget } from './light-ball';
import { normalizeVec3, type Vec3 } from './space';
import { lightPresetFields, type ThreeDFields } from './threed-effect';
import { LIGHT_PRESETS, SHADING_MODES } from './threed-presets';
import type { ApplyThreeD, SettingRows } from './threed-rows';

const OWN = { light: 'custom' };

const placed = ([lightX, lightY, lightZ]: Vec3): Partial<ThreeDFields> => ({
  ...OWN,
  lightX,
  lightY,
  lightZ,
});

/** Builds the panel page for light, shading and shadow. */
export function lightPage(rows: SettingRows, apply: ApplyThreeD): HTMLElement[] {
  const ball = lightBallWidget('Light direction', (direction, live) => apply(placed(direction), live));
  let light: Vec3 = [0, 0, 1];
  rows.follow(({ lightX, lightY, lightZ }) => {
    light = [lightX, lightY, lightZ];
    ball.set(light);
  });
  const shadow = buildElement(
    'div.threed-rows',
    rows.choiceRow('Shadow', 'shadowPlane', [
      { value: 'below', label: 'Below' },
      { value: 'behind', label: 'Behind' },
    ]),
    rows.sliderRow('Distance', 'shadowDistance', { kind: 'length', min: 0, max: 200 }),
    rows.sliderRow('Darkness', 'shadowOpacity', { kind: 'percent', min: 0, max: 100 }),
  );
  return [
    panelSection(
      'Light',
      rows.selectRow(
        'Preset',
        [
          { value: 'custom', label: 'Custom' },
          ...LIGHT_PRESETS.map(({ id, label }) => ({ value: id, label })),
        ],
        effect => effect.light,
        id => (id === 'custom' ? null : lightPresetFields(id)),
      ),
      ball.el,
      rows.checkbox(
        'Light behind the object',
        ({ lightZ }) => lightZ < 0,
        isBehind => {
          const [x, y, z] = light;
          const depth = Math.abs(z) || 0.2;
          return placed(normalizeVec3([x, y, isBehind ? -depth : depth]));
        },
      ),
      rows.color('Color', 'lightColor', '#ffffff'),
      rows.sliderRow('Intensity', 'intensity', { kind: 'percent', min: 0, max: 200, along: OWN }),
      rows.sliderRow('Ambient', 'ambient', { kind: 'percent', min: 0, max: 100, along: OWN }),
    ),
    panelSection(
      'Rendering',
      rows.choiceRow(
        'Shading',
        'shading',
        SHADING_MODES.map(({ id, label }) => ({ value: id, label })),
      ),
      rows.onlyIf(
        rows.sliderRow('Tones', 'steps', { kind: 'number', min: 2, max: 64 }),
        ({ shading }) => shading === 'banded',
      ),
      rows.checkRow('Cast a shadow', 'shadow'),
      rows.onlyIf(shadow, effect => effect.shadow),
    ),
  ];
}
