import { buildElement } from '../../shell/ui/build-element';
import { type NumberField, type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow } from '../../shell/ui/small-controls';
import {
  type GridType,
  MAX_GRID_CELLS,
  MAX_REPEAT_COUNT,
  REPEAT_DEFAULTS,
  type RepeatMode,
  type RepeatOptions,
} from './repeat-options';
import '../live-controls.css';

export interface RepeatControlsOptions {
  unit?: string;
  /** `live` is true while a value is being dragged. */
  onChange(change: RepeatOptions, live: boolean): void;
  /** Shows the radius and start angle, which only exist for existing repeats. */
  showGeometry?: boolean;
}

export interface RepeatControls {
  el: HTMLElement;
  set(options: RepeatOptions): void;
  setUnit(unit: string): void;
}

type NumericOption = {
  [K in keyof RepeatOptions]-?: RepeatOptions[K] extends number | undefined ? K : never;
}[keyof RepeatOptions];
type FlipOption = 'flipRowH' | 'flipRowV' | 'flipColH' | 'flipColV';

const FLIPS: readonly (readonly [FlipOption, string, string])[] = [
  ['flipRowH', 'flip-h', 'Flip alternate rows horizontally'],
  ['flipRowV', 'flip-v', 'Flip alternate rows vertically'],
  ['flipColH', 'flip-h', 'Flip alternate columns horizontally'],
  ['flipColV', 'flip-v', 'Flip alternate columns vertically'],
];

/** Creates the controls for all options of a repeat, used by the dialog and the Properties panel. */
export function repeatControls({
  unit = 'pt',
  onChange,
  showGeometry = true,
}: RepeatControlsOptions): RepeatControls {
  let shown: RepeatOptions = { mode: 'radial' };
  const fields = new Map<NumericOption, NumberField>();
  const field = (key: NumericOption, label: string, icon: string, more: NumberFieldOptions) => {
    const made = numberField({
      label,
      icon,
      unit,
      takesSame: true,
      integer: more.kind === 'number',
      ...more,
      onCommit: (value, { live }) => onChange({ [key]: value }, live),
    });
    fields.set(key, made);
    return made.el;
  };
  const pair = (...content: HTMLElement[]) => buildElement('div.field-pair', content);

  const type = segmentedControl<RepeatMode>(
    'Repeat type',
    [
      { value: 'radial', label: 'Radial', icon: 'repeat-radial' },
      { value: 'grid', label: 'Grid', icon: 'repeat-grid' },
      { value: 'mirror', label: 'Mirror', icon: 'repeat-mirror' },
    ],
    'radial',
    mode => mode !== shown.mode && onChange({ mode }, false),
  );
  const reverse: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => onChange({ reverse: reverse.checked }, false),
  });
  const gridType = segmentedControl<GridType>(
    'Grid type',
    [
      { value: 'grid', label: 'Grid', icon: 'grid-type-grid' },
      { value: 'brickRow', label: 'Brick by Row', icon: 'grid-type-brick-row' },
      { value: 'brickCol', label: 'Brick by Column', icon: 'grid-type-brick-col' },
    ],
    'grid',
    value => onChange({ gridType: value }, false),
  );
  const flips = FLIPS.map(([key, icon, label]) => ({
    key,
    el: iconButton(icon, label, () => onChange({ [key]: !shown[key] }, false), { pressed: false }),
  }));
  const toggles = (of: string) =>
    buildElement(
      'div.toggle-row',
      flips.filter(({ key }) => key.includes(of)).map(({ el }) => el),
    );

  const count = {
    kind: 'number',
    min: 1,
    max: MAX_REPEAT_COUNT,
    value: REPEAT_DEFAULTS.radial.count,
  } as const;
  const cells = { kind: 'number', min: 1, max: MAX_GRID_CELLS, value: 3 } as const;
  const modes: Record<RepeatMode, HTMLElement> = {
    radial: buildElement(
      'div.live-controls',
      pair(
        field('count', 'Instances', 'repeat-instances', count),
        ...(showGeometry ? [field('radius', 'Radius', 'repeat-radius', { min: 0, value: 50 })] : []),
        ...(showGeometry ? [field('angle', 'Start angle', 'repeat-start', { kind: 'angle', value: 0 })] : []),
        field('span', 'Angle span', 'repeat-span', { kind: 'angle', min: 1, max: 360, value: 360 }),
      ),
      buildElement('label.check-row', reverse, 'Reverse overlap'),
    ),
    grid: buildElement(
      'div.live-controls',
      pair(
        field('hSpacing', 'Horizontal spacing', 'spacing-h', { value: 10 }),
        field('vSpacing', 'Vertical spacing', 'spacing-v', { value: 10 }),
        field('cols', 'Columns', 'grid-cols', cells),
        field('rows', 'Rows', 'grid-rows', cells),
      ),
      propertyRow('Grid type', gridType.el),
      propertyRow('Flip rows', toggles('Row')),
      propertyRow('Flip columns', toggles('Col')),
    ),
    mirror: buildElement(
      'div.live-controls',
      pair(field('axisAngle', 'Axis angle', 'repeat-axis', { kind: 'angle', value: 90 })),
    ),
  };

  const set = (options: RepeatOptions): void => {
    shown = options;
    const mode = options.mode ?? 'radial';
    type.set(mode);
    for (const [key, el] of Object.entries(modes)) el.hidden = key !== mode;
    for (const [key, { set }] of fields) if (options[key] !== undefined) set(options[key]);
    reverse.checked = !!options.reverse;
    gridType.set(options.gridType ?? 'grid');
    for (const { key, el } of flips) el.ariaPressed = String(!!options[key]);
  };
  set(shown);
  return {
    el: buildElement('div.live-controls', propertyRow('Type', type.el), Object.values(modes)),
    set,
    setUnit(next) {
      for (const { setUnit } of fields.values()) setUnit(next);
    },
  };
}
