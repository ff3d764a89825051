import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { panelSection } from '../../shell/ui/small-controls';
import type { ThreeDEffect } from './threed-effect';
import { BEVEL_PROFILES, THREE_D_VIEWS, type ThreeDKind } from './threed-presets';
import type { ApplyThreeD, SettingRows, SliderOptions } from './threed-rows';
import { trackballWidget } from './trackball';

const LENGTH: SliderOptions = { kind: 'length', min: 0, max: 500 };
const BEVEL: SliderOptions = { kind: 'length', min: 0, max: 100, step: 0.5 };
const PERCENT: SliderOptions = { kind: 'percent', min: 0, max: 100 };

/** The bevels in the list. Imported effects may have others. */
const OFFERED_BEVELS = ['chamfer', 'round', 'cove', 'ridge'];

/** Builds the panel page for the shape and the view of a solid. */
export function objectPage(rows: SettingRows, apply: ApplyThreeD): HTMLElement[] {
  const part = (kind: ThreeDKind, ...controls: HTMLElement[]) =>
    rows.onlyIf(buildElement('div.threed-rows', controls), effect => effect.kind === kind);
  const shape = panelSection(
    'Shape',
    part('extrude', ...extrudeRows(rows)),
    part(
      'revolve',
      rows.sliderRow('Angle', 'angle', { kind: 'angle', min: 1, max: 360 }),
      rows.sliderRow('Offset', 'offset', LENGTH),
      rows.choiceRow('Axis', 'axis', [
        { value: 'left', label: 'Left edge' },
        { value: 'right', label: 'Right edge' },
      ]),
      rows.onlyIf(rows.checkRow('Cap open ends', 'cap'), ({ angle }) => angle < 360),
    ),
    part(
      'inflate',
      rows.sliderRow('Thickness', 'depth', LENGTH),
      rows.sliderRow('Volume', 'volume', PERCENT),
      rows.checkRow('Inflate both sides', 'bothSides'),
    ),
  );
  return [rows.onlyIf(shape, ({ kind }) => kind !== 'rotate'), orientation(rows, apply)];
}

function extrudeRows(rows: SettingRows): HTMLElement[] {
  const bevels = BEVEL_PROFILES.map(({ id, label }) => ({ value: id, label }));
  const offered = [
    { value: 'none', label: 'None' },
    ...bevels.filter(({ value }) => OFFERED_BEVELS.includes(value)),
  ];
  const list = rows.selectRow(
    'Bevel',
    offered,
    ({ bevel }) => bevel,
    bevel => ({ bevel }),
  );
  // Bevels that aren't in the list are shown as a hidden option until another is chosen.
  const select = list.querySelector('select')!;
  const other = buildElement('option', { hidden: true });
  select.append(other);
  rows.follow(({ bevel }) => {
    if (offered.some(({ value }) => value === bevel)) return;
    other.value = bevel;
    other.textContent = bevels.find(({ value }) => value === bevel)?.label ?? bevel;
    select.value = bevel;
  });
  const box = buildElement(
    'div.threed-rows',
    rows.sliderRow('Bevel width', 'bevelWidth', BEVEL),
    rows.sliderRow('Bevel height', 'bevelHeight', BEVEL),
    rows.checkRow('Bevel outward', 'bevelOut'),
    rows.checkRow('Bevel both ends', 'bevelBack'),
  );
  return [
    rows.sliderRow('Depth', 'depth', LENGTH),
    rows.sliderRow('Twist', 'twist', { kind: 'angle', min: -360, max: 360 }),
    rows.sliderRow('Taper', 'taper', { kind: 'percent', min: 1, max: 200 }),
    rows.checkRow('Cap the ends', 'cap'),
    list,
    rows.onlyIf(box, ({ bevel }) => bevel !== 'none'),
  ];
}

function orientation(rows: SettingRows, apply: ApplyThreeD): HTMLElement {
  const ball = trackballWidget('Rotate object', apply);
  rows.follow(effect => ball.set(effect));
  const angles = (['rotX', 'rotY', 'rotZ'] as const).map(field => {
    const axis = field.slice(-1);
    const number = numberField({
      label: axis,
      ariaLabel: `${axis} rotation`,
      kind: 'angle',
      min: -180,
      max: 180,
      digits: 1,
      width: 58,
      onCommit: (value, { live }) => apply({ [field]: value }, live),
    });
    rows.follow(effect => number.set(effect[field]));
    return number.el;
  });
  const isView = (effect: ThreeDEffect) =>
    THREE_D_VIEWS.find(view =>
      (['rotX', 'rotY', 'rotZ'] as const).every(field => Math.abs(view[field] - effect[field]) <= 0.05),
    );
  return panelSection(
    'Orientation',
    rows.selectRow(
      'View',
      [{ value: '', label: 'Custom' }, ...THREE_D_VIEWS.map(({ id, label }) => ({ value: id, label }))],
      effect => isView(effect)?.id ?? '',
      id => {
        const view = THREE_D_VIEWS.find(each => each.id === id);
        return view ? { rotX: view.rotX, rotY: view.rotY, rotZ: view.rotZ } : null;
      },
    ),
    ball.el,
    buildElement('div.threed-angles', angles),
    rows.sliderRow('Perspective', 'perspective', { kind: 'angle', min: 0, max: 160 }),
    rows.choiceRow('Detail', 'detail', [
      { value: 'low', label: 'Low' },
      { value: 'medium', label: 'Medium' },
      { value: 'high', label: 'High' },
    ]),
  );
}
