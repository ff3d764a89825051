/*
 * Builds the settings controls of a perspective grid and translates between them and a settings
 * object. `write` fills in defaults and loads the controls, `read` derives the spacing on the page
 * from the spacing in the scene and the scale, and `refresh` brings the spacing unit, hidden rows
 * and scale note into line with the current choices. The form doesn't check its values itself;
 * `settingsProblem` does that for what `read` returns. The owner must call `refresh` after an
 * edit, because the form installs no listeners for that.
 */
import { clamp, roundTo } from '../../base/numbers';
import { UNITS } from '../../core/document/units';
import { buildElement } from '../../shell/ui/build-element';
import type { FormField } from '../../shell/ui/dialog-types';
import { headedGroup } from '../../shell/ui/form-dialog';
import { type FieldControl, fieldControl } from '../../shell/ui/form-fields';
import { formKit } from '../../shell/ui/form-kit';
import { choices, optionElements, smallButton } from '../../shell/ui/small-controls';
import {
  NEW_GRID,
  PERSPECTIVE_PLANES,
  PERSPECTIVE_TYPE_LABELS,
  type PerspectivePlane,
  type PerspectiveSettings,
  type PerspectiveType,
  PLANE_COLORS,
  PLANE_LABELS,
} from './perspective-grid';
import './perspective-dialogs.css';

/** The scales offered in the list. */
const SCALES = [1, 2, 4, 5, 10, 20, 50, 100];
/**
 * Option value that stands for a scale not in the list; it makes the number field the source of
 * the scale.
 */
const CUSTOM = 'custom';

export interface GridFormOptions {
  settings: PerspectiveSettings;
  /** The unit for all lengths except the grid spacing, which is measured in the scene. */
  pageUnit: string;
  presetNames: readonly string[];
  onSavePreset(): unknown;
}

/** The controls of a perspective grid's settings. */
export class GridForm {
  readonly el: HTMLElement;
  private readonly pageUnit: string;
  /**
   * The constructor hands this array to the preset control, and `addPreset` extends both the array
   * and the list on the page.
   */
  private readonly presetOptions = [{ value: '', label: 'Custom' }];
  private readonly controls: Record<
    | 'preset'
    | 'type'
    | 'units'
    | 'scale'
    | 'realUnits'
    | 'angle'
    | 'distance'
    | 'horizon'
    | 'x'
    | 'y'
    | 'opacity',
    FieldControl
  >;
  private readonly colors: Record<PerspectivePlane, FieldControl>;
  /** The slider shows whole degrees; this keeps the exact value while it isn't moved. */
  private exactAngle: number = NEW_GRID.angle;
  /**
   * Replaced by a new control whenever `refresh` finds a changed unit, so read it from here each
   * time instead of keeping a reference.
   */
  private every: FieldControl;
  private everyUnit: string;
  private readonly thirdRow: HTMLElement;
  private readonly scaleNote = buildElement('p.form-description.perspective-scale');

  constructor({ settings, pageUnit, presetNames, onSavePreset }: GridFormOptions) {
    this.pageUnit = pageUnit;
    this.presetOptions.push(...presetNames.map(name => ({ value: name, label: name })));
    const length = (label: string, help?: string) => this.control({ label, type: 'length', help });
    this.controls = {
      preset: this.control({ label: 'Preset', type: 'select', options: this.presetOptions }),
      type: this.control({ label: 'Type', type: 'select', options: choices(PERSPECTIVE_TYPE_LABELS) }),
      units: this.control({
        label: 'Units',
        type: 'select',
        options: Object.entries(UNITS).map(([value, { label }]) => ({ value, label })),
      }),
      scale: this.control({
        label: 'Scale',
        type: 'select',
        options: [
          ...SCALES.map(scale => ({ value: scale, label: `1:${scale}` })),
          { value: CUSTOM, label: 'Custom...' },
        ],
      }),
      realUnits: this.control({ label: 'Real units per page unit', type: 'number' }),
      angle: this.control({ label: 'Viewing angle', type: 'range', min: 5, max: 85, unit: '°' }),
      distance: length(
        'Viewing distance',
        'How far the viewer stands from the page: shorter distances exaggerate the perspective.',
      ),
      horizon: length('Horizon height', 'Eye level above the ground.'),
      x: length('X'),
      y: length('Y'),
      opacity: this.control({ label: 'Opacity', type: 'range', unit: '%' }),
    };
    this.colors = Object.fromEntries(
      PERSPECTIVE_PLANES.map(plane => [plane, this.control({ label: PLANE_LABELS[plane], type: 'color' })]),
    ) as typeof this.colors;
    // Must be set before `everyControl` runs, which builds the control with this unit.
    this.everyUnit = settings.units;
    this.every = this.everyControl(settings.every);
    // Needs the `x` and `y` controls, whose inputs it moves into a shared row; their own rows are
    // never added to the form.
    this.thirdRow = this.pointRow();
    const { preset, type, units, scale, realUnits, angle, distance, horizon, opacity } = this.controls;
    preset.input.after(smallButton('Save Preset...', onSavePreset));
    this.el = buildElement(
      'div.form-rows',
      preset.el,
      group('Grid', type.el, units.el, scale.el, realUnits.el, this.every.el, this.scaleNote),
      group('View', angle.el, distance.el, horizon.el, this.thirdRow),
      group('Colors', ...PERSPECTIVE_PLANES.map(plane => this.colors[plane].el), opacity.el),
    );
    // Comes last because it sets the controls and then calls `refresh`, which needs `thirdRow` and
    // the spacing control in place.
    this.write(settings);
  }

  /** The selected preset; empty for custom settings. */
  get preset(): string {
    return String(this.controls.preset.get());
  }

  set preset(name: string) {
    this.controls.preset.set(name);
  }

  isPresetChoice(event: Event): boolean {
    return event.target === this.controls.preset.input;
  }

  /** Adds a newly saved preset to the list and selects it. */
  addPreset(name: string): void {
    // Saving under a listed name only selects it, so the list gets no duplicate.
    if (!this.presetOptions.some(({ value }) => value === name)) {
      const option = { value: name, label: name };
      this.presetOptions.push(option);
      this.controls.preset.input.append(...optionElements([option]));
    }
    this.preset = name;
  }

  write(settings: Partial<PerspectiveSettings>): void {
    const { controls } = this;
    // Fields missing from `settings` fall back to the new-grid defaults, not to what the form
    // shows now.
    const all = { ...NEW_GRID, ...settings };
    const { type, units, scale, cell, every = cell, third, colors } = all;
    controls.type.set(type);
    controls.units.set(units);
    controls.scale.set(SCALES.includes(scale) ? scale : CUSTOM);
    controls.realUnits.set(roundTo(scale, 6));
    // Set before `refresh`, which carries this number into the new control if the unit has
    // changed.
    this.every.set(every);
    // An angle of 37.4 shows as 37, and `read` gives back 37.4 as long as the slider shows that
    // degree.
    this.exactAngle = all.angle;
    controls.angle.set(Math.round(this.exactAngle));
    controls.distance.set(all.distance);
    controls.horizon.set(all.horizonHeight);
    controls.x.set(third?.x ?? 0);
    controls.y.set(third?.y ?? 1200);
    controls.opacity.set(Math.round(all.opacity * 100));
    for (const plane of PERSPECTIVE_PLANES) this.colors[plane].set(colors?.[plane] ?? PLANE_COLORS[plane]);
    this.refresh();
  }

  read(): PerspectiveSettings {
    const { type, units, scale, realUnits, angle, distance, horizon, x, y, opacity } = this.controls;
    const chosen = scale.get() === CUSTOM ? (realUnits.get() as number) : Number(scale.get());
    const every = this.every.get() as number;
    const kind = type.get() as PerspectiveType;
    const shownAngle = angle.get() as number;
    // A spacing of 100 at a scale of 20 gives a `cell` of 5; a scale of 0 divides by 1 here and is
    // left for `settingsProblem` to report. The angle is compared after rounding and clamping to
    // the slider's range: an exact 3 is shown as 5 and still returned as 3.
    return {
      type: kind,
      units: String(units.get()),
      scale: chosen,
      every,
      cell: every / (chosen || 1),
      angle: shownAngle === clamp(Math.round(this.exactAngle), 5, 85) ? this.exactAngle : shownAngle,
      distance: distance.get() as number,
      horizonHeight: horizon.get() as number,
      colors: Object.fromEntries(PERSPECTIVE_PLANES.map(plane => [plane, this.colors[plane].get()])),
      opacity: (opacity.get() as number) / 100,
      name: '',
      ...(kind === 'three' && { third: { x: x.get() as number, y: y.get() as number } }),
    };
  }

  /** Updates controls that depend on the type, units and scale. */
  refresh(): void {
    const { type, units, scale, realUnits } = this.controls;
    const unit = String(units.get());
    if (unit !== this.everyUnit) {
      const length = this.every.get() as number;
      const { el } = this.every;
      // Updated before the control is built, since `everyControl` reads it; `el` holds the old
      // element so that the new one can take its place.
      this.everyUnit = unit;
      // A spacing that isn't a finite number isn't carried over; the default takes its place.
      this.every = this.everyControl(Number.isFinite(length) ? length : NEW_GRID.cell);
      el.replaceWith(this.every.el);
    }
    this.thirdRow.hidden = type.get() !== 'three';
    realUnits.el.hidden = scale.get() !== CUSTOM;
    const shown = roundTo(this.read().scale, 4);
    const name = UNITS[unit]?.label.toLowerCase();
    this.scaleNote.textContent = `On the corner line, 1 ${unit} on the page stands for ${shown} ${unit} (${name}) in the scene.`;
  }

  private control(field: FormField, unit = this.pageUnit): FieldControl {
    return fieldControl(field, unit);
  }

  private everyControl(value: number): FieldControl {
    return this.control({ label: 'Grid line every', type: 'length', value }, this.everyUnit);
  }

  private pointRow(): HTMLElement {
    const { x, y } = this.controls;
    const spoken = 'Third vanishing point,';
    // Outside their own rows the inputs lose their visible labels, so each gets a spoken one.
    x.input.setAttribute('aria-label', `${spoken} horizontal offset from the ground point`);
    y.input.setAttribute('aria-label', `${spoken} vertical offset from the ground point`);
    const point = buildElement('div.perspective-point', 'X', x.input, 'Y', y.input);
    return formKit.row('Third vanishing point', point);
  }
}

function group(label: string, ...rows: HTMLElement[]): HTMLElement {
  const element = headedGroup(label);
  element.append(...rows);
  return element;
}

/** Returns an error message for invalid settings, or an empty string. */
export function settingsProblem(settings: PerspectiveSettings): string {
  const { type, scale, every, cell, distance, horizonHeight, third } = settings;
  // The negated comparison makes NaN fail as well; `scale <= 0` would let it through.
  if (!(scale > 0)) return 'Enter a scale above zero.';
  if (!(every > 0)) return 'Enter a grid line spacing above zero.';
  if (cell < 1)
    return 'The grid lines would be closer than 1 pt on the page. Increase the spacing or the scale.';
  if (!(distance > 0)) return 'Enter a viewing distance above zero.';
  if (!Number.isFinite(horizonHeight)) return 'Enter a horizon height.';
  // `y` counts downward from the ground point and the horizon lies `horizonHeight` above it, so
  // the sum is the distance between them: 1200 and 300 give 1500, while -300 and 300 give 0, which
  // is too close. A missing point fails the first test, so `third!` is never reached without one.
  const isThirdApart = Number.isFinite(third?.x) && Math.abs(third!.y + horizonHeight) > 1;
  if (type === 'three' && !isThirdApart) return 'Place the third vanishing point above or below the horizon.';
  return '';
}
